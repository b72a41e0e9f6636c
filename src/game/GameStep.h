// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "game/MinecraftInstance.h"
#include "launch/LaunchTask.h"

/// A launch step that works on the game instance being launched.
class GameStep : public LaunchStep
{
    Q_OBJECT

public:
    explicit GameStep(LaunchTask* parent)
        : LaunchStep(parent), m_instance(static_cast<MinecraftInstance*>(parent->instance()))
    {
    }

protected:
    MinecraftInstance* const m_instance;
};
