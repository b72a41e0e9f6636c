// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/AtlPackList.h"
#include "ui/newinstance/PackFilterModel.h"

namespace Atl {

/// The packs of ATLauncher, but for private ones and its own.
class ListModel : public PackList<ATLauncher::IndexedPack>
{
    Q_OBJECT

public:
    explicit ListModel(QObject* parent);

protected:
    void fetch() override;
    PackLook lookOf(int row) const override;
};

class FilterModel : public PackFilter<ATLauncher::IndexedPack>
{
    Q_OBJECT

public:
    explicit FilterModel(QObject* parent);
};

} // namespace Atl
