// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/download/ResourceModel.h"

// Turns the player's filter and the instance's loaders into search requests, and then checks the
// results against them. The private helpers settle which loaders and game versions count, so that
// requests and checks agree. The instance is held by reference and must outlive the model.
class MinecraftInstance;

namespace ResourceDownload {

/// The mods that fit an instance and the player's filter.
class ModModel : public ResourceModel
{
    Q_OBJECT

public:
    ModModel(MinecraftInstance& instance, ModPlatform::ResourceProvider provider);

    bool checkVersionFilters(const ModPlatform::IndexedVersion& version) const override;
    ModPlatform::VersionCriteria createVersionCriteria() const override;

protected:
    ResourceAPI::SearchArgs createSearchArguments() override;
    ResourceAPI::VersionSearchArgs createVersionsArguments(const ModPlatform::IndexedPack::Ptr& pack) const override;
    bool checkFilters(const ModPlatform::IndexedPack& pack) const override;

private:
    std::optional<ModPlatform::ModLoaderTypes> wantedLoaders() const;
    std::optional<QList<Version>> wantedGameVersions() const;

    const MinecraftInstance& m_instance;
    // Read once at construction, whereas `createVersionCriteria()` asks the instance each time.
    const std::optional<ModPlatform::ModLoaderTypes> m_instanceLoaders;
};

} // namespace ResourceDownload
