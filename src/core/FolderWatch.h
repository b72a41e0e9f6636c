// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QHash>
#include <QObject>
#include <QSet>
#include <QTimer>

#include <memory>

/// Reports added, removed and changed files in folders, which may be missing, deleted or created again. The system
/// limits the watches of each user, so they are held only between `start` and `stop`.
class FolderWatch : public QObject
{
    Q_OBJECT

public:
    explicit FolderWatch(QObject* parent = nullptr);
    ~FolderWatch() override;

    /// Returns false when already watching.
    bool start(const QStringList& folders);
    /// Returns false when not watching.
    bool stop();
    bool isWatching() const { return m_inotify != nullptr; }

    /// Also watches these subfolders, instead of those of the last call. Emits `changed` when one is new, as files may
    /// have been added to it before.
    void watchSubfolders(const QStringList& subfolders);

    /// Discards the changes so far, such as those made by the caller.
    void forgetChanges();

signals:
    /// Emitted once for many changes. For a file being written, emitted at the beginning and at the end.
    void changed();

private:
    class Inotify;

    void readEvents();
    void watchFolders();
    void startPolling();
    int watchNearestParent(const QString& folder);
    void reportChanges();

    QStringList m_folders;
    QStringList m_subfolders;
    std::unique_ptr<Inotify> m_inotify;
    QHash<QString, int> m_watches; ///< watch descriptors of both lists' folders; negative if missing
    QSet<int> m_parentWatches;
    QTimer m_changeTimer;
    bool m_hasChanged = false;
};
