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

/// Plays the services whose modpacks have formats of their own. All list the same dozen, `listedPacks()`, with logos
/// and descriptions, and each pack can be installed: with the mods Fabric API and Lantern Library, or from the old FTB
/// service with Forge on 1.7.10 or 1.12.2. Beside them stand a few that a launcher leaves out, or cannot install.
///
/// The paths are those of the real services, so that it does not matter whether a launcher gets its addresses from here
/// or has all of the internet on the server. For a fault, script the server: that goes before what is answered here,
/// until the server forgets it.
class PackServices
{
public:
    /// From now on the server answers for these services, also without this object. The platforms are on the same
    /// server: FTB's service sends the launcher to CurseForge for one of the mods.
    PackServices(HttpServer& server, const ModPlatforms& platforms);

    /// Points a launcher here: fields of `BuildConfig`.
    QJsonObject addresses() const;

    inline static const QString legacyFtbCode = "isles"; ///< of a private pack
    /// Tells something, has mods of all kinds to choose from, and lets the player choose the version of the loader.
    inline static const QString atlPackWithChoices = "Crossroads";
    inline static const QString atlShareCode = "LANTERN"; ///< for that pack

    /// The pack as players get it from the site of Technic.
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

    // Below the path of a service. These return the address.
    QString offer(const QString& base, const QString& path, const QByteArray& content);
    QString offer(const QString& base, const QString& path, const QJsonObject& answer);
    QString offerPicture(const QString& base, const QString& path, const QString& name, const QSize& size);
    QString answerAt(const QString& base, const QString& path, const std::function<QByteArray()>& content);

    HttpServer& m_server;
    const QMap<QString, QByteArray> m_mods;
    QList<ArchivedEntry> m_technicFiles;
};
