// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <unistd.h>

/// While this object exists, write protection also applies to a test that runs as root. Files that the test is to
/// change must be created during that time.
class OrdinaryUser
{
public:
    OrdinaryUser()
    {
        if (::geteuid() == 0)
            m_isRoot = ::seteuid(65534) == 0;
    }
    ~OrdinaryUser()
    {
        if (m_isRoot && ::seteuid(0) != 0)
            ::_exit(1);
    }
    OrdinaryUser(const OrdinaryUser&) = delete;

private:
    bool m_isRoot = false;
};
