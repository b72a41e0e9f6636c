// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "kit/OfferedProjects.h"
#include "kit/TestServices.h"

#include <QJsonObject>
#include <QMap>

class HttpServer;

/// Plays CurseForge and Modrinth with one list of projects, `offeredProjects()`. Their files are real, so digests and
/// fingerprints match. To simulate a fault, script the server: the script takes precedence until `HttpServer::forget`.
class ModPlatforms
{
public:
    /// CurseForge answers requests without this key with 403.
    inline static const QByteArray curseForgeKey = "flame-secret";

    /// Where links to projects lead: to the sites in this process's `BuildConfig`, or to the server, for a launcher
    /// that is given `addresses()`.
    enum Sites { KnownSites, OwnSites };

    /// From now on the server answers below "/v1/" as CurseForge and below "/v2/" as Modrinth, even after this object
    /// is destroyed.
    explicit ModPlatforms(HttpServer& server, Sites sites = KnownSites);

    /// Sends all requests for the internet to the server, and sets the CurseForge key.
    void serve(TestServices& services) const
    {
        services.m_network.m_internet = &m_server;
        services.m_capabilities = AppServices::SupportsFlame;
        services.m_flameKey = curseForgeKey;
    }

    /// All files on offer by their names, such as "copper-lanterns-1.4.0+forge.jar" and "lantern-lib-fabric-2.0.0.jar".
    const QMap<QString, QByteArray>& files() const { return m_files; }

    /// Fields of `BuildConfig` that make a launcher use this server. Each platform has a host name of its own.
    QJsonObject addresses() const { return m_addresses; }

private:
    const HttpServer& m_server;
    QMap<QString, QByteArray> m_files;
    QJsonObject m_addresses;
};
