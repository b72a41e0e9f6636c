// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QDir>
#include <QMap>

/// What the installed version of a pack has put into the game folder, in whatever way, as far as it is still there. The
/// next version is compared with it, wherever that has its files from. All else in the folder is the player's.
///
/// Paths are relative to the game folder. With and without ".disabled", they mean the same file: what the player has
/// switched on or off stays so in the next version.
class PlacedFiles
{
public:
    enum class Next { Unknown, Unchanged };

    /// Contains no files, as for a new instance.
    PlacedFiles() = default;
    explicit PlacedFiles(const QDir& game) : m_game(game) {}

    const QDir& game() const { return m_game; }

    /// `path` is as the pack had it, which tells what the player has switched. An unchanged file stays as it is: the
    /// next version does not bring it. What is said of a file first counts. False when it is not there.
    bool add(const QString& path, const QString& project = {}, Next next = Next::Unknown);
    bool has(const QString& path) const { return find(path, {}) != m_files.end(); }

    /// Where a file of the next version belongs that the pack has at `path`. A file of the same project may have had
    /// another name.
    QString placeFor(const QString& path, const QString& project = {}) const;
    /// Whether the old file is there, and not disabled.
    bool isEnabled(const QString& path, const QString& project = {}) const;

    /// Moves the overrides of the next version to their places, and removes those of unchanged files.
    void settleOverrides(const QDir& staged) const;
    /// Returns the files that the next version lacks, or has elsewhere. Call this when all its files are in place.
    QStringList gone(const QDir& staged) const;

private:
    struct File
    {
        QString project;
        bool isSwitched = false; ///< by the player
        Next next = Next::Unknown;
    };
    using Files = QMap<QString, File>;

    Files::const_iterator find(const QString& path, const QString& project) const;

    QDir m_game;
    Files m_files; ///< by their current paths
};
