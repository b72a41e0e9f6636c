// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "game/Component.h"
#include "meta/VersionFile.h"

#include <optional>

class MinecraftInstance;

/// What players have added to the components of a modpack's instance, or changed among them. The next version of the
/// pack brings a list of its own, which takes over from here what goes with it.
class AddedComponents
{
public:
    /// The installed version of the pack has brought these, besides the game itself.
    struct Pack
    {
        QStringList loaders; ///< their uids
        QStringList jarMods; ///< the names of their files, without the endings
    };

    /// Reads the list as it is on the disk.
    AddedComponents(MinecraftInstance& installed, Pack pack);
    ~AddedComponents();

    /// `addTo` looks for versions of these packages, as far as their lists are loaded.
    QStringList packages() const;

    /// `next` is the list of an instance in a staging folder, which also gets the files that belong to the components.
    void addTo(PackProfile& next);

    /// What does not go with the next version, for the player. Version files among that are copied beside their place.
    QStringList leftOut() const { return m_leftOut; }
    /// Of the installed version, whether or not the next one brings them again.
    QStringList obsoleteFiles() const { return m_obsoleteFiles; }

private:
    struct Entry
    {
        ComponentPtr component;
        QString file = {};         ///< that makes it custom, if it exists
        VersionFilePtr patch = {}; ///< what that says, or null
        bool isOfPack = false;
        bool isJarModOfPack = false;
    };

    Entry examine(const ComponentPtr& component);
    ComponentPtr replaceJarMod(const Entry& entry, const PackProfile& next, const QStringList& taken);
    ComponentPtr keep(const Entry& entry, PackProfile& next);
    std::optional<Component::Data> fit(const Entry& entry, const PackProfile& next) const;
    bool hasSameGame(const PackProfile& next) const;
    bool isMet(const Meta::Require& requirement, const PackProfile& next) const;
    QStringList filesOf(const Entry& entry) const;
    bool copyFiles(const Entry& entry, const PackProfile& next) const;
    void leaveOut(const Entry& entry, const PackProfile& next);

    MinecraftInstance& m_installed;
    Pack m_pack;
    const std::unique_ptr<PackProfile> m_list;
    QList<Entry> m_entries;
    QStringList m_leftOut;
    QStringList m_obsoleteFiles;
};
