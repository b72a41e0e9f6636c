// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/skins/SkinChange.h"

namespace {

/// Refreshes the account. A refresh that was already running may have read the old profile, so another one follows.
class ProfileRefresh : public Task
{
public:
    explicit ProfileRefresh(MinecraftAccount::Ptr account) : m_account(std::move(account)) {}

    bool canAbort() const override { return true; }
    bool abort() override { return !m_refresh || m_refresh->abort(); }

protected:
    void executeTask() override
    {
        // Must be asked before `createSharedRefresh`, so that it tells about a refresh that was
        // running already, not about the one requested here.
        const bool mayBeTooEarly = m_account->isActive();
        m_refresh = m_account->createSharedRefresh();
        connect(m_refresh.get(), &Task::status, this, &Task::setStatus);
        // An abort ends the task even if another round is due. After a round that may have been
        // too early, the result is ignored, even a failure, and `executeTask` starts over. If the
        // account is idle by then, the second result counts.
        connect(m_refresh.get(), &Task::finished, this, [this, mayBeTooEarly] {
            if (m_refresh->wasAborted())
                emitAborted();
            else if (mayBeTooEarly)
                executeTask();
            else if (m_refresh->wasSuccessful())
                emitSucceeded();
            else
                emitFailed(m_refresh->failReason());
        });
        m_refresh->start();
    }

private:
    const MinecraftAccount::Ptr m_account;
    Task::Ptr m_refresh;
};

} // namespace

Task::Ptr makeSkinChange(const NetJob::Ptr& requests, const MinecraftAccount::Ptr& account)
{
    // The order matters: a refresh before the requests would fetch the old profile.
    auto change = makeShared<SequentialTask>(requests->objectName());
    change->addTask(requests);
    change->addTask(makeShared<ProfileRefresh>(account));
    return change;
}
