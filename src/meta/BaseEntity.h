// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "net/Mode.h"
#include "tasks/SharedTask.h"

#include <QDeadlineTimer>
#include <QJsonObject>
#include <QUrl>

#include <chrono>
#include <memory>

namespace Meta {

class BaseEntity;

/// The address of the metadata service: the player's choice, or the built-in one. Empty when there is none.
QString serverAddress();
/// The message for the player that there is no metadata server, and what to do.
QString noServerText();

/// Shared by an entity and its load tasks, as the entity may be deleted before they have ended.
struct EntityLink
{
    BaseEntity* entity = nullptr; ///< null after the entity was deleted
    SharedTask::SharedWork download;
    /// Until this time, any copy on the disk is used. Set by a failed download, so that not every step of a launch
    /// waits for the service.
    QDeadlineTimer staleAllowedUntil;
    bool isMissingOnServer = false; ///< the service answered 404 to the last request
};

/// An object that the metadata service describes in one document: its index, a package or a version. The document that
/// lists this one has its digest, which tells whether a copy on the disk is current. When an entity is deleted, its
/// load tasks end as aborted.
class BaseEntity
{
public:
    enum class LoadStatus {
        NotLoaded,
        Local,  ///< read from the copy on the disk
        Remote, ///< downloaded in this run, or found to be unchanged
    };

    BaseEntity();
    virtual ~BaseEntity();
    BaseEntity(const BaseEntity&) = delete;
    BaseEntity& operator=(const BaseEntity&) = delete;

    /// The path of the document, relative to the service's address and to the folder "meta".
    virtual QString localFilename() const = 0;
    virtual QUrl url() const;
    /// Merges the document into this object. Throws an `Exception`, and changes nothing, if the document is invalid.
    virtual void parse(const QJsonObject& document) = 0;

    /// Returns a task that the caller has to start. Simultaneous load tasks share one download, which continues when
    /// one of them is aborted.
    Task::Ptr loadTask(Net::Mode mode, bool forceUpdate = false);

    LoadStatus status() const { return m_status; }
    /// Whether the data is up to date, as far as known.
    bool isLoaded() const;
    /// Whether the service has no such document. There may still be an old copy.
    bool isMissingOnServer() const { return m_link->isMissingOnServer; }

    /// As lower-case hexadecimal digits.
    void setSha256(const QString& sha256) { m_expectedSha256 = sha256; }
    QString expectedSha256() const { return m_expectedSha256; }

    /// Resets the digest and status from the old server, and aborts the download. Called when the server has changed.
    virtual void resetServerState();

private:
    friend class BaseEntityLoadTask;

    void abortDownload();

    QString m_expectedSha256;
    QString m_localSha256; ///< of the copy on the disk, when it was last read
    LoadStatus m_status = LoadStatus::NotLoaded;
    const std::shared_ptr<EntityLink> m_link;
};

/// Uses the copy on the disk if it is current, or else downloads the document. If the download fails, uses any copy,
/// unless the load is forced.
class BaseEntityLoadTask : public Task
{
    Q_OBJECT

public:
    BaseEntityLoadTask(BaseEntity& entity, Net::Mode mode, bool forceUpdate);

    bool canAbort() const override { return m_download != nullptr; }

    /// How long the service may be silent before the copy on the disk is used.
    static inline std::chrono::milliseconds s_timeout = std::chrono::seconds(10);

public slots:
    bool abort() override;

protected:
    void executeTask() override;

private:
    bool readLocalCopy(bool allowStale);
    void download();
    static Task::Ptr makeDownload(const std::shared_ptr<EntityLink>& link, bool force);
    void downloadSucceeded();
    void downloadFailed(const QString& reason);
    void downloadAborted();
    void fallBackToLocalCopy();

    const std::shared_ptr<EntityLink> m_link;
    const QString m_name; ///< of the document
    const Net::Mode m_mode;
    const bool m_force;
    shared_qobject_ptr<SharedTask> m_download;
};

} // namespace Meta
