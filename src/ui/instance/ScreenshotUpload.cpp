// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/ScreenshotUpload.h"

#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "net/ImgurUpload.h"
#include "net/NetJob.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/RunWithProgress.h"

#include <QClipboard>
#include <QGuiApplication>

namespace {

/// The translation context of these texts is `ScreenshotsPage`.
struct ScreenshotUploadText
{
    Q_DECLARE_TR_FUNCTIONS(ScreenshotsPage)
};

using ScreenShots = QList<std::shared_ptr<ScreenShot>>;

NetJob::Ptr newScreenshotJob(const QString& name)
{
    return makeShared<NetJob>(name, AppServices::instance()->network());
}

NetJob::Ptr newScreenshotUpload(const ScreenShots& screenshots)
{
    // One job holds an upload for each screenshot, so the caller gets a single result for all of
    // them.
    const auto job = newScreenshotJob("Screenshot Upload");
    for (const auto& screenshot : screenshots)
        job->addNetAction(ImgurUpload::make(screenshot));
    return job;
}

void showScreenshotError(QWidget* parent, const QString& reason)
{
    CustomMessageBox::showError(parent, ScreenshotUploadText::tr("Failed to upload screenshots!"), reason);
}

/// Returns whether the task succeeded. If not, shows an error.
bool runUpload(Task& task, const QPointer<QWidget>& window)
{
    // The task is the context, so the handlers work for as long as it exists. They hold a
    // `QPointer`, which becomes null with the window, and the message then appears without a
    // parent.
    QObject::connect(&task, &Task::failed, &task,
                     [window](const QString& reason) { showScreenshotError(window, reason); });
    QObject::connect(&task, &Task::aborted, &task, [window] {
        CustomMessageBox::showMessage(window, ScreenshotUploadText::tr("Screenshots upload aborted"),
                                      ScreenshotUploadText::tr("The task has been aborted by the user."));
    });
    // Blocks until the task has ended, so its result can be read right after.
    execWithProgress(task, window);
    return task.wasSuccessful();
}

/// Shows `text` with the link for "%1", or an error if the image host has not sent a valid link.
void copyUploadedLink(const QString& link, const QString& text, QWidget* parent)
{
    // An empty link fails here too, which is how `uploadAlbum` reports a missing album ID.
    if (!link.startsWith("https://") && !link.startsWith("http://")) {
        showScreenshotError(parent, ScreenshotUploadText::tr("Unknown error"));
        return;
    }
    qDebug() << "ImgurUpload link" << link;
    // The clipboard gets the link as it is. The message needs it escaped, as it is put into an
    // HTML attribute: "a&b" becomes "a&amp;b" there.
    QGuiApplication::clipboard()->setText(link);
    CustomMessageBox::showHtml(parent, ScreenshotUploadText::tr("Upload finished"), text.arg(link.toHtmlEscaped()));
}

void uploadOne(const std::shared_ptr<ScreenShot>& screenshot, const QPointer<QWidget>& window)
{
    const auto upload = newScreenshotUpload({screenshot});
    if (!runUpload(*upload, window))
        return;
    const QString text = ScreenshotUploadText::tr(
        "The <a href=\"%1\">link  to the uploaded screenshot</a> has been placed in your clipboard.");
    // The upload got a shared pointer to the same screenshot, so the link it has stored can be
    // read here.
    copyUploadedLink(screenshot->link, text, window);
}

void uploadAlbum(const ScreenShots& screenshots, const QPointer<QWidget>& window)
{
    // Shared with the creation task, which puts the album ID into it.
    const auto album = std::make_shared<ImgurAlbumCreation::Result>();
    const auto creation = newScreenshotJob("Imgur Album Creation");
    creation->addNetAction(ImgurAlbumCreation::make(album, screenshots));
    // The order matters: the album is made from the same screenshot objects, which have to be
    // uploaded first.
    const auto both = makeShared<SequentialTask>(QString());
    both->addTask(newScreenshotUpload(screenshots));
    both->addTask(creation);
    if (!runUpload(*both, window))
        return;
    // Without an ID, the base address and "/a/" would still look like a valid link to
    // `copyUploadedLink`, so the link is left empty instead.
    const QString link = album->id.isEmpty() ? QString() : BuildConfig.imgurSiteBaseURL + "/a/" + album->id;
    const QString text = ScreenshotUploadText::tr(
        "The <a href=\"%1\">link  to the uploaded album</a> has been placed in your clipboard.");
    copyUploadedLink(link, text, window);
}

} // namespace

void ScreenshotUpload::run(QWidget* parent, const QList<QFileInfo>& files)
{
    ScreenShots screenshots;
    // Only the file is known at first, so the other members start empty.
    for (const QFileInfo& file : files)
        screenshots.append(std::make_shared<ScreenShot>(ScreenShot{file, {}, {}, {}}));
    // An empty list would take the album branch, so callers have to pass at least one file.
    if (screenshots.size() == 1)
        uploadOne(screenshots.first(), parent);
    else
        uploadAlbum(screenshots, parent);
}
