// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "kit/ListedPacks.h"
#include "kit/TestArchive.h"

#include <QJsonObject>
#include <QMap>
#include <QSize>

#include <functional>

class HttpServer;
class ModPlatforms;

/// Plays FTB, ATLauncher and Technic, whose modpacks have formats of their own. Each lists the `listedPacks()` with
/// logos and descriptions. All of these can be installed: with the mods Fabric API and Lantern Library, or from the old
/// FTB service with Forge on 1.7.10 or 1.12.2. Each also lists packs that a launcher must hide, or cannot install.
///
/// The paths are those of the real services, so a launcher can either be given `addresses()`, or have all its requests
/// sent to the server. To simulate a fault, script the server: the script takes precedence until `HttpServer::forget`.
class PackServices
{
public:
    /// From now on the server answers for these services, even after this object is destroyed. `platforms` must use the
    /// same server: FTB's service refers to CurseForge for one of the mods.
    PackServices(HttpServer& server, const ModPlatforms& platforms);

    /// Fields of `BuildConfig` that make a launcher use this server.
    QJsonObject addresses() const;

    inline static const QString legacyFtbCode = "isles"; ///< opens a private pack
    /// A pack with a message, optional mods of all kinds, and a choice of loader versions.
    inline static const QString atlPackWithChoices = "Crossroads";
    inline static const QString atlShareCode = "LANTERN"; ///< for `atlPackWithChoices`

    /// The pack's archive, as players download it from Technic's site.
    QByteArray technicArchive() const { return archiveOf(m_technicFiles); }

private:
    void offerFtb();
    void offerFtbPack(const ListedPack& pack, int index, const QJsonArray& files);
    QJsonArray offerFtbFiles();
    QJsonArray offerFtbArt(const ListedPack& pack);
    void offerLegacyFtb();
    void offerAtl();
    void offerAtlVersion(const ListedPack& pack, const ListedPack::Version& version);
    QJsonObject offerAtlMod(const QString& title, const QString& file, const QJsonObject& others = {});
    QJsonArray offerAtlChoices();
    void offerTechnic();
    void offerSolder();

    // These put content below the base address of a service, and return its URL on the server.
    QString offer(const QString& base, const QString& path, const QByteArray& content);
    QString offer(const QString& base, const QString& path, const QJsonObject& answer);
    QString offerPicture(const QString& base, const QString& path, const QString& name, const QSize& size);
    QString answerAt(const QString& base, const QString& path, const std::function<QByteArray()>& content);

    HttpServer& m_server;
    const QMap<QString, QByteArray> m_mods;
    QList<ArchivedEntry> m_technicFiles;
};
