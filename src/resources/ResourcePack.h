// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "resources/DataPack.h"

/// A resource pack. Its structure is that of a data pack, but the format numbers are others.
class ResourcePack : public DataPack
{
    Q_OBJECT

public:
    using DataPack::DataPack;

    const PackFormats& mappings() const override { return resourcePackFormats(); }
};
