// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/FlameCheckUpdate.h"

#include "core/AppServices.h"
#include "core/Json.h"
#include "core/SettingsObject.h"
#include "modplatform/FlameAPI.h"
#include "modplatform/FlameMod.h"
#include "resources/Resource.h"
#include "tasks/ConcurrentTask.h"

using ModPlatform::ResourceProvider;
using Net::JsonRequest;

namespace {

shared_qobject_ptr<ConcurrentTask> flameRequests(const QString& name)
{
    return makeShared<ConcurrentTask>(name,
                                      AppServices::instance()->settings()->get("NumberOfConcurrentDownloads").toInt());
}

/// The player reads of all failures at once, when the check has ended.
JsonRequest::Ptr withoutRetryWindow(const JsonRequest::Ptr& request)
{
    request->setAskRetry(false);
    return request;
}

} // namespace

void FlameCheckUpdate::executeTask()
{
    setStatus(tr("Preparing resources for CurseForge..."));
    const auto requests = flameRequests("Get latest versions");
    for (const Installed& installed : std::as_const(m_installed))
        requests->addTask(requestFiles(installed));
    runAll(requests, [this] { requestDetails(); });
}

void FlameCheckUpdate::runAll(const shared_qobject_ptr<ConcurrentTask>& requests, const std::function<void()>& next)
{
    connect(requests.get(), &Task::progress, this, &Task::setProgress);
    connect(requests.get(), &Task::stepProgress, this, &FlameCheckUpdate::propagateStepProgress);
    connect(requests.get(), &Task::details, this, &Task::setDetails);
    runStep(requests, next);
}

JsonRequest::Ptr FlameCheckUpdate::requestFiles(const Installed& installed)
{
    const auto request =
        withoutRetryWindow(ResourceAPI::of(ResourceProvider::CurseForge)
                               .getVersions({.pack = createPack(installed), .mcVersions = m_gameVersions}));
    connect(request.get(), &Task::succeeded, this,
            [this, installed, asked = request.get()] { readFiles(installed, asked->takeAnswer()); });
    connect(request.get(), &Task::failed, this,
            [this, installed](const QString& reason) { report(installed, reason); });
    return request;
}

void FlameCheckUpdate::readFiles(const Installed& installed, const QJsonDocument& answer)
{
    setStatus(tr("Parsing the API response from CurseForge for '%1'...").arg(installed.resource->name()));
    ModPlatform::IndexedPack project;
    try {
        const auto files = Json::requireIsType<QJsonArray>(Json::requireObject(answer), "data");
        FlameMod::loadIndexedPackVersions(project, files);
    } catch (const Json::JsonException& e) {
        qCritical() << "Failed to parse response from a version request." << e.what();
        qDebug() << answer;
    }

    const Packwiz::V1::Mod& record = *installed.record;
    const auto newest = FlameAPI::getLatestVersion(project.versions, m_loaders, record.loaders, !m_loaders.isEmpty());
    if (!newest) {
        reportUnavailable(installed);
        return;
    }
    const bool isThere = newest->fileId == record.fileId && !installed.isMissing();
    if (!isThere && newest->downloadUrl.isEmpty()) {
        m_blocked.append({installed, newest->fileId.toString()});
        return;
    }
    const bool isOther = newest->hash != record.hash || installed.isMissing(); // some files are uploaded twice
    addNewest(installed, *newest, !isThere && isOther && !newest->hash.isEmpty());
}

/// What the player will want to know of the updates.
void FlameCheckUpdate::requestDetails()
{
    setStatus(tr("Requesting changelogs from CurseForge..."));
    const auto requests = flameRequests("Get changelogs");
    for (qsizetype i = 0; i < m_updates.size(); ++i)
        requests->addTask(requestChangelog(i));
    if (!m_blocked.isEmpty())
        requests->addTask(requestBlockedProjects());
    runAll(requests, [this] { finish(); });
}

JsonRequest::Ptr FlameCheckUpdate::requestChangelog(qsizetype update)
{
    const ModPlatform::IndexedVersion& version = m_updates[update].download->version();
    const auto request =
        withoutRetryWindow(FlameAPI::requestModFileChangelog(version.projectId.toInt(), version.fileId.toInt()));
    connect(request.get(), &Task::succeeded, this, [this, update, asked = request.get()] {
        m_updates[update].changelog = asked->takeAnswer()["data"].toString();
    });
    return request;
}

JsonRequest::Ptr FlameCheckUpdate::requestBlockedProjects()
{
    QStringList ids;
    for (const Blocked& blocked : std::as_const(m_blocked))
        ids.append(blocked.installed.record->projectId.toString());
    const ResourceAPI& api = ResourceAPI::of(ResourceProvider::CurseForge);
    const auto request =
        withoutRetryWindow(ids.size() == 1 ? api.getProject(ids.first(), false) : api.getProjects(ids));
    connect(request.get(), &Task::succeeded, this,
            [this, asked = request.get()] { reportBlocked(asked->answer()["data"]); });
    connect(request.get(), &Task::failed, this, [this](const QString& reason) {
        for (const Blocked& blocked : std::as_const(m_blocked))
            report(blocked.installed, reason);
    });
    return request;
}

void FlameCheckUpdate::reportBlocked(const QJsonValue& projects)
{
    QHash<int, QString> pages;
    // One that was asked for alone comes without a list around it.
    for (const QJsonValue& project : projects.isArray() ? projects.toArray() : QJsonArray{projects})
        pages.insert(project["id"].toInt(), project["links"]["websiteUrl"].toString());

    for (const Blocked& blocked : std::as_const(m_blocked)) {
        const QString page = pages.value(blocked.installed.record->projectId.toInt());
        report(blocked.installed, tr("Resource has a new update available, but is not downloadable using CurseForge."),
               page.isEmpty() ? QUrl() : QUrl(page + "/download/" + blocked.fileId));
    }
}
