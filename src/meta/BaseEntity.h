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

/// Where the metadata service is: the player's choice, else what is built in. Empty when nobody has named one.
QString serverAddress();
/// Tells the player so, and what to do.
QString noServerText();

/// How load tasks reach their entity, which may go before they have ended.
struct EntityLink
{
    BaseEntity* entity = nullptr; ///< null when it has gone
    SharedTask::Place download;
    /// Set by a failed download: a silent service shall not hold up each step of a launch.
    QDeadlineTimer copyDoesUntil;
    bool isMissing = false; ///< said the service when it was last asked
};

/// What the metadata service describes in one document: its index, a package or a version. The document that lists
/// this one announces its digest, by which a copy on the disk is known to be current.
/// A load task that is left without its entity ends as aborted.
class BaseEntity
{
public:
    enum class LoadStatus {
        NotLoaded,
        Local,  ///< read from the copy on the disk
        Remote, ///< asked for in this run
    };

    BaseEntity();
    virtual ~BaseEntity();
    BaseEntity(const BaseEntity&) = delete;
    BaseEntity& operator=(const BaseEntity&) = delete;

    /// Where the document lies, below the service's address as well as below the folder "meta".
    virtual QString localFilename() const = 0;
    virtual QUrl url() const;
    /// Takes over what the document says; throws an `Exception`, and changes nothing, when it is no good.
    virtual void parse(const QJsonObject& document) = 0;

    /// The caller starts the task, and may abort it without harm to others: all who load at the same time share the
    /// download.
    Task::Ptr loadTask(Net::Mode mode, bool forceUpdate = false);

    LoadStatus status() const { return m_status; }
    /// Whether the data is what the service has now, as far as we were told.
    bool isLoaded() const;
    /// Whether the service has no such document. There may be a copy of an earlier one.
    bool isMissing() const { return m_link->isMissing; }

    /// As lower-case hexadecimal digits.
    void setSha256(const QString& sha256) { m_expectedSha256 = sha256; }
    QString expectedSha256() const { return m_expectedSha256; }

    /// What was said of the document does not count any more: another server is asked from now on.
    virtual void forgetServer();

private:
    friend class BaseEntityLoadTask;

    void abortDownload();

    QString m_expectedSha256;
    QString m_localSha256; ///< of the copy on the disk, when it was last read
    LoadStatus m_status = LoadStatus::NotLoaded;
    const std::shared_ptr<EntityLink> m_link;
};

/// Uses the copy on the disk when it is good enough, else downloads the document. When the service does not give it,
/// any copy does, unless the load is forced.
class BaseEntityLoadTask : public Task
{
    Q_OBJECT

public:
    BaseEntityLoadTask(BaseEntity& entity, Net::Mode mode, bool forceUpdate);

    bool canAbort() const override { return m_download != nullptr; }

    /// How long the service may be silent before the copy on the disk is used.
    static inline std::chrono::milliseconds s_patience = std::chrono::seconds(10);

public slots:
    bool abort() override;

protected:
    void executeTask() override;

private:
    bool readLocalCopy(bool mayBeOld);
    void download();
    static Task::Ptr makeDownload(const std::shared_ptr<EntityLink>& link, bool force);
    void downloadSucceeded();
    void downloadFailed(const QString& reason);
    void downloadAborted();
    void giveUp();

    const std::shared_ptr<EntityLink> m_link;
    const QString m_name; ///< of the document
    const Net::Mode m_mode;
    const bool m_force;
    shared_qobject_ptr<SharedTask> m_download;
};

} // namespace Meta
