// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "resources/GameType.h"
#include "tasks/WorkerTask.h"

#include <QDateTime>
#include <QFileInfo>

/// A saved world of the game: a folder with "level.dat", or a zip archive that holds such a folder. This is a value,
/// read once from the disk; it does not follow what happens there.
class World
{
public:
    /// Of an archive with several, the first that lies in none of the `passed` folders.
    explicit World(const QFileInfo& container, const QStringList& passed = {});
    /// The world in that folder, or all of an archive.
    static QList<World> allIn(const QFileInfo& container);

    QFileInfo container() const { return m_container; }
    QString name() const { return m_name; }
    QString folderName() const { return m_folderName; }
    QString iconFile() const { return m_iconFile; } ///< empty when it has none
    qint64 seed() const { return m_seed; }
    QDateTime lastPlayed() const { return m_lastPlayed; }
    GameType gameType() const { return m_gameType; }
    bool isValid() const { return m_isValid; }

    /// On the disk; 0 until somebody has counted it.
    qint64 size() const { return m_size; }
    void setSize(qint64 size) { m_size = size; }

    /// Copies or extracts the world into a new folder there, under a name of its own if that is not empty. Leaves
    /// nothing behind when it fails or is aborted.
    bool install(const QString& targetFolder, const QString& newName = {}, const IsAborted& isAborted = {}) const;
    /// Changes nothing when it fails. The folder gets the new name too, if it can, and this object does not follow it.
    bool rename(const QString& newName);
    /// Puts it into the trash; where there is none, deletes it.
    bool destroy() const;
    /// The game then makes a new one.
    bool resetIcon();

    // These ask the disk each time. `folder` is the root of the instance.
    bool isSymLinkUnder(const QString& folder) const;
    bool isMoreThanOneHardLink() const;

private:
    void readFromZip(const QStringList& passed);
    void readFromFS();
    void loadFromLevelDat(const QByteArray& zipped);
    bool extractTo(const QString& folder, const IsAborted& isAborted) const;
    bool copyTo(const QString& folder, const IsAborted& isAborted) const;

    QFileInfo m_container;
    QString m_offsetInContainer; ///< where the world lies in an archive, with the "/" at its end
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
