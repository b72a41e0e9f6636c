// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/FtbRecords.h"
#include "ui/newinstance/PackFilterModel.h"

namespace Ftb {

/// The packs of the FTB service. Its list only contains ids, so the packs are requested one after the other. Loading
/// ends at the first request that fails.
class ListModel : public PackList<FTB::Modpack>
{
    Q_OBJECT

public:
    explicit ListModel(QObject* parent);

protected:
    void fetch() override;
    PackInfo packInfo(int row) const override;

private:
    void fetchPacks(QList<int> ids);
    void addPack(const FTB::Modpack& pack);
};

class FilterModel : public PackFilter<FTB::Modpack>
{
    Q_OBJECT

public:
    explicit FilterModel(QObject* parent);
};

} // namespace Ftb
