// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "game/Component.h"
#include "game/ComponentUpdateTask.h"
#include "game/MinecraftInstance.h"
#include "game/PackProfile.h"
#include "kit/TemporaryData.h"
#include "kit/TestServices.h"
#include "meta/Index.h"
#include "meta/OneSixVersionFormat.h"
#include "net/HttpMetaCache.h"

#include <QJsonDocument>
#include <QJsonObject>
#include <QSignalSpy>

/// A data folder with one game instance, and the services that its launch uses. The test adds custom components, so the
/// launch profile needs no metadata service.
class TestGame
{
public:
    explicit TestGame(const QString& id = "test")
    {
        for (const char* setting : {"AutomaticJavaSwitch", "AutomaticJavaDownload", "LowMemWarning"})
            set(setting, false);
        set("MaxMemAlloc", 1024);
        for (const char* base : {"libraries", "meta"})
            m_cache.addBase(base, QDir(base).absolutePath());
        m_cache.addBase("java", QDir("cache/java").absolutePath());
        m_cache.addBase("asset_indexes", QDir("assets/indexes").absolutePath());
        m_cache.addBase("fmllibs", QDir("mods/minecraftforge/libs").absolutePath());
        m_services.m_metacache = &m_cache;

        QDir().mkpath("instances/" + id);
        open(id);
        m_instance->getPackProfile()->buildingFromScratch();
    }

    MinecraftInstance& instance() { return *m_instance; }
    PackProfile& components() { return *m_instance->getPackProfile(); }
    TestServices& services() { return m_services; }
    /// Sets a global setting.
    void set(const QString& id, const QVariant& value) { m_services.settings()->set(id, value); }
    /// The path of the data folder, or of a file in it.
    QString path(const QString& name = {}) const { return m_data.path(name); }

    /// Adds a component. `file` is its version file, in which a missing uid, name or version is filled in.
    void add(const QString& uid, QJsonObject file = {})
    {
        for (const auto& [key, value] : {std::pair("uid", uid), {"name", uid}, {"version", QString("1")}}) {
            if (!file.contains(QLatin1String(key)))
                file.insert(QLatin1String(key), value);
        }
        file.insert("formatVersion", 1);
        const auto version = OneSixVersionFormat::versionFileFromJson(QJsonDocument(file), uid + ".json", false);
        components().appendComponent(makeShared<Component>(&components(), uid, version));
        components().invalidateLaunchProfile();
    }

    /// Waits until the components are resolved. Returns the error, empty on success.
    QString waitForComponents()
    {
        if (const auto task = components().getCurrentTask())
            QSignalSpy(task.get(), &Task::finished).wait();
        return components().getCurrentTask() ? "They are still being resolved." : components().lastFailure();
    }

    QString resolve(Net::Mode mode)
    {
        components().resolve(mode);
        return waitForComponents();
    }

    /// Loads the instance anew, as after a restart of the launcher.
    void reopen()
    {
        const QString id = m_instance->id();
        m_instance.reset();
        open(id);
    }

    /// The factory that an `InstanceList` needs.
    static std::unique_ptr<BaseInstance> makeInstance(SettingsObject* globalSettings,
                                                      std::unique_ptr<SettingsObject> settings, const QString& root)
    {
        return std::make_unique<MinecraftInstance>(globalSettings, std::move(settings), root);
    }

private:
    void open(const QString& id)
    {
        m_indexes.push_back(std::make_unique<Meta::Index>());
        m_services.m_metadataIndex = m_indexes.back().get();
        const QString root = QDir("instances/" + id).absolutePath();
        auto settings = std::make_unique<INISettingsObject>(root + "/instance.cfg");
        m_instance = std::make_unique<MinecraftInstance>(m_services.settings(), std::move(settings), root);
    }

    TemporaryData m_data;
    TestServices m_services;
    HttpMetaCache m_cache{"metacache"};
    std::vector<std::unique_ptr<Meta::Index>> m_indexes; ///< older ones stay, as tasks may still use them
    std::unique_ptr<MinecraftInstance> m_instance;
};
