// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/UpdateFramework.h"

std::unique_ptr<UpdateFramework> UpdateFramework::system()
{
    return nullptr; // on Linux, the package manager updates the launcher
}
