// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/LaunchController.h"

#include "accounts/AccountList.h"
#include "accounts/AuthSession.h"
#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "game/ExternalTools.h"
#include "launch/ServerSteps.h"
#include "launch/TextPrint.h"
#include "ui/accounts/ChooseOfflineNameDialog.h"
#include "ui/accounts/MSALoginDialog.h"
#include "ui/accounts/ProfileSelectDialog.h"
#include "ui/accounts/ProfileSetupDialog.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/LauncherWindows.h"
#include "ui/common/ProgressDialog.h"
#include "ui/instance/InstanceWindow.h"
#include "ui/settings/JavaCommon.h"

namespace {

// Decides whether the sign-in is refreshed before the launch. The first four states always need
// it. A ready account needs it while it has no profile id, and otherwise shares the default case,
// where the account itself decides.
bool needsRefresh(const MinecraftAccount& account)
{
    switch (account.accountState()) {
    case AccountState::Unchecked:
    case AccountState::Errored:
    case AccountState::Working:
    case AccountState::Offline:
        return true;
    case AccountState::Ready:
        if (account.accountData()->profileId().isEmpty())
            return true; // the player may have created the profile elsewhere meanwhile
        [[fallthrough]];
    default:
        return account.shouldRefresh();
    }
}

bool supportsMicrosoft()
{
    return AppServices::instance()->capabilities().testFlag(AppServices::SupportsMSA);
}

/// Returns why the player has to sign in again, with "%1" for the account's name. Empty for an account that can play.
QString reasonToSignInAgain(const MinecraftAccount& account)
{
    switch (account.accountState()) {
    case AccountState::Errored:
        return LaunchController::tr("An error occurred while refreshing '%1'");
    case AccountState::Disabled:
        // A different client id is reported first, as it explains why the account was disabled.
        // With the same id, the case falls through to the text for an expired sign-in. This text
        // has no "%1", so the later replacement leaves it unchanged.
        if (account.accountData()->msaClientId != AppServices::instance()->getMSAClientID())
            return LaunchController::tr("The launcher's client identification has changed");
        [[fallthrough]]; // the sign-in expired in an earlier run
    case AccountState::Expired:
        return LaunchController::tr("'%1' has expired and needs to be reauthenticated");
    case AccountState::Gone:
        return LaunchController::tr("'%1' no longer exists on the servers");
    default:
        // The offline state ends up here too, so an account that couldn't be checked may still
        // play, and decideLaunchMode() chooses offline mode for it.
        return {};
    }
}

/// Tells the player that the launch waits for the key store, as the system's prompt may be behind our windows.
class KeyStoreOpening : public Task
{
public:
    explicit KeyStoreOpening(MinecraftAccount::Ptr account) : Task(false), m_account(std::move(account)) {}

    // An abort makes runWithProgressDialog() return false, which ends the launch.
    bool canAbort() const override { return true; }

protected:
    void executeTask() override
    {
        setStatus(LaunchController::tr("Waiting for you to unlock the system's key store..."));
        // The task succeeds in the callback, so it keeps running, and the progress dialog stays,
        // until the secrets are unlocked.
        m_account->accountData()->unlockSecrets(this, [this] { emitSucceeded(); });
    }

private:
    // Shared ownership keeps the account alive while the task waits.
    const MinecraftAccount::Ptr m_account;
};

} // namespace

// Just takes over the request. The account may be empty until decideAccount() fills it, and the
// wanted mode may differ from the mode that decideLaunchMode() settles on.
LaunchController::LaunchController(const LaunchRequest& request)
    : m_instance(request.instance)
    , m_wantedMode(request.mode)
    , m_targetToJoin(request.target)
    , m_accountToUse(request.account)
    , m_offlineName(request.offlineName)
{
}

// Checks the request and hands over to login(), which settles account, mode and session before
// launchInstance() starts the actual launch. From then on, the signals of the launch task decide
// how this task ends. A path that gives up has to emit a failure or an abort, or the controller
// would keep running.
void LaunchController::executeTask()
{
    if (!m_instance)
        emitFailed(tr("No instance specified!"));
    else if (!JavaCommon::checkJVMArgs(m_instance->settings()->get("JvmArgs").toString(), m_parentWidget))
        emitFailed(tr("Invalid Java arguments specified. Please fix this first."));
    else
        login();
}

void LaunchController::login()
{
    // The account comes first, as the launch mode depends on its type and state.
    decideAccount();
    LaunchDecision decision = LaunchDecision::Undecided;
    // A new sign-in returns `Undecided`, and the new account is then checked from the start. An
    // expired account, for example, is replaced in the first round, and the second round finds the
    // new one ready and continues in normal mode.
    while (decision == LaunchDecision::Undecided)
        decision = decideLaunchMode();
    if (decision == LaunchDecision::Abort) {
        emitAborted();
        return;
    }
    // decideLaunchMode() continues without an account, so the missing account is reported here.
    if (!m_accountToUse) {
        emitFailed(tr("No account selected for launch"));
        return;
    }
    const bool needsProfile = m_accountToUse->accountData()->profileId().isEmpty();
    // Offline mode goes on without a profile. When createMinecraftProfile() returns false, it has
    // already ended the task, so nothing is emitted here.
    if (m_actualMode == LaunchMode::Normal && needsProfile && !createMinecraftProfile())
        return;

    m_session = std::make_shared<AuthSession>();
    m_session->launchMode = m_actualMode;
    m_session->account = m_accountToUse;
    // Follows the wanted mode, not the actual one. A normal launch that fell back to offline mode
    // still has this set, while a launch requested as offline does not.
    m_session->fetchesMissingFiles = m_wantedMode == LaunchMode::Normal;
    // Must come before the question for a name, which suggests the player name from the session.
    m_accountToUse->fillSession(m_session);
    if (m_actualMode == LaunchMode::Offline && m_accountToUse->accountData()->type == AccountType::MSA) {
        // A name from the request skips the dialog. Both branches give an optional, so just a
        // cancelled dialog leaves it empty.
        const auto name = m_offlineName.isEmpty() ? askOfflineName(m_session->playerName) : m_offlineName;
        if (!name) {
            emitAborted();
            return;
        }
        m_session->MakeOffline(*name);
    }
    launchInstance();
}

// Tries the account from the request, then the one chosen for the instance, then the global
// default, and at last asks the player. The account stays empty if none of these gives one, and
// login() then fails.
void LaunchController::decideAccount()
{
    if (m_accountToUse || !m_instance)
        return;
    AccountList* const accounts = AppServices::instance()->accounts();
    const QString profileId = m_instance->settings()->get("InstanceAccountId").toString();
    if (accounts->count() == 0) {
        QString question = tr("To play Minecraft, you need an account that is signed in.\n"
                              "Do you want to open the account manager to add one now?");
        if (!supportsMicrosoft())
            question += "\n\n" + MSALoginDialog::missingClientIdText();
        if (!CustomMessageBox::confirm(m_parentWidget, tr("No Accounts"), question, QMessageBox::Information,
                                       QMessageBox::Yes))
            return;
        LauncherWindows::instance()->execSettings(m_parentWidget, "accounts");
    }

    // A row of -1 stands both for an instance without its own account and for an id that is no
    // longer in the list. Both fall back to the default account. The list is read after the
    // settings were shown, so an account added there is found.
    const int row = profileId.isEmpty() ? -1 : accounts->findAccountByProfileId(profileId);
    m_accountToUse = row == -1 ? accounts->defaultAccount() : accounts->at(row);
    if (!m_accountToUse && accounts->count() > 0) {
        ProfileSelectDialog dialog(tr("Which account would you like to use?"), ProfileSelectDialog::GlobalDefaultCheck,
                                   m_parentWidget);
        dialog.exec(); // the result is always `Rejected`
        m_accountToUse = dialog.selectedAccount();
        if (m_accountToUse && dialog.useAsGlobalDefault())
            accounts->setDefaultAccount(m_accountToUse);
    }
}

// Returns `Undecided` just after a new sign-in. Otherwise it aborts, or continues with
// m_actualMode set if there is an account.
LaunchController::LaunchDecision LaunchController::decideLaunchMode()
{
    if (!m_accountToUse)
        return LaunchDecision::Continue;
    MinecraftAccount& account = *m_accountToUse;
    // Offline play needs no sign-in, so there is nothing to wait for, and the last sign-in may have failed.
    if (m_wantedMode == LaunchMode::Offline || account.accountData()->type == AccountType::Offline) {
        m_actualMode = LaunchMode::Offline;
        return LaunchDecision::Continue;
    }

    // The key store is opened before the refresh, and an abort there skips the refresh. A refresh
    // that fails is no abort, as the account's state is examined next.
    if (!runWithProgressDialog(makeShared<KeyStoreOpening>(m_accountToUse)) ||
        (needsRefresh(account) && !refreshAccount()))
        return LaunchDecision::Abort;
    QString reason = reasonToSignInAgain(account);
    if (!reason.isEmpty()) {
        // Uses replace() instead of arg(), as not every reason contains "%1".
        reason.replace("%1", account.accountData()->profileName());
        return reauthenticateAccount(reason) ? LaunchDecision::Undecided : LaunchDecision::Abort;
    }
    // A state that is neither ready nor a reason to sign in turns a normal request into an offline
    // launch.
    m_actualMode = account.accountState() == AccountState::Ready ? LaunchMode::Normal : LaunchMode::Offline;
    return LaunchDecision::Continue;
}

bool LaunchController::refreshAccount()
{
    // Another launch may be waiting for the same refresh.
    return runWithProgressDialog(m_accountToUse->createSharedRefresh());
}

/// Runs the task with a progress dialog. Returns false when the player aborts.
bool LaunchController::runWithProgressDialog(const Task::Ptr& task)
{
    task->start();
    ProgressDialog dialog(m_parentWidget);
    dialog.setSkipButton(true, tr("Abort"));
    dialog.execWithTask(task.get());
    // A failed task also gives true, so callers have to check the result themselves. False means
    // that the task was aborted or is still unfinished when the dialog closes.
    return task->isFinished() && !task->wasAborted();
}

// Replaces the account with a newly signed-in one. False ends the launch, and true lets login()
// check the new account.
bool LaunchController::reauthenticateAccount(const QString& reason)
{
    if (!supportsMicrosoft()) {
        const QString text = tr("%1. This build of the launcher cannot sign in to Microsoft accounts.").arg(reason) +
                             "\n\n" + MSALoginDialog::missingClientIdText();
        CustomMessageBox::plain(m_parentWidget, tr("Account refresh failed"), text, QMessageBox::Warning)->exec();
        return false;
    }
    // The reason can contain a profile name, so the text is escaped before the box shows it as
    // rich text.
    const QString question = tr("%1. Do you want to reauthenticate this account?").arg(reason).toHtmlEscaped();
    auto* const box =
        CustomMessageBox::plain(m_parentWidget, tr("Account refresh failed"), question, QMessageBox::Warning,
                                QMessageBox::Yes | QMessageBox::No, QMessageBox::Yes);
    box->setTextFormat(Qt::RichText); // newer versions of Qt show both texts in one format
    if (m_accountToUse->accountState() == AccountState::Errored) {
        // Rich text ignores plain line breaks, so they are turned into tags.
        QString error = MSALoginDialog::reasonToHtml(m_accountToUse->accountData()->lastError());
        box->setInformativeText("<qt>" + error.replace('\n', "<br />") + "</qt>");
    }
    if (box->exec() != QMessageBox::Yes)
        return false;
    const MinecraftAccount::Ptr account = MSALoginDialog::newAccount(m_parentWidget);
    if (!account)
        return false;

    AccountList* const accounts = AppServices::instance()->accounts();
    // Keeps the old account alive, as it is still needed to find its rows in the list.
    const MinecraftAccount::Ptr old = std::exchange(m_accountToUse, account);
    // Has to be read before the old account leaves the list.
    const bool wasDefault = accounts->defaultAccount() == old;
    // Runs backwards, so a removal does not shift rows that are still to be visited. If row 2 of 0
    // to 3 is removed, the old row 3 moves to 2, but the loop goes on with row 1.
    for (int row = accounts->count() - 1; row >= 0; --row) {
        if (accounts->at(row) == old)
            accounts->removeAccount(accounts->index(row));
    }
    accounts->addAccount(account);
    if (wasDefault)
        accounts->setDefaultAccount(account);
    return true;
}

/// Asks for a player name, and loads the new profile into the account. Returns false if the launch has ended.
bool LaunchController::createMinecraftProfile()
{
    ProfileSetupDialog dialog(m_accountToUse, m_parentWidget);
    if (dialog.exec() != QDialog::Accepted || !refreshAccount()) {
        emitAborted();
        return false;
    }
    // refreshAccount() also returns true after a failed refresh, so just the profile id shows
    // whether the profile was loaded.
    if (m_accountToUse->accountData()->profileId().isEmpty()) {
        failWithMessage(tr("The Minecraft profile of this account couldn't be loaded. Please try again later."));
        return false;
    }
    return true;
}

/// Returns nothing when the player cancels.
std::optional<QString> LaunchController::askOfflineName(const QString& suggestion)
{
    QString title = tr("Player name");
    QString message = tr("Choose your offline mode player name");
    // Explains the offline mode when the player wanted a normal launch. Whoever asked for offline
    // mode sees the short text.
    if (m_wantedMode == LaunchMode::Normal) {
        const AccountData& account = *m_accountToUse->accountData();
        if (Net::isServerError(QNetworkReply::NetworkError(account.lastNetworkError))) {
            title = tr("Auth servers offline");
            message.prepend(tr("The Minecraft authentication servers are currently unavailable, launching in offline "
                               "mode.\n\n"));
        } else {
            title = tr("No internet connection");
            message.prepend(tr("You are not connected to the Internet, launching in offline mode.\n\n") +
                            account.lastError() + "\n\n"); // the reason can also be a wrong clock
        }
    }

    SettingsObject* const settings = AppServices::instance()->settings();
    const QString lastName = settings->get("LastOfflinePlayerName").toString();
    ChooseOfflineNameDialog dialog(message, m_parentWidget);
    dialog.setWindowTitle(title);
    // The name used last wins over the suggestion. With "Alex" stored and "Steve" suggested, the
    // dialog starts with "Alex".
    dialog.setUsername(lastName.isEmpty() ? suggestion : lastName);
    if (dialog.exec() != QDialog::Accepted)
        return {};
    // Stored after the dialog was accepted, so cancelling keeps the earlier name.
    settings->set("LastOfflinePlayerName", dialog.getUsername());
    return dialog.getUsername();
}

void LaunchController::launchInstance()
{
    // Checked again, as the dialogs before this step run event loops in which the instance can be
    // deleted.
    if (!m_instance) {
        emitFailed(tr("The instance has been removed."));
        return;
    }
    if (!m_instance->reloadSettings()) {
        failWithMessage(tr("Couldn't load the instance profile."));
        return;
    }
    m_launchTask = m_instance->createLaunchTask(m_session, m_targetToJoin);
    if (!m_launchTask) {
        emitFailed(tr("Couldn't instantiate a launcher."));
        return;
    }

    // A launch from an instance window already has a window that shows the log, so no other is
    // opened.
    if (!qobject_cast<InstanceWindow*>(m_parentWidget) && m_instance->settings()->get("ShowConsole").toBool())
        LauncherWindows::instance()->showInstanceWindow(m_instance, {});

    // Connected before start(), as a launch that ends at once would otherwise go unnoticed.
    connect(m_launchTask, &LaunchTask::readyForLaunch, this, &LaunchController::readyForLaunch);
    connect(m_launchTask, &Task::succeeded, this, &LaunchController::onSucceeded);
    connect(m_launchTask, &Task::failed, this, &LaunchController::onFailed);
    connect(m_launchTask, &LaunchTask::requestProgress, this, &LaunchController::onProgressRequested);
    const auto onRemoved = [this] {
        // The launch task is also destroyed after a normal end. This task no longer runs then, so
        // the failure is reported just for a launch that vanished midway.
        if (isRunning())
            emitFailed(tr("The instance has been removed."));
    };
    // Queued, as the instance may be in its destructor when it deletes the launch.
    connect(m_launchTask, &QObject::destroyed, this, onRemoved, Qt::QueuedConnection);
    prependDiagnosticSteps();
    m_launchTask->start();
}

/// Adds the steps whose output begins the game log. The step that is prepended last runs first.
void LaunchController::prependDiagnosticSteps()
{
    const bool isOnline = m_actualMode == LaunchMode::Normal;
    // The steps are added in reverse. The log therefore begins with the launcher's version, then
    // the mode, then the servers if online, ahead of the steps that the launch already had.
    if (isOnline) {
        QStringList hosts;
        for (const QString& service : {BuildConfig.msaTokenURL, BuildConfig.sessionServerBaseURL,
                                       BuildConfig.textureServerBaseURL, BuildConfig.gameServicesBaseURL})
            hosts.append(QUrl(service).host());
        m_launchTask->prependStep(makeShared<PrintServers>(m_launchTask, hosts));
    }
    const auto prependLine = [this](const QString& line) {
        m_launchTask->prependStep(makeShared<TextPrint>(m_launchTask, line + '\n', MessageLevel::Launcher));
    };
    prependLine(QString("Launched instance in %1 mode").arg(isOnline ? "online" : "offline"));
    prependLine(QString("%1 version: %2 (%3)")
                    .arg(BuildConfig.displayName, BuildConfig.printableVersionString(), BuildConfig.buildPlatform));
}

void LaunchController::readyForLaunch()
{
    // Without a profiler the game starts at once. With one, the launch waits until the profiler
    // reports that it is ready and the player confirms, or until the profiler gives up.
    if (!m_profiler) {
        m_launchTask->proceed();
        return;
    }
    QString error;
    if (!m_profiler->check(&error)) {
        failProfiling(m_parentWidget, tr("Error!"),
                      tr("Profiler check for %1 failed: %2").arg(m_profiler->name(), error));
        return;
    }
    BaseProfiler* const profiler = m_profiler->createProfiler(m_instance, this);
    // Both signals are connected before beginProfiling(), so an answer during that call is not
    // lost.
    connect(profiler, &BaseProfiler::readyToLaunch, this,
            [this, profiler](const QString& message) { launchAfterConfirmation(profiler, message); });
    connect(profiler, &BaseProfiler::abortLaunch, this, [this](const QString& message) {
        failProfiling(nullptr, tr("Error"), tr("Couldn't start the profiler: %1").arg(message));
    });
    profiler->beginProfiling(m_launchTask);
}

void LaunchController::launchAfterConfirmation(BaseProfiler* profiler, const QString& message)
{
    const QString text = tr("The game launch is delayed until you press the button. This is the right time to setup "
                            "the profiler, as the profiler server is running now.\n\n%1")
                             .arg(message);
    auto* const box =
        CustomMessageBox::plain(m_parentWidget, tr("Waiting."), text, QMessageBox::Information, QMessageBox::NoButton);
    box->addButton(tr("&Launch"), QMessageBox::AcceptRole);
    // Closes the box when this task ends while the player is still being asked.
    connect(this, &Task::finished, box, &QDialog::reject);
    const QPointer<LaunchController> alive(this);
    box->exec();
    // The event loop of the box may have deleted this object, so `alive` is tested before the
    // members. The result of the box is not used: however it was closed, a launch that still runs
    // goes on.
    if (!alive || !isRunning() || !m_launchTask)
        return;
    profiler->disconnect(this); // a crash of the profiler no longer ends the launch
    m_launchTask->proceed();
}

void LaunchController::failProfiling(QWidget* parent, const QString& title, const QString& text)
{
    if (m_launchTask)
        m_launchTask->disconnect(this); // the launch may end by itself during the message
    // Shows the error before the launch ends, as the launcher may quit with its last launch.
    const QPointer<LaunchController> alive(this);
    CustomMessageBox::plain(parent, title, text, QMessageBox::Critical)->exec();
    if (!alive || !isRunning())
        return;
    // The launch was disconnected above, so its abort does not reach onFailed(), and this task
    // ends once, with the failure below.
    if (m_launchTask)
        m_launchTask->abort();
    emitFailed("Profiler startup failed!");
}

void LaunchController::failWithMessage(const QString& reason)
{
    // Blocks until the player closes the message, so the task ends after the reason was read.
    CustomMessageBox::plain(m_parentWidget, tr("Error!"), reason, QMessageBox::Critical)->exec();
    emitFailed(reason);
}

void LaunchController::onProgressRequested(Task* task)
{
    // Guarded, as the step may be deleted when proceeding ends the launch.
    const QPointer<Task> step(task);
    m_launchTask->proceed(); // may end the launch
    // A step that is already gone or finished has no progress to show.
    if (!step || step->isFinished())
        return;
    // Does not wait for the dialog, as a nested event loop would block the creation of another instance.
    auto* const dialog = new ProgressDialog(m_parentWidget);
    dialog->setSkipButton(true, tr("Abort"));
    dialog->openForRunningTask(step);
}

void LaunchController::onSucceeded()
{
    emitSucceeded();
}

void LaunchController::onFailed(const QString& reason)
{
    // The instance may be deleted by now, so it is tested before its settings are read. The window
    // opens on the log page before the failure is passed on.
    if (m_instance && m_instance->settings()->get("ShowConsoleOnError").toBool())
        LauncherWindows::instance()->showInstanceWindow(m_instance, "console");
    emitFailed(reason);
}

bool LaunchController::abort()
{
    // Before the launch task exists there is no game to kill, so this returns true without a
    // question.
    if (!m_launchTask)
        return true;
    if (!m_launchTask->canAbort())
        return false;
    const QPointer<LaunchTask> launch = m_launchTask; // `this` may be deleted before the player answers
    const QString warning = tr("This can cause the instance to get corrupted and should only be used if "
                               "Minecraft is frozen for some reason");
    // True requires the player's consent, a launch that still exists after the question, and a
    // successful abort. No member is used after the answer.
    return CustomMessageBox::confirm(m_parentWidget, tr("Kill Minecraft?"), warning, QMessageBox::Question,
                                     QMessageBox::Yes) &&
           launch && launch->abort();
}
