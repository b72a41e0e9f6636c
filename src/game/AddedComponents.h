// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "game/Component.h"
#include "meta/VersionFile.h"

#include <optional>

class MinecraftInstance;

/// The components that players have added to a modpack's instance, or changed. When the pack is updated, `addTo` copies
/// the compatible ones into the next version.
class AddedComponents
{
public:
    /// The components of the installed pack version, besides the game itself.
    struct Pack
    {
        QStringList loaders; ///< their uids
        QStringList jarMods; ///< their file names without suffix
    };

    /// Reads the list of components from the disk.
    AddedComponents(MinecraftInstance& installed, Pack pack);
    ~AddedComponents();

    /// The packages whose version lists should be loaded before `addTo`, which chooses versions from them.
    QStringList packages() const;

    /// Adds the components to `next`, the list of an instance in a staging folder, and copies their files there.
    void addTo(PackProfile& next);

    /// The names of incompatible components, for the player. Their version files are kept with the suffix ".old".
    QStringList skippedComponents() const { return m_skippedComponents; }
    /// Files of the installed version that have to be deleted, even if the next version contains them again.
    QStringList obsoleteFiles() const { return m_obsoleteFiles; }

private:
    struct Entry
    {
        ComponentPtr component;
        QString file = {};         ///< the path of the version file, which only custom components have
        VersionFilePtr patch = {}; ///< the content of that file, or null
        bool isOfPack = false;
        bool isJarModOfPack = false;
    };

    Entry classifyComponent(const ComponentPtr& component);
    ComponentPtr replaceJarMod(const Entry& entry, const PackProfile& next, const QStringList& taken);
    ComponentPtr keep(const Entry& entry, PackProfile& next);
    std::optional<Component::Data> findCompatibleData(const Entry& entry, const PackProfile& next) const;
    bool hasSameGame(const PackProfile& next) const;
    bool isMet(const Meta::Require& requirement, const PackProfile& next) const;
    QStringList filesOf(const Entry& entry) const;
    bool copyFiles(const Entry& entry, const PackProfile& next) const;
    void backUpSkippedComponent(const Entry& entry, const PackProfile& next);

    MinecraftInstance& m_installed;
    Pack m_pack;
    const std::unique_ptr<PackProfile> m_list;
    QList<Entry> m_entries;
    QStringList m_skippedComponents;
    QStringList m_obsoleteFiles;
};
