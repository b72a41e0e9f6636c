// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "instances/InstanceList.h"
#include "instances/InstanceTask.h"
#include "kit/FileListing.h"
#include "kit/HttpServer.h"
#include "kit/MetadataTree.h"
#include "kit/TestArchive.h"
#include "kit/TestGame.h"
#include "modpacks/PackPlayer.h"
#include "tasks/RunToEnd.h"

#include <QRegularExpression>

/// A launcher that installs modpacks. All its requests go to one server, which the test scripts. That server already
/// has the files of some games, such as "1.20.1", and a version "1" of each mod loader.
class PackInstallation
{
public:
    PackInstallation()
    {
        for (const char* base : {"ATLauncherPacks", "FTBPacks", "TechnicPacks", "general"})
            services().m_metacache->addBase(base, QDir("cache").filePath(base));
        services().m_network.m_internet = &m_server;
        services().m_instances = &m_instances;
        PackQuestions::setCurrent(std::make_unique<AnswersAboutPacks>(m_player));
        InstanceQuestions::setCurrent(std::make_unique<AnswersAboutInstances>(m_player));
        m_game.set("NumberOfManualRetries", 0);

        const auto jar = [this](const QString& name) {
            const QString path = "/x/" + name + "/1/" + name + "-1.jar";
            m_server.on(path.toUtf8(), Answer(archiveOf({})));
            return QJsonObject{{"name", "x:" + name + ":1"}, {"url", m_server.url("").toString()}};
        };
        m_server.on("/assets", Answer("{}"));
        const QJsonObject assets{
            {"id", "1"}, {"url", m_server.url("/assets").toString()}, {"sha1", ""}, {"size", 2}, {"totalSize", 0}};
        for (const char* version : {"1.19.4", "1.20.1", "1.21.4"})
            m_metadata.add("net.minecraft", version, {{"mainJar", jar("game")}, {"assetIndex", assets}});
        for (const char* loader :
             {"net.minecraftforge", "net.neoforged", "net.fabricmc.fabric-loader", "org.quiltmc.quilt-loader"})
            m_metadata.add(loader, "1", {{"libraries", QJsonArray{jar(loader)}}});
        m_game.set("MetaURLOverride", m_metadata.serve(m_server).toString());
        m_instances.loadList();
    }
    ~PackInstallation()
    {
        PackQuestions::setCurrent(nullptr);
        InstanceQuestions::setCurrent(nullptr);
    }

    PackPlayer& player() { return m_player; }
    HttpServer& server() { return m_server; }
    TestServices& services() { return m_game.services(); }

    /// Offers another version of a component.
    void offer(const QString& uid, const QString& version, const QJsonObject& members)
    {
        m_metadata.add(uid, version, members);
        m_metadata.serve(m_server);
    }

    std::unique_ptr<Task> wrap(InstanceTask* installer)
    {
        return m_instances.wrapInstanceTask(std::unique_ptr<InstanceTask>(installer));
    }
    /// Returns the reason of a failure, or an empty text.
    QString install(InstanceTask* installer)
    {
        const auto task = wrap(installer);
        runToEnd(*task);
        m_instances.loadList();
        return task->failReason();
    }

    /// Null if there is no instance of this name.
    MinecraftInstance* installed(const QString& name)
    {
        for (int row = 0; row < m_instances.count(); ++row) {
            if (m_instances.at(row)->name() == name)
                return qobject_cast<MinecraftInstance*>(m_instances.at(row));
        }
        return nullptr;
    }

private:
    PackPlayer m_player;
    HttpServer m_server;
    MetadataTree m_metadata;
    TestGame m_game{"other"};
    InstanceList m_instances{m_game.services().settings(), "instances", nullptr, &TestGame::makeInstance};
};

/// The instance's components, such as "net.minecraft 1.20.1 important, net.fabricmc.fabric-loader 1, custom.jarmod ".
inline QString componentsOf(const MinecraftInstance& instance)
{
    QStringList components;
    const auto saved = QJsonDocument::fromJson(contentOf(instance.instanceRoot() + "/bwr-pack.json").toUtf8());
    for (const QJsonValue component : saved["components"].toArray())
        components += component["uid"].toString() + ' ' + component["version"].toString() +
                      (component["important"].toBool() ? " important" : "");
    static const QRegularExpression id("\\.[0-9a-f-]{36}");
    return components.join(", ").remove(id);
}

/// The pack that the instance belongs to: service, id and name of the pack, id and name of its version.
inline QString packOf(const MinecraftInstance& instance)
{
    return QStringList{instance.getManagedPackType(), instance.getManagedPackID(), instance.getManagedPackName(),
                       instance.getManagedPackVersionID(), instance.getManagedPackVersionName()}
        .join(", ");
}
