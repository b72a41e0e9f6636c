// SPDX-License-Identifier: GPL-3.0-or-later
#include "community/TarnwickHome.h"

#include "community/TarnwickSession.h"

#include <QPushButton>

// Gathers what the rest of the launcher reports about pack, accounts and game in `m_state`. A
// setter that changes this state ends with `refresh()`, which works out whether the setup is
// complete and emits a signal only when the answer differs from the last one.
TarnwickHome::TarnwickHome(QWidget* parent, View view) : QWidget(parent)
{
    m_state.view = view;
    setObjectName("tarnwickHome");
}

HomeState TarnwickHome::state() const
{
    HomeState state = m_state;
    // Set only in the copy, so code that needs this flag must go through `state()` instead of
    // reading `m_state`.
    state.hasConnectionButton = m_connectionButton;
    return state;
}

void TarnwickHome::refresh()
{
    const bool isComplete = state().isSetupComplete();
    if (isComplete != m_isSetupComplete) {
        // Stored before the signal goes out: a slot that calls a setter enters `refresh()` again
        // and must not find the old value, or the same change would be emitted twice.
        m_isSetupComplete = isComplete;
        emit setupCompletionChanged(isComplete);
    }
}

void TarnwickHome::openedImpl() {}

void TarnwickHome::setPackState(bool ready, bool busy, const QString& version, const QString& status, int progress,
                                const QString& updateVersion)
{
    m_state.pack = {ready, busy, version, status, progress, updateVersion};
    refresh();
}

void TarnwickHome::setDiscordSession(TarnwickSession* session)
{
    const auto follow = [this, session] {
        setDiscordState(session->linked(), session->busy(), session->profile(), session->status());
    };
    connect(session, &TarnwickSession::changed, this, follow);
    // The signal tells only of later changes, so the present state is fetched once by hand.
    follow();
}

void TarnwickHome::setDiscordState(bool linked, bool busy, const QJsonObject& profile, const QString& status)
{
    // An invalid profile is replaced by an empty object, so readers of the state need not check it
    // again.
    m_state.community = {linked, busy, TarnwickSession::validProfile(profile) ? profile : QJsonObject(), status};
    m_state.isCodeRevealed = false;
    refresh();
}

void TarnwickHome::setMicrosoftSignInState(MicrosoftSignIn mode, bool signedIn, const QString& profileName,
                                           const QString& message)
{
    // `signedIn` counts only while signing in is possible: `Unavailable` with true is stored as
    // false.
    m_state.microsoft = {mode, mode != Unavailable && signedIn, profileName, message};
    refresh();
}

void TarnwickHome::setState(bool instanceExists, bool microsoftAvailable, bool french)
{
    m_state.instanceExists = instanceExists;
    m_state.canSignInToMicrosoft = microsoftAvailable;
    m_isFrench = french;
    refresh();
}

void TarnwickHome::setGameBusy(bool busy)
{
    m_state.isGameBusy = busy;
    refresh();
}

void TarnwickHome::setJoinOnPlay(bool join)
{
    m_state.joinsOnPlay = join;
    refresh();
}

void TarnwickHome::setLocalMode(bool, const QJsonObject&) {}

void TarnwickHome::setEmbedded(bool embedded)
{
    m_state.isEmbedded = embedded;
    refresh();
}

void TarnwickHome::useWorkspaceTitle()
{
    m_state.hasTitleElsewhere = true;
    refresh();
}

void TarnwickHome::showFeedback(const QString&) {}

QPushButton* TarnwickHome::createConnectionButton()
{
    m_connectionButton = new QPushButton(this);
    m_connectionButton->setObjectName("nav-connection");
    // The button has just changed what `state()` returns.
    refresh();
    return m_connectionButton;
}
