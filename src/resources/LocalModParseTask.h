// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "resources/ParseTask.h"

class Mod;

/// Reads a mod's file into another `Mod`. The details are empty for a file without metadata.
class LocalModParseTask : public ParseTask
{
    Q_OBJECT

public:
    explicit LocalModParseTask(const Mod& mod);

    void applyTo(Resource& shown) override;
};
