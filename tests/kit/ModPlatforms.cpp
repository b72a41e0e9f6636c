// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/ModPlatforms.h"

#include "kit/CurseForgeService.h"
#include "kit/ModrinthService.h"

ModPlatforms::ModPlatforms(HttpServer& server)
{
    const QList<OfferedProject> projects = offeredProjects();
    for (const OfferedProject& project : projects) {
        for (const OfferedVersion& version : project.versions) {
            for (const OfferedFile& file : version.files)
                m_files.insert(file.name, file.content);
        }
    }

    const auto answerBelow = [&server](const QByteArray& beginning, const std::shared_ptr<PlatformService>& service) {
        server.answerBelow(beginning, [service](const HttpRequest& request) { return service->answer(request); });
    };
    answerBelow("/v1/", std::make_shared<CurseForgeService>(server, projects));
    answerBelow("/v2/", std::make_shared<ModrinthService>(server, projects));

    const QString curseForge = server.url("", CurseForgeService::host).toString();
    const QString modrinth = server.url("", ModrinthService::host).toString();
    m_addresses = {{"flameAPIKey", QString(curseForgeKey)},
                   {"flameAPIBaseURL", curseForge + "/v1"},
                   {"flameSiteBaseURL", curseForge},
                   {"flameCDNHost", CurseForgeService::host},
                   {"modrinthProductionURL", modrinth + "/v2"},
                   {"modrinthSiteBaseURL", modrinth},
                   {"modrinthCDNHost", ModrinthService::host}};
}
