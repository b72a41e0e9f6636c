// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/CommunityHost.h"

#include "accounts/AccountList.h"
#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/SettingsObject.h"
#include "instances/BaseInstance.h"
#include "launch/LaunchRequest.h"
#include "launch/MinecraftTarget.h"
#include "ui/community/TarnwickHome.h"
#include "ui/community/TarnwickMicrosoftDialog.h"
#include "ui/community/TarnwickPack.h"
#include "ui/community/TarnwickSession.h"
#include "ui/community/TarnwickWorkspace.h"

namespace {

// Turns the player's choices on the home into installing, signing in and launching. A launch goes
// from `launchTarnwick`, which saves the pages and has the pack verified, to a callback that
// checks the conditions a second time, and then to `launchGame`. `m_isVerifying` covers the time
// between the two and blocks a second launch. Sign-in results are stored in the account list and
// in `m_microsoftMessage`, from which `updateMicrosoftState` informs the home.
TarnwickHome::MicrosoftSignIn microsoftSignInMode()
{
    const AppServices* services = AppServices::instance();
    const QString clientId = services->getMSAClientID();
    if (clientId.isEmpty())
        return TarnwickHome::Unavailable;
    if (clientId == BuildConfig.msaClientID)
        return TarnwickHome::Official;
    // Reached only with a client ID that is set but differs from the build's own. Such an ID
    // counts only if the setting is turned on.
    return services->settings()->get("TarnwickMicrosoftDevTest").toBool() ? TarnwickHome::DevTest
                                                                          : TarnwickHome::Unavailable;
}

/// Null when the player cannot play with the default account right away.
MinecraftAccount::Ptr signedInAccount()
{
    const AppServices* services = AppServices::instance();
    const MinecraftAccount::Ptr account = services->accounts()->defaultAccount();
    if (!account || account->accountState() != AccountState::Ready)
        return nullptr;
    const AccountData& data = *account->accountData();
    // An account signed in under another client ID does not count, even if it is ready. So
    // changing the ID makes the player appear signed out until they sign in again.
    const bool isOurs = data.type == AccountType::MSA && data.msaClientId == services->getMSAClientID();
    return isOurs && !data.profileId().isEmpty() ? account : nullptr;
}

} // namespace

/// Brings the home to the front with a message.
void CommunityHost::showHomeMessage(const QString& text)
{
    // The order matters, as `showTarnwickHome` clears the feedback.
    showTarnwickHome();
    m_home->showFeedback(text);
}

void CommunityHost::launchTarnwick(bool join)
{
    // Evaluated from left to right: a running check ends the call before anything is saved, and
    // the conditions are tested only once all pages are saved.
    if (m_isVerifying || !savePagesAndCloseSettings() || !ensureCanLaunch(join))
        return;
    m_isVerifying = true;
    m_home->showFeedback({});
    refreshTarnwickHome(); // disables "Play" while the files are checked
    m_pack->verify(this, [this, join](const QString& fault) {
        // Lowered before either branch, so that the refreshes they cause no longer see a running
        // check, and the player can try again after a fault.
        m_isVerifying = false;
        if (!fault.isEmpty())
            showHomeMessage(fault);
        else if (ensureCanLaunch(join)) // may have changed during the check
            launchGame(join);
    });
}

bool CommunityHost::ensureCanLaunch(bool join)
{
    refreshTarnwickHome();
    // Joining the server is tested with `canLaunchGame`, playing without joining with
    // `canPlayMinecraft`. On refusal, the freshly updated home comes to the front.
    if (join ? !m_home->canLaunchGame() : !m_home->canPlayMinecraft()) {
        showTarnwickHome();
        return false;
    }
    const BaseInstance* instance = m_pack->instance();
    return instance && instance->canLaunch();
}

void CommunityHost::launchGame(bool join)
{
    AppServices* const services = AppServices::instance();
    LaunchRequest request{m_pack->instance()};
    // Without a target, the game would join the server in the instance's settings. With an empty one, it joins none.
    request.target = std::make_shared<MinecraftTarget>();
    if (join)
        *request.target = MinecraftTarget::parse(BuildConfig.gameServerAddress, false);
    request.account = services->accounts()->defaultAccount();
    // Opens the console before the launch. If the launch fails, the message below brings the home
    // back.
    showTarnwickTools("console");
    if (!services->launch(request))
        showHomeMessage(text("Le jeu n'a pas pu démarrer. Consultez les journaux du jeu.",
                             "The game could not start. Check the game logs."));
    refreshTarnwickHome();
}

void CommunityHost::toggleInstallation()
{
    if (!AppServices::instance()->updatesAreAllowed())
        return;
    showTarnwickHome(); // the home shows the progress and the result
    // One action serves both purposes: it cancels a running operation, or starts one when the pack
    // is idle.
    if (m_pack->isBusy())
        m_pack->cancel();
    else
        m_pack->installOrUpdate();
}

void CommunityHost::updateMicrosoftState()
{
    const TarnwickHome::MicrosoftSignIn mode = microsoftSignInMode();
    // Without a usable sign-in mode, the home is told that nobody is signed in, even if the list
    // holds an account.
    const MinecraftAccount::Ptr account = mode == TarnwickHome::Unavailable ? nullptr : signedInAccount();
    m_home->setMicrosoftSignInState(mode, account != nullptr,
                                    account ? account->accountData()->profileName() : QString(), m_microsoftMessage);
}

void CommunityHost::connectTarnwickMicrosoft()
{
    AppServices* const services = AppServices::instance();
    if (microsoftSignInMode() == TarnwickHome::Unavailable || !services->updatesAreAllowed())
        return;
    showTarnwickHome();
    // The dialog runs while other events are handled, so the host may be deleted before it
    // returns. Until the check below, only locals and the services are used, and a new account is
    // kept even if the host is gone.
    const QPointer self(this);
    const auto [account, message] = TarnwickMicrosoftDialog::run(this, m_isFrench);
    if (account) {
        services->accounts()->addAccount(account);
        // `signedInAccount` and `launchGame` look only at the default account, so a new one has to
        // become the default to be used.
        services->accounts()->setDefaultAccount(account);
    }
    if (!self)
        return;
    m_microsoftMessage = message;
    refreshTarnwickHome();
    m_home->showFeedback(message);
}

/// Retries a Microsoft sign-in that failed without a network, as the community's service has answered now.
void CommunityHost::retryMicrosoftSignIn()
{
    AccountList* const accounts = AppServices::instance()->accounts();
    const MinecraftAccount::Ptr account = accounts->defaultAccount();
    // A profile in an idle session shows that the service has answered. Accounts in a state other
    // than `Offline` are left alone, as a network that is back would not change them.
    if (!m_session->busy() && !m_session->profile().isEmpty() && account &&
        account->accountState() == AccountState::Offline)
        accounts->fillQueue();
}
