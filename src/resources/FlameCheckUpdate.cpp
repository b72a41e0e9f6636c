// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/FlameCheckUpdate.h"

#include "modplatform/FlameAPI.h"
#include "modplatform/FlameMod.h"
#include "resources/Resource.h"

#include <QJsonArray>

using ModPlatform::ResourceProvider;
using Net::JsonRequest;

// Looks for newer files on CurseForge in two rounds of requests. The first asks for the versions
// of each installed resource, and `findUpdate` sorts each answer into an update, a blocked file or
// a report that nothing fits. The callback of that round starts the second, which fetches the
// changelogs and the pages of the blocked projects, and then finishes the task. Requests in the
// first round must keep the order of `m_installed`, because failures are matched to resources by
// index.
void FlameCheckUpdate::executeTask()
{
    setStatus(tr("Preparing resources for CurseForge..."));
    QList<JsonRequest::Ptr> requests;
    for (const Installed& installed : std::as_const(m_installed))
        requests.append(createVersionsRequest(installed));
    runAll("Get latest versions", requests, [this](const QStringList& failures) {
        // An empty text marks a request that succeeded: with "", "timeout", "" only the second
        // resource is reported. The others still go on to the next round.
        for (qsizetype i = 0; i < failures.size(); ++i) {
            if (!failures[i].isEmpty())
                report(m_installed[i], failures[i]);
        }
        requestDetails();
    });
}

JsonRequest::Ptr FlameCheckUpdate::createVersionsRequest(const Installed& installed)
{
    const auto request = ResourceAPI::of(ResourceProvider::CurseForge)
                             .getVersions({.pack = createPack(installed), .mcVersions = m_gameVersions});
    // Captures a raw pointer, as a shared one held by the request's own connection would keep the
    // request alive. `installed` is copied, because the reference may be gone when the answer
    // comes.
    connect(request.get(), &Task::succeeded, this,
            [this, installed, asked = request.get()] { findUpdate(installed, asked->takeAnswer()); });
    return request;
}

void FlameCheckUpdate::findUpdate(const Installed& installed, const QJsonDocument& answer)
{
    setStatus(tr("Parsing the API response from CurseForge for '%1'...").arg(installed.resource->name()));
    ModPlatform::IndexedPack project;
    FlameMod::loadIndexedPackVersions(project, ResourceAPI::entriesOf(answer));

    const ModPlatform::VersionCriteria criteria = createVersionCriteria(installed);
    const auto newest = chooseVersion(project.versions, criteria);
    if (!newest) {
        reportNoValidVersion(installed);
        return;
    }
    // `criteria.installed` is dereferenced unchecked, so `createVersionCriteria` must have set it.
    const bool isThere = isSameVersion(*newest, *criteria.installed);
    // A file without a URL is blocked only if it differs from the installed one. The last argument
    // of `addNewest` is true only for a different file that has a hash.
    if (!isThere && newest->downloadUrl.isEmpty())
        m_blocked.append({installed, newest->fileId.toString()});
    else
        addNewest(installed, *newest, !isThere && !newest->hash.isEmpty());
}

/// Requests the changelogs, and the pages of files that only players may download.
void FlameCheckUpdate::requestDetails()
{
    setStatus(tr("Requesting changelogs from CurseForge..."));
    QList<JsonRequest::Ptr> requests;
    if (!m_blocked.isEmpty())
        requests.append(createBlockedProjectsRequest());
    for (qsizetype i = 0; i < m_updates.size(); ++i)
        requests.append(createChangelogRequest(i));
    // Failures are ignored here: a changelog that cannot be fetched is just not filled in, and the
    // request for blocked projects reports its own failure.
    runAll("Get changelogs", requests, [this](const QStringList&) { finish(); });
}

JsonRequest::Ptr FlameCheckUpdate::createChangelogRequest(qsizetype update)
{
    const ModPlatform::IndexedVersion& version = m_updates[update].download->version();
    const auto request = FlameAPI::requestModFileChangelog(version.projectId.toInt(), version.fileId.toInt());
    // Keeps the index and not a reference, so entries of `m_updates` must not be moved or removed
    // until the answers are in.
    connect(request.get(), &Task::succeeded, this, [this, update, asked = request.get()] {
        m_updates[update].changelog = asked->takeAnswer()["data"].toString();
    });
    return request;
}

JsonRequest::Ptr FlameCheckUpdate::createBlockedProjectsRequest()
{
    QStringList ids;
    for (const Blocked& blocked : std::as_const(m_blocked))
        ids.append(blocked.installed.record->projectId.toString());
    const ResourceAPI& api = ResourceAPI::of(ResourceProvider::CurseForge);
    const auto request = ids.size() == 1 ? api.getProject(ids.first(), false) : api.getProjects(ids);
    connect(request.get(), &Task::succeeded, this,
            [this, asked = request.get()] { reportBlocked(ResourceAPI::entriesOf(asked->answer())); });
    // Without this, the blocked resources would get no report when their pages cannot be fetched.
    connect(request.get(), &Task::failed, this, [this](const QString& reason) {
        for (const Blocked& blocked : std::as_const(m_blocked))
            report(blocked.installed, reason);
    });
    return request;
}

void FlameCheckUpdate::reportBlocked(const QJsonArray& projects)
{
    // Looked up by project id, so the answer may come in any order or lack a project. A project
    // without a page is reported with an empty URL; page "P" and file 42 give "P/download/42".
    QHash<int, QString> pages;
    for (const QJsonValue& project : projects)
        pages.insert(project["id"].toInt(), project["links"]["websiteUrl"].toString());

    for (const Blocked& blocked : std::as_const(m_blocked)) {
        const QString page = pages.value(blocked.installed.record->projectId.toInt());
        report(blocked.installed, tr("Resource has a new update available, but is not downloadable using CurseForge."),
               page.isEmpty() ? QUrl() : QUrl(page + "/download/" + blocked.fileId));
    }
}
