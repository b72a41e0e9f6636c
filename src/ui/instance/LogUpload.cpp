// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/LogUpload.h"

#include "core/AppServices.h"
#include "core/LogAnonymizer.h"
#include "core/SettingsObject.h"
#include "net/NetJob.h"
#include "net/PasteUpload.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/ProgressDialog.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QPointer>

namespace {

// Prepares logs for sharing by clipboard or by upload. `run` chooses the service and address, asks
// the player, offers to shorten a long log, and passes the text to `upload`, which waits in a
// progress dialog. The steps hand over an optional, and an empty one ends the run without a link.
// The parent is held in a `QPointer` throughout, as it may disappear while a dialog is open.
constexpr int maxSharedLines = 25'000;
constexpr int firstSharedLines = 10'000;
// With the first part this makes 24'900 lines, which leaves 100 for the banner and the blank lines
// around it.
constexpr int lastSharedLines = 14'900;

const PasteUpload::PasteTypeInfo& defaultPasteService()
{
    return PasteUpload::PasteTypes[PasteUpload::LogShare];
}

void showUploadError(QWidget* parent, const QString& reason)
{
    CustomMessageBox::showError(parent, QObject::tr("Failed to upload logs!"), reason);
}

bool confirmUpload(const QString& name, const QString& host, QWidget* parent)
{
    const QString question = QObject::tr("You are about to upload \"%1\" to %2.\n"
                                         "You should double-check for personal information.\n\n"
                                         "Are you sure?")
                                 .arg(name, host);
    return CustomMessageBox::confirm(parent, QObject::tr("Confirm Upload"), question, QMessageBox::Warning);
}

/// Returns the text to upload, or nothing when the player cancels.
std::optional<QString> offerTruncation(const QString& text, QWidget* parent)
{
    // Counts line breaks: a log with 25'000 of them passes without a question, and one with 25'001
    // does not.
    const qsizetype lines = text.count('\n');
    if (lines <= maxSharedLines)
        return text;

    const QString question =
        QObject::tr(
            "The log has %1 lines, exceeding %5' limit of %2.\n"
            "The launcher can keep the first %3 and last %4 lines, trimming the middle.\n\n"
            "If you choose 'No', %5 will only keep the first %2 lines, cutting off potentially useful info like "
            "crashes at the end.\n\n"
            "Proceed with truncation?")
            .arg(QString::number(lines), QString::number(maxSharedLines), QString::number(firstSharedLines),
                 QString::number(lastSharedLines), defaultPasteService().name);
    switch (CustomMessageBox::plain(parent, QObject::tr("Confirm Truncation"), question, QMessageBox::Warning,
                                    QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel, QMessageBox::No)
                ->exec()) {
    case QMessageBox::Yes:
        return LogUpload::shortened(text);
    case QMessageBox::No:
        return text;
    default:
        // An empty optional, not an empty text: Cancel gives up the upload, while No sends the
        // whole log.
        return {};
    }
}

/// Returns the link, which may be empty, or nothing when the upload has failed.
std::optional<QString> upload(const QString& text, const QString& base, PasteUpload::PasteType type,
                              const QPointer<QWidget>& window)
{
    const auto job = makeShared<NetJob>("Log Upload", AppServices::instance()->network());
    const auto request = makeShared<PasteUpload>(text, base, type);
    job->addNetAction(request);
    // Connected before the dialog runs the job, so that an early failure is reported too. The
    // handlers capture only the window, as a shared pointer to the job would keep it alive through
    // its own connection.
    QObject::connect(job.get(), &Task::failed, job.get(),
                     [window](const QString& reason) { showUploadError(window, reason); });
    QObject::connect(job.get(), &Task::aborted, job.get(), [window] {
        CustomMessageBox::showMessage(window, QObject::tr("Logs upload aborted"),
                                      QObject::tr("The task has been aborted by the user."));
    });

    ProgressDialog dialog(window);
    if (dialog.execWithTask(job.get()) == QDialog::Accepted)
        return request->link();
    if (job->isRunning()) // Escape only closes the dialog
        job->abort();
    return {};
}

} // namespace

void LogUpload::copy(QString log)
{
    // Changes the by-value parameter in place, so the caller's text stays as it was.
    anonymizeLog(log);
    QGuiApplication::clipboard()->setText(log);
}

QString LogUpload::shortened(const QString& log)
{
    const QStringList lines = log.split('\n');
    // Beyond this check there are at least 25'001 elements, so the 10'000 from the start and the
    // 14'901 from the end cannot overlap.
    if (lines.size() <= maxSharedLines)
        return log;
    const QString rule(60, '-');
    // If the log ends with a line break, the result has 10'000 lines, 9 blank ones, these 5, 10
    // blank ones and the last 14'900. That is 24'924, within the limit.
    const QStringList banner = {
        rule, "----------------------- Log truncated ----------------------", rule,
        "----- Middle portion omitted to fit " + defaultPasteService().name + " size limits ----", rule};
    // The last element of `lines` is the empty text after the last line break.
    return lines.first(firstSharedLines).join('\n') + QString(10, '\n') + banner.join('\n') + QString(11, '\n') +
           lines.last(lastSharedLines + 1).join('\n');
}

std::optional<QString> LogUpload::run(QWidget* parent, const QString& name, QString log)
{
    const QPointer window(parent); // the parent may be deleted during the upload
    SettingsObject* settings = AppServices::instance()->settings();
    int type = settings->get("PastebinType").toInt();
    // The number is used as an index into `PasteTypes` and cast to the enum below, so a value
    // outside the table falls back to the default service.
    if (type < 0 || type >= int(PasteUpload::PasteTypes.size()))
        type = PasteUpload::LogShare;
    QString base = settings->get("PastebinCustomAPIBase").toString();
    // A custom address replaces only the service's address; the type stays as set.
    if (base.isEmpty())
        base = PasteUpload::PasteTypes[type].defaultBase;

    std::optional<QString> wanted = std::move(log);
    if (const QUrl url(base); url.isValid()) {
        if (!confirmUpload(name, url.host(QUrl::FullyDecoded), window))
            return {};
        // Compares addresses, not types, because the limit belongs to this one service. A log for
        // another address is not shortened, whatever its length.
        if (base == defaultPasteService().defaultBase)
            wanted = offerTruncation(*wanted, window);
    }
    if (!wanted)
        return {};

    const std::optional<QString> link = upload(*wanted, base, PasteUpload::PasteType(type), window);
    // The handlers in `upload` report failures and aborts, so no second message is shown.
    if (!link)
        return {};
    // Here the job has succeeded, so no handler has told the player. Returning now leaves the
    // clipboard as it was.
    if (link->isEmpty()) {
        showUploadError(window, "The upload link is empty");
        return {};
    }
    QGuiApplication::clipboard()->setText(*link);
    // The link is escaped for the message only, as a quotation mark in it would end the attribute.
    // The clipboard gets it unchanged.
    CustomMessageBox::showHtml(
        window, QObject::tr("Upload finished"),
        QObject::tr("The <a href=\"%1\">link to the uploaded log</a> has been placed in your clipboard.")
            .arg(link->toHtmlEscaped()));
    return link;
}
