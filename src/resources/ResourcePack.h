// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "resources/DataPack.h"

/// A resource pack. Has the structure of a data pack, but its own format numbers.
class ResourcePack : public DataPack
{
    Q_OBJECT

public:
    using DataPack::DataPack;

    const PackFormats& mappings() const override { return resourcePackFormats(); }
};
