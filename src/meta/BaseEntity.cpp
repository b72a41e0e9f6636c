// SPDX-License-Identifier: GPL-3.0-or-later
#include "meta/BaseEntity.h"

#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/FileSystem.h"
#include "core/Json.h"
#include "core/SettingsObject.h"
#include "net/Download.h"
#include "net/HttpMetaCache.h"
#include "net/NetJob.h"
#include "net/Sinks.h"
#include "tasks/StallTimeout.h"

#include <QCryptographicHash>

#include <algorithm>

namespace Meta {

namespace {

const QString metaFolder = "meta";

/// Names from untrusted instances must not lead to another document, out of the folder, or below "index.json".
bool isDocumentName(const QString& name)
{
    const QStringList parts = name.split('/');
    return parts.size() <= 2 && std::all_of(parts.begin(), parts.end(), FS::isFileName) &&
           !name.startsWith("index.json/", Qt::CaseInsensitive);
}

void parseEntity(BaseEntity& entity, const QByteArray& data, const QString& what)
{
    entity.parse(Json::requireObject(Json::requireDocument(data, what), what));
}

/// Parses a downloaded document before it is stored, so that no invalid document is stored.
class ParsingValidator : public Net::Validator
{
public:
    explicit ParsingValidator(std::shared_ptr<const EntityLink> link) : m_link(std::move(link)) {}

    bool init(QNetworkRequest&) override
    {
        m_data.clear();
        return true;
    }

    bool write(QByteArray& data) override
    {
        m_data.append(data);
        return true;
    }

    bool abort() override
    {
        m_data.clear();
        return true;
    }

    bool validate(QNetworkReply&) override
    {
        BaseEntity* const entity = m_link->entity;
        if (!entity)
            return false;
        try {
            parseEntity(*entity, m_data, entity->localFilename());
            return true;
        } catch (const Exception& e) {
            qWarning() << "Unable to parse response:" << e.what();
            return false;
        }
    }

private:
    const std::shared_ptr<const EntityLink> m_link;
    QByteArray m_data;
};

} // namespace

QString serverAddress()
{
    const auto* app = AppServices::instance();
    const QString chosen = app ? app->settings()->get("MetaURLOverride").toString() : QString();
    return chosen.isEmpty() ? BuildConfig.metaURL : chosen;
}

QString noServerText()
{
    return BaseEntityLoadTask::tr("No metadata server is set. Versions of the game come from one: enter its address "
                                  "under Settings > Services.");
}

BaseEntity::BaseEntity() : m_link(std::make_shared<EntityLink>())
{
    m_link->entity = this;
}

BaseEntity::~BaseEntity()
{
    m_link->entity = nullptr;
    abortDownload(); // the download is deleted later than this object
}

void BaseEntity::abortDownload()
{
    if (const auto download = m_link->download.task.toStrongRef(); download && download->isRunning())
        download->abort();
}

void BaseEntity::resetServerState()
{
    if (m_status == LoadStatus::Remote)
        m_status = LoadStatus::Local;
    m_expectedSha256.clear();
    m_link->staleAllowedUntil = {};
    m_link->isMissingOnServer = false;
    abortDownload();
}

QUrl BaseEntity::url() const
{
    // Only a path, as names may come from untrusted instances, and must not lead to another server.
    QUrl document;
    document.setPath(localFilename(), QUrl::DecodedMode);
    return QUrl(serverAddress()).resolved(document);
}

Task::Ptr BaseEntity::loadTask(Net::Mode mode, bool forceUpdate)
{
    return makeShared<BaseEntityLoadTask>(*this, mode, forceUpdate);
}

bool BaseEntity::isLoaded() const
{
    if (m_expectedSha256.isEmpty())
        return m_status == LoadStatus::Remote;
    return m_status != LoadStatus::NotLoaded && m_localSha256 == m_expectedSha256;
}

BaseEntityLoadTask::BaseEntityLoadTask(BaseEntity& entity, Net::Mode mode, bool forceUpdate)
    : m_link(entity.m_link), m_name(entity.localFilename()), m_mode(mode), m_force(forceUpdate)
{
}

void BaseEntityLoadTask::executeTask()
{
    if (!isDocumentName(m_name)) {
        emitFailed(tr("There can be no metadata file \"%1\".").arg(m_name));
        return;
    }

    using Status = BaseEntity::LoadStatus;
    const bool allowStale = m_mode == Net::Mode::Offline || !(m_force || m_link->staleAllowedUntil.hasExpired());
    const bool isCurrent = readLocalCopy(allowStale);
    const BaseEntity* const entity = m_link->entity;
    if (!entity) {
        emitAborted();
        return;
    }
    const bool isGoodEnough = allowStale && entity->m_status != Status::NotLoaded;
    const bool isUpToDate = entity->m_expectedSha256.isEmpty() ? entity->m_status == Status::Remote : isCurrent;
    if (isGoodEnough || (isUpToDate && !m_force))
        emitSucceeded();
    else if (serverAddress().isEmpty())
        downloadFailed(noServerText());
    else
        download();
}

/// Reads the copy on the disk if it has the expected digest, or if it may be old. Returns whether it is current.
/// Deletes a damaged copy.
bool BaseEntityLoadTask::readLocalCopy(bool allowStale)
{
    const QString path = QDir(metaFolder).absoluteFilePath(m_name);
    BaseEntity* const entity = m_link->entity;
    if (!entity || !QFileInfo::exists(path))
        return false;
    const QString& expected = entity->m_expectedSha256;
    QString& local = entity->m_localSha256;
    const bool isNew = entity->m_status == BaseEntity::LoadStatus::NotLoaded;
    try {
        QByteArray data;
        if (isNew || (local.isEmpty() && !expected.isEmpty())) {
            setStatus(tr("Loading local file"));
            if (!m_link->entity) // a slot has deleted the entity
                return false;
            data = FS::read(path);
            local = QCryptographicHash::hash(data, QCryptographicHash::Sha256).toHex();
        }
        if (isNew && (allowStale || expected.isEmpty() || local == expected)) {
            parseEntity(*entity, data, path);
            entity->m_status = BaseEntity::LoadStatus::Local;
        }
        return local == expected;
    } catch (const Exception& e) {
        qCritical() << QString("Unable to parse file %1: %2").arg(path, QString::fromUtf8(e.what()));
        FS::deletePath(path);
        entity->m_status = BaseEntity::LoadStatus::NotLoaded;
        return false;
    }
}

void BaseEntityLoadTask::download()
{
    // The download may start after this task was deleted, so `make` keeps the link alive.
    const auto make = [link = m_link, force = m_force] { return makeDownload(link, force); };
    m_download = makeShared<SharedTask>(m_link->download, make);
    connect(m_download.get(), &Task::succeeded, this, &BaseEntityLoadTask::downloadSucceeded);
    connect(m_download.get(), &Task::failed, this, &BaseEntityLoadTask::downloadFailed);
    connect(m_download.get(), &Task::aborted, this, &BaseEntityLoadTask::downloadAborted);
    propagateFromOther(m_download.get());

    if (!m_force && QFileInfo::exists(QDir(metaFolder).filePath(m_name)))
        addStallTimeout(*m_download, s_timeout, this, [this] { fallBackToLocalCopy(); });
    m_download->start();
}

Task::Ptr BaseEntityLoadTask::makeDownload(const std::shared_ptr<EntityLink>& link, bool force)
{
    const BaseEntity* const entity = link->entity;
    if (!entity)
        return nullptr;
    auto* app = AppServices::instance();
    const QString name = entity->localFilename();
    const QString& expected = entity->m_expectedSha256;
    const MetaEntryPtr entry = app->metacache()->resolveEntry(metaFolder, name);
    entry->stale = true;
    // Otherwise the answer may be "not modified", which is only useful for a copy that was read and may be current.
    if (force || !expected.isEmpty() || entity->m_status == BaseEntity::LoadStatus::NotLoaded)
        entry->markForRefetch();

    const auto request = Net::ApiDownload::makeCached(entity->url(), entry);
    request->enableAutoRetry(!QFileInfo::exists(entry->getFullPath())); // an existing copy is used instead of a retry
    if (!expected.isEmpty())
        request->addValidator(new Net::ChecksumValidator(QCryptographicHash::Sha256, expected));
    request->addValidator(new ParsingValidator(link));

    auto job = makeShared<NetJob>(tr("Download of meta file %1").arg(name), app->network());
    job->addNetAction(request);
    job->setAskRetry(false);
    link->isMissingOnServer = false;
    connect(job.get(), &Task::failed, job.get(),
            [link, request = request.get()] { link->isMissingOnServer = request->replyStatusCode() == 404; });
    return job;
}

void BaseEntityLoadTask::downloadSucceeded()
{
    BaseEntity* const entity = m_link->entity;
    if (!entity) { // deleted by a slot of another task with the same download
        emitAborted();
        return;
    }
    entity->m_status = BaseEntity::LoadStatus::Remote;
    entity->m_localSha256 = entity->m_expectedSha256;
    emitSucceeded();
}

void BaseEntityLoadTask::downloadFailed(const QString& reason)
{
    if (!m_force)
        readLocalCopy(true);
    const BaseEntity* const entity = m_link->entity;
    if (!entity) {
        emitAborted();
        return;
    }
    if (m_force || entity->m_status == BaseEntity::LoadStatus::NotLoaded) {
        emitFailed(reason);
        return;
    }
    qWarning() << "Going on with the copy of" << m_name << "because:" << reason;
    m_link->staleAllowedUntil.setRemainingTime(std::chrono::minutes(1));
    emitSucceeded();
}

/// An entity aborts the download in its destructor. The signals of this task are then queued, because their receivers
/// may use the entity's owner, which is being destroyed, too.
void BaseEntityLoadTask::downloadAborted()
{
    const auto when = m_link->entity ? Qt::DirectConnection : Qt::QueuedConnection;
    QMetaObject::invokeMethod(this, &BaseEntityLoadTask::emitAborted, when);
}

void BaseEntityLoadTask::fallBackToLocalCopy()
{
    m_download->disconnect(this);
    m_download->abort();
    downloadFailed(tr("The service does not answer."));
}

bool BaseEntityLoadTask::abort()
{
    return canAbort() && m_download->abort();
}

} // namespace Meta
