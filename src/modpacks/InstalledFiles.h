// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QDir>
#include <QMap>

/// The files that the installed version of a pack has added to the game folder, as far as they still exist. An update
/// compares them with the next version. All other files in the folder belong to the player.
///
/// Paths are relative to the game folder. They identify the same file with and without ".disabled": a file that the
/// player has enabled or disabled stays so in the next version.
class InstalledFiles
{
public:
    enum class Next { Unknown, Unchanged };

    /// Contains no files, as for a new instance.
    InstalledFiles() = default;
    explicit InstalledFiles(const QDir& game) : m_game(game) {}

    const QDir& game() const { return m_game; }

    /// Adds a file, unless it was added before. `path` is its path in the pack, which shows whether the player has
    /// enabled or disabled the file since. `Unchanged` files are kept, and not installed again. Returns false when the
    /// file does not exist.
    bool add(const QString& path, const QString& project = {}, Next next = Next::Unknown);
    bool has(const QString& path) const { return find(path, {}) != m_files.end(); }

    /// Returns where to install a file of the next version. `path` is its path in the pack. The installed file of the
    /// same project may have another name.
    QString installPathFor(const QString& path, const QString& project = {}) const;
    /// Whether the installed file exists and is enabled.
    bool isEnabled(const QString& path, const QString& project = {}) const;

    /// Removes overrides of unchanged files. Renames the others if the player has enabled or disabled the old file.
    void adjustStagedOverrides(const QDir& staged) const;
    /// Returns the files that the next version lacks, or has elsewhere. Call this when all its files are in place.
    QStringList obsoleteFiles(const QDir& staged) const;

private:
    struct File
    {
        QString project;
        bool isToggled = false; ///< by the player
        Next next = Next::Unknown;
    };
    using Files = QMap<QString, File>;

    Files::const_iterator find(const QString& path, const QString& project) const;

    QDir m_game;
    Files m_files; ///< by their current paths
};
