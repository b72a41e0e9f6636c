// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/ModPlatforms.h"

#include "core/BuildConfig.h"
#include "kit/CurseForgeService.h"
#include "kit/ModrinthService.h"
#include "kit/OfferedPacks.h"

// Sets up both platforms on one server. It first works out the addresses, telling the platforms
// apart by host name, then completes the list of projects with packs, indexes the files by name,
// and finally hands the same addresses and projects to a service for each platform. The order
// matters, as each step uses the results of those before.
ModPlatforms::ModPlatforms(HttpServer& server, Sites sites) : m_server(server)
{
    const QString curseForge = server.url("", CurseForgeService::host).toString();
    const QString modrinth = server.url("", ModrinthService::host).toString();
    // Only browsers open the former site, and they resolve all names below "localhost" to this machine.
    const QString formerCurseForge = server.url("", "minecraft.localhost").toString();
    const bool areOwn = sites == OwnSites;
    m_addresses = {{"flameAPIKey", QString(curseForgeKey)},
                   {"flameAPIBaseURL", curseForge + "/v1"},
                   {"flameSiteBaseURL", areOwn ? curseForge : BuildConfig.flameSiteBaseURL},
                   {"flameFormerSiteBaseURL", areOwn ? formerCurseForge : BuildConfig.flameFormerSiteBaseURL},
                   {"flameCDNHost", CurseForgeService::host},
                   {"modrinthProductionURL", modrinth + "/v2"},
                   {"modrinthSiteBaseURL", areOwn ? modrinth : BuildConfig.modrinthSiteBaseURL},
                   {"modrinthCDNHost", ModrinthService::host}};

    QList<OfferedProject> projects = offeredProjects();
    // Gets the list itself and may change it, so it has to run before the files are collected and
    // the services are created.
    makePacks(projects, server);
    for (const OfferedProject& project : std::as_const(projects)) {
        for (const OfferedVersion& version : project.versions) {
            for (const OfferedFile& file : version.files)
                m_files.insert(file.name, file.content);
        }
    }

    // The handler holds a share of the service, which therefore lives as long as the server keeps
    // the handler, not just as long as this object.
    const auto answerBelow = [&server](const QByteArray& beginning, const std::shared_ptr<PlatformService>& service) {
        server.answerBelow(beginning, [service](const HttpRequest& request) { return service->answer(request); });
    };
    answerBelow("/v1/", std::make_shared<CurseForgeService>(server, m_addresses, projects));
    answerBelow("/v2/", std::make_shared<ModrinthService>(server, m_addresses, projects));
}
