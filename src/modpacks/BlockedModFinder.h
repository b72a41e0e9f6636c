// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/FolderWatch.h"
#include "modpacks/BlockedMod.h"
#include "tasks/Task.h"

#include <QMap>

/// Finds blocked files in the folders where players save what they download. A file with about the right name is
/// hashed, and belongs to the mod with that hash. No file is given to two mods.
class BlockedModFinder : public QObject
{
    Q_OBJECT

public:
    /// Writes into `mods` what it finds, until it is stopped. Their hashes are of the type `hashType`.
    BlockedModFinder(QList<BlockedMod>& mods, const QString& hashType);
    ~BlockedModFinder() override;

    /// Begins with the folders that the settings name.
    void start();
    void stop();

    void watchPath(const QString& folder, bool isRecursive = false);
    /// Hashes this file whatever its name is, and watches its folder. A folder itself is watched.
    void addFile(const QString& path);

    /// Those that are there, in alphabetical order.
    const QStringList& watchedFolders() const { return m_watchedFolders; }

signals:
    /// The mods or the watched folders have changed.
    void changed();

private:
    struct Candidate;
    struct Findings;
    struct Search;
    /// Tells whether a file has changed.
    struct FileState
    {
        qint64 size = 0;
        qint64 time = 0;
        bool operator==(const FileState&) const = default;
    };
    struct Digest
    {
        FileState state;
        QString hash;
    };

    static FileState stateOf(const QFileInfo& file);
    void scanPaths();
    void takeFindings(const Findings& findings);
    void hashTaskFinished();

    bool matchWithoutHashing(const Candidate& file);
    Task::Ptr buildHashTask(const Candidate& file);
    void checkMatchHash(const QString& hash, const Candidate& file);
    void match(BlockedMod& mod, const Candidate& file);
    void validateMatchedMods();

    QList<BlockedMod>& m_mods;
    const QString m_hashType;
    QHash<QString, int> m_modsByName; ///< by their lax names; the first one counts

    QMap<QString, bool> m_folders; ///< and whether their subfolders count too
    QSet<QString> m_addedFiles;
    QStringList m_watchedFolders;
    FolderWatch m_watch;

    QHash<QString, Digest> m_digests;        ///< by the path of the file
    QHash<QString, FileState> m_foundStates; ///< likewise
    Task::Ptr m_task;                        ///< looks through the folders, and then hashes
    bool m_scansAgain = false;
    QTimer m_nextScan;
};
