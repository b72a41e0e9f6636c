// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "accounts/AccountData.h"
#include "accounts/AuthFlow.h"
#include "tasks/SharedTask.h"

#include <QIcon>
#include <QUuid>

struct AuthSession;

/// Counts the users of an object that must not change while it is used.
class Usable
{
public:
    virtual ~Usable() = default;

    virtual void decrementUses() { --m_useCount; }
    virtual void incrementUses() { ++m_useCount; }
    bool isInUse() const { return m_useCount > 0; }

protected:
    quint64 m_useCount = 0;
};

/// An account as the rest of the launcher sees it. It has at most one `AuthFlow` at a time, which is aborted when
/// another one replaces it, or when the account is deleted.
class MinecraftAccount : public QObject, public Usable
{
    Q_OBJECT

public:
    using Ptr = shared_qobject_ptr<MinecraftAccount>;

    explicit MinecraftAccount(QObject* parent = nullptr);
    ~MinecraftAccount() override;

    /// Returns an account that is not signed in yet.
    static Ptr createBlankMSA();
    static Ptr createOffline(const QString& username);
    /// Returns null when the object is no account.
    static Ptr loadFromJsonV3(const QJsonObject& object);
    /// The id that the game derives from the name of an offline player.
    static QUuid uuidFromUsername(const QString& username);
    /// Whether to show the outer layer of the head. In an old skin whose right half has no transparent pixel, it would
    /// be a box around the head.
    static bool hasOuterHead(const QImage& skin);

    QJsonObject saveToJson() { return m_data.saveState(); }

    AccountData* accountData() { return &m_data; }
    const AccountData* accountData() const { return &m_data; }
    AccountState accountState() const { return m_data.accountState; }
    /// Whether the last sign-in failed, except for an unreachable service.
    bool needsAttention() const;
    /// The player's name, with a warning sign when the account needs attention.
    QString displayName() const;
    /// Null when there is no skin.
    QPixmap getFace(int width = 64, int height = 64) const;
    /// The face, or a generic icon.
    QIcon icon(int size = 64) const;

    // These return a flow that the caller has to start.
    AuthFlow::Ptr login(bool useDeviceCode = false);
    /// Returns the running flow, if there is one.
    AuthFlow::Ptr refresh();
    /// Returns a task for one of several callers that share a flow. Aborting the task does not stop the flow for the
    /// others. The account must exist until the task is started.
    Task::Ptr createSharedRefresh();

    AuthFlow::Ptr currentTask() const { return m_currentTask; }
    bool isActive() const { return m_currentTask != nullptr; }
    bool shouldRefresh() const;

    /// Reads the key store, which may be locked or slow, only for an online launch.
    void fillSession(const std::shared_ptr<AuthSession>& session);

    void incrementUses() override;
    void decrementUses() override;

signals:
    /// Emitted when the saved data has changed.
    void changed();
    /// Emitted when a sign-in is created or has ended.
    void activityChanged(bool active);

private slots:
    void authSucceeded();
    void authFailed();

private:
    AuthFlow::Ptr createFlow(AuthFlow::Action action);
    /// Disconnects and returns the current flow. Returns null without one.
    AuthFlow::Ptr detachFlow();

    AccountData m_data;
    AuthFlow::Ptr m_currentTask;
    SharedTask::SharedWork m_sharedRefresh;

    // Cached, as lists ask for the face each time they paint.
    mutable QByteArray m_faceSource;
    mutable QPixmap m_face;
};
