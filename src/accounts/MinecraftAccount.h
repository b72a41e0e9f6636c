// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "accounts/AccountData.h"
#include "accounts/AuthFlow.h"
#include "tasks/SharedTask.h"

#include <QIcon>
#include <QUuid>

struct AuthSession;

/// Counts who needs a thing to stay as it is.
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

/// An account as the rest of the launcher sees it. It holds at most one sign-in flow, from when that is asked for until
/// it ends. A flow that is replaced, or whose account goes, is aborted.
class MinecraftAccount : public QObject, public Usable
{
    Q_OBJECT

public:
    using Ptr = shared_qobject_ptr<MinecraftAccount>;

    explicit MinecraftAccount(QObject* parent = nullptr);
    ~MinecraftAccount() override;

    /// Still to be signed in.
    static Ptr createBlankMSA();
    static Ptr createOffline(const QString& username);
    /// Null when the object is no account.
    static Ptr loadFromJsonV3(const QJsonObject& object);
    /// The id that the game itself derives from the name of an offline player.
    static QUuid uuidFromUsername(const QString& username);

    QJsonObject saveToJson() { return m_data.saveState(); }

    AccountData* accountData() { return &m_data; }
    const AccountData* accountData() const { return &m_data; }
    AccountState accountState() const { return m_data.accountState; }
    /// Whether the sign-in was refused, for whatever reason.
    bool needsAttention() const;
    /// The player's name, with a mark when the account needs attention.
    QString displayName() const;
    /// Null when there is no skin.
    QPixmap getFace(int width = 64, int height = 64) const;
    /// The face, or what stands in for it.
    QIcon icon(int size = 64) const;

    // The caller starts the flow that these return.
    AuthFlow::Ptr login(bool useDeviceCode = false);
    /// Returns the flow that is under way, if there is one.
    AuthFlow::Ptr refresh();
    /// That flow for one of several who may wait for it: who aborts leaves it to the others. The account has to last
    /// until this is started.
    Task::Ptr sharedRefresh();

    AuthFlow::Ptr currentTask() const { return m_currentTask; }
    bool isActive() const { return m_currentTask != nullptr; }
    bool shouldRefresh() const;

    /// For an offline launch without asking the key store, which may be locked or slow.
    void fillSession(const std::shared_ptr<AuthSession>& session);

    void incrementUses() override;
    void decrementUses() override;

signals:
    /// What is stored has changed.
    void changed();
    /// A sign-in was taken up, or has ended.
    void activityChanged(bool active);

private slots:
    void authSucceeded();
    void authFailed();

private:
    AuthFlow::Ptr takeUp(AuthFlow::Action action);
    /// Forgets the flow and hears nothing more of it. Returns it, if there was one.
    AuthFlow::Ptr letGo();

    AccountData m_data;
    AuthFlow::Ptr m_currentTask;
    SharedTask::Place m_sharedRefresh;

    // Lists ask for the face each time they paint.
    mutable QByteArray m_faceSource;
    mutable QPixmap m_face;
};
