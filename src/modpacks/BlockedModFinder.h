// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/FolderWatch.h"
#include "modpacks/BlockedMod.h"
#include "tasks/Task.h"

#include <QFileInfo>
#include <QMap>

/// Finds blocked files in the folders to which players download them. Files with a similar name are hashed, and each is
/// matched to at most one mod with that hash.
class BlockedModFinder : public QObject
{
    Q_OBJECT

public:
    /// Writes found files into `mods` until it is stopped. `hashType` is the type of the mods' hashes.
    BlockedModFinder(QList<BlockedMod>& mods, const QString& hashType);
    ~BlockedModFinder() override;

    /// Starts with the folders in the settings.
    void start();
    void stop();

    void watchPath(const QString& folder, bool isRecursive = false);
    /// Hashes this file, whatever its name is, and watches its folder. If `path` is a folder, only watches that.
    void addFile(const QString& path);

    /// The existing ones, in alphabetical order.
    const QStringList& watchedFolders() const { return m_watchedFolders; }

signals:
    /// Emitted when the mods or the watched folders have changed.
    void changed();

private:
    struct Candidate;
    struct Findings;
    struct Search;
    /// Used to find out whether a file has changed.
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

    static FileState sizeAndTimeOf(const QFileInfo& file);
    void scanPaths();
    void startHashing(const Findings& findings);
    void hashTaskFinished();

    bool matchWithoutHashing(const Candidate& file);
    Task::Ptr buildHashTask(const Candidate& file);
    void checkMatchHash(const QString& hash, const Candidate& file);
    void match(BlockedMod& mod, const Candidate& file);
    void validateMatchedMods();

    QList<BlockedMod>& m_mods;
    const QString m_hashType;
    QHash<QString, int> m_modsByName; ///< by `normalizedName`; the first mod with a name counts

    QMap<QString, bool> m_folders; ///< the value tells whether to search subfolders, too
    QSet<QString> m_addedFiles;
    QStringList m_watchedFolders;
    FolderWatch m_watch;

    QHash<QString, Digest> m_digests;        ///< by the path of the file
    QHash<QString, FileState> m_foundStates; ///< of matched files, by their paths
    Task::Ptr m_task;                        ///< searches the folders, then hashes files
    bool m_isRescanPending = false;
    QTimer m_nextScan;
};
