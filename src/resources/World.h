// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "resources/GameType.h"
#include "tasks/WorkerTask.h"

#include <QDateTime>
#include <QFileInfo>

/// A saved world of the game: a folder with "level.dat", or a zip archive with such a folder. The files are only read
/// by the constructor; later changes on the disk are not noticed.
class World
{
public:
    /// Reads the world in a folder, or the first one in an archive. Skips the folders `passed` in the archive.
    explicit World(const QFileInfo& container, const QStringList& passed = {});
    /// Returns the world in a folder, or all worlds in an archive.
    static QList<World> allIn(const QFileInfo& container);

    QFileInfo container() const { return m_container; }
    QString name() const { return m_name; }
    QString folderName() const { return m_folderName; }
    QString iconFile() const { return m_iconFile; } ///< empty when it has none
    qint64 seed() const { return m_seed; }
    QDateTime lastPlayed() const { return m_lastPlayed; }
    GameType gameType() const { return m_gameType; }
    bool isValid() const { return m_isValid; }

    /// The size on the disk; 0 until `setSize` is called.
    qint64 size() const { return m_size; }
    void setSize(qint64 size) { m_size = size; }

    /// Copies or extracts the world into a new folder in `targetFolder`. An empty `newName` keeps its name. Leaves
    /// nothing behind on errors or abort.
    bool install(const QString& targetFolder, const QString& newName = {}, const IsAborted& isAborted = {}) const;
    /// Renames the world, and its folder if possible; this object keeps the old path. Changes nothing on errors.
    bool rename(const QString& newName);
    /// Moves the world to the trash, or deletes it where there is none.
    bool destroy() const;
    /// Deletes the icon, so that the game creates a new one.
    bool resetIcon();

    // These access the disk on each call. `folder` is the root of the instance.
    bool isSymLinkUnder(const QString& folder) const;
    bool isMoreThanOneHardLink() const;

private:
    void readFromZip(const QStringList& passed);
    void readFromFS();
    void loadFromLevelDat(const QByteArray& zipped);
    bool extractTo(const QString& folder, const IsAborted& isAborted) const;
    bool copyTo(const QString& folder, const IsAborted& isAborted) const;

    QFileInfo m_container;
    QString m_pathInContainer; ///< the folder of the world in an archive, with a trailing "/"
    QString m_folderName;
    QString m_name;
    QString m_iconFile;
    QDateTime m_levelDatTime;
    QDateTime m_lastPlayed;
    qint64 m_size = 0;
    qint64 m_seed = 0;
    GameType m_gameType;
    bool m_isValid = false;
};
