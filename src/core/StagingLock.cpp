// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/StagingLock.h"

#include <QFile>

#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

// Opens the folder and tries to lock it without waiting. If opening fails, the descriptor is -1
// and `flock` reports EBADF, so neither query returns true.
StagingLock::StagingLock(const QString& folder)
    : m_descriptor(::open(QFile::encodeName(folder), O_RDONLY | O_DIRECTORY | O_CLOEXEC))
    , m_error(::flock(m_descriptor, LOCK_EX | LOCK_NB) == 0 ? 0 : errno)
{
}

StagingLock::~StagingLock()
{
    if (m_descriptor >= 0)
        ::close(m_descriptor);
}

bool StagingLock::isHeldElsewhere() const
{
    return m_error == EWOULDBLOCK;
}
