// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/GuiUtil.h"

#include "core/AppServices.h"
#include "core/FileSystem.h"
#include "core/LogAnonymizer.h"
#include "core/SettingsObject.h"
#include "net/NetJob.h"
#include "net/PasteUpload.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/ProgressDialog.h"

#include <QClipboard>
#include <QFileDialog>
#include <QGuiApplication>
#include <QLayout>
#include <QPointer>
#include <QStandardPaths>

namespace {

constexpr int maxSharedLines = 25'000;
constexpr int firstSharedLines = 10'000;
constexpr int lastSharedLines = 14'900;

const PasteUpload::PasteTypeInfo& logShare()
{
    return PasteUpload::PasteTypes[PasteUpload::LogShare];
}

void showUploadError(QWidget* parent, const QString& reason)
{
    CustomMessageBox::plain(parent, QObject::tr("Failed to upload logs!"), reason, QMessageBox::Critical)->show();
}

bool confirmUpload(const QString& name, const QString& host, QWidget* parent)
{
    const QString question = QObject::tr("You are about to upload \"%1\" to %2.\n"
                                         "You should double-check for personal information.\n\n"
                                         "Are you sure?")
                                 .arg(name, host);
    return CustomMessageBox::plain(parent, QObject::tr("Confirm Upload"), question, QMessageBox::Warning,
                                   QMessageBox::Yes | QMessageBox::No, QMessageBox::No)
               ->exec() == QMessageBox::Yes;
}

/// The text to upload, or nothing when the player would rather not.
std::optional<QString> fitForLogShare(const QString& text, QWidget* parent)
{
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
                 QString::number(lastSharedLines), logShare().name);
    switch (CustomMessageBox::plain(parent, QObject::tr("Confirm Truncation"), question, QMessageBox::Warning,
                                    QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel, QMessageBox::No)
                ->exec()) {
    case QMessageBox::Yes:
        return truncateLogForLogShare(text);
    case QMessageBox::No:
        return text;
    default:
        return {};
    }
}

/// The link, which may be empty, or nothing when the upload did not succeed.
std::optional<QString> upload(const QString& text, const QString& base, PasteUpload::PasteType type,
                              const QPointer<QWidget>& window)
{
    const auto job = makeShared<NetJob>("Log Upload", AppServices::instance()->network());
    const auto request = makeShared<PasteUpload>(text, base, type);
    job->addNetAction(request);
    QObject::connect(job.get(), &Task::failed, job.get(),
                     [window](const QString& reason) { showUploadError(window, reason); });
    QObject::connect(job.get(), &Task::aborted, job.get(), [window] {
        CustomMessageBox::plain(window, QObject::tr("Logs upload aborted"),
                                QObject::tr("The task has been aborted by the user."), QMessageBox::Information)
            ->show();
    });

    ProgressDialog dialog(window);
    if (dialog.execWithTask(job.get()) == QDialog::Accepted)
        return request->link();
    if (job->isRunning()) // Escape only closes the dialog
        job->abort();
    return {};
}

QStringList browse(QFileDialog::FileMode mode, const QString& context, const QString& caption, const QString& filter,
                   const QString& defaultPath, QWidget* parent)
{
    static QMap<QString, QString> lastFolders;

    QList<QUrl> places;
    for (const auto place : {QStandardPaths::DesktopLocation, QStandardPaths::DocumentsLocation,
                             QStandardPaths::DownloadLocation, QStandardPaths::HomeLocation}) {
        const QString path = QStandardPaths::writableLocation(place);
        if (QFileInfo::exists(path) && !places.contains(QUrl::fromLocalFile(path)))
            places.append(QUrl::fromLocalFile(path));
    }
    if (!defaultPath.isEmpty())
        places.append(QUrl::fromLocalFile(QDir(defaultPath).absolutePath()));

    const QPointer dialog(new QFileDialog(parent, caption));
    dialog->setOption(QFileDialog::DontUseNativeDialog); // others have no place for these folders
    dialog->setSidebarUrls(places);
    dialog->setFileMode(mode);
    dialog->setNameFilter(filter);
    const QString start = lastFolders.value(context, defaultPath);
    if (!start.isEmpty() && QDir(start).exists())
        dialog->setDirectory(QDir(start).absolutePath());

    const bool accepted = dialog->exec() == QDialog::Accepted;
    if (!dialog) // gone with its window
        return {};
    dialog->deleteLater();
    lastFolders[context] = dialog->directory().absolutePath();
    return accepted ? dialog->selectedFiles() : QStringList();
}

} // namespace

QString truncateLogForLogShare(const QString& log)
{
    const QStringList lines = log.split('\n');
    if (lines.size() <= maxSharedLines)
        return log;
    const QString rule(60, '-');
    const QStringList banner = {rule, "----------------------- Log truncated ----------------------", rule,
                                "----- Middle portion omitted to fit " + logShare().name + " size limits ----", rule};
    // The last piece is what follows the last line's end.
    return lines.first(firstSharedLines).join('\n') + QString(10, '\n') + banner.join('\n') + QString(11, '\n') +
           lines.last(lastSharedLines + 1).join('\n');
}

std::optional<QString> GuiUtil::uploadPaste(const QString& name, const QString& text, QWidget* parent)
{
    const QPointer window(parent); // it may close during the upload
    SettingsObject* settings = AppServices::instance()->settings();
    int type = settings->get("PastebinType").toInt();
    if (type < 0 || type >= int(PasteUpload::PasteTypes.size()))
        type = PasteUpload::LogShare;
    QString base = settings->get("PastebinCustomAPIBase").toString();
    if (base.isEmpty())
        base = PasteUpload::PasteTypes[type].defaultBase;

    std::optional<QString> wanted = text;
    if (const QUrl url(base); url.isValid()) {
        if (!confirmUpload(name, url.host(QUrl::FullyDecoded), window))
            return {};
        if (base == logShare().defaultBase)
            wanted = fitForLogShare(text, window);
    }
    if (!wanted)
        return {};

    const std::optional<QString> link = upload(*wanted, base, PasteUpload::PasteType(type), window);
    if (!link)
        return {};
    if (link->isEmpty()) {
        showUploadError(window, "The upload link is empty");
        return {};
    }
    setClipboardText(*link);
    auto* box = CustomMessageBox::selectable(
        window, QObject::tr("Upload finished"),
        QObject::tr("The <a href=\"%1\">link to the uploaded log</a> has been placed in your clipboard.")
            .arg(link->toHtmlEscaped()),
        QMessageBox::Information);
    box->setAttribute(Qt::WA_DeleteOnClose);
    box->exec();
    return link;
}

std::optional<QString> GuiUtil::uploadPaste(const QString& name, const QFileInfo& file, QWidget* parent)
{
    try {
        return uploadPaste(name, QString::fromUtf8(FS::read(file.absoluteFilePath())), parent);
    } catch (const FS::FileSystemException& error) {
        showUploadError(parent, error.what());
        return {};
    }
}

void GuiUtil::outliveParent(QWidget* dialog)
{
    if (const QWidget* parent = dialog->parentWidget())
        QObject::connect(parent, &QObject::destroyed, dialog, [dialog] { dialog->setParent(nullptr); });
}

void GuiUtil::growToFit(QWidget* window)
{
    window->layout()->activate(); // new texts count at once
    window->resize(window->width(), std::max(window->height(), window->layout()->totalHeightForWidth(window->width())));
}

QByteArray GuiUtil::storedWindowState(const QString& setting)
{
    return QByteArray::fromBase64(AppServices::instance()->settings()->get(setting).toByteArray());
}

void GuiUtil::storeWindowState(const QString& setting, const QByteArray& state)
{
    AppServices::instance()->settings()->set(setting, QString::fromLatin1(state.toBase64()));
}

void GuiUtil::setClipboardText(QString text)
{
    anonymizeLog(text);
    QGuiApplication::clipboard()->setText(text);
}

QString GuiUtil::BrowseForFile(const QString& context, const QString& caption, const QString& filter,
                               const QString& defaultPath, QWidget* parent)
{
    return browse(QFileDialog::ExistingFile, context, caption, filter, defaultPath, parent).value(0);
}

QStringList GuiUtil::BrowseForFiles(const QString& context, const QString& caption, const QString& filter,
                                    const QString& defaultPath, QWidget* parent)
{
    return browse(QFileDialog::ExistingFiles, context, caption, filter, defaultPath, parent);
}
