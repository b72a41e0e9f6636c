// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QPointer>
#include <QTimer>

#include <functional>
#include <vector>

/// The files that could not be written, because the disk is full or they are write-protected. Each is tried again from
/// time to time, and when the launcher ends; what belongs into it stays in the memory of its owner, who does not read
/// the file again meanwhile.
class UnsavedFiles : public QObject
{
    Q_OBJECT

public:
    UnsavedFiles();

    /// `save` is what just failed. It is called later, unless `owner` has gone; when it fails again, it reports that
    /// here again. In a tool without `AppServices`, this does nothing.
    static void report(QObject* owner, const QString& path, std::function<void()> save);

    void retry();

signals:
    /// Not only for a moment. Comes once, until all files are saved again.
    void keepFailing(const QString& path);

private:
    struct File
    {
        QPointer<QObject> owner;
        QString path;
        std::function<void()> save;
    };

    std::vector<File> m_files;
    QTimer m_timer;
    bool m_isTold = false;
};
