// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/accounts/ProfileSetupDialog.h"
#include "ui_ProfileSetupDialog.h"

#include "accounts/Parsers.h"
#include "core/BuildConfig.h"
#include "net/Download.h"
#include "ui/accounts/PlayerNameValidator.h"

#include <QAction>
#include <QKeyEvent>
#include <QPushButton>

#include <utility>

namespace {

/// How long a name stays unchanged before it is checked.
constexpr std::chrono::milliseconds checkDelay(1000);

/// An error page may be longer than the screen is high.
constexpr int maxMessageHeight = 240;

// Adds the details from the service only if the path, error and message can all be read. An answer
// that is not a JSON object yields undefined values here, so just the network error and the status
// code are reported.
QString describeSetupFailure(const Net::JsonRequest& request)
{
    QString report =
        QString("Network Error: %1\nHTTP Status: %2").arg(request.failReason(), QString::number(request.statusCode()));
    const QJsonDocument& answer = request.answer();
    QString path;
    QString name;
    QString message;
    if (Parsers::getString(answer["path"], path) && Parsers::getString(answer["error"], name) &&
        Parsers::getString(answer["errorMessage"], message))
        report += "Path: " + path + "\nError: " + name + "\nMessage: " + message + '\n';
    return report;
}

} // namespace

// Sets up the chain from typing to creation: an edit starts the timer, the timer starts the check,
// and only a check that finds the name available enables OK, which creates the profile. The
// account must not be null, as `send()` takes the access token from it.
ProfileSetupDialog::ProfileSetupDialog(MinecraftAccount::Ptr account, QWidget* parent)
    : Dialog(parent), m_account(std::move(account)), m_ui(std::make_unique<Ui::ProfileSetupDialog>())
{
    m_ui->setupUi(this);
    m_ui->buttonBox->button(QDialogButtonBox::Ok)->setText(tr("OK"));
    m_ui->buttonBox->button(QDialogButtonBox::Cancel)->setText(tr("Cancel"));
    m_ui->nameEdit->setValidator(new PlayerNameValidator(this));
    m_ui->nameEdit->setFocus();
    m_validityAction = m_ui->nameEdit->addAction(QIcon(), QLineEdit::LeadingPosition);
    connect(m_ui->nameEdit, &QLineEdit::textEdited, this, &ProfileSetupDialog::nameEdited);
    connect(m_ui->buttonBox, &QDialogButtonBox::accepted, this, &ProfileSetupDialog::setupProfile);
    connect(m_ui->buttonBox, &QDialogButtonBox::rejected, this, &QDialog::reject);

    m_checkTimer.setSingleShot(true);
    m_checkTimer.setInterval(checkDelay);
    connect(&m_checkTimer, &QTimer::timeout, this, &ProfileSetupDialog::checkName);

    // Disables OK until a name has been checked. Uses the action and the button, so both must
    // exist by now.
    setNameStatus(NameStatus::NotSet);
}

ProfileSetupDialog::~ProfileSetupDialog() = default;

/// Ignores Escape while the profile is created, as the Cancel button is disabled then.
void ProfileSetupDialog::keyPressEvent(QKeyEvent* event)
{
    if (!m_setupRequest || !event->matches(QKeySequence::Cancel))
        Dialog::keyPressEvent(event);
}

// The only place that enables or disables OK by itself. `Exists` and `Error` both show the bad
// icon, and a call without a message clears the previous one.
void ProfileSetupDialog::setNameStatus(NameStatus status, const QString& message)
{
    const char* icon = "status-bad";
    if (status == NameStatus::Available)
        icon = "status-good";
    else if (status == NameStatus::NotSet || status == NameStatus::Pending)
        icon = "status-yellow";
    m_validityAction->setIcon(QIcon::fromTheme(icon));
    m_ui->buttonBox->button(QDialogButtonBox::Ok)->setEnabled(status == NameStatus::Available);
    showMessage(message);
}

/// Returns false for an unknown reason.
bool ProfileSetupDialog::showRefusal(const QString& reason)
{
    // Both the name check and the creation report these reasons. Each of them disables OK, so the
    // player has to edit the name or cancel.
    if (reason == "DUPLICATE")
        setNameStatus(NameStatus::Exists, tr("Minecraft profile with name %1 already exists.").arg(m_requestedName));
    else if (reason == "NOT_ALLOWED")
        setNameStatus(NameStatus::Exists, tr("The name %1 is not allowed.").arg(m_requestedName));
    else if (reason == "ALREADY_REGISTERED")
        setNameStatus(NameStatus::Error, tr("This account already has a Minecraft profile. Cancel, and launch the "
                                            "game again to play with it."));
    else
        return false;
    return true;
}

void ProfileSetupDialog::showMessage(const QString& message)
{
    m_ui->errorLabel->setText(message);
    m_ui->errorLabel->setVisible(!message.isEmpty());
    // Measured after the text is set, as the height depends on it. A text 100 pixels high gets
    // 100, one of 600 gets the maximum of 240.
    const int messageHeight = m_ui->errorLabel->heightForWidth(m_ui->errorArea->width());
    m_ui->errorArea->setMinimumHeight(std::min(messageHeight, maxMessageHeight));
}

// Each edit disables OK at once and restarts the delay. With edits at 0 and 400 ms, the check
// starts at 1400 ms.
void ProfileSetupDialog::nameEdited()
{
    if (m_ui->nameEdit->hasAcceptableInput()) {
        setNameStatus(NameStatus::Pending);
        m_checkTimer.start();
    } else {
        // The validator already keeps out other characters and a 17th one, so an unacceptable name
        // can only be too short.
        setNameStatus(NameStatus::NotSet, tr("Name is too short - must be between 3 and 16 characters long."));
        m_checkTimer.stop();
    }
}

void ProfileSetupDialog::checkName()
{
    // One check at a time, so `m_requestedName` stays the name that the running request asks
    // about. `checkFinished()` takes care of a name that was changed meanwhile.
    if (m_checkRequest)
        return;
    m_requestedName = m_ui->nameEdit->text();
    // Needs no URL encoding, as an acceptable name has only letters, digits and underscores.
    const QString path = "/minecraft/profile/name/" + m_requestedName + "/available";
    m_checkRequest = Net::JsonRequest::get("CheckPlayerName", QUrl(BuildConfig.gameServicesBaseURL + path));
    connect(m_checkRequest.get(), &Task::finished, this, &ProfileSetupDialog::checkFinished);
    send(*m_checkRequest);
}

void ProfileSetupDialog::checkFinished()
{
    // Clears the member first, as `checkName()` would otherwise return without starting a new
    // check. The local pointer keeps the answer readable.
    const Net::JsonRequest::Ptr request = std::exchange(m_checkRequest, {});
    if (m_ui->nameEdit->text() != m_requestedName) {
        // The name was changed meanwhile. The new one is checked now, or by the timer.
        if (m_ui->nameEdit->hasAcceptableInput() && !m_checkTimer.isActive())
            checkName();
        return;
    }
    m_checkTimer.stop(); // in case that the name was changed and changed back

    if (!request->wasSuccessful()) {
        setNameStatus(NameStatus::Error, tr("Failed to check name availability."));
        return;
    }
    // A missing status becomes INVALID, which `showRefusal()` does not know, so it ends up as an
    // unhandled status.
    const QString status = request->answer()["status"].toString("INVALID");
    if (status == "AVAILABLE")
        setNameStatus(NameStatus::Available);
    else if (!showRefusal(status))
        setNameStatus(NameStatus::Error, tr("Unhandled profile name status: %1").arg(status));
}

void ProfileSetupDialog::setupProfile()
{
    if (m_setupRequest)
        return;
    const QUrl url(BuildConfig.gameServicesBaseURL + "/minecraft/profile");
    // Sends the checked name instead of the text of the field. They are the same here, as any edit
    // disables OK until the next check.
    m_setupRequest = Net::JsonRequest::post("CreateProfile", url, {{"profileName", m_requestedName}});
    connect(m_setupRequest.get(), &Task::finished, this, &ProfileSetupDialog::setupProfileFinished);
    // Comes before `send()`, so that the handler of the finished request can unlock the dialog
    // afterwards.
    setWorking(true);
    showMessage({});
    send(*m_setupRequest);
}

void ProfileSetupDialog::setupProfileFinished()
{
    const Net::JsonRequest::Ptr request = std::exchange(m_setupRequest, {});
    if (request->statusCode() / 100 == 2) { // the profile was created, whatever the body says
        accept();
        return;
    }
    qDebug() << "Could not create the profile:" << Parsers::masked(request->answer().toJson());
    setWorking(false);
    // Missing details give an empty reason, which counts as unknown. OK then stays enabled, as the
    // name status is still `Available`, and the player can try again.
    if (!showRefusal(request->answer()["details"]["status"].toString()))
        showMessage(tr("The server responded with the following error:") + "\n\n" + describeSetupFailure(*request));
}

/// Locks the name while its profile is created.
void ProfileSetupDialog::setWorking(bool working)
{
    m_ui->nameEdit->setFocus(); // disabling the buttons would lose the focus
    // Read-only also means no `textEdited`, so no name check can start while the profile is
    // created.
    m_ui->nameEdit->setReadOnly(working);
    m_ui->buttonBox->setDisabled(working);
}

// Starts the request, so the caller must have stored it in its member and connected `finished`
// before.
void ProfileSetupDialog::send(Net::JsonRequest& request) const
{
    const Net::RawHeader token{"Authorization", "Bearer " + m_account->accountData()->accessToken().toUtf8()};
    request.addHeaders(std::make_unique<Net::RawHeaderProxy>(QList{token}));
    request.keepAnswerSecret();
    request.disableRetries();
    request.start();
}
