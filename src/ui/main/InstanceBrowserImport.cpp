// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/InstanceBrowser.h"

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
#include "ui/common/InstanceRename.h"
#include "ui/common/ProgressDialog.h"
#include "ui/common/RunWithProgress.h"
#include "ui/main/ImportResourceDialog.h"
#include "ui/main/MainWindowText.h"
#include "ui/newinstance/FlameLink.h"

#include <QApplication>
#include <QFileInfo>
#include <QUrlQuery>

using namespace std::chrono_literals;

namespace {

constexpr char formerScheme[] = "vidaveridaduze"; // of links that still lie around

// Accepts "import" as the host or at the start of the path. QUrl keeps scheme and host in lower
// case, so only the path needs a comparison that ignores case.
bool isImportLink(const QUrl& link)
{
    return (link.scheme() == BuildConfig.binaryName || link.scheme() == formerScheme) &&
           (link.host() == "import" || link.path().startsWith("/import", Qt::CaseInsensitive));
}

/// The address that an import link carries, as "?url=address" or behind its path. Empty when it has none.
QString targetTextOf(const QUrl& link)
{
    // A "url" parameter wins over whatever the path holds.
    if (const QUrlQuery query(link); query.hasQueryItem("url"))
        return query.queryItemValue("url");
    QString target = link.path();
    // The prefix "/import/" has 8 characters. With "import" as the host, the path has just its
    // leading slash to lose.
    if (target.startsWith("/import/", Qt::CaseInsensitive))
        target.remove(0, 8);
    else if (link.host() == "import" && target.startsWith('/'))
        target.remove(0, 1);
    // A bare "/import" passes both branches above unchanged, but it is no address.
    return target == "/import" ? QString() : target;
}

/// Short, and without what only the service may know.
QString nameOf(const QUrl& link)
{
    // For an import link, the name comes from the address inside it, as the link itself says
    // little to the player.
    const QUrl target = isImportLink(link) ? QUrl(targetTextOf(link)) : link;
    // The file name leaves out the query: "/packs/pack.zip?key=1" gives "pack.zip". An address
    // that ends in a slash has no file name and is shown whole, after withoutSecrets().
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

/// The address is encoded, as else it could hold sentences on lines of their own.
bool confirmImport(const QUrl& pack, QWidget* window)
{
    const QString question = MainWindowText::tr("Do you want to download and import a modpack from:\n%1\n\nURL:\n%2")
                                 .arg(pack.host(QUrl::FullyEncoded), pack.toDisplayString(QUrl::FullyEncoded));
    return CustomMessageBox::confirm(window, MainWindowText::tr("Install modpack"), question, QMessageBox::Question,
                                     QMessageBox::Yes);
}

// Types without a case of their own get the list of mods. Data packs and worlds must therefore be
// sorted out before the call, as importResource() does.
ResourceFolderModel* listFor(ModPlatform::ResourceType type, MinecraftInstance& instance)
{
    switch (type) {
    case ModPlatform::ResourceType::ResourcePack:
        return instance.resourcePackList();
    case ModPlatform::ResourceType::TexturePack:
        return instance.texturePackList();
    case ModPlatform::ResourceType::ShaderPack:
        return instance.shaderPackList();
    default:
        return instance.loaderModList();
    }
}

/// A file that CurseForge offers and that is here already. It gets a record, and takes the place of an older version,
/// as if the player had chosen it among the downloads.
bool installFromFlame(const QString& path, ModPlatform::IndexedVersion version,
                      const QPointer<ResourceFolderModel>& folder, const QPointer<QWidget>& window)
{
    // Starts with no more than the ID and the provider. The request below fills in the rest, which
    // the installation needs for the record.
    const auto project = std::make_shared<ModPlatform::IndexedPack>();
    project->projectId = version.projectId;
    project->provider = ModPlatform::ResourceProvider::CurseForge;
    const auto question = ResourceAPI::of(project->provider).getProjectInfo({project}, {}, false);
    waitWithProgress(*question, window);
    // An aborted request ends the installation, but a failed one doesn't: the slug then stays
    // empty and the file is installed without a record.
    if (question->wasAborted() || !folder)
        return false;
    // Points the download at the local file, so that the usual download task can install it. The
    // version is a copy, which leaves the caller's data unchanged.
    version.downloadUrl = QUrl::fromLocalFile(path).toString(QUrl::FullyEncoded);
    const bool isKnown = !project->slug.isEmpty(); // else the file goes there without a record
    ResourceDownloadTask installation(project, version, folder, isKnown, "standalone");
    const bool isInstalled = runWithProgress(installation, window, 300ms);
    // The folder is checked once more, as the instance may have gone while the progress was shown.
    if (isInstalled && folder)
        folder->update();
    return isInstalled;
}

} // namespace

// The names were passed to a static function, so they don't vanish with this object. An empty list
// withdraws them.
InstanceBrowser::~InstanceBrowser()
{
    ProgressDialog::announceNext({});
}

// Puts the links in a queue, from which processWaitingURLs() opens one at a time. Replies to a
// sign-in are taken out first and never enter the queue.
void InstanceBrowser::processURLs(const QList<QUrl>& urls)
{
    for (const QUrl& url : urls) {
        qDebug() << "Processing" << StringUtils::withoutSecrets(url);
        if (!AppServices::instance()->takeOAuthReply(url)) // a sign-in may wait for the link
            m_urls.append(url);
    }
    processWaitingURLs();
}

// Opens at most one link per call. It is called for new links, possibly while an earlier call is
// still busy with a dialog, and must then leave the queue alone.
void InstanceBrowser::processWaitingURLs()
{
    if (m_urls.isEmpty())
        return;
    const QObject* const task = runningInstanceTask();
    if (m_isOpeningURL || task) {
        // While a link is being opened, the outer call starts the timer itself when it is done.
        // For a running task, the timer waits for the task's destruction. The unique connection
        // keeps several links that arrive during one task from connecting again and again.
        if (!m_isOpeningURL)
            connect(task, &QObject::destroyed, &m_nextURL, qOverload<>(&QTimer::start), Qt::UniqueConnection);
        announceWaitingURLs();
        if (QWidget* const dialog = QApplication::activeModalWidget()) { // the player sees what they wait for
            dialog->raise();
            dialog->activateWindow();
        }
        return;
    }
    const QPointer self(this);
    // Has to be set before processURL(), whose dialogs run event loops. A link that arrives in one
    // of them would otherwise open on top of the current one.
    m_isOpeningURL = true;
    // Taken out before the announcement, which is then about the later links: with a, b and c
    // waiting, a is opened while b and c are announced.
    const QUrl url = m_urls.takeFirst();
    announceWaitingURLs();
    processURL(url);
    // A browser destroyed in the meantime has no flag to reset and no timer to start.
    if (!self)
        return;
    m_isOpeningURL = false;
    m_nextURL.start();
}

void InstanceBrowser::announceWaitingURLs() const
{
    QStringList names;
    for (const QUrl& url : m_urls)
        names += nameOf(url);
    ProgressDialog::announceNext(names);
}

// Sends a link to the method for its kind. The first match wins, so the order of the checks
// decides about a link that fits several kinds. The URL is a copy because it may be given a
// scheme.
void InstanceBrowser::processURL(QUrl url)
{
    if (url.toString().trimmed().isEmpty())
        return;
    // A plain path such as "/home/pack.zip" has no scheme and is treated as a local file.
    if (url.scheme().isEmpty())
        url.setScheme("file");
    if (url.isLocalFile()) {
        importFile(url.toLocalFile());
        return;
    }

    if (isFlameLink(url))
        openFlameLink(url);
    else if (isImportLink(url))
        openImportLink(url);
    else if (isWebLink(url))
        download(url, {{"link", StringUtils::withoutSecrets(url).toString()}});
    else
        showImportError(MainWindowText::tr("Invalid import link: URL must be http(s)."), window());
}

// Unpacks the address from the link and downloads it after the player has agreed.
void InstanceBrowser::openImportLink(const QUrl& link)
{
    const QPointer self(this);
    const QString target = targetTextOf(link);
    const QUrl pack = QUrl::fromUserInput(QUrl::fromPercentEncoding(target.toUtf8()).trimmed());
    if (target.isEmpty())
        showImportError(MainWindowText::tr("Invalid import link: missing 'url' parameter."), window());
    else if (!isWebLink(pack))
        showImportError(MainWindowText::tr("Invalid import link: URL must be http(s)."), window());
    else if (confirmImport(pack, window()) && self)
        download(pack, {{"link", StringUtils::withoutSecrets(pack).toString()}});
}

// The file's IDs travel along twice: as extra info for a new instance, and within the version for
// the record of a single resource. importFile() decides which of them is used.
void InstanceBrowser::openFlameLink(const QUrl& link)
{
    const QPointer self(this);
    const auto file = askForLinkedFile(link, window());
    if (!file || !self)
        return;
    // An empty download URL is not valid. The player is then told to fetch the file by hand.
    const QUrl address(file->downloadUrl);
    if (address.isValid())
        download(address, {{"pack_id", file->projectId.toString()}, {"pack_version_id", file->fileId.toString()}},
                 *file);
    else
        showImportError(MainWindowText::tr("The modpack, mod, or resource %1 is blocked for third-parties! Please "
                                           "download it manually.")
                            .arg(file->fileName),
                        window());
}

// Downloads into the cache and passes the cached file on to importFile(). Without a version from
// CurseForge, the file is later installed like any local one.
void InstanceBrowser::download(const QUrl& link, const QMap<QString, QString>& extraInfo,
                               const ModPlatform::IndexedVersion& version)
{
    HttpMetaCache& cache = *AppServices::instance()->metacache();
    const MetaEntryPtr entry = cache.entryOfLink("general", link);
    // Has to stay in scope until importFile() returns, although it isn't mentioned again:
    // importResource() asks the cache for the use by the file's path.
    const auto use = cache.use(entry); // for whoever installs it
    const auto request = Net::ApiDownload::makeCached(link, entry);
    if (Hashing::addChecksum(*request, version.hashType, version.hash))
        entry->refetch(); // the copy of an earlier download may not have been checked
    const auto job = makeShared<NetJob>(MainWindowText::tr("Modpack download"), AppServices::instance()->network());
    job->addNetAction(request);
    const QPointer self(this);
    if (runWithProgress(*job, window()) && self)
        importFile(entry->getFullPath(), extraInfo, version);
}

/// A file of no other kind may hold an instance.
void InstanceBrowser::importFile(const QString& path, const QMap<QString, QString>& extraInfo,
                                 const ModPlatform::IndexedVersion& version)
{
    const QFileInfo file(path);
    // A path that doesn't exist is logged, without a message to the player.
    if (!file.exists()) {
        qDebug() << "Ignoring invalid path" << path;
        return;
    }
    // The lambda has its own copy of the file info, so the worker shares no variable with this
    // method.
    WorkerTask<ModPlatform::ResourceType> identification([file] { return ResourceUtils::identifyImport(file); });
    const QPointer self(this);
    runToEnd(identification); // a large modpack takes a moment
    if (!self || !identification.wasSuccessful())
        return;
    // A recognised resource goes into an existing instance. Anything else is offered as the source
    // of a new one, where the dialog deals with it.
    if (ModPlatform::ResourceTypeUtils::importableTypes.contains(identification.result()))
        importResource(path, identification.result(), version);
    else
        addInstance(path, {}, extraInfo);
}

// Installs the file in an instance that the player chooses. The checks that need no answer come
// first, so that nobody picks an instance in vain.
void InstanceBrowser::importResource(const QString& path, ModPlatform::ResourceType type,
                                     const ModPlatform::IndexedVersion& version)
{
    if (type == ModPlatform::ResourceType::DataPack) {
        showImportError(MainWindowText::tr("Importing of Data Packs not supported at this time. Ignoring %1").arg(path),
                        window());
        return;
    }
    const InstanceList* instances = AppServices::instance()->instances();
    if (instances->count() == 0) {
        CustomMessageBox::showError(
            window(), MainWindowText::tr("No instance!"),
            MainWindowText::tr("No instance available to add the resource to.\nPlease create a new instance before "
                               "attempting to install this resource again."));
        return;
    }
    const QPointer self(this);
    ImportResourceDialog dialog(path, type, window());
    if (dialog.exec() != QDialog::Accepted || !self)
        return;
    qDebug() << "Adding resource" << path << "to" << dialog.chosenInstanceId;
    // The cast gives null for an instance of another kind, and also when the ID no longer leads to
    // one.
    auto* const instance = qobject_cast<MinecraftInstance*>(instances->getInstanceById(dialog.chosenInstanceId));
    if (!instance || refuseDuringUpdate(*instance, window()))
        return;

    // Stays false on each path that fails or is cancelled, which keeps the download from being
    // marked as installed at the end.
    bool isInstalled = false;
    // Worlds have to be handled before listFor(), which would return the list of mods for them.
    if (type == ModPlatform::ResourceType::WorldSave) {
        // A valid project ID means that the file came through openFlameLink().
        isInstalled = runWithProgress(*instance->worldList()->createInstallTask({QFileInfo(path)}), window(), 300ms);
    } else if (version.projectId.isValid()) {
        isInstalled = installFromFlame(path, version, listFor(type, *instance), window());
    } else if (const auto task = listFor(type, *instance)->createInstallTask({path});
               runWithProgress(*task, window(), 300ms) && self) {
        // The task can succeed and still report files in its result. Here, with a single file, an
        // empty result means that it was copied.
        isInstalled = task->result().isEmpty();
        if (!isInstalled)
            showImportError(MainWindowText::tr("\"%1\" could not be copied.").arg(path), window());
    }
    if (!isInstalled || !self)
        return;
    // Null for a file that didn't come from the cache, such as one the player dropped or opened
    // from disk.
    if (const auto download = AppServices::instance()->metacache()->useOf(path))
        download->setInstalled();
}
