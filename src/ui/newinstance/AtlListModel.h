// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/AtlPackList.h"
#include "ui/newinstance/PackFilterModel.h"

namespace Atl {

/// The public packs of ATLauncher, without its system packs.
class ListModel : public PackList<ATLauncher::IndexedPack>
{
    Q_OBJECT

public:
    explicit ListModel(QObject* parent);

protected:
    void fetch() override;
    PackInfo packInfo(int row) const override;
};

class FilterModel : public PackFilter<ATLauncher::IndexedPack>
{
    Q_OBJECT

public:
    explicit FilterModel(QObject* parent);
};

} // namespace Atl
