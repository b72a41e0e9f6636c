// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QPointer>
#include <QTimer>

#include <functional>
#include <vector>

/// Saves files again that could not be written, as on a full disk, and secrets that the system's key store did not
/// take. Retries regularly, and when the launcher exits. Until a file is saved, its owner keeps the content in memory
/// and does not read the file again.
class UnsavedFiles : public QObject
{
    Q_OBJECT

public:
    UnsavedFiles();

    /// Retries a failed `save` later, unless `owner` was deleted. If `save` fails again, it has to call `report` again.
    /// An empty path stands for the key store. Does nothing in a tool without `AppServices`.
    static void report(QObject* owner, const QString& path, std::function<void()> save);

    void retry();
    /// Lets `keepFailing` be emitted once more for the key store, after the player has entered a secret. Otherwise it
    /// is emitted only once, as some systems have no key store at all.
    static void resetKeyStoreWarning();
    /// Lets `keepFailing` be emitted once more for unsaved files, after the player has confirmed changes.
    void resetFileWarning();

signals:
    /// Emitted when a retry fails: once for all files, until they are saved, and once for the key store.
    void keepFailing(const QString& path);

private:
    struct File
    {
        QPointer<QObject> owner;
        QString path;
        std::function<void()> save;
    };

    void warnOnce(bool& hasWarned, bool isKeyStore);

    std::vector<File> m_files;
    QTimer m_timer;
    bool m_hasWarnedOfFiles = false;
    bool m_hasWarnedOfKeyStore = false;
};
