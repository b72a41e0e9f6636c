// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QFileInfo>
#include <QFileSystemWatcher>
#include <QHash>
#include <QTimer>

#include <memory>
#include <optional>

/// Tells when files come, go or change in folders that others write into too. A folder may be missing, or go and come
/// back. The system gives each user few watchers, so one is held only between `start` and `stop`.
class FolderWatch : public QObject
{
    Q_OBJECT

public:
    explicit FolderWatch(QObject* parent = nullptr);

    /// False when it already watches.
    bool start(const QStringList& folders);
    /// False when it does not watch.
    bool stop();
    bool isWatching() const { return m_watcher != nullptr; }

    /// The system does not tell when a file is complete. Whoever has read the folders names the files here that were
    /// there: those that changed just now are looked at again soon, and `changed` comes when they went on growing.
    void lookAgainAt(const QFileInfoList& files);

signals:
    /// Once for many changes at a time.
    void changed();

private:
    void watchFolders();
    QString watchAbove(const QString& folder);
    void tellChanges();
    void lookAgain();

    QStringList m_folders;
    QHash<QString, std::optional<QDateTime>> m_births; ///< of the folders that are there: another may take a name
    std::unique_ptr<QFileSystemWatcher> m_watcher;
    QTimer m_changeTimer;
    bool m_hasChanged = false;
    QFileInfoList m_youngFiles;
    QTimer m_youngFilesTimer;
};
