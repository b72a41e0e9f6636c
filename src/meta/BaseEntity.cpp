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

#include <QCryptographicHash>

#include <utility>

namespace Meta {

namespace {

const QString metaFolder = "meta";

void parseEntity(BaseEntity& entity, const QByteArray& data, const QString& what)
{
    entity.parse(Json::requireObject(Json::requireDocument(data, what), what));
}

/// Hands a downloaded document to its entity before it is stored, so that no document is stored that cannot be read.
class ParsingValidator : public Net::Validator
{
public:
    explicit ParsingValidator(BaseEntity& entity) : m_entity(entity) {}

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
        const QByteArray data = std::exchange(m_data, {}); // the entity keeps its load task, and so all of this
        try {
            parseEntity(m_entity, data, m_entity.localFilename());
            return true;
        } catch (const Exception& e) {
            qWarning() << "Unable to parse response:" << e.what();
            return false;
        }
    }

private:
    BaseEntity& m_entity;
    QByteArray m_data;
};

} // namespace

BaseEntity::BaseEntity() = default;

BaseEntity::~BaseEntity()
{
    if (m_loadTask && m_loadTask->isRunning())
        m_loadTask->abort(); // it is deleted later than we are
}

QUrl BaseEntity::url() const
{
    const auto* app = AppServices::instance();
    QString base = app ? app->settings()->get("MetaURLOverride").toString() : QString();
    if (base.isEmpty())
        base = BuildConfig.metaURL;
    // Only a path: names come from instances of others too, and must not lead to another server.
    QUrl document;
    document.setPath(localFilename(), QUrl::DecodedMode);
    return QUrl(base).resolved(document);
}

Task::Ptr BaseEntity::loadTask(Net::Mode mode, bool forceUpdate)
{
    if (!m_loadTask || !m_loadTask->isRunning())
        m_loadTask = makeShared<BaseEntityLoadTask>(*this, mode, forceUpdate);
    return m_loadTask;
}

bool BaseEntity::isLoaded() const
{
    if (m_expectedSha256.isEmpty())
        return m_status == LoadStatus::Remote;
    return m_status != LoadStatus::NotLoaded && m_localSha256 == m_expectedSha256;
}

BaseEntityLoadTask::BaseEntityLoadTask(BaseEntity& entity, Net::Mode mode, bool forceUpdate)
    : m_entity(entity), m_mode(mode), m_force(forceUpdate)
{
}

BaseEntityLoadTask::~BaseEntityLoadTask() = default;

void BaseEntityLoadTask::executeTask()
{
    const QString name = m_entity.localFilename();
    if (!FS::isInside(metaFolder, name)) {
        emitFailed(tr("There can be no metadata file \"%1\".").arg(name));
        return;
    }

    const QString path = QDir(metaFolder).absoluteFilePath(name);
    const bool isCurrent = QFileInfo::exists(path) && readLocalCopy(path);

    using Status = BaseEntity::LoadStatus;
    const bool isGoodEnough = m_mode == Net::Mode::Offline && m_entity.m_status != Status::NotLoaded;
    const bool isUpToDate = m_entity.m_expectedSha256.isEmpty() ? m_entity.m_status == Status::Remote : isCurrent;
    if (isGoodEnough || (isUpToDate && !m_force))
        emitSucceeded();
    else
        download();
}

/// Whether the copy is what the service announced. One that cannot be used is deleted.
bool BaseEntityLoadTask::readLocalCopy(const QString& path)
{
    const QString& expected = m_entity.m_expectedSha256;
    QString& local = m_entity.m_localSha256;
    const bool isNew = m_entity.m_status == BaseEntity::LoadStatus::NotLoaded;
    try {
        QByteArray data;
        if (isNew || (local.isEmpty() && !expected.isEmpty())) {
            setStatus(tr("Loading local file"));
            data = FS::read(path);
            local = QCryptographicHash::hash(data, QCryptographicHash::Sha256).toHex();
        }
        if (m_mode == Net::Mode::Online && !expected.isEmpty() && local != expected)
            throw Exception(QString("Checksum mismatch, expected sha256: %1, got: %2").arg(expected, local));
        if (isNew) {
            parseEntity(m_entity, data, path);
            m_entity.m_status = BaseEntity::LoadStatus::Local;
        }
        return local == expected;
    } catch (const Exception& e) {
        qCritical() << QString("Unable to parse file %1: %2").arg(path, QString::fromUtf8(e.what()));
        FS::deletePath(path);
        m_entity.m_status = BaseEntity::LoadStatus::NotLoaded;
        return false;
    }
}

void BaseEntityLoadTask::download()
{
    auto* app = AppServices::instance();
    const QString name = m_entity.localFilename();
    const MetaEntryPtr entry = app->metacache()->resolveEntry(metaFolder, name);
    entry->stale = true;
    if (m_force || m_entity.m_status == BaseEntity::LoadStatus::NotLoaded) // then a file is one that can't be deleted
        entry->refetch();

    const auto request = Net::ApiDownload::makeCached(m_entity.url(), entry);
    if (const QString& expected = m_entity.m_expectedSha256; !expected.isEmpty())
        request->addValidator(new Net::ChecksumValidator(QCryptographicHash::Sha256, expected));
    request->addValidator(new ParsingValidator(m_entity));

    m_job = makeShared<NetJob>(tr("Download of meta file %1").arg(name), app->network());
    m_job->addNetAction(request);
    m_job->setAskRetry(false);
    connect(m_job.get(), &Task::succeeded, this, &BaseEntityLoadTask::downloadSucceeded);
    connect(m_job.get(), &Task::failed, this, &BaseEntityLoadTask::emitFailed);
    propagateFromOther(m_job.get());
    m_job->start();
}

void BaseEntityLoadTask::downloadSucceeded()
{
    m_entity.m_status = BaseEntity::LoadStatus::Remote;
    m_entity.m_localSha256 = m_entity.m_expectedSha256;
    emitSucceeded();
}

bool BaseEntityLoadTask::canAbort() const
{
    return m_job && m_job->canAbort();
}

bool BaseEntityLoadTask::abort()
{
    if (!canAbort())
        return false;
    const auto job = m_job; // who hears of the end may start this task anew
    disconnect(job.get(), nullptr, this, nullptr);
    if (isRunning())
        emitAborted();
    return job->abort();
}

} // namespace Meta
