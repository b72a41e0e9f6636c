// SPDX-License-Identifier: GPL-3.0-or-later
#include "app/NetworkJobFailedDialog.h"
#include "ui_NetworkJobFailedDialog.h"

#include "net/NetJob.h"
#include "net/Sinks.h"
#include "ui/common/PlainToolTips.h"

#include <QApplication>
#include <QClipboard>
#include <QPushButton>
#include <QShortcut>
#include <QWindow>

namespace {

/// The dialog in front, the active window or, while the player is in another program, any main window.
const QWidget* windowInUse()
{
    // A modal dialog comes before the active window, because it blocks input to the windows behind
    // it.
    if (const QWidget* dialog = QApplication::activeModalWidget()) // the window manager may not have activated it yet
        return dialog;
    if (const QWidget* active = QApplication::activeWindow())
        return active;
    // Reached when no window of the launcher is active. Takes the first visible top-level widget
    // whose type is exactly Qt::Window, which leaves out dialogs, popups and tool tips. If there
    // is none, the result is null and openFor sets no transient parent.
    const QWidgetList windows = QApplication::topLevelWidgets();
    const auto isMain = [](const QWidget* window) { return window->isVisible() && window->windowType() == Qt::Window; };
    const auto found = std::find_if(windows.begin(), windows.end(), isMain);
    return found == windows.end() ? nullptr : *found;
}

} // namespace

// Fills in the totals and leaves the table empty; the rows come from addFailedRequest. The count
// in failed is part of requests, not added to it.
NetworkJobFailedDialog::NetworkJobFailedDialog(const QString& jobName, int attempts, int requests, int failed,
                                               QWidget* parent)
    : Dialog(parent), m_ui(std::make_unique<Ui::NetworkJobFailedDialog>())
{
    m_ui->setupUi(this);
    setWindowIcon(QIcon::fromTheme("dialog-warning"));
    m_ui->failLabel->setText(m_ui->failLabel->text().arg(jobName));

    QString summary;
    // Tested first, or a job without any success would read "only 0 succeeded". Of 10 requests, 4
    // failures are below 10 / 2 and are counted as failures, while 7 failures read "only 3
    // succeeded". The division drops the remainder: with 5 requests the limit is 2, so 2 failures
    // already read "only 3 succeeded".
    if (failed == requests)
        summary = tr("All %1 requests have failed after %2 attempts").arg(failed).arg(attempts);
    else if (failed < requests / 2)
        summary = tr("Out of %1 requests, %2 have failed after %3 attempts").arg(requests).arg(failed).arg(attempts);
    else
        summary = tr("Out of %1 requests, only %2 succeeded after %3 attempts")
                      .arg(requests)
                      .arg(requests - failed)
                      .arg(attempts);
    m_ui->requestCountLabel->setText(summary);

    m_ui->detailsTable->header()->setSectionResizeMode(0, QHeaderView::Stretch);
    m_ui->detailsTable->header()->setSectionResizeMode(1, QHeaderView::ResizeToContents);
    m_ui->detailsTable->header()->setMaximumSectionSize(width() / 2); // errors may be long; tooltips show all
    PlainToolTips::installOn(m_ui->detailsTable);

    const auto* copyKey = new QShortcut(QKeySequence::Copy, this);
    connect(copyKey, &QShortcut::activated, this, &NetworkJobFailedDialog::copyUrl);
    // With ActionRole, a click neither accepts nor rejects the dialog, so the question stays open
    // after copying.
    const auto* copyButton = m_ui->dialogButtonBox->addButton(tr("Copy URL"), QDialogButtonBox::ActionRole);
    connect(copyButton, &QPushButton::clicked, this, &NetworkJobFailedDialog::copyUrl);
}

// Defined here, where the generated Ui class is complete, because unique_ptr needs the full type
// to delete it.
NetworkJobFailedDialog::~NetworkJobFailedDialog() = default;

NetworkJobFailedDialog* NetworkJobFailedDialog::openFor(NetJob& job)
{
    const QList<Net::NetRequest*> failed = job.getFailedActions();
    auto* dialog = new NetworkJobFailedDialog(job.objectName(), job.attempts(), job.size(), int(failed.size()));
    for (const Net::NetRequest* request : failed) {
        // A damaged file is reported by a fixed marker instead of a readable reason, so the marker
        // is replaced by a text for the player.
        const QString reason = request->failReason();
        dialog->addFailedRequest(request->urlBeforeRedirects(),
                                 reason == Net::validationError ? tr("Arrived damaged") : reason);
    }
    // The player is not offered an answer that the job could not act on.
    if (!job.canRetry()) {
        dialog->m_ui->dialogButtonBox->button(QDialogButtonBox::Retry)->hide();
        dialog->m_ui->userActionLabel->hide();
    }
    // A rejected dialog answers false, so the job also hears about a refusal. As the job is the
    // context of the connection, its end cuts the connection and the captured reference is not
    // used afterwards.
    connect(dialog, &QDialog::finished, &job, [&job](int result) { job.answerRetry(result == Accepted); });
    // The dialog has no parent, but stays in front of a window. Else the next click on that window would hide it.
    if (const QWidget* window = windowInUse()) {
        // Asking for the id creates the native window. Before that, windowHandle() of the new
        // dialog would be null.
        dialog->winId();
        dialog->windowHandle()->setTransientParent(window->windowHandle());
    }
    // Returns at once, unlike exec, so no nested event loop runs inside the caller.
    dialog->open();
    return dialog;
}

// Adds one row: the address in column 0, from which copyUrl reads it back, and the error in column
// 1. A user name and password in the address are cut off, so they are neither shown nor copied.
void NetworkJobFailedDialog::addFailedRequest(const QUrl& url, const QString& error) const
{
    // With the query, without which many addresses lead nowhere.
    const QString address = url.toString(QUrl::FullyEncoded | QUrl::RemoveUserInfo);
    auto* row = new QTreeWidgetItem(m_ui->detailsTable, {address, error});
    for (const int column : {0, 1})
        row->setToolTip(column, row->text(column));
    // Makes a row current as long as nothing is selected, so that copying has a row to work on
    // without a click.
    if (m_ui->detailsTable->selectedItems().isEmpty())
        m_ui->detailsTable->setCurrentItem(row);
}

void NetworkJobFailedDialog::copyUrl() const
{
    QStringList addresses;
    for (const QTreeWidgetItem* row : m_ui->detailsTable->selectedItems())
        addresses.append(row->text(0));
    // Without a selection the clipboard keeps what it has.
    if (!addresses.isEmpty())
        QGuiApplication::clipboard()->setText(addresses.join('\n'));
}
