// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/ImportQueue.h"

#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/StringUtils.h"
#include "game/MinecraftInstance.h"
#include "instances/InstanceList.h"
#include "modplatform/Hashing.h"
#include "modplatform/ResourceAPI.h"
#include "net/Download.h"
#include "net/HttpMetaCache.h"
#include "net/NetJob.h"
#include "resources/ModFolderModel.h"
#include "resources/PackFolderModels.h"
#include "resources/ResourceDownloadTask.h"
#include "resources/ResourceUtils.h"
#include "resources/WorldList.h"
#include "tasks/RunToEnd.h"
#include "tasks/WorkerTask.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/InstanceGuards.h"
#include "ui/common/ProgressDialog.h"
#include "ui/common/RunWithProgress.h"
#include "ui/main/ImportResourceDialog.h"
#include "ui/main/InstanceBrowser.h"
#include "ui/main/MainWindowText.h"
#include "ui/newinstance/FlameLink.h"

#include <QApplication>
#include <QFileInfo>
#include <QUrlQuery>

using namespace std::chrono_literals;

namespace {

// Imports files and links one after another. processURLs fills the queue, and processNextURL takes
// one URL, runs importURL to its end and starts a timer for the next. importURL sorts by kind:
// CurseForge links are looked up first, import links are unwrapped and confirmed, and other web
// links are downloaded directly. Local files and finished downloads meet in
// importResourceOrInstance, which adds a resource to an instance or creates a new instance.
// Dialogs on the way process events, so the browser, a folder or the queue can be deleted
// meanwhile; that is why QPointers are checked again after them.
constexpr char formerScheme[] = "vidaveridaduze"; // some old links still have it

bool isLauncherImportLink(const QUrl& link)
{
    // QUrl keeps the scheme and the host in lower case, so they are compared directly. The path
    // keeps its case.
    return (link.scheme() == BuildConfig.binaryName || link.scheme() == formerScheme) &&
           (link.host() == "import" || link.path().startsWith("/import", Qt::CaseInsensitive));
}

/// Returns the URL in an import link, which is its parameter "url" or follows "/import/". Empty when there is none.
QString urlToImport(const QUrl& link)
{
    if (const QUrlQuery query(link); query.hasQueryItem("url"))
        return query.queryItemValue("url");
    // The 8 is the length of "/import/", so "/import/abc" leaves "abc". If "import" is the host,
    // the path "/abc" gives the same.
    QString target = link.path();
    if (target.startsWith("/import/", Qt::CaseInsensitive))
        target.remove(0, 8);
    else if (link.host() == "import" && target.startsWith('/'))
        target.remove(0, 1);
    // A path of just "/import" has no URL after it and is not cut above, so it is turned into an
    // empty result here.
    return target == "/import" ? QString() : target;
}

/// Returns a short name for the player, without any secrets in the URL.
QString nameOf(const QUrl& link)
{
    const QUrl target = isLauncherImportLink(link) ? QUrl(urlToImport(link)) : link;
    // A path such as "/packs/farm.zip" gives "farm.zip". One that ends in a slash has no file
    // name, so the whole URL is shown.
    return target.fileName().isEmpty() ? StringUtils::withoutSecrets(target).toDisplayString() : target.fileName();
}

bool isWebLink(const QUrl& link)
{
    return link.scheme() == "https" || link.scheme() == "http";
}

void showImportError(const QString& reason, QWidget* window)
{
    CustomMessageBox::showError(window, MainWindowText::tr("Error"), reason);
}

/// Shows the URL encoded, as it could otherwise add lines of text to the question.
bool confirmImport(const QUrl& pack, QWidget* window)
{
    // FullyEncoded also gives the host in its ASCII form, so letters of other scripts that look
    // like Latin ones stand out.
    const QString question = MainWindowText::tr("Do you want to download and import a modpack from:\n%1\n\nURL:\n%2")
                                 .arg(pack.host(QUrl::FullyEncoded), pack.toDisplayString(QUrl::FullyEncoded));
    return CustomMessageBox::confirm(window, MainWindowText::tr("Install modpack"), question, QMessageBox::Question,
                                     QMessageBox::Yes);
}

ResourceFolderModel* listFor(ModPlatform::ResourceType type, MinecraftInstance& instance)
{
    switch (type) {
    case ModPlatform::ResourceType::ResourcePack:
        return instance.resourcePackList();
    case ModPlatform::ResourceType::TexturePack:
        return instance.texturePackList();
    case ModPlatform::ResourceType::ShaderPack:
        return instance.shaderPackList();
    // Worlds and data packs don't get here, because chooseInstanceAndImport handles them before it
    // calls this.
    default:
        return instance.loaderModList();
    }
}

/// Installs a file that was downloaded from CurseForge. Like a download that the player has chosen in the launcher, it
/// gets metadata and replaces an older version.
void installFlameFile(const QString& path, ModPlatform::IndexedVersion version,
                      const QPointer<ResourceFolderModel>& folder, const QPointer<QWidget>& window)
{
    const auto project = std::make_shared<ModPlatform::IndexedPack>();
    project->projectId = version.projectId;
    project->provider = ModPlatform::ResourceProvider::CurseForge;
    const auto request = ResourceAPI::of(project->provider).getProjectInfo({project}, {}, false);
    execWithProgress(*request, window);
    // Only an abort or a deleted folder ends the installation. If the request fails in another
    // way, the slug stays empty and the file is installed without metadata.
    if (request->wasAborted() || !folder)
        return;
    // The file is already on disk, so the task gets its local path as the address. `version` is a
    // copy, so the caller's data keeps the real address.
    version.downloadUrl = QUrl::fromLocalFile(path).toString(QUrl::FullyEncoded);
    const bool isKnown = !project->slug.isEmpty(); // otherwise the file gets no metadata
    ResourceDownloadTask installation(project, version, folder, isKnown, "standalone");
    if (runWithProgress(installation, window, 300ms) && folder)
        folder->update();
}

void chooseInstanceAndImport(const QPointer<InstanceBrowser>& browser, const QString& path,
                             ModPlatform::ResourceType type, const ModPlatform::IndexedVersion& version)
{
    if (type == ModPlatform::ResourceType::DataPack) {
        showImportError(MainWindowText::tr("Importing of Data Packs not supported at this time. Ignoring %1").arg(path),
                        browser->window());
        return;
    }
    const InstanceList* instances = AppServices::instance()->instances();
    if (instances->count() == 0) {
        CustomMessageBox::showError(
            browser->window(), MainWindowText::tr("No instance!"),
            MainWindowText::tr("No instance available to add the resource to.\nPlease create a new instance before "
                               "attempting to install this resource again."));
        return;
    }
    ImportResourceDialog dialog(path, type, browser->window());
    if (dialog.exec() != QDialog::Accepted || !browser)
        return;
    qDebug() << "Adding resource" << path << "to" << dialog.chosenInstanceId;
    // Looked up by its ID after the dialog has closed, as the instance may have been deleted while
    // it was open. The result is then null, and nothing is imported.
    auto* const instance = qobject_cast<MinecraftInstance*>(instances->getInstanceById(dialog.chosenInstanceId));
    if (!instance || refuseDuringUpdate(*instance, browser->window()))
        return;

    // Worlds come first, even those from CurseForge, because listFor has no case for them and
    // would return the mods. A local file has an empty `version`, so its project ID is invalid and
    // it is simply copied by the last branch, which reports an error if the task's result is not
    // empty.
    if (type == ModPlatform::ResourceType::WorldSave)
        runWithProgress(*instance->worldList()->createInstallTask({QFileInfo(path)}), browser->window(), 300ms);
    else if (version.projectId.isValid())
        installFlameFile(path, version, listFor(type, *instance), browser->window());
    else if (const auto task = listFor(type, *instance)->createInstallTask({path});
             runWithProgress(*task, browser->window(), 300ms) && browser && !task->result().isEmpty())
        showImportError(MainWindowText::tr("\"%1\" could not be copied.").arg(path), browser->window());
}

/// Imports a resource, or else an instance. `extraInfo` describes a modpack, `version` any file of CurseForge.
void importResourceOrInstance(const QPointer<InstanceBrowser>& browser, const QString& path,
                              const QMap<QString, QString>& extraInfo = {},
                              const ModPlatform::IndexedVersion& version = {})
{
    const QFileInfo file(path);
    if (!file.exists()) {
        qDebug() << "Ignoring invalid path" << path;
        return;
    }
    WorkerTask<ModPlatform::ResourceType> identification([file] { return ResourceUtils::identifyImport(file); });
    runToEnd(identification); // a large modpack takes a moment
    if (!browser || !identification.wasSuccessful())
        return;
    // Whatever is not a known resource is treated as a modpack. `version` is used for resources
    // and `extraInfo` for modpacks, so each branch drops the other one.
    if (ModPlatform::ResourceTypeUtils::importableTypes.contains(identification.result()))
        chooseInstanceAndImport(browser, path, identification.result(), version);
    else
        browser->addInstance(path, {}, extraInfo);
}

void download(const QPointer<InstanceBrowser>& browser, const QUrl& link, const QMap<QString, QString>& extraInfo,
              const ModPlatform::IndexedVersion& version = {})
{
    // The entry determines where the download is stored, and its path is what gets imported below.
    const MetaEntryPtr entry = AppServices::instance()->metacache()->entryOfLink("general", link);
    const auto request = Net::ApiDownload::makeCached(link, entry);
    if (Hashing::addChecksum(*request, version.hashType, version.hash))
        entry->markForRefetch(); // the copy of an earlier download may not have been checked
    const auto job = makeShared<NetJob>(MainWindowText::tr("Modpack download"), AppServices::instance()->network());
    job->addNetAction(request);
    // A download that fails or is aborted ends here, and nothing is imported.
    if (runWithProgress(*job, browser->window()) && browser)
        importResourceOrInstance(browser, entry->getFullPath(), extraInfo, version);
}

// The IDs are passed on twice, in the map for a modpack and in `*file` for a resource, because the
// kind is only identified after the download.
void importFlameFile(const QPointer<InstanceBrowser>& browser, const QUrl& link)
{
    const auto file = fetchLinkedFileInfo(link, browser->window());
    if (!file || !browser)
        return;
    // An empty address makes an invalid QUrl. That is the case for files that may not be
    // downloaded by other programs, so the player is asked to fetch them by hand.
    const QUrl address(file->downloadUrl);
    if (address.isValid())
        download(browser, address,
                 {{"pack_id", file->projectId.toString()}, {"pack_version_id", file->fileId.toString()}}, *file);
    else
        showImportError(MainWindowText::tr("The modpack, mod, or resource %1 is blocked for third-parties! Please "
                                           "download it manually.")
                            .arg(file->fileName),
                        browser->window());
}

void handleImportLink(const QPointer<InstanceBrowser>& browser, const QUrl& link)
{
    const QString target = urlToImport(link);
    // The URL can arrive percent-encoded, so it is decoded first. fromUserInput gives a bare host
    // name the scheme "http", which passes the check below, while an absolute file path becomes a
    // file URL and is refused.
    const QUrl pack = QUrl::fromUserInput(QUrl::fromPercentEncoding(target.toUtf8()).trimmed());
    if (target.isEmpty())
        showImportError(MainWindowText::tr("Invalid import link: missing 'url' parameter."), browser->window());
    else if (!isWebLink(pack))
        showImportError(MainWindowText::tr("Invalid import link: URL must be http(s)."), browser->window());
    else if (confirmImport(pack, browser->window()) && browser)
        download(browser, pack, {{"link", StringUtils::withoutSecrets(pack).toString()}});
}

void importURL(const QPointer<InstanceBrowser>& browser, QUrl url)
{
    if (url.toString().trimmed().isEmpty())
        return;
    // A plain path such as "/tmp/a.zip" has no scheme and would not count as a local file without
    // this.
    if (url.scheme().isEmpty())
        url.setScheme("file");
    if (url.isLocalFile()) {
        importResourceOrInstance(browser, url.toLocalFile());
        return;
    }

    // The special links are tested before isWebLink, so one that also uses http(s) is not
    // downloaded as if it were the file itself.
    if (isFlameInstallLink(url))
        importFlameFile(browser, url);
    else if (isLauncherImportLink(url))
        handleImportLink(browser, url);
    else if (isWebLink(url))
        download(browser, url, {{"link", StringUtils::withoutSecrets(url).toString()}});
    else
        showImportError(MainWindowText::tr("Invalid import link: URL must be http(s)."), browser->window());
}

} // namespace

ImportQueue::ImportQueue(InstanceBrowser* browser) : QObject(browser), m_browser(browser)
{
    // With its interval of 0, the timer calls processNextURL from the event loop and not from
    // within the previous import, so a long queue does not nest calls. Starting it several times
    // still gives a single run.
    m_nextURLTimer.setSingleShot(true);
    connect(&m_nextURLTimer, &QTimer::timeout, this, &ImportQueue::processNextURL);
}

ImportQueue::~ImportQueue()
{
    // The names are set through a static method and don't belong to this object, so they would
    // outlive the queue.
    ProgressDialog::setQueuedImportNames({});
}

void ImportQueue::processURLs(const QList<QUrl>& urls)
{
    for (const QUrl& url : urls) {
        qDebug() << "Processing" << StringUtils::withoutSecrets(url);
        if (!AppServices::instance()->handleOAuthReply(url)) // a sign-in may wait for the link
            m_urls.append(url);
    }
    // This can be called while an import is open: it then only updates the names and brings the
    // dialog to the front.
    processNextURL();
}

void ImportQueue::processNextURL()
{
    if (m_urls.isEmpty())
        return;
    QWidget* const dialog = QApplication::activeModalWidget();
    const QObject* obstacle = runningInstanceTask();
    if (!obstacle)
        obstacle = qobject_cast<QMessageBox*>(dialog); // otherwise an error would seem to be about the next file
    if (m_isOpeningURL || obstacle) {
        // The end of a running import starts the timer anyway. Otherwise `obstacle` is not null,
        // and its destruction starts the timer. UniqueConnection avoids a second connection when
        // more URLs arrive during the wait; it works with member functions but not with lambdas.
        if (!m_isOpeningURL)
            connect(obstacle, &QObject::destroyed, &m_nextURLTimer, qOverload<>(&QTimer::start), Qt::UniqueConnection);
        showQueuedNames();
        if (dialog) { // shows the player what the import waits for
            dialog->raise();
            dialog->activateWindow();
        }
        return;
    }
    // The queue belongs to the browser and can be deleted with it during importURL. Members must
    // not be touched after that.
    const QPointer self(this);
    // Set before the import, because its dialogs process events and processURLs can be called from
    // there. New URLs then wait in the list.
    m_isOpeningURL = true;
    // Taken out before the names are shown, so of three URLs the two that still wait are listed.
    const QUrl url = m_urls.takeFirst();
    showQueuedNames();
    importURL(m_browser, url);
    if (!self)
        return;
    m_isOpeningURL = false;
    // Also started when the list is empty, in which case processNextURL returns at once.
    m_nextURLTimer.start();
}

void ImportQueue::showQueuedNames() const
{
    QStringList names;
    for (const QUrl& url : m_urls)
        names += nameOf(url);
    ProgressDialog::setQueuedImportNames(names);
}
