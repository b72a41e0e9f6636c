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

/// What a launcher finds on the internet, on this machine: a few versions of the game with their mod loaders, whose
/// game is a small program that tells how it was started, a Microsoft sign-in that lets the player "Steve" in, the
/// platforms for mods and modpacks, and a host for screenshots.
class SampleServices
{
public:
    /// `gameJar` is "SampleGame.jar", beside the other jars of the sample. The game gets `gameArguments` behind those
    /// of a real one.
    explicit SampleServices(const QString& gameJar, const QString& gameArguments = {});

    /// The launcher gets a community, with all that it asks of the community's site, and some texts in French.
    void offerSite();
    /// Nobody enters the codes that the launcher shows for signing in. The browser is left.
    void ignoreCodes() { m_server.offerCode("https://www.microsoft.com/link", 900); }
    /// Publishes the second version of the official pack.
    void updatePack() { m_pack->publishNext(); }

    /// Points a launcher here: the text of the file that TARNWICKLAUNCHER_SERVICES names.
    QByteArray addresses() const;
    /// Puts into a launcher's data folder what it would have fetched for these versions of the game, so that they can
    /// be played with an offline account.
    void fillCache(const QString& dataFolder, const QStringList& versions) const;
    /// Fills the folder as the FTB App keeps its instances.
    void makeFtbApp(const QString& folder) const { makeFtbAppFolder(folder, m_modPlatforms.files()); }
    /// What players enter who have another launcher.
    QString metadataServer() const { return m_server.url("/meta/").toString(); }
    /// The site of that mod platform.
    QString modrinth() const { return m_modPlatforms.addresses()["modrinthSiteBaseURL"].toString(); }
    /// Of modpacks that can be imported, by their kinds.
    QMap<QString, QString> packs() const { return m_packs; }
    /// The archive for Modrinth.
    QByteArray modpack() const { return m_modPlatforms.files()["lantern-trails-1.1.mrpack"]; }
    /// Of two game servers. The second one never answers.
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
