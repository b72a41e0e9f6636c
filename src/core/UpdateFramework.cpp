// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/UpdateFramework.h"

std::unique_ptr<UpdateFramework> UpdateFramework::system()
{
    return nullptr; // on Linux, packages are updated by their manager
}
