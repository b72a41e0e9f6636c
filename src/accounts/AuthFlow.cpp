// SPDX-License-Identifier: GPL-3.0-or-later
#include "accounts/AuthFlow.h"

#include "accounts/AccountData.h"
#include "accounts/LauncherLoginStep.h"
#include "accounts/MSADeviceCodeStep.h"
#include "accounts/MSAStep.h"
#include "accounts/ProfileSteps.h"
#include "accounts/XboxSteps.h"
#include "core/BuildConfig.h"

AuthFlow::AuthFlow(AccountData* data, Action action) : m_data(data), m_action(action)
{
    changeState(AccountTaskState::Created, {});
}

AuthFlow::~AuthFlow()
{
    if (isRunning() && m_currentStep) {
        m_currentStep->disconnect(this);
        m_currentStep->abort();
    }
}

bool AuthFlow::abort()
{
    if (m_state == State::Inactive)
        m_state = State::Running; // only a running task can be aborted
    if (isRunning() && m_currentStep)
        m_currentStep->abort(); // may emit `finished`, which ends the flow
    if (isRunning())
        emitAborted();
    return true;
}

void AuthFlow::start()
{
    if (!isFinished())
        Task::start();
}

void AuthFlow::executeTask()
{
    if (m_action == Action::Refresh && !m_data->readSecrets()) {
        changeState(AccountTaskState::SoftFailure, tr("The system's key store, which keeps your sign-in, cannot be "
                                                      "opened. Unlock it, or sign in again."));
        return;
    }
    m_steps = makeSteps();
    changeState(AccountTaskState::Working, tr("Initializing"));
    if (m_action == Action::Refresh || m_steps.isEmpty())
        nextStep();
    else // without an open key store, the player would have to sign in again at the next start
        AccountSecrets::unlockStore(this, [this] { nextStep(); });
}

AuthFlow::Steps AuthFlow::makeSteps()
{
    if (m_data->type == AccountType::Offline)
        return {};
    return {
        makeMicrosoftStep(),
        makeShared<XboxUserStep>(m_data),
        makeShared<XboxAuthorizationStep>(m_data, &m_data->xboxSecurityToken, BuildConfig.gameServicesRelyingParty,
                                          "Mojang"),
        makeShared<LauncherLoginStep>(m_data),
        makeShared<EntitlementsStep>(m_data),
        makeShared<MinecraftProfileStep>(m_data),
        makeShared<GetSkinStep>(m_data),
    };
}

shared_qobject_ptr<AuthStep> AuthFlow::makeMicrosoftStep()
{
    if (m_action == Action::DeviceCode) {
        const auto step = makeShared<MSADeviceCodeStep>(m_data);
        connect(step.get(), &MSADeviceCodeStep::authorizeWithBrowser, this, &AuthFlow::authorizeWithBrowserWithExtra);
        return step;
    }
    const auto step = makeShared<MSAStep>(m_data, m_action == Action::Refresh);
    connect(step.get(), &MSAStep::authorizeWithBrowser, this, &AuthFlow::authorizeWithBrowser);
    return step;
}

bool AuthFlow::changeState(AccountTaskState state, const QString& message)
{
    m_taskState = state;
    setDetails(message);
    if (isFinished()) // a listener has aborted the flow
        return false;

    switch (state) {
    case AccountTaskState::Created:
        m_data->errorText.clear();
        setStatus(tr("Waiting..."));
        return true;
    case AccountTaskState::Working:
        m_data->accountState = AccountState::Working;
        if (!m_currentStep)
            setStatus(tr("Preparing to log in..."));
        return true;
    case AccountTaskState::Succeeded:
        m_data->accountState = AccountState::Ready;
        setStatus(tr("Authentication task succeeded."));
        emitSucceeded();
        return false;
    case AccountTaskState::ClientIdChanged:
        return fail(AccountState::Disabled, tr("Client ID has changed. New session needs to be created."), message);
    case AccountTaskState::SoftFailure:
        return fail(AccountState::Errored, tr("Encountered an error during authentication."), message);
    case AccountTaskState::SessionExpired:
        return fail(AccountState::Expired, tr("Failed to authenticate. The session has expired."), message);
    case AccountTaskState::AccountGone:
        return fail(AccountState::Gone, tr("Failed to authenticate. The account no longer exists."), message);
    case AccountTaskState::ServerUnreachable:
        return fail(AccountState::Offline, tr("Failed to contact the authentication server."), message);
    }
    m_data->accountState = AccountState::Errored;
    setStatus(tr("..."));
    emitFailed(tr("Unknown account task state: %1").arg(int(state)));
    return false;
}

bool AuthFlow::fail(AccountState accountState, const QString& status, const QString& message)
{
    m_data->errorText = message;
    m_data->accountState = accountState;
    setStatus(status);
    emitFailed(message);
    return false;
}

void AuthFlow::stepFinished(AccountTaskState state, const QString& message)
{
    if (isRunning() && changeState(state, message))
        nextStep();
}

void AuthFlow::nextStep()
{
    if (!isRunning())
        return;
    if (m_steps.isEmpty()) {
        succeed();
        return;
    }
    m_currentStep = m_steps.takeFirst();
    qDebug() << "AuthFlow:" << m_currentStep->describe();
    setStatus(m_currentStep->describe());
    if (!isRunning()) // a listener has aborted the flow
        return;
    connect(m_currentStep.get(), &AuthStep::finished, this, &AuthFlow::stepFinished);
    m_currentStep->perform();
}

void AuthFlow::succeed()
{
    m_data->validity = Validity::Certain;
    changeState(AccountTaskState::Succeeded, tr("Finished all authentication steps"));
}
