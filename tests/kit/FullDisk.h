// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <csignal>

#include <sys/resource.h>

/// While this object exists, the process can write only a few bytes to a file, as on a full disk.
class FullDisk
{
public:
    explicit FullDisk(rlim_t freeBytes = 4)
    {
        ::getrlimit(RLIMIT_FSIZE, &m_limit);
        const rlimit tiny{freeBytes, m_limit.rlim_max};
        ::setrlimit(RLIMIT_FSIZE, &tiny);
    }
    ~FullDisk()
    {
        ::setrlimit(RLIMIT_FSIZE, &m_limit);
        std::signal(SIGXFSZ, m_handler);
    }
    FullDisk(const FullDisk&) = delete;

private:
    void (*m_handler)(int) = std::signal(SIGXFSZ, SIG_IGN);
    rlimit m_limit = {};
};
