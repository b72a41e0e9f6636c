// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QFileInfo>
#include <QFileSystemWatcher>
#include <QStringList>

#include <memory>

/// Tells when files come, go or change in folders that others write into too. A folder may be missing, or go and come
/// back. The system gives each user few watchers, so one is held only between `start` and `stop`.
class FolderWatch : public QObject
{
    Q_OBJECT

public:
    explicit FolderWatch(QObject* parent = nullptr) : QObject(parent) {}

    /// False when it already watches.
    bool start(const QStringList& folders);
    /// False when it does not watch.
    bool stop();
    bool isWatching() const { return m_watcher != nullptr; }

    /// The system does not tell when a file is complete. Whoever has read the folders names the files here that were
    /// there: those that changed just now are looked at again soon, and `changed` comes when they went on growing.
    void lookAgainAt(const QFileInfoList& files);

signals:
    void changed();

private:
    std::unique_ptr<QFileSystemWatcher> m_watcher;
};
