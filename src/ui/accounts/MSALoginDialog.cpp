// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/accounts/MSALoginDialog.h"
#include "ui_MSALoginDialog.h"

#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/DesktopServices.h"
#include "core/SettingsObject.h"
#include "ui/accounts/QRCode.h"
#include "ui/common/LabelLinks.h"

#include <QClipboard>
#include <QPainter>
#include <QPushButton>
#include <QRegularExpression>

namespace {

// Runs two sign-in flows for one new account side by side and shows each in its own half of the
// dialog. `exec()` creates the account and both flows, whose signals then switch the pages. Each
// status message also checks whether the account already has a Microsoft token, in which case the
// other flow is stopped and its half hidden. Closing the dialog with any result goes through
// `done()`, which ends what is still running; a failure ends both flows but leaves the dialog open
// to show the reason.
QString failureToHtml(const QString& reason)
{
    QString html;
    // An empty line becomes a bare break. The text A, an empty line and B thus gives a red A, two
    // breaks, a red B and a final break.
    for (const QString& line : MSALoginDialog::reasonToHtml(reason).split('\n'))
        html += line.isEmpty() ? "<br />" : "<font color='red'>" + line + "</font><br />";
    return html;
}

} // namespace

MSALoginDialog::MSALoginDialog(QWidget* parent) : Dialog(parent), m_ui(std::make_unique<Ui::MSALoginDialog>())
{
    m_ui->setupUi(this);
    m_ui->buttonBox->button(QDialogButtonBox::Cancel)->setText(tr("Cancel"));
    enableLinks(m_ui->status);
    enableLinks(m_ui->qrMessage);
    connect(m_ui->loginButton, &QPushButton::clicked, this, &MSALoginDialog::openLoginPage);
    connect(m_ui->copyCode, &QPushButton::clicked, this, &MSALoginDialog::copyCode);
    connect(m_ui->buttonBox, &QDialogButtonBox::rejected, this, &QDialog::reject);

    // The style hint and the fixed pitch make Qt look for a monospaced substitute if the
    // configured family is missing. The pixel size is taken from the label, as the new font would
    // otherwise have the default size.
    QFont font(AppServices::instance()->settings()->get("ConsoleFont").toString());
    font.setStyleHint(QFont::Monospace);
    font.setFixedPitch(true);
    font.setPixelSize(m_ui->code->fontInfo().pixelSize());
    m_ui->code->setFont(font);
}

MSALoginDialog::~MSALoginDialog()
{
    // Needed for a dialog that is destroyed without `done()`. It runs while the widgets still
    // exist.
    stopFlows();
}

MinecraftAccount::Ptr MSALoginDialog::newAccount(QWidget* parent)
{
    MSALoginDialog dialog(parent);
    return dialog.exec() == Accepted ? dialog.m_account : nullptr;
}

// Escapes everything first and then turns back only links of the exact escaped form with an https
// address. Neither the address nor the link text may contain an ampersand, which also rules out
// escaped quotes and angle brackets. A link whose address has two query parameters therefore stays
// visible as plain text.
QString MSALoginDialog::reasonToHtml(const QString& reason)
{
    static const QRegularExpression link("&lt;a href=&quot;(https://[^&]*)&quot;&gt;([^&]*)&lt;/a&gt;");
    return reason.toHtmlEscaped().replace(link, "<a href=\"\\1\">\\2</a>");
}

QString MSALoginDialog::missingClientIdText()
{
    return tr("Microsoft accounts need an identifier: enter one under Settings > Services. It counts once the settings "
              "are saved.");
}

int MSALoginDialog::exec()
{
    m_account = MinecraftAccount::createBlankMSA();
    m_authFlow = m_account->login();
    // Works on the data of the same account as the flow from `login()`, so whichever finishes
    // first fills `m_account`.
    m_deviceFlow = makeShared<AuthFlow>(m_account->accountData(), AuthFlow::Action::DeviceCode);
    connect(m_authFlow.get(), &Task::status, this, &MSALoginDialog::onAuthFlowStatus);
    connect(m_deviceFlow.get(), &Task::status, this, &MSALoginDialog::onDeviceFlowStatus);
    for (const AuthFlow::Ptr& flow : {m_authFlow, m_deviceFlow}) {
        connect(flow.get(), &Task::succeeded, this, &QDialog::accept);
        connect(flow.get(), &Task::failed, this, &MSALoginDialog::onTaskFailed);
        connect(flow.get(), &Task::aborted, this, &QDialog::reject);
        connect(flow.get(), &AuthFlow::authorizeWithBrowser, this, &MSALoginDialog::authorizeWithBrowser);
        connect(flow.get(), &AuthFlow::authorizeWithBrowserWithExtra, this,
                &MSALoginDialog::authorizeWithBrowserWithExtra);
        // Queued, as a flow that ends before `exec()` could not close the dialog.
        QMetaObject::invokeMethod(flow.get(), &Task::start, Qt::QueuedConnection);
    }
    return Dialog::exec();
}

void MSALoginDialog::done(int result)
{
    stopFlows();
    Dialog::done(result);
}

/// Aborts the flow, which would not end by itself: one waits for the browser, the other keeps polling the service.
void MSALoginDialog::stop(AuthFlow::Ptr& flow)
{
    if (!flow)
        return;
    // Must come before the abort: `aborted` is connected to `reject()`, which would close the
    // dialog although only one flow was meant to stop.
    flow->disconnect(this);
    flow->abort();
    flow.reset();
}

void MSALoginDialog::stopFlows()
{
    stop(m_authFlow);
    stop(m_deviceFlow);
}

/// Stops the other flow once this one has a Microsoft token. Both write into the same account, which could otherwise
/// get the tokens of two people.
void MSALoginDialog::stopOtherFlowIfSignedIn(AuthFlow::Ptr& other, QWidget* half)
{
    AccountData* data = m_account->accountData();
    // `other` refers to the member itself, which `stop()` sets to null. Later status messages
    // therefore return here, and the error text is cleared only once.
    if (!other || data->msaToken.token.isEmpty())
        return;
    stop(other);
    data->errorText.clear(); // says only that the other flow was stopped
    showOnly(half);
}

// Hides the separators along with the unused half, so `half` has to be one of the two stacked
// widgets.
void MSALoginDialog::showOnly(QWidget* half)
{
    for (QWidget* part :
         QList<QWidget*>{m_ui->stackedWidget2, m_ui->line_3, m_ui->orLabel, m_ui->line_4, m_ui->stackedWidget})
        part->setVisible(part == half);
}

void MSALoginDialog::onAuthFlowStatus(const QString& status)
{
    stopOtherFlowIfSignedIn(m_deviceFlow, m_ui->stackedWidget2);
    m_ui->status2->setText(status);
    m_ui->stackedWidget2->setCurrentWidget(m_ui->loadingPage2);
}

void MSALoginDialog::onDeviceFlowStatus(const QString& status)
{
    stopOtherFlowIfSignedIn(m_authFlow, m_ui->stackedWidget);
    m_ui->status->setText(status);
    m_ui->stackedWidget->setCurrentWidget(m_ui->loadingPage);
}

void MSALoginDialog::authorizeWithBrowser(const QUrl& url)
{
    m_url = url;
    // Tooltips can be rich text, so the ampersands between query parameters have to be escaped.
    m_ui->loginButton->setToolTip(QString("<div style='width: 200px;'>%1</div>").arg(url.toString().toHtmlEscaped()));
    m_ui->stackedWidget2->setCurrentWidget(m_ui->mpPage1);
}

void MSALoginDialog::openLoginPage()
{
    // Falls back to the clipboard when no browser could be opened, so that the player can paste
    // the address.
    if (m_url.isValid() && !DesktopServices::openLink(m_url))
        QGuiApplication::clipboard()->setText(m_url.toString(QUrl::FullyEncoded));
}

void MSALoginDialog::authorizeWithBrowserWithExtra(const QString& url, const QString& code)
{
    // The page reads the code from the URL in the QR code. Players who type the address have to type the code, too.
    const bool acceptsCodeInUrl = url == BuildConfig.msaDeviceLoginPageURL && !code.isEmpty();
    QPixmap picture(m_ui->qr->minimumSize());
    // A new pixmap has undefined content, and `paintQR()` draws only the dark modules.
    picture.fill(Qt::white);
    QPainter painter(&picture);
    paintQR(painter, picture.size(), acceptsCodeInUrl ? url + "?otc=" + code : url, Qt::black);
    painter.end();
    m_ui->qr->setPixmap(picture);

    // `copyCode()` reads the code back from this label, so it must hold nothing else.
    m_ui->code->setText(code);
    const QString link = QString("<a href=\"%1\">%1</a>").arg(url.toHtmlEscaped());
    m_ui->qrMessage->setText(tr("Open %1 or scan the QR and enter the above code if needed.").arg(link));
    m_ui->stackedWidget->setCurrentWidget(m_ui->mpPage);
}

void MSALoginDialog::copyCode()
{
    QGuiApplication::clipboard()->setText(m_ui->code->text());
}

void MSALoginDialog::onTaskFailed(const QString& reason)
{
    // A reference to the member, so the status has to be read before `stopFlows()` resets it.
    const AuthFlow::Ptr& failed = m_authFlow && m_authFlow->isFinished() ? m_authFlow : m_deviceFlow;
    m_ui->loadingLabel->setText(failed->getStatus());
    m_ui->status->setText(failureToHtml(reason));
    stopFlows();
    // Failures of both flows appear in the lower half, which may have been hidden when the browser
    // flow got its token.
    showOnly(m_ui->stackedWidget);
    m_ui->stackedWidget->setCurrentWidget(m_ui->loadingPage);
}
