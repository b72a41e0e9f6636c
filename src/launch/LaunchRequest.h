// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/LaunchMode.h"
#include "tasks/SharedQObjectPtr.h"

#include <QPointer>

#include <memory>

class BaseInstance;
class MinecraftAccount;
struct MinecraftTarget;

/// Which instance to launch and how, for `AppServices::launch`. Everything but the instance may be left out.
struct LaunchRequest
{
    QPointer<BaseInstance> instance = {};
    LaunchMode mode = LaunchMode::Normal;
    std::shared_ptr<MinecraftTarget> target = {};      ///< the server or world that the game joins at once
    shared_qobject_ptr<MinecraftAccount> account = {}; ///< null: the instance's or default one, or the player is asked
    QString offlineName = {};                          ///< empty: the player is asked where a name is needed
};
