// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "accounts/MinecraftAccount.h"
#include "core/LaunchMode.h"

#include <memory>

class BaseInstance;
struct MinecraftTarget;

/// Which instance to launch and how. Everything but the instance may be left out.
struct LaunchRequest
{
    BaseInstance* instance;
    LaunchMode mode = LaunchMode::Normal;
    std::shared_ptr<MinecraftTarget> target = {};
    MinecraftAccount::Ptr account = {};
    QString offlineName = {};
};
