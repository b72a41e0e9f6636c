// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/TarnwickMicrosoftDialog.h"

#include "accounts/MSADeviceCodeStep.h"
#include "core/BuildConfig.h"
#include "core/DesktopServices.h"
#include "ui/accounts/MSALoginDialog.h"

#include <QClipboard>
#include <QDialogButtonBox>
#include <QGuiApplication>
#include <QLabel>
#include <QPushButton>
#include <QTextDocumentFragment>
#include <QVBoxLayout>

namespace {

// Signs a player in to Microsoft and Minecraft in a modal dialog and returns the account with a
// message. run() builds the dialog, and execSignIn() connects a login flow to the slots, queues
// its start and blocks in exec(). While that event loop runs, the flow's signals update the labels
// through showStatus() and showCode(), and showFailure() or finish() fills m_result. The flow
// works on m_account, so hasMicrosoftToken() can tell from it whether the Microsoft stage is done.
// The code label also serves as state: when it is empty, no code is on show.
constexpr Bilingual::Wording codeExpiredText{"Connexion Microsoft annulée ou code expiré.",
                                             "Microsoft sign-in cancelled or code expired."};

/// Whether this is Microsoft's page for entering a code. The service could send any other address.
bool isMicrosoftCodePage(const QUrl& url)
{
    QString host = QUrl(BuildConfig.msaDeviceLoginPageURL).host();
    if (host.startsWith("www."))
        host.remove(0, 4);
    const QString asked = url.host(QUrl::FullyDecoded);
    const QString path = url.path(QUrl::FullyDecoded);
    // The path has to match as a whole, so "/link/" is refused. port(443) returns 443 when the
    // address names no port, so both a missing port and an explicit 443 pass. An empty configured
    // host refuses every address.
    return url.scheme() == "https" && !host.isEmpty() && (asked == host || asked == "www." + host) &&
           (path == "/link" || path == "/devicelogin") && url.userInfo().isEmpty() && url.port(443) == 443;
}

/// Converts the reason to plain text. Links lose their addresses.
QString reasonToPlainText(const QString& reason)
{
    // HTML treats a line break as a mere space, so breaks become <br> first and survive the way
    // back to plain text.
    const QString html = MSALoginDialog::reasonToHtml(reason).replace('\n', "<br>");
    return QTextDocumentFragment::fromHtml(html).toPlainText();
}

} // namespace

TarnwickMicrosoftDialog::TarnwickMicrosoftDialog(QWidget* parent, bool french) : Dialog(parent), Bilingual(french)
{
    setObjectName("tarnwickMicrosoftLogin");
    setLayoutDirection(Qt::LeftToRight);
    setWindowTitle(text("Tarnwick · Connexion Microsoft", "Tarnwick · Microsoft sign-in"));
    setMinimumWidth(460);
    resize(minimumSize()); // the layout increases the height for long texts

    auto* layout = new QVBoxLayout(this);
    addLabel(layout, "microsoftIntro",
             text("Connectez le compte Microsoft avec lequel vous jouez à Minecraft. La connexion passe par Microsoft, "
                  "puis par Xbox, puis par Minecraft.",
                  "Sign in with the Microsoft account that you play Minecraft with. The sign-in passes through "
                  "Microsoft, then Xbox, then Minecraft."));
    m_checkpoint = addLabel(layout, "microsoftCheckpoint",
                            text("Connexion Microsoft à confirmer.", "Microsoft sign-in not confirmed yet."));
    m_status = addLabel(layout, "microsoftStatus", text("Préparation…", "Preparing…"));
    m_code = addLabel(layout, "microsoftCode", {});
    m_code->setMinimumHeight(64);
    m_code->setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
    m_code->setStyleSheet("font-size:26px; font-weight:600; padding:12px 0;");

    m_openButton = new QPushButton(text("Ouvrir Microsoft", "Open Microsoft"));
    m_openButton->setObjectName("openMicrosoft");
    // This button and the copy button stay disabled until showCode() has accepted an address.
    m_openButton->setEnabled(false);
    m_openButton->setDefault(true);
    layout->addWidget(m_openButton);
    addLabel(layout, "microsoftOtherAccount",
             text("Un autre compte ? Ouvrez %1 dans une fenêtre de navigation privée et saisissez-y le même code.",
                  "Another account? Open %1 in a private browser window and enter the same code there.")
                 .arg(BuildConfig.msaDeviceLoginPageURL));
    m_copyButton = new QPushButton(text("Copier le code", "Copy code"));
    m_copyButton->setEnabled(false);
    layout->addWidget(m_copyButton);
    layout->addStretch();
    m_buttons = new QDialogButtonBox(QDialogButtonBox::Cancel);
    m_buttons->button(QDialogButtonBox::Cancel)->setText(text("Annuler", "Cancel"));
    layout->addWidget(m_buttons);

    // The address is read from the property at the time of the click, so after a renewal the
    // button opens the latest one that showCode() stored.
    connect(m_openButton, &QPushButton::clicked, this,
            [this] { DesktopServices::openLink(m_openButton->property("verificationUrl").toUrl()); });
    connect(m_copyButton, &QPushButton::clicked, this,
            [this] { QGuiApplication::clipboard()->setText(m_code->text()); });
    connect(m_buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

QLabel* TarnwickMicrosoftDialog::addLabel(QVBoxLayout* layout, const char* name, const QString& text)
{
    auto* label = new QLabel(text);
    label->setObjectName(name);
    // Status and failure texts come from outside the dialog, so any markup in them is shown
    // literally instead of being rendered.
    label->setTextFormat(Qt::PlainText);
    label->setWordWrap(true);
    layout->addWidget(label);
    return label;
}

TarnwickMicrosoftDialog::Result TarnwickMicrosoftDialog::run(QWidget* parent, bool french)
{
    // The dialog is a temporary that is destroyed at the end of this statement. The result is
    // returned by value and outlives it.
    return TarnwickMicrosoftDialog(parent, french).execSignIn();
}

TarnwickMicrosoftDialog::Result TarnwickMicrosoftDialog::execSignIn()
{
    const AuthFlow::Ptr flow = m_account->login(true);
    connect(flow.get(), &Task::status, this, &TarnwickMicrosoftDialog::showStatus);
    connect(flow.get(), &AuthFlow::authorizeWithBrowserWithExtra, this, &TarnwickMicrosoftDialog::showCode);
    connect(flow.get(), &Task::failed, this, &TarnwickMicrosoftDialog::showFailure);
    connect(flow.get(), &Task::succeeded, this, &TarnwickMicrosoftDialog::finish);
    // An abort closes the dialog without writing a message, which execSignIn() makes up for after
    // exec().
    connect(flow.get(), &Task::aborted, this, &QDialog::reject);
    // Started in the event loop of `exec()`, as a flow that ends before that could not close the dialog.
    QMetaObject::invokeMethod(flow.get(), &Task::start, Qt::QueuedConnection);
    exec();

    // The flow is still running only if the player closed the dialog early. After a failure the
    // dialog stays open, but the flow has finished, so the message from showFailure() is kept.
    if (!flow->isFinished()) {
        // Disconnected before the abort, so that the signals it causes no longer reach the slots
        // of a closed dialog.
        flow->disconnect(this);
        flow->abort();
        m_result.message = text("Connexion Microsoft annulée.", "Microsoft sign-in cancelled.");
    }
    // Still empty if the flow ended by aborting itself, as no slot sets a message then. This keeps
    // the promise that the message is never empty.
    if (m_result.message.isEmpty())
        m_result.message = text(codeExpiredText);
    return m_result;
}

void TarnwickMicrosoftDialog::showStatus(const QString& status)
{
    m_status->setText(status);
    // The token appears during the flow without a signal of its own here, so each new status is
    // used to look for it.
    if (hasMicrosoftToken())
        m_checkpoint->setText(text("Connexion Microsoft validée ; vérification Xbox/Minecraft en cours.",
                                   "Microsoft sign-in confirmed; checking Xbox/Minecraft."));
}

void TarnwickMicrosoftDialog::showCode(const QString& address, const QString& code)
{
    const QUrl url(address);
    // A refused address leaves the code and the buttons untouched, so the player is never sent to
    // it.
    if (!isMicrosoftCodePage(url)) {
        m_status->setText(text("Adresse de connexion Microsoft inattendue. Annulez et réessayez.",
                               "Unexpected Microsoft sign-in address. Cancel and retry."));
        return;
    }
    // Must be worked out before the label changes. The first code finds an empty label and is no
    // renewal, "A1" followed by "B2" is one, and "A1" sent twice is not.
    const bool isRenewed = !m_code->text().isEmpty() && m_code->text() != code;
    m_code->setText(code);
    m_status->setText(isRenewed ? text("Code renouvelé : saisissez le nouveau code affiché ici dans Microsoft.",
                                       "Code renewed: enter the new code shown here on Microsoft.")
                                : text("Ouvrez la page de Microsoft, saisissez-y ce code et connectez-vous.",
                                       "Open Microsoft's page, enter this code there and sign in."));
    m_openButton->setProperty("verificationUrl", url);
    m_openButton->setEnabled(true);
    m_copyButton->setEnabled(true);
    if (!isRenewed)
        m_openButton->setFocus(); // the button was disabled before, so Cancel had the focus
}

/// Explains a failure to the player. While a code is shown, it usually means that the player declined on Microsoft's
/// page or that the code has expired. The reason "Task aborted" adds nothing to that.
QString TarnwickMicrosoftDialog::explain(const QString& reason) const
{
    // Without a code on show the player cannot have declined it, and with a token the Microsoft
    // stage has succeeded, so in both cases the reason alone explains the failure.
    if (m_code->text().isEmpty() || hasMicrosoftToken())
        return reasonToPlainText(reason);
    const QString explanation = text(codeExpiredText);
    // The reason arrives as translated text, so it is compared with the same phrase translated in
    // the context of the step.
    return reason == MSADeviceCodeStep::tr("Task aborted") ? explanation
                                                           : explanation + '\n' + reasonToPlainText(reason);
}

void TarnwickMicrosoftDialog::showFailure(const QString& reason)
{
    m_checkpoint->setText(hasMicrosoftToken()
                              ? text("Connexion Microsoft validée, mais pas la connexion à Minecraft.",
                                     "Microsoft sign-in confirmed, but not the sign-in to Minecraft.")
                              : text("Connexion Microsoft non confirmée.", "Microsoft sign-in not confirmed."));
    // Has to come before m_code is cleared, because explain() reads the label to learn whether a
    // code was on show.
    m_status->setText(explain(reason));
    m_result.message = m_checkpoint->text() + '\n' + m_status->text();
    m_code->clear();
    m_openButton->setEnabled(false);
    m_copyButton->setEnabled(false);
    // The dialog stays open so that the failure can be read. The button keeps its Cancel role, so
    // it still rejects, and becomes the default because the previous default is disabled.
    QPushButton* close = m_buttons->button(QDialogButtonBox::Cancel);
    close->setText(text("Fermer", "Close"));
    close->setDefault(true);
}

void TarnwickMicrosoftDialog::finish()
{
    // The account is handed over only with a profile and in the ready state. Otherwise
    // Result::account stays null and the message says why.
    if (!m_account->accountData()->profileId().isEmpty() && m_account->accountState() == AccountState::Ready) {
        m_result.account = m_account;
        m_result.message = text("Bienvenue ! Connexion Microsoft et profil Minecraft vérifiés.",
                                "Welcome! Your Microsoft sign-in and Minecraft profile are verified.");
    } else {
        m_result.message = text("Compte Microsoft connecté, mais profil Minecraft non confirmé.",
                                "Microsoft account connected, but its Minecraft profile is not confirmed.");
    }
    // Accepts in both cases, so success is to be judged by the account in the result.
    accept();
}
