// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/AssetsIndex.h"

#include "core/AppServices.h"
#include "core/FileCopy.h"
#include "core/FileSystem.h"
#include "game/AssetUpdateTask.h"
#include "net/Download.h"
#include "net/Sinks.h"

#include <QDirIterator>
#include <QJsonDocument>
#include <QJsonObject>
#include <QThreadPool>
#include <QtConcurrentFilter>

namespace {

// Turns an assets index into files on disk. loadAssetsIndexJson fills an AssetsIndex from JSON,
// findMissing picks the objects whose file is absent or has the wrong size, and getDownloadJob
// fetches them into a folder where they are named by hash. reconstructAssets then copies them to
// their real names for indexes that ask for it, and getAssetsDir tells where these copies belong.
// Names and hashes come from the index, so they are checked before copying or searching. The
// folders are relative to the working directory.
constexpr char assetsFolder[] = "assets";
constexpr char indexesFolder[] = "assets/indexes";
constexpr char objectsFolder[] = "assets/objects";
constexpr char virtualFolder[] = "assets/virtual";

/// Whether the object's path stays in the folder of all objects.
bool hasSafeHash(const AssetObject& object)
{
    // The first two characters become a folder in getRelPath(), so "..a" would be a plain file
    // name but lead out to "../..a".
    return FS::isFileName(object.hash) && !object.hash.startsWith("..");
}

QString indexPath(const QString& assetsId)
{
    return FS::PathCombine(indexesFolder, assetsId + ".json");
}

/// The folder for the files of one index. The id comes from a version file, and may be no valid folder name.
QString virtualRoot(const QString& assetsId)
{
    // An unusable id falls back to the parent folder of all the others.
    return FS::isFileName(assetsId) ? FS::PathCombine(virtualFolder, assetsId) : virtualFolder;
}

bool hasIndex(const QString& assetsId)
{
    return FS::isFileName(assetsId) && QFileInfo::exists(indexPath(assetsId));
}

/// Logs a single line, as an index has thousands of objects.
void warnOfSkipped(const QStringList& names)
{
    if (!names.isEmpty())
        qWarning() << "Skipping assets whose names or hashes are no safe paths:" << names;
}

/// Whether the file contains only the beginning of the object, as when the launcher was killed while copying.
bool isTruncatedCopy(const QString& path, const QString& objectPath)
{
    QFile file(path);
    QFile object(objectPath);
    // The sizes are compared first, so a complete file is not read. With an object of 100 bytes, a
    // file with its first 40 counts as truncated, as does an empty one, but 40 other bytes are
    // taken for a changed file and kept.
    return file.size() < object.size() && file.open(QIODevice::ReadOnly) && object.open(QIODevice::ReadOnly) &&
           file.readAll() == object.read(file.size());
}

/// Copies the objects to their names in `target`, unless there is a file. Returns the files that are no assets.
QSet<QString> copyAssets(const AssetsIndex& index, const QString& target)
{
    QSet<QString> unnamed;
    QDirIterator files(target, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
    while (files.hasNext()) {
        unnamed.insert(files.next());
        qDebug() << files.filePath();
    }

    QStringList skipped;
    for (auto asset = index.objects.begin(); asset != index.objects.end(); ++asset) {
        // The name may contain folders, so it is checked against the target, while the hash must
        // be a single name.
        if (!FS::isInside(target, asset.key()) || !hasSafeHash(*asset)) {
            skipped.append(asset.key());
            continue;
        }
        const QString object = asset->getLocalPath();
        const QString file = FS::PathCombine(target, asset.key());
        if (!QFile::exists(object))
            continue;
        unnamed.remove(file);
        // Complete or differing files are kept, so changes made to a copy survive.
        if (QFile::exists(file) && !isTruncatedCopy(file, object))
            continue;
        const QString folder = QFileInfo(file).path();
        qDebug() << folder;
        FS::ensureFolderPathExists(folder);
        // copyFile() returns an error, hence the negation. A failed copy is just logged.
        const bool copied = !FS::copyFile(object, file, {.overwrite = true});
        qDebug() << " Copying" << object << "to" << file << int(copied);
    }
    warnOfSkipped(skipped);
    return unnamed;
}

} // namespace

QString AssetObject::getRelPath() const
{
    // "ab12" gives "ab/ab12", the layout both on disk and on the server.
    return hash.left(2) + '/' + hash;
}

QString AssetObject::getLocalPath() const
{
    return QString(objectsFolder) + '/' + getRelPath();
}

QUrl AssetObject::getUrl() const
{
    // The two are joined as they are, so the base URL must end with a slash.
    return QUrl(AssetUpdateTask::resourceUrl() + getRelPath());
}

bool AssetObject::isMissing() const
{
    const QFileInfo file(getLocalPath());
    // Without a known size, only an empty file counts as incomplete, as after a power cut.
    return !file.isFile() || (size < 0 ? file.size() == 0 : file.size() != size);
}

Net::NetRequest::Ptr AssetObject::getDownloadAction() const
{
    // Don't sync thousands of files to the disk, as their sizes are checked before each launch.
    auto request = Net::ApiDownload::makeFile(getUrl(), getLocalPath(), Net::NetRequest::SkipSync);
    // The digest is checked here, during the download; later checks in isMissing() just compare
    // sizes.
    request->addValidator(new Net::ChecksumValidator(QCryptographicHash::Sha1, hash));
    request->setProgress(request->getProgress(), size);
    return request;
}

QFuture<AssetObject> AssetsIndex::findMissing() const
{
    static QThreadPool threads; // separate from the global pool, as they mostly wait
    threads.setMaxThreadCount(16);

    QList<AssetObject> safe;
    QStringList skipped;
    for (auto asset = objects.begin(); asset != objects.end(); ++asset) {
        if (hasSafeHash(*asset))
            safe.append(*asset);
        else
            skipped.append(asset.key());
    }
    warnOfSkipped(skipped);
    // The list is a copy, so the running search does not depend on this index staying alive.
    return QtConcurrent::filtered(&threads, std::move(safe), &AssetObject::isMissing);
}

NetJob::Ptr AssetsIndex::getDownloadJob(const QList<AssetObject>& missing) const
{
    // Callers must test for null before using the job.
    if (missing.isEmpty())
        return nullptr;
    auto job = makeShared<NetJob>(QObject::tr("Assets for %1").arg(id), AppServices::instance()->network());
    job->increaseConcurrency();
    // The hashes are not checked here, so pass only results of findMissing().
    for (const AssetObject& object : missing)
        job->addNetAction(object.getDownloadAction());
    return job;
}

bool AssetsUtils::loadAssetsIndexJson(const QString& assetsId, const QString& path, AssetsIndex& index)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) {
        qCritical() << "Failed to read assets index file" << path << "error:" << file.errorString();
        return false;
    }
    // Objects are added to those already in the index, so pass a fresh one to get just those of
    // the file. On failure they stay as they were, though the id may have changed.
    index.id = assetsId;

    QJsonParseError error;
    const QJsonDocument document = QJsonDocument::fromJson(file.readAll(), &error);
    if (error.error != QJsonParseError::NoError) {
        qCritical() << "Failed to parse assets index file:" << error.errorString() << "at offset " << error.offset;
        return false;
    }
    if (!document.isObject()) {
        qCritical() << "Invalid assets index file: its root should be an object.";
        return false;
    }

    const QJsonObject root = document.object();
    index.isVirtual = root["virtual"].toBool();
    index.mapToResources = root["map_to_resources"].toBool();
    const QJsonObject objects = root["objects"].toObject();
    for (auto object = objects.begin(); object != objects.end(); ++object) {
        const QJsonObject description = object->toObject();
        // Accept strings for numbers, and vice versa.
        index.objects[object.key()] = {description["hash"].toVariant().toString(),
                                       description.contains("size") ? description["size"].toVariant().toLongLong()
                                                                    : -1};
    }
    return true;
}

QDir AssetsUtils::getAssetsDir(const QString& assetsId, const QString& resourcesFolder)
{
    const QString path = indexPath(assetsId);
    if (!hasIndex(assetsId)) {
        qCritical() << "No assets index file" << path << "; can't determine assets path!";
        return virtualRoot(assetsId);
    }

    // Cache the result, as a launch needs it several times, and reading an index is slow.
    struct Answer
    {
        QDateTime fileTime;
        // No file has this size, so a new answer always counts as outdated.
        qint64 fileSize = -1;
        bool mapsToResources = false;
    };
    // One cache per thread needs no lock.
    thread_local QHash<QString, Answer> answers;
    const QFileInfo file(path);
    Answer& answer = answers[file.absoluteFilePath()];
    // After a failed load, the stored time and size still differ from the file, so the next call
    // reads it again.
    if (answer.fileTime != file.lastModified() || answer.fileSize != file.size()) {
        AssetsIndex index;
        if (!loadAssetsIndexJson(assetsId, path, index)) {
            qCritical() << "Failed to load asset index file" << path << "; can't determine assets path!";
            return virtualRoot(assetsId);
        }
        // Only the flag is cached, as resourcesFolder can differ between calls. A virtual index
        // wins if both flags are set, as in reconstructAssets().
        answer = {file.lastModified(), file.size(), index.mapToResources && !index.isVirtual};
    }
    return answer.mapsToResources ? resourcesFolder : virtualRoot(assetsId);
}

bool AssetsUtils::reconstructAssets(const QString& assetsId, const QString& resourcesFolder)
{
    const QString path = indexPath(assetsId);
    if (!hasIndex(assetsId)) {
        qCritical() << "No assets index file" << path << "; can't reconstruct assets!";
        return false;
    }
    const QString root = virtualRoot(assetsId);
    qDebug() << "reconstructAssets" << assetsFolder << indexesFolder << objectsFolder << virtualFolder << root;

    AssetsIndex index;
    if (!loadAssetsIndexJson(assetsId, path, index)) {
        qCritical() << "Failed to load asset index file" << path << "; can't reconstruct assets!";
        return false;
    }
    if (index.isVirtual) {
        qDebug() << "Reconstructing virtual assets folder at" << root;
        // These files are just logged, and stay.
        for (const QString& file : copyAssets(index, root))
            qDebug() << "Would remove" << file;
    } else if (index.mapToResources) {
        qDebug() << "Reconstructing resources folder at" << resourcesFolder;
        copyAssets(index, resourcesFolder);
    }
    // Also true when the index asks for no copies, or when some were skipped or failed.
    return true;
}
