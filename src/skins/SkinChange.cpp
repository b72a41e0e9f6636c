// SPDX-License-Identifier: GPL-3.0-or-later
#include "skins/SkinChange.h"

namespace {

/// A refresh that ran already may have read the profile before it changed, so another one follows it.
class ProfileRefresh : public Task
{
public:
    explicit ProfileRefresh(MinecraftAccount::Ptr account) : m_account(std::move(account)) {}

    bool canAbort() const override { return true; }
    // Before the first refresh there is nothing to stop. Afterwards, the end of the flow reports
    // the abort.
    bool abort() override { return !m_flow || m_flow->abort(); }

protected:
    void executeTask() override
    {
        // Must be asked before `refresh`, as it is about a refresh that was already running.
        const bool mayBeTooEarly = m_account->isActive();
        m_flow = m_account->refresh();
        connect(m_flow.get(), &Task::status, this, &Task::setStatus);
        connect(m_flow.get(), &Task::finished, this, [this, mayBeTooEarly] {
            // The abort is checked first, or it would start another refresh. After a flow that may
            // have been too early, success and failure are both ignored.
            if (m_flow->wasAborted())
                emitAborted();
            else if (mayBeTooEarly)
                executeTask();
            else if (m_flow->wasSuccessful())
                emitSucceeded();
            else
                emitFailed(m_flow->failReason());
        });
        // A flow that is already running is only joined.
        if (!m_flow->isRunning())
            m_flow->start();
    }

private:
    const MinecraftAccount::Ptr m_account;
    AuthFlow::Ptr m_flow;
};

} // namespace

Task::Ptr makeSkinChange(const NetJob::Ptr& requests, const MinecraftAccount::Ptr& account)
{
    auto change = makeShared<SequentialTask>(requests->objectName());
    // The refresh starts only if the requests succeeded, as a sequential task ends at the first
    // failure.
    change->addTask(requests);
    change->addTask(makeShared<ProfileRefresh>(account));
    return change;
}
