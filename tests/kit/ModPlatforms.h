// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "kit/OfferedProjects.h"
#include "kit/TestServices.h"

#include <QJsonObject>
#include <QMap>

class HttpServer;

/// Plays CurseForge and Modrinth from one list of projects, `offeredProjects()`. Their files are real ones, so digests
/// and fingerprints fit. For a fault, script the server: that goes before what is answered here, until the server
/// forgets it.
class ModPlatforms
{
public:
    /// Without it CurseForge answers 403.
    inline static const QByteArray curseForgeKey = "flame-secret";

    /// Where the pages of the projects are, to which links lead: on the sites that this process knows, or, for a
    /// launcher that gets its addresses from here, on the server.
    enum Sites { KnownSites, OwnSites };

    /// From now on the server answers below "/v1/" as CurseForge and below "/v2/" as Modrinth, also without this
    /// object.
    explicit ModPlatforms(HttpServer& server, Sites sites = KnownSites);

    /// From now on these reach the server as the internet, and have the key of CurseForge.
    void serve(TestServices& services) const
    {
        services.m_network.m_internet = &m_server;
        services.m_capabilities = AppServices::SupportsFlame;
        services.m_flameKey = curseForgeKey;
    }

    /// All files on offer by their names, such as "copper-lanterns-1.4.0+forge.jar" and "lantern-lib-fabric-2.0.0.jar".
    const QMap<QString, QByteArray>& files() const { return m_files; }

    /// Points a launcher here: fields of `BuildConfig`. Each platform has a host name of its own.
    QJsonObject addresses() const { return m_addresses; }

private:
    const HttpServer& m_server;
    QMap<QString, QByteArray> m_files;
    QJsonObject m_addresses;
};
