// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QHash>
#include <QObject>
#include <QSet>
#include <QTimer>

#include <memory>

/// Tells when files come, go or change in folders that others write into too. A folder may be missing, or go and come
/// back. The system gives each user few watches, so one is held only between `start` and `stop`.
class FolderWatch : public QObject
{
    Q_OBJECT

public:
    explicit FolderWatch(QObject* parent = nullptr);
    ~FolderWatch() override;

    /// False when it already watches.
    bool start(const QStringList& folders);
    /// False when it does not watch.
    bool stop();
    bool isWatching() const { return m_inotify != nullptr; }

    /// Watches these folders too, which were found inside the others. `changed` comes when one of them is new, as files
    /// may have come into it before.
    void watchInside(const QStringList& foundFolders);

    /// What has happened in the folders until now is not reported, such as what the caller has written itself.
    void forgetChanges();

signals:
    /// Once for many changes at a time. A file that is being written gives one at the beginning and one at the end.
    void changed();

private:
    class Inotify;

    void takeEvents();
    void watchFolders();
    void lookEachSecond();
    int watchAbove(const QString& folder);
    void tellChanges();

    QStringList m_folders;
    QStringList m_foundFolders;
    std::unique_ptr<Inotify> m_inotify;
    QHash<QString, int> m_watches; ///< by folder, of both lists; negative for a missing one
    QSet<int> m_watchesAbove;
    QTimer m_changeTimer;
    bool m_hasChanged = false;
};
