// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "kit/TestArchive.h"

#include <QJsonObject>
#include <QMap>

class HttpServer;
class ModPlatforms;

/// Plays the services whose modpacks have formats of their own. Each offers one small pack, "Lantern Isles", with the
/// mods Fabric API and Lantern Library for 1.20.1; the pack of the old FTB service is for Forge on 1.7.10. For a fault,
/// script the server: that goes before what is answered here.
///
/// The paths are those of the real services, so that it does not matter whether a launcher gets its addresses from here
/// or has all of the internet on the server.
class PackServices
{
public:
    /// The platforms are on the same server. The FTB service sends the launcher to CurseForge for one of the mods.
    PackServices(HttpServer& server, const ModPlatforms& platforms);

    /// Points a launcher here: fields of `BuildConfig`.
    QJsonObject addresses() const;

    // Names of the pack.
    static constexpr int ftbPack = 101;
    static constexpr int ftbVersion = 1001;
    inline static const QString legacyFtbCode = "isles"; ///< of a private pack
    inline static const QString atlShareCode = "LANTERN";
    inline static const QString solderPack = "lantern-isles";

    /// Where the Solder service is. There is none for all packs; each pack names its own.
    QString solder() const;
    /// The pack as players get it from the site of Technic.
    QByteArray technicArchive() const { return archiveOf(m_technicFiles); }

private:
    void offerFtb();
    void offerLegacyFtb();
    void offerAtl();
    void offerSolder();

    /// Below the path of a service. Returns the address.
    QString offer(const QString& base, const QString& path, const QByteArray& content);

    HttpServer& m_server;
    const QMap<QString, QByteArray> m_mods;
    QList<ArchivedEntry> m_technicFiles;
};
