// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "resources/ParseTask.h"

class Mod;

/// Reads the file of a mod into another `Mod`. A file that says nothing gives empty details.
class LocalModParseTask : public ParseTask
{
    Q_OBJECT

public:
    explicit LocalModParseTask(const Mod& mod);

    void applyTo(Resource& shown) override;
};
