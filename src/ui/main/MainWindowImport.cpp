// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/MainWindow.h"

#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/StringUtils.h"
#include "net/Download.h"
#include "net/HttpMetaCache.h"
#include "net/NetJob.h"
#include "ui/common/CustomMessageBox.h"

#include <QFileInfo>
#include <QUrlQuery>

namespace {

// Turns URLs handed to the window into imported instances. Local files go straight to importFile,
// URLs that AppServices takes as OAuth replies end there, import links are unpacked and confirmed
// by the player, and plain web links are downloaded without a question. Both download routes meet
// in downloadPack, which ends in importFile. Dialogs and progress run event loops, so a QPointer
// tells whether the window still exists before it is used again.
constexpr char formerScheme[] = "vidaveridaduze"; // of links that still lie around

bool isImportLink(const QUrl& link)
{
    return (link.scheme() == BuildConfig.binaryName || link.scheme() == formerScheme) &&
           (link.host() == "import" || link.path().startsWith("/import", Qt::CaseInsensitive));
}

/// The address that an import link carries, as "?url=address" or behind its path. Empty when it has none.
QString targetTextOf(const QUrl& link)
{
    if (const QUrlQuery query(link); query.hasQueryItem("url"))
        return query.queryItemValue("url");
    QString target = link.path();
    if (target.startsWith("/import/", Qt::CaseInsensitive))
        target.remove(0, 8);
    else if (link.host() == "import" && target.startsWith('/'))
        target.remove(0, 1);
    return target == "/import" ? QString() : target;
}

bool isWebLink(const QUrl& link)
{
    return link.scheme() == "https" || link.scheme() == "http";
}

} // namespace

void MainWindow::processURLs(const QList<QUrl>& urls)
{
    const QPointer window(this);
    for (const QUrl& url : QList(urls)) { // the caller's may change while the player is asked
        if (window)
            processURL(url);
    }
}

void MainWindow::processURL(QUrl url)
{
    if (url.toString().trimmed().isEmpty())
        return;
    qDebug() << "Processing" << StringUtils::withoutSecrets(url);
    // A bare path such as "/home/a.zip" parses as a URL without a scheme. As "file" it passes the
    // isLocalFile test below.
    if (url.scheme().isEmpty())
        url.setScheme("file");
    if (url.isLocalFile()) {
        importFile(url.toLocalFile());
        return;
    }
    // Comes before the link checks, as a reply that is neither an import link nor a web link would
    // end in the error dialog.
    if (AppServices::instance()->takeOAuthReply(url))
        return;

    if (isImportLink(url))
        openImportLink(url);
    else if (isWebLink(url))
        downloadPack(url);
    else
        showImportError(tr("Invalid import link: URL must be http(s)."));
}

void MainWindow::openImportLink(const QUrl& link)
{
    const QString target = targetTextOf(link);
    const QUrl pack = QUrl::fromUserInput(QUrl::fromPercentEncoding(target.toUtf8()).trimmed());
    if (target.isEmpty())
        showImportError(tr("Invalid import link: missing 'url' parameter."));
    else if (!isWebLink(pack))
        showImportError(tr("Invalid import link: URL must be http(s)."));
    else if (confirmImport(pack))
        downloadPack(pack);
}

bool MainWindow::confirmImport(const QUrl& link)
{
    const QPointer window(this);
    const QString question = tr("Do you want to download and import a modpack from:\n%1\n\nURL:\n%2")
                                 .arg(link.host(), link.toDisplayString());
    // The window is tested after exec, so a "Yes" no longer counts if the window went away during
    // the question.
    return CustomMessageBox::plain(this, tr("Install modpack"), question, QMessageBox::Question,
                                   QMessageBox::Yes | QMessageBox::No, QMessageBox::Yes)
                   ->exec() == QMessageBox::Yes &&
           window;
}

void MainWindow::downloadPack(const QUrl& link)
{
    const MetaEntryPtr entry = AppServices::instance()->metacache()->entryOfLink("general", link);
    const auto job = makeShared<NetJob>(tr("Modpack download"), AppServices::instance()->network());
    job->addNetAction(Net::ApiDownload::makeCached(link, entry));
    const QPointer window(this);
    if (runWithProgress(job.get()) && window)
        importFile(entry->getFullPath());
}

void MainWindow::importFile(const QString& path)
{
    if (QFileInfo::exists(path))
        addInstance(path);
    else
        qDebug() << "Ignoring invalid path" << path;
}

void MainWindow::showImportError(const QString& reason)
{
    CustomMessageBox::plain(this, tr("Error"), reason, QMessageBox::Critical)->show();
}
