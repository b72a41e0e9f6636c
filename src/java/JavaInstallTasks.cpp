// SPDX-License-Identifier: GPL-3.0-or-later
#include "java/JavaInstallTasks.h"

#include "core/AppServices.h"
#include "core/FileSystem.h"
#include "core/FileTree.h"
#include "core/StringUtils.h"
#include "formats/ArchiveReader.h"
#include "formats/ZipTasks.h"
#include "net/Download.h"
#include "net/HttpMetaCache.h"
#include "net/NetJob.h"
#include "net/Sinks.h"
#include "tasks/SharedTask.h"

#include <QCoreApplication>
#include <QJsonDocument>
#include <QJsonObject>

#include <map>

namespace Java {

namespace {

// Installs a Java runtime in a staging folder and moves it to its final path at the end.
// `InstallTask` creates the staging folder and queues a download followed by `SymlinkTask`, which
// both work on the same new folder inside it. The download, from an archive or a manifest, runs as
// a chain of parts, each started by the success of the one before, and `m_part` holds the current
// one for `abort`. The end of the queue comes back to the `emit...` methods of `InstallTask`,
// which commit or drop the staging folder before they report.
const QString program = "bin/java";

/// Returns the archive's top folder as its paths contain it, such as "./jdk/".
QString topFolderOf(const QString& firstFile)
{
    // For "./jdk/bin/java", the first round finds the slash at 1 and skips the part ".". The
    // second starts at 2, finds the slash at 5 and returns the first six characters, "./jdk/".
    qsizetype end = 0;
    while (end < firstFile.size()) {
        qsizetype start = end;
        while (start < firstFile.size() && firstFile[start] == '/')
            ++start;
        end = firstFile.indexOf('/', start);
        // A file that lies in no folder is returned whole, such as "./release".
        if (end < 0)
            return firstFile;
        if (const auto part = QStringView(firstFile).mid(start, end - start); !part.isEmpty() && part != u".")
            return firstFile.left(end + 1);
    }
    // Only an empty path gets here, because `end` is otherwise the index of a slash and so below
    // the size.
    return {};
}

/// Whether a folder on the way from `root` to `path` is a link, which may lead anywhere by way of other links.
bool hasLinkedParent(const QString& root, const QString& path)
{
    // The walk starts at the parent, so it does not matter whether `path` itself is a link.
    for (QString folder = QFileInfo(path).path(); FS::isInside(root, folder); folder = QFileInfo(folder).path()) {
        if (QFileInfo(folder).isSymLink())
            return true;
    }
    return false;
}

} // namespace

DownloadTask::DownloadTask(const QUrl& url, const QString& finalPath, const QString& checksumType,
                           const QString& checksumHash)
    : m_url(url), m_finalPath(finalPath), m_checksumType(checksumType), m_checksumHash(checksumHash)
{
    setAbortable(true);
}

// A running part that accepts the abort reports back by its signal. Otherwise the part is
// disconnected first, so that its late end can neither start the next part nor end this task a
// second time.
bool DownloadTask::abort()
{
    if (m_part && m_part->isRunning() && m_part->abort())
        return true; // its `aborted` signal ends this task
    // No part is running, or the part has finished its work, and will emit its end later.
    if (m_part)
        m_part->disconnect(this);
    return Task::abort();
}

QCryptographicHash::Algorithm DownloadTask::algorithm() const
{
    // Any type other than exactly "sha256" selects SHA-1, so a further type needs its own case
    // here.
    return m_checksumType == "sha256" ? QCryptographicHash::Sha256 : QCryptographicHash::Sha1;
}

void DownloadTask::addChecksum(Net::NetRequest& request) const
{
    if (hasChecksum())
        request.addValidator(new Net::ChecksumValidator(algorithm(), m_checksumHash));
    else
        qWarning() << "The Java runtime at" << Net::loggableAddress(m_url) << "has no checksum and is not checked";
}

// The connections come before the start, because a part that ends within `start` would otherwise
// go unnoticed.
void DownloadTask::runPart(const Task::Ptr& part, const std::function<void()>& whenDone)
{
    connect(part.get(), &Task::succeeded, this, whenDone);
    propagateFromOther(part.get());
    if (!part->hasMultipleSteps()) // its one step would repeat what this task shows
        disconnect(part.get(), &Task::stepProgress, this, nullptr);
    startPart(part);
}

void DownloadTask::startPart(const Task::Ptr& part)
{
    if (!isRunning()) // aborted between two parts
        return;
    // Success is not connected here. The caller must do that before the call, or the chain stops
    // after this part.
    connect(part.get(), &Task::failed, this, &DownloadTask::emitFailed);
    connect(part.get(), &Task::aborted, this, &DownloadTask::emitAborted);
    // Set before the start, so that `abort` can already reach the part while it starts.
    m_part = part;
    part->start();
}

ArchiveDownloadTask::ArchiveDownloadTask(const QUrl& url, const QString& finalPath, const QString& checksumType,
                                         const QString& checksumHash)
    : DownloadTask(url, finalPath, checksumType, checksumHash)
{
}

void ArchiveDownloadTask::executeTask()
{
    setStatus(tr("Downloading Java"));

    m_cacheEntry = AppServices::instance()->metacache()->entryOfLink("java", m_url);
    // Without a checksum, nothing tells whether the cached archive is the wanted one, so it counts
    // as stale.
    if (!hasChecksum()) {
        download(false);
        return;
    }
    // The cached file may be an older runtime from the same URL. Hashing a large archive takes a second.
    const auto check =
        makeShared<WorkerTask<bool>>([archive = m_cacheEntry->getFullPath(), algorithm = algorithm(),
                                      hash = m_checksumHash] { return Net::hasDigest(archive, algorithm, hash); });
    // The lambda holds a plain pointer, since a shared one in the task's own connection would keep
    // the task alive. `m_part` owns the task meanwhile. A wrong digest arrives here as the result
    // false and leads to a new download.
    connect(check.get(), &Task::succeeded, this, [this, check = check.get()] { download(check->result()); });
    startPart(check);
}

void ArchiveDownloadTask::download(bool isInCache)
{
    m_cacheEntry->stale = !isInCache;
    if (!isInCache && hasChecksum())
        m_cacheEntry->markForRefetch();
    auto download = Net::Download::makeCached(m_url, m_cacheEntry, Net::NetRequest::AutoRetry);
    addChecksum(*download);
    const NetJob::Ptr job(new NetJob("JRE::DownloadJava", AppServices::instance()->network()));
    job->addNetAction(download);
    // The job also runs when the cached archive has matched, so extraction has this one way in.
    runPart(job, [this, path = m_cacheEntry->getFullPath()] { extract(path); });
}

void ArchiveDownloadTask::extract(const QString& archivePath)
{
    setStatus(tr("Extracting Java"));

    QString firstFile;
    // Reads only as far as the first file. Entries for folders leave `firstFile` empty, so the
    // scan goes on past them.
    const bool isArchive = BWRZip::ArchiveReader(archivePath).parse([&](BWRZip::ArchiveReader::File* file, bool& stop) {
        if (file->isFile())
            firstFile = file->filename();
        stop = !firstFile.isEmpty();
        return true;
    });
    if (!isArchive) {
        emitFailed(tr("Unable to open supplied zip file."));
        return;
    }
    // An archive that can be read but holds nothing except folders ends here.
    if (firstFile.isEmpty()) {
        emitFailed(tr("No files were found in the supplied zip file."));
        return;
    }

    // The first file speaks for the whole archive: its top folder is taken as that of all other
    // files.
    const auto task = makeShared<BWRZip::ExtractZipTask>(archivePath, QDir(m_finalPath), topFolderOf(firstFile));
    propagateAsStep(task.get());
    connect(task.get(), &Task::succeeded, this, &ArchiveDownloadTask::emitSucceeded);
    startPart(task);
}

ManifestDownloadTask::ManifestDownloadTask(const QUrl& url, const QString& finalPath, const QString& checksumType,
                                           const QString& checksumHash)
    : DownloadTask(url, finalPath, checksumType, checksumHash)
{
}

void ManifestDownloadTask::executeTask()
{
    setStatus(tr("Downloading Java"));

    const auto [download, answer] = Net::Download::makeByteArray(m_url, Net::NetRequest::AutoRetry);
    // This checksum covers the manifest itself. The files that it lists bring their own.
    addChecksum(*download);
    const NetJob::Ptr job(new NetJob("JRE::DownloadJava", AppServices::instance()->network()));
    job->addNetAction(download);
    // The init-capture is needed because a lambda cannot capture a structured binding by its plain
    // name before C++20.
    runPart(job, [this, answer = answer] { downloadFilesOfManifest(*answer); });
}

// Creates folders at once, but only collects files and links. The files are requested after the
// whole manifest has been read, and the links are made after the files.
void ManifestDownloadTask::downloadFilesOfManifest(const QByteArray& text)
{
    QJsonParseError error;
    const auto manifest = QJsonDocument::fromJson(text, &error);
    if (error.error != QJsonParseError::NoError) {
        qWarning() << "Error while parsing JSON response at" << error.offset << "reason:" << error.errorString();
        qWarning() << text;
        emitFailed(error.errorString());
        return;
    }

    FS::ensureFolderPathExists(m_finalPath);
    // A missing "files" gives an empty object, so the loop does nothing and `download` gets an
    // empty list.
    const QJsonObject entries = manifest["files"].toObject();
    QList<File> files;
    for (auto entry = entries.begin(); entry != entries.end(); ++entry) {
        const QString path = FS::PathCombine(m_finalPath, entry.key());
        // A key such as "../x" leads out of the folder. It fails the whole task before any listed
        // file is requested.
        if (!FS::isInside(m_finalPath, path)) {
            failForFileOutside(entry.key());
            return;
        }

        const QJsonObject properties = entry->toObject();
        const QString type = properties["type"].toString();
        if (type == "directory") {
            FS::ensureFolderPathExists(path);
        } else if (type == "link") {
            const QString target = properties["target"].toString();
            // A relative target counts from the folder of the link: for the link "jre/bin", the
            // target "../bin" means "bin" in the runtime's folder. A link that is empty or leads
            // outside is left out, and the installation goes on.
            const QString targetPath = QFileInfo(path).dir().absoluteFilePath(target);
            if (!target.isEmpty() && FS::isInside(m_finalPath, targetPath))
                m_links.append({path, QDir::cleanPath(target)}); // "a/.." leads elsewhere when "a" is a link itself
        } else if (type == "file") {
            const QJsonObject raw = properties["downloads"]["raw"].toObject();
            const QUrl url(raw["url"].toString());
            // An entry without a usable "raw" download is skipped and does not fail the task.
            if (url.isEmpty() || !url.isValid())
                continue;
            files.append({path, url, raw["sha1"].toString(), properties["executable"].toBool()});
        }
    }
    download(files);
}

void ManifestDownloadTask::download(const QList<File>& files)
{
    const NetJob::Ptr job(new NetJob("JRE::FileDownload", AppServices::instance()->network()));
    for (const File& file : files) {
        auto download = Net::Download::makeFile(file.url, file.path, Net::NetRequest::AutoRetry);
        if (!file.sha1.isEmpty())
            download->addValidator(new Net::ChecksumValidator(QCryptographicHash::Sha1, file.sha1));
        if (file.executable) {
            // Runs when the file is on disk and adds to its permissions, so rw-r--r-- becomes
            // rwxr-xr-x. The path is copied, because the list of files is gone by then.
            connect(download.get(), &Task::succeeded, this, [path = file.path] {
                QFile::setPermissions(path, QFile::permissions(path) | QFileDevice::ExeOwner | QFileDevice::ExeUser |
                                                QFileDevice::ExeGroup | QFileDevice::ExeOther);
            });
        }
        job->addNetAction(download);
    }
    runPart(job, [this] { makeLinks(); });
}

/// Creates the links last, so that no file or folder is written through one of them.
void ManifestDownloadTask::makeLinks()
{
    for (const Link& link : m_links) {
        // Tested just before each link is made, since an earlier round may have created the
        // parent. After a link "a", a link "a/x" would be written wherever "a" leads, so it fails
        // the task.
        if (hasLinkedParent(m_finalPath, link.path)) {
            failForFileOutside(QDir(m_finalPath).relativeFilePath(link.path));
            return;
        }
        QFile::link(link.target, link.path);
    }
    emitSucceeded();
}

void ManifestDownloadTask::failForFileOutside(const QString& name)
{
    emitFailed(tr("The Java runtime has a file outside its folder: %1").arg(name));
}

void SymlinkTask::executeTask()
{
    setStatus(tr("Checking for Java binary path"));
    // A runtime that already has the program in the expected place needs no links.
    if (QFileInfo::exists(FS::PathCombine(m_finalPath, program))) {
        emitSucceeded();
        return;
    }

    setStatus(tr("Searching for Java binary path"));
    const QString found = findBinPath(m_finalPath, "Contents/Home/" + program);
    if (found.isEmpty()) {
        emitFailed(tr("Failed to find Java binary path"));
        return;
    }

    setStatus(tr("Collecting folders to symlink"));
    // Cutting the 8 characters of "bin/java" from ".../Contents/Home/bin/java" leaves the Java
    // home, ".../Contents/Home/".
    const QDir home(found.chopped(program.size()));
    QList<FS::LinkPair> links;
    // Links each entry of the home by its own name, so that "bin" appears directly in the final
    // folder, and "bin/java" with it. Hidden entries are not listed.
    for (const QFileInfo& entry : home.entryInfoList(QDir::AllEntries | QDir::NoDotAndDotDot, QDir::Unsorted))
        links.append({entry.absoluteFilePath(), FS::PathCombine(m_finalPath, entry.fileName())});
    setProgress(0, links.size());

    setStatus(tr("Symlinking Java binary path"));
    FS::create_link makeLinks(links);
    makeLinks.setRelative(true); // the folder may be moved
    connect(&makeLinks, &FS::create_link::fileLinked, this, [this] { setProgress(m_progress + 1, m_progressTotal); });
    if (makeLinks())
        emitSucceeded();
    else
        emitFailed(QString::fromStdString(makeLinks.osError().message()));
}

InstallTask::InstallTask(const Metadata& runtime, const QString& finalPath)
    : SequentialTask(QCoreApplication::translate("Java::InstallDialog", "Install Java"))
    , m_runtime(runtime)
    , m_finalPath(finalPath)
{
}

void InstallTask::executeTask()
{
    // Created at the start of the task and not in the constructor, so a task that never starts
    // leaves the disk alone.
    m_staging.emplace(m_finalPath);
    if (!m_staging->isValid()) {
        emitFailed(
            StringUtils::withReason(QCoreApplication::translate("InstanceStaging", "Could not create staging folder"),
                                    FS::whyNotWritable(QFileInfo(m_finalPath).path())));
        return;
    }
    const QString folder = m_staging->newRuntimePath();
    const QUrl url(m_runtime.url);
    if (m_runtime.downloadType == DownloadType::Manifest)
        m_download = makeShared<ManifestDownloadTask>(url, folder, m_runtime.checksumType, m_runtime.checksumHash);
    else
        m_download = makeShared<ArchiveDownloadTask>(url, folder, m_runtime.checksumType, m_runtime.checksumHash);
    // The order matters: `SymlinkTask` searches the files that the download has written. Both must
    // be queued before the base class starts the queue.
    addTask(m_download);
    addTask(makeShared<SymlinkTask>(folder));
    SequentialTask::executeTask();
}

void InstallTask::emitSucceeded()
{
    // `commit` first moves an older runtime aside, then the new one in. If the second move fails,
    // the reset in `emitFailed` destroys the staging object, which moves the older runtime back.
    if (!m_staging->commit()) {
        emitFailed(tr("Could not replace the folder %1").arg(m_finalPath));
        return;
    }
    // Destroyed before success is reported, so that its cleanup has begun and its lock is gone
    // when listeners react.
    m_staging.reset();
    SequentialTask::emitSucceeded();
}

void InstallTask::emitFailed(QString reason)
{
    m_staging.reset();
    SequentialTask::emitFailed(std::move(reason));
}

void InstallTask::emitAborted()
{
    // While the download still runs, this only arranges to be called again at its end. The unique
    // connection keeps repeated aborts from adding more calls.
    if (m_download && m_download->isRunning()) { // the extraction still writes a file
        connect(m_download.get(), &Task::finished, this, &InstallTask::emitAborted, Qt::UniqueConnection);
        return;
    }
    m_staging.reset();
    SequentialTask::emitAborted();
}

Task::Ptr installTask(const Metadata::Ptr& runtime, const QString& folder)
{
    // A `std::map` keeps references to its entries valid when other folders are added. Entries
    // stay until the program ends.
    static std::map<QString, SharedTask::SharedWork> installs;
    auto& install = installs[QDir(folder).absolutePath()]; // callers write the same path in different ways
    // The lambda copies the pointer and the folder, because it may run after this function has
    // returned. `runtime` must not be null when it does.
    return makeShared<SharedTask>(install, [=] { return makeShared<InstallTask>(*runtime, folder); });
}

QString findBinPath(const QString& root, const QString& pattern)
{
    if (const QString path = FS::PathCombine(root, pattern); QFileInfo::exists(path))
        return path;
    // The first match wins, and the folders come unsorted, so the choice among several runtimes is
    // not fixed.
    for (const QFileInfo& folder : QDir(root).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Unsorted)) {
        if (const QString path = FS::PathCombine(folder.absoluteFilePath(), pattern); QFileInfo::exists(path))
            return path;
    }
    return {};
}

} // namespace Java
