// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/download/ResourceModel.h"
#include "ui/download/SearchFilter.h"

class BaseInstance;
class MinecraftInstance;

namespace ResourceDownload {

/// Mods that fit an instance and what the player has set in the filter panel.
class ModModel : public ResourceModel
{
    Q_OBJECT

public:
    /// The instance is a `MinecraftInstance`.
    ModModel(BaseInstance& instance, ModPlatform::ResourceProvider provider);

    /// The panel goes on to change it.
    void attachFilter(std::shared_ptr<const SearchFilter> filter) { m_filter = std::move(filter); }

    QVariant getInstalledPackVersion(const ModPlatform::IndexedPack& pack) const override;
    bool isPackInstalled(const ModPlatform::IndexedPack& pack) const override;
    bool checkVersionFilters(const ModPlatform::IndexedVersion& version) const override;

private:
    MinecraftInstance& m_instance;
    std::shared_ptr<const SearchFilter> m_filter;
};

} // namespace ResourceDownload
