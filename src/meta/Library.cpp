// SPDX-License-Identifier: GPL-3.0-or-later
#include "meta/Library.h"

#include "core/BuildConfig.h"
#include "core/FileSystem.h"
#include "formats/ArchiveReader.h"
#include "meta/RuntimeContext.h"
#include "net/Download.h"
#include "net/HttpMetaCache.h"
#include "net/Sinks.h"

namespace {

// A native library's classifier can contain this token, and from there it gets into the storage
// path and the composed address. It has to be replaced in each of these strings before they name a
// real file.
const QString archToken = QStringLiteral("${arch}");

/// Returns the values for "${arch}" in the name, or one empty string if the name does not contain it.
QStringList archTokenValues(const QString& name)
{
    // The single empty string lets the loops of callers run once for a name without the token, and
    // replaceArchToken() then leaves the text alone.
    return name.contains(archToken) ? QStringList{"32", "64"} : QStringList{QString()};
}

// An empty size means that there is nothing to replace, and the text comes back unchanged, even a
// null one. Otherwise "natives-${arch}" with "64" gives "natives-64".
QString replaceArchToken(const QString& text, const QString& size)
{
    return size.isEmpty() ? text : QString(text).replace(archToken, size);
}

// The comparison is case-sensitive: "a.JAR" does not count as an archive, so isIntact() only asks
// whether it exists.
bool isNameOfArchive(const QString& name)
{
    return name.endsWith(".jar") || name.endsWith(".zip");
}

/// All local libraries are in the same folder, so only the last part of the path is used.
QString localLibraryFile(const QString& folder, const QString& storagePath)
{
    // "a/b/c.jar" gives "c.jar", and a path without a slash is used whole.
    const QString name = storagePath.section('/', -1);
    // Removing a jar mod deletes this file: it must never be "..".
    return FS::PathCombine(folder, FS::isInside(folder, name) ? name : QStringLiteral("INVALID"));
}

} // namespace

LibraryPtr Library::profileCopy(const LibraryPtr& library)
{
    // This copies the `downloads` pointer but not its target, so both libraries share one download
    // description.
    auto copy = std::make_shared<Library>(*library);
    copy->displayNameOverride.clear();
    return copy;
}

// The last rule that decides wins. Rules that give Allow, Undecided and Disallow, in this order,
// make the library inactive. If there are rules but none decides, it is inactive too, while a
// library without rules is allowed.
bool Library::isActive(const RuntimeContext& context) const
{
    RuleAction verdict = rules.isEmpty() ? RuleAction::Allow : RuleAction::Disallow;
    for (const Rule& rule : rules) {
        if (const RuleAction action = rule.apply(context); action != RuleAction::Undecided)
            verdict = action;
    }
    // The test is for null and not for empty, because an empty classifier is a valid answer of
    // getCompatibleNative().
    return verdict == RuleAction::Allow && (!isNative() || !getCompatibleNative(context).isNull());
}

QString Library::getCompatibleNative(const RuntimeContext& context) const
{
    if (const auto exact = natives.constFind(context.platformClassifier()); exact != natives.constEnd())
        return *exact;
    // Only x86 falls back to the entry that names just the system. On other architectures the
    // result is null, which makes the library inactive instead of choosing a file for another
    // processor.
    return context.isX86Architecture() ? natives.value(context.system) : QString();
}

GradleSpecifier Library::nameForPlatform(const RuntimeContext& context) const
{
    GradleSpecifier specifier = name;
    if (isNative()) {
        const QString classifier = getCompatibleNative(context);
        // The placeholder keeps the name apart from that of the artifact without a classifier,
        // which is a different file.
        specifier.setClassifier(classifier.isNull() ? QStringLiteral("INVALID") : classifier);
    }
    return specifier;
}

QString Library::storageSuffix(const RuntimeContext& context) const
{
    return nameForPlatform(context).toPath(fileNameOverride);
}

QString Library::filename(const RuntimeContext& context) const
{
    return fileNameOverride.isEmpty() ? nameForPlatform(context).fileName() : fileNameOverride;
}

// There are two fallbacks: without a display name the file name override is shown, and without
// that the name that follows from the specifier.
QString Library::displayName(const RuntimeContext& context) const
{
    return displayNameOverride.isEmpty() ? filename(context) : displayNameOverride;
}

QString Library::localPath(const QString& storagePath, const QString& localLibraryFolder) const
{
    // A local library is only looked up in the given folder if the caller names one. With an empty
    // folder it gets a path below storagePrefix(), like a shared library.
    const QString path = isLocal() && !localLibraryFolder.isEmpty()
                             ? localLibraryFile(localLibraryFolder, storagePath)
                             : FS::PathCombine(storagePrefix(), FS::RemoveInvalidPathChars(storagePath));
    return QFileInfo(path).absoluteFilePath();
}

QString Library::jarPath(const RuntimeContext& context, const QString& localLibraryFolder) const
{
    return isNative() ? QString() : localPath(storageSuffix(context), localLibraryFolder);
}

void Library::getApplicableFiles(const RuntimeContext& context, QStringList& jarList, QStringList& nativeList,
                                 QStringList& native32List, QStringList& native64List,
                                 const QString& localLibraryFolder) const
{
    if (!isNative()) {
        jarList.append(jarPath(context, localLibraryFolder));
        return;
    }
    const QString path = storageSuffix(context);
    if (path.contains(archToken)) {
        // The token is replaced first, so that localPath() cleans and resolves the final name.
        native32List.append(localPath(replaceArchToken(path, "32"), localLibraryFolder));
        native64List.append(localPath(replaceArchToken(path, "64"), localLibraryFolder));
    } else {
        nativeList.append(localPath(path, localLibraryFolder));
    }
}

bool Library::isIntact(const QString& path)
{
    return QFileInfo::exists(path) && (!isNameOfArchive(path) || BWRZip::ArchiveReader::canOpen(path));
}

// There are two sources. Without `downloads`, the address is composed from the storage path and no
// checksum is known. With `downloads`, address and checksum come from the metadata, and a file
// that is not listed there is left out.
QList<Library::RemoteFile> Library::remoteFiles(const RuntimeContext& context) const
{
    const QString path = storageSuffix(context);
    QList<RemoteFile> files;
    if (!downloads) {
        const QString url = remoteAddress(path);
        for (const QString& size : archTokenValues(path))
            files.append({replaceArchToken(path, size), replaceArchToken(url, size), {}});
        return files;
    }

    const QString classifier = getCompatibleNative(context);
    if (isNative() && classifier.isNull()) {
        qDebug() << "Ignoring native library" << name.toString() << "because it has no classifier for current OS";
        return {};
    }
    // For a library that is not native the classifier is null here. It stays null through
    // replaceArchToken(), so downloadInfo() returns the main artifact. For a native one with the
    // token, 32 and 64 are looked up separately, and one of them may be absent.
    for (const QString& size : archTokenValues(classifier)) {
        if (const auto info = downloads->downloadInfo(replaceArchToken(classifier, size)))
            files.append({replaceArchToken(path, size), info->url, info->sha1});
    }
    if (!isNative() && files.isEmpty())
        qDebug() << "Ignoring java library" << name.toString() << "because it has no artifact";
    return files;
}

QString Library::remoteAddress(const QString& storagePath) const
{
    // An absolute address is used as it stands, without the storage path. remoteFiles() still
    // replaces the token in it.
    if (!absoluteUrl.isEmpty())
        return absoluteUrl;
    const QString repository = repositoryUrl.isEmpty() ? BuildConfig.libraryBaseURL : repositoryUrl;
    return repository + (repository.endsWith('/') ? "" : "/") + storagePath;
}

QList<shared_qobject_ptr<Net::NetRequest>> Library::getDownloads(const RuntimeContext& context, HttpMetaCache* cache,
                                                                 QStringList& missingLocalFiles,
                                                                 const QString& localLibraryFolder) const
{
    QList<shared_qobject_ptr<Net::NetRequest>> requests;
    for (const RemoteFile& file : remoteFiles(context)) {
        // A local library never reaches makeDownload(): its file is either there or reported by
        // its path. A refused storage path is reported by the library's name instead, before the
        // cache can resolve an entry for it.
        if (isLocal()) {
            const QString path = localLibraryFile(localLibraryFolder, file.storagePath);
            if (!QFileInfo::exists(path))
                missingLocalFiles.append(path);
        } else if (!FS::isInside(storagePrefix(), file.storagePath)) {
            // The path may come from a modpack, and a download would write there.
            missingLocalFiles.append(name.toString());
        } else if (const auto request = makeDownload(file, cache)) {
            requests.append(request);
        }
    }
    return requests;
}

shared_qobject_ptr<Net::NetRequest> Library::makeDownload(const RemoteFile& file, HttpMetaCache* cache) const
{
    using Net::NetRequest;

    const MetaEntryPtr entry = cache->resolveEntry("libraries", file.storagePath);
    const QString path = entry->getFullPath();
    NetRequest::Options options = NetRequest::MakeEternal;
    // A file that fails isIntact() is still kept if it has the expected SHA-1, since another
    // download would bring the same bytes. The digest is only computed after that failure, not for
    // each file that passes.
    if (!isIntact(path) && !Net::hasDigest(path, QCryptographicHash::Sha1, file.sha1)) {
        entry->markForRefetch();
    } else if (isAlwaysStale()) {
        // This is reached only if the file on disk passed one of the checks above, so
        // AcceptLocalFiles is not set for a file that failed both.
        entry->stale = true;
        options |= NetRequest::AcceptLocalFiles;
    }
    // This asks the entry and not which branch ran, so an entry that was already stale when
    // resolved is fetched too. The null result tells getDownloads() to add nothing.
    if (!entry->stale)
        return {};

    const QUrl url(file.url);
    const auto request = Net::ApiDownload::makeCached(url, entry, options);
    // Without a checksum, an archive is at least tested by opening it, which is the same test that
    // isIntact() applies to the stored file. With a checksum, the comparison takes the place of
    // that test.
    if (file.sha1.isEmpty()) {
        if (isNameOfArchive(path))
            request->setFileCheck(&BWRZip::ArchiveReader::canOpen);
        qDebug() << "Download for:" << name.toString() << "storage:" << file.storagePath
                 << "url:" << Net::loggableAddress(url);
    } else {
        request->addValidator(new Net::ChecksumValidator(QCryptographicHash::Sha1, file.sha1));
        qDebug() << "Checksummed Download for:" << name.toString() << "storage:" << file.storagePath
                 << "url:" << Net::loggableAddress(url) << "expected sha1:" << file.sha1;
    }
    return request;
}
