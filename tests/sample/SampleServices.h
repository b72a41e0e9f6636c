// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "kit/FtbAppFolder.h"
#include "kit/ImageHost.h"
#include "kit/MetadataTree.h"
#include "kit/ModPlatforms.h"
#include "kit/OfficialPack.h"
#include "kit/PackServices.h"
#include "kit/SignInServer.h"
#include "kit/SkinServices.h"
#include "kit/StatusServer.h"

/// Local stand-ins for all services that a launcher uses: several versions of the game with their mod loaders, a
/// Microsoft sign-in for the player "Steve", the platforms for mods and modpacks, and a host for screenshots. The game
/// is `SampleGame`, which shows how it was started.
class SampleServices
{
public:
    /// `gameJar` is "SampleGame.jar", in the folder of the sample's other jars. `gameArguments` are added to the usual
    /// arguments of the game.
    explicit SampleServices(const QString& gameJar, const QString& gameArguments = {});

    /// Adds the community's site with all its services, and a French translation of some texts.
    void offerSite();
    /// Leaves the codes unconfirmed that the launcher shows for signing in, so that only the browser works.
    void ignoreCodes() { m_server.offerCode("https://www.microsoft.com/link", 900); }
    /// Publishes the second version of the official pack.
    void updatePack() { m_pack->publishNext(); }

    /// The content of the file that TARNWICKLAUNCHER_SERVICES names, with the addresses of these services.
    QByteArray addresses() const;
    /// Fills the caches in a launcher's data folder, so that these versions of the game can be played with an offline
    /// account.
    void fillCache(const QString& dataFolder, const QStringList& versions) const;
    /// Fills a folder with instances of the FTB App.
    void makeFtbApp(const QString& folder) const { makeFtbAppFolder(folder, m_modPlatforms.files()); }
    /// The address that players of another launcher enter.
    QString metadataServer() const { return m_server.url("/meta/").toString(); }
    /// The address of Modrinth's site.
    QString modrinth() const { return m_modPlatforms.addresses()["modrinthSiteBaseURL"].toString(); }
    /// The addresses of modpacks to import, by platform.
    QMap<QString, QString> packs() const { return m_packs; }
    /// The archive of "Lantern Trails 1.1" for Modrinth.
    QByteArray modpack() const { return m_modPlatforms.files()["lantern-trails-1.1.mrpack"]; }
    /// The addresses of two game servers. The second one never answers.
    QStringList gameServers() const { return {m_gameServer.address(), m_silentServer.address()}; }

private:
    void offerJava();
    void offerGame(const QString& gameArguments);
    void offerLanguage();
    void offerNews();
    void offerPacks();
    QJsonObject offer(const QByteArray& path, const QByteArray& content);

    const QString m_jarFolder;
    const QByteArray m_gameJar;
    SignInServer m_server;
    MetadataTree m_metadata;
    const ModPlatforms m_modPlatforms{m_server, ModPlatforms::OwnSites};
    const PackServices m_packServices{m_server, m_modPlatforms};
    const StatusServer m_gameServer{{StatusServer::withPlayers(7)}};
    const StatusServer m_silentServer{{}, StatusServer::Hold};
    const ImageHost m_imageHost{m_server};
    const SkinServices m_skins{m_server};
    std::unique_ptr<OfficialPack> m_pack;
    QJsonObject m_siteAddresses;
    QMap<QString, QString> m_packs;
};
