// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "resources/DataPack.h"

/// Looks like a data pack, but its formats count differently.
class ResourcePack : public DataPack
{
    Q_OBJECT

public:
    using DataPack::DataPack;

    const PackFormats& mappings() const override { return resourcePackFormats(); }
};
