// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QPointer>
#include <QTimer>

#include <functional>
#include <vector>

/// The files that could not be written, because the disk is full or they are write-protected, and the secrets that the
/// system's key store did not take. Each is tried again from time to time, and when the launcher ends. Until then its
/// owner keeps the content in memory, and does not read the file again.
class UnsavedFiles : public QObject
{
    Q_OBJECT

public:
    UnsavedFiles();

    /// `save` is what just failed. It is called later, unless `owner` has gone; when it fails again, it reports that
    /// here again. An empty path stands for the key store. In a tool without `AppServices`, this does nothing.
    static void report(QObject* owner, const QString& path, std::function<void()> save);

    void retry();
    /// The player has just entered a secret that the key store does not take, and shall hear of it, even if that store
    /// has refused others before. Some systems have none at all, which is no news otherwise.
    static void tellOfKeyStoreAgain();
    /// The player has just confirmed changes, and shall hear that files are not saved, even if that is not new.
    void tellAgain();

signals:
    /// Saving keeps failing. Comes once for all files, until they are saved again, and once for the key store.
    void keepFailing(const QString& path);

private:
    struct File
    {
        QPointer<QObject> owner;
        QString path;
        std::function<void()> save;
    };

    void tellOnce(bool& isTold, bool isKeyStore);

    std::vector<File> m_files;
    QTimer m_timer;
    bool m_areFilesTold = false;
    bool m_isKeyStoreTold = false;
};
