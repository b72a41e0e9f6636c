// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QFile>

#include <csignal>

#include <fcntl.h>

/// Holds a lease on a file: opening it blocks while this object exists, or until the lease expires after 45 seconds.
class HeldFile
{
public:
    explicit HeldFile(const QString& path) : m_file(path)
    {
        std::signal(SIGIO, SIG_IGN); // sent when another thread opens the file; would end the program
        if (!m_file.open(QIODevice::ReadOnly) || ::fcntl(m_file.handle(), F_SETLEASE, F_WRLCK) != 0)
            qFatal("Cannot hold a file");
    }

    bool isAwaited() const { return ::fcntl(m_file.handle(), F_GETLEASE) != F_WRLCK; }

private:
    QFile m_file;
};
