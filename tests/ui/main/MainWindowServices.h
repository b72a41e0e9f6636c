// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "accounts/AccountList.h"
#include "appearance/IconList.h"
#include "appearance/ThemeManager.h"
#include "core/FileSystem.h"
#include "instances/InstanceList.h"
#include "kit/TestGame.h"

/// All services that the main window uses, in a data folder of their own.
class MainWindowServices : public TestServices
{
public:
    // The constructor body runs after the members below are built, so the lists already exist when
    // the settings are filled in and the service pointers are set.
    MainWindowServices()
    {
        for (const char* id : {"AutomaticJavaSwitch", "AutomaticJavaDownload"})
            settings()->set(id, false);
        settings()->set("InstRenamingMode", "PhysicalDir");
        for (const auto& [id, folder] :
             {std::pair("InstanceDir", "instances"), {"CentralModsDir", "mods"}, {"SkinsDir", "skins"}})
            settings()->set(id, m_data.path(folder));
        // Both bases share one cache folder inside the data folder.
        for (const char* base : {"feed", "general"})
            m_cache.addBase(base, m_data.path("cache"));

        // These pointers lead to members of this object, so what uses the services must be gone
        // before this object is destroyed.
        m_icons = &m_iconList;
        m_themeManager = &m_themes;
        m_instances = &m_instanceList;
        m_accounts = &m_accountList;
        m_metadataIndex = &m_index;
        m_metacache = &m_cache;
    }

    /// The path of the data folder, or of a file in it.
    QString path(const QString& name = {}) const { return m_data.path(name); }

    // Writes a minimal configuration for each id, which serves as both folder name and display
    // name, and then has the list read the folder again. Without the reload, getInstanceById would
    // not find the new instances.
    void addInstances(const QStringList& ids)
    {
        for (const QString& id : ids)
            FS::write(path("instances/" + id + "/instance.cfg"), "InstanceType=OneSix\nname=" + id.toUtf8() + '\n');
        m_instanceList.loadList();
    }

    MinecraftAccount::Ptr addAccount(const QString& player)
    {
        const MinecraftAccount::Ptr account = MinecraftAccount::createOffline(player);
        m_accountList.addAccount(account);
        return account;
    }

private:
    // Stays the first member, because the icon and instance lists below take their paths from it
    // while they are constructed, and it is destroyed after them.
    TemporaryData m_data;
    ThemeManager m_themes;
    IconList m_iconList{{":/icons/bellweir/scalable/instances/"}, m_data.path("icons")};
    HttpMetaCache m_cache{"metacache"};
    Meta::Index m_index;
    InstanceList m_instanceList{settings(), m_data.path("instances"), nullptr, &TestGame::makeInstance};
    AccountList m_accountList;
};
