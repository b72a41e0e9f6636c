// SPDX-License-Identifier: GPL-3.0-or-later
#include "net/HttpMetaCache.h"

#include "core/FileSystem.h"
#include "core/Json.h"
#include "net/NetLogging.h"
#include "tasks/WorkerTask.h"

#include <QCryptographicHash>
#include <QDirIterator>

namespace {

// Keeps an index of downloaded files in named base folders, and decides which can be used again.
// resolveEntry() and entryOfLink() check the file through intactEntry(), and hand out a stale
// entry when a request is needed; updateEntry() takes it into the index once it is no longer
// stale. Entries are shared, so a change to one reaches all its holders. Changes to the index are
// saved as JSON after a delay. Load() drops entries of unknown bases, so addBase() must be called
// first.
constexpr int maxLinkNameLength = 80; // fits into a file name in any script
const QString linksFolder = "links";

/// Removes any ".." that would lead out of the base folder, as paths come from packs and services.
QString withoutParentReferences(const QString& path)
{
    // The leading slash makes the path absolute, so that ".." can be resolved: "a/../../b" becomes
    // "/../b", then "/b", and finally "b". A path of only ".." becomes empty.
    QString clean = QDir::cleanPath('/' + path);
    while (clean == "/.." || clean.startsWith("/../")) // cleanPath() leaves these
        clean.remove(0, 3);
    return clean.mid(1);
}

// Adds the age that the file had when it was downloaded to the time since: with an age of 100, 50
// seconds on disk and a maximum of 200, 150 < 200 is fresh. A maximum of 0 makes a new file
// outdated at once.
bool isFresh(const MetaEntry& entry)
{
    // A server may send any number; in floating point none of them overflows.
    const double secondsOnDisk =
        double(QDateTime::currentSecsSinceEpoch()) - double(entry.localChangedTimestamp / 1000);
    return entry.eternal || double(entry.currentAge) + secondsOnDisk < double(entry.maxAge);
}

// Leaves out `basePath`, which intactEntry() sets again from the base, so the index stays valid
// when the folder moves.
QJsonObject toJson(const MetaEntry& entry)
{
    QJsonObject json;
    Json::writeString(json, "base", entry.baseId);
    Json::writeString(json, "path", entry.relativePath);
    Json::writeString(json, "md5sum", entry.md5sum);
    Json::writeString(json, "etag", entry.etag);
    json["last_changed_timestamp"] = entry.localChangedTimestamp;
    Json::writeString(json, "remote_changed_timestamp", entry.remoteChangedTimestamp);
    if (entry.eternal) {
        json["eternal"] = true;
    } else {
        json["current_age"] = entry.currentAge;
        json["max_age"] = entry.maxAge;
    }
    return json;
}

// Missing or mistyped values become empty, 0 or false instead of an error. The path is cleaned
// again, as the index could have been edited.
MetaEntryPtr entryFromJson(const QJsonObject& json)
{
    auto entry = std::make_shared<MetaEntry>();
    entry->baseId = json["base"].toString();
    entry->relativePath = withoutParentReferences(json["path"].toString());
    entry->md5sum = json["md5sum"].toString();
    entry->etag = json["etag"].toString();
    entry->localChangedTimestamp = json["last_changed_timestamp"].toInteger();
    entry->remoteChangedTimestamp = json["remote_changed_timestamp"].toString();
    entry->eternal = json["eternal"].toBool();
    if (!entry->eternal) {
        entry->currentAge = json["current_age"].toInteger();
        entry->maxAge = json["max_age"].toInteger();
    }
    return entry;
}

QDateTime yesterday()
{
    return QDateTime::currentDateTime().addDays(-1);
}

/// Lists files and empty folders that were last modified before `time`. Doesn't follow links.
QStringList listBefore(const QDateTime& time, const QString& folder, const QStringList& skippedNames)
{
    QStringList found;
    constexpr auto all = QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot;
    for (QDirIterator entries(folder, all); entries.hasNext();) {
        const QFileInfo entry = entries.nextFileInfo();
        // A link to a folder counts as a file, which keeps the search inside `folder`.
        const bool isFolder = entry.isDir() && !entry.isSymLink();
        if (isFolder && skippedNames.contains(entry.fileName()))
            continue;
        // An empty folder is judged by its own date below. A folder with content is never listed
        // itself, even if everything in it is. `all` makes hidden files count as content.
        if (isFolder && !QDir(entry.filePath()).isEmpty(all))
            found += listBefore(time, entry.filePath(), skippedNames);
        else if (entry.lastModified() < time)
            found += entry.filePath();
    }
    return found;
}

/// Returns the path relative to `folder`. Empty for a file outside it.
QString nameWithin(const QString& folder, const QString& path)
{
    // The added slash keeps "/cache/meta2/x" from counting as part of "/cache/meta". For
    // "/cache/meta/a/x" the result is "a/x".
    return path.startsWith(folder + '/') ? path.sliced(folder.size() + 1) : QString();
}

void removeEmptyFolders(QString folder, const QString& root)
{
    // rmdir() fails for a folder with content, which ends the climb at the first parent that is
    // still in use.
    while (FS::isInside(root, folder) && QDir().rmdir(folder))
        folder = QFileInfo(folder).path();
}

} // namespace

// Needs `basePath`, which an entry from Load() lacks until intactEntry() has returned it.
QString MetaEntry::getFullPath() const
{
    return FS::PathCombine(basePath, relativePath);
}

// Without the ETag and the date, the server can't answer "not modified" and has to send the whole
// file.
void MetaEntry::markForRefetch()
{
    stale = true;
    etag.clear();
    remoteChangedTimestamp.clear();
}

HttpMetaCache::HttpMetaCache(QString indexFile) : m_indexFile(std::move(indexFile))
{
    m_saveTimer.setSingleShot(true);
    m_saveTimer.setTimerType(Qt::VeryCoarseTimer);
    connect(&m_saveTimer, &QTimer::timeout, this, &HttpMetaCache::SaveNow);
}

HttpMetaCache::~HttpMetaCache()
{
    // Otherwise, changes that still wait for the timer would be lost.
    SaveNow();
}

// A second call with the same name changes nothing, and so keeps the first folder and its entries.
void HttpMetaCache::addBase(const QString& base, const QString& folder)
{
    if (!m_bases.contains(base))
        m_bases.insert(base, {folder, {}});
}

QString HttpMetaCache::getBasePath(const QString& base) const
{
    return m_bases.value(base).folder;
}

// Only looks into the index: the file may be missing or changed, and the entry may be stale.
MetaEntryPtr HttpMetaCache::getEntry(const QString& base, const QString& path) const
{
    const auto found = m_bases.constFind(base);
    return found == m_bases.constEnd() ? nullptr : found->entries.value(path);
}

MetaEntryPtr HttpMetaCache::resolveEntry(const QString& base, QString path, const QString& expectedEtag)
{
    // Gives the same form that staleEntry() stores, as updateEntry() uses that as the key.
    // Otherwise "a/../b" would never be found again as "b".
    path = withoutParentReferences(FS::RemoveInvalidPathChars(path));
    const MetaEntryPtr entry = intactEntry(base, path);
    if (!entry)
        return staleEntry(base, path);

    const bool isExpected = expectedEtag.isEmpty() || expectedEtag == entry->etag;
    if (isExpected && isFresh(*entry))
        return entry;
    if (isExpected)
        qCWarning(taskNetLogC) << "[HttpMetaCache]"
                               << "Removing cache entry because of old age!";
    // The new entry has no ETag, so the file is downloaded in full. The old file stays on disk
    // until then.
    m_bases[base].entries.remove(path);
    return staleEntry(base, path);
}

/// Returns null when the file is missing, or has changed since its download. Then also removes the entry: its ETag
/// would let the server answer that the damaged file is unchanged.
MetaEntryPtr HttpMetaCache::intactEntry(const QString& base, const QString& path)
{
    const MetaEntryPtr entry = getEntry(base, path);
    if (!entry)
        return nullptr;
    const auto forget = [&] {
        m_bases[base].entries.remove(path);
        return nullptr;
    };

    const QFileInfo info(FS::PathCombine(getBasePath(base), path));
    if (!info.isFile() || !info.isReadable())
        return forget();

    const qint64 fileTime = info.lastModified().toMSecsSinceEpoch();
    // An equal time spares reading the whole file. With another time the checksum decides, so a
    // file that was merely copied stays valid.
    if (fileTime != entry->localChangedTimestamp) {
        QFile file(info.filePath());
        if (!file.open(QIODevice::ReadOnly)) {
            qWarning() << "Failed to open file" << file.fileName() << "for reading:" << file.errorString();
            // Keeps the entry, as this says nothing about the content: the file may only be locked
            // for the moment.
            return nullptr;
        }
        QCryptographicHash md5sum(QCryptographicHash::Md5);
        md5sum.addData(&file); // block by block: packs can be larger than the memory
        if (md5sum.result().toHex() != entry->md5sum.toLatin1())
            return forget();
        // The next call then needs no checksum. isFresh() also counts from this time.
        entry->localChangedTimestamp = fileTime;
        SaveEventually();
    }
    entry->basePath = getBasePath(base);
    return entry;
}

// The result is not part of the index until a caller clears `stale` and passes it to
// updateEntry().
MetaEntryPtr HttpMetaCache::staleEntry(const QString& base, const QString& path) const
{
    auto entry = std::make_shared<MetaEntry>();
    entry->baseId = base;
    entry->basePath = getBasePath(base);
    entry->relativePath = withoutParentReferences(path);
    entry->stale = true;
    return entry;
}

MetaEntryPtr HttpMetaCache::entryOfLink(const QString& base, const QUrl& link)
{
    // Keeps the end of a long name, and with it the extension.
    QString name = link.fileName(QUrl::FullyDecoded).right(maxLinkNameLength);
    if (!FS::isFileName(name))
        name = "modpack"; // as most links without a file name lead to one
    // The hash covers the whole link, including its query, so equal file names from different
    // links don't overwrite each other.
    const QString place = QCryptographicHash::hash(link.toEncoded(), QCryptographicHash::Sha1).toHex();
    const QString path = FS::RemoveInvalidPathChars(linksFolder + '/' + place + '/' + name);
    const MetaEntryPtr known = intactEntry(base, path);
    if (!known)
        return staleEntry(base, path);
    // Marks the file as in use: evictAll() and deleteOldFiles() spare such files for a day.
    FS::updateTimestamp(known->getFullPath());
    // Must follow the new timestamp, or intactEntry() would compute the checksum of the whole file
    // next time.
    known->localChangedTimestamp = QFileInfo(known->getFullPath()).lastModified().toMSecsSinceEpoch();
    auto entry = std::make_shared<MetaEntry>(*known); // copied: `known` stays valid if this request fails
    // Forces a request each time, but the copied ETag still lets the server answer that nothing
    // has changed.
    entry->stale = true;
    entry->remoteChangedTimestamp.clear(); // else the server may answer "not modified" for an older file
    return entry;
}

// An entry with the same path is replaced. The caller must clear `stale` first, as SaveNow() would
// leave out a stale entry.
bool HttpMetaCache::updateEntry(const MetaEntryPtr& entry)
{
    const auto base = m_bases.find(entry->baseId);
    if (base == m_bases.end()) {
        qCCritical(taskHttpMetaCacheLogC) << "Cannot add entry with unknown base:" << entry->baseId;
        return false;
    }
    if (entry->stale) {
        qCCritical(taskHttpMetaCacheLogC) << "Cannot add stale entry:" << entry->getFullPath();
        return false;
    }
    base->entries.insert(entry->relativePath, entry);
    SaveEventually();
    return true;
}

// Neither deletes the file nor removes the entry from the index. The entry is only left out when
// the index is saved. Returns false only for null.
bool HttpMetaCache::evictEntry(const MetaEntryPtr& entry)
{
    if (!entry)
        return false;
    entry->stale = true;
    SaveEventually();
    return true;
}

bool HttpMetaCache::evictAll()
{
    bool allDeleted = true;
    for (auto base = m_bases.begin(); base != m_bases.end(); ++base) {
        qCDebug(taskHttpMetaCacheLogC) << "Evicting base" << base.key();
        // Iterates over a copy of the keys, as the loop removes entries.
        for (const QString& path : base->entries.keys()) {
            // Held here because intactEntry() may drop it from the index, and it must still be
            // marked as stale below.
            const MetaEntryPtr entry = base->entries.value(path);
            const QString file = FS::PathCombine(base->folder, path);
            const bool mayBeInUse = path.startsWith(linksFolder + '/') && QFileInfo(file).lastModified() > yesterday();
            // A file that no longer matches its entry is kept, as something else has changed it.
            if (!mayBeInUse && intactEntry(base.key(), path)) {
                // remove() comes first, so that after one failure the other files are still
                // deleted.
                allDeleted = QFile::remove(file) && allDeleted;
                removeEmptyFolders(QFileInfo(file).path(), base->folder);
            }
            if (!evictEntry(entry)) // tells others who hold the entry that its file is gone
                qCWarning(taskHttpMetaCacheLogC) << "Unexpected missing cache entry";
            base->entries.remove(path);
        }
    }
    return allDeleted;
}

void HttpMetaCache::deleteFile(const QString& path)
{
    // The file can belong to any base. For the others the name is empty, which matches no regular
    // entry.
    for (Base& base : m_bases)
        base.entries.remove(nameWithin(base.folder, path));
    SaveEventually();
    const QDir folder = QFileInfo(path).dir();
    // entryOfLink() gives each link its own folder, as in "links/<hash>/pack.zip". If the file is
    // alone there, the folder is deleted with it.
    const bool isFromLink = QFileInfo(folder.path()).dir().dirName() == linksFolder; // other folders can be large
    const bool isAlone =
        isFromLink && folder.entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot).size() == 1;
    FS::deleteInBackground(isAlone ? folder.path() : path);
}

/// Whether the cache has downloaded the file. In a base folder inside `folder`, all files count as downloads.
bool HttpMetaCache::isDownload(const QString& path, const QString& folder) const
{
    return std::any_of(m_bases.begin(), m_bases.end(), [&](const Base& base) {
        const QString name = nameWithin(base.folder, path);
        // For the folder "/data/cache", a base "/data/cache/meta" qualifies. The base
        // "/data/cache" itself doesn't, so there a file must come from a link or be in the index.
        const bool isOnlyForDownloads = !nameWithin(folder, base.folder).isEmpty();
        return !name.isEmpty() && // a damaged index can have an entry without a path
               (isOnlyForDownloads || name.startsWith(linksFolder + '/') || base.entries.contains(name));
    });
}

void HttpMetaCache::deleteOldFiles(const QString& folder, const QStringList& keptNames)
{
    // The search uses only copies of the arguments. The index is consulted later, when the search
    // has succeeded, and so in its current state.
    auto search = std::make_unique<WorkerTask<QStringList>>([=] { return listBefore(yesterday(), folder, keptNames); });
    connect(search.get(), &Task::succeeded, this, [this, folder, search = search.get()] {
        for (const QString& path : search->result()) {
            if (!isDownload(path, folder))
                continue;
            if (QFileInfo(path).isDir())
                QDir().rmdir(path);                                // fails when a download has begun there
            else if (QFileInfo(path).lastModified() < yesterday()) // else it was downloaded again meanwhile
                deleteFile(path);
        }
    });
    // The member keeps the task alive after this call. It is started last, when the connection
    // exists, so that its result can't be missed.
    m_oldFileSearch = std::move(search);
    m_oldFileSearch->start();
}

void HttpMetaCache::SaveEventually()
{
    // A running timer is not restarted, as steady changes would then postpone the save forever. So
    // the index is saved about 30 seconds after the first change.
    if (!m_saveTimer.isActive())
        m_saveTimer.start(30'000);
}

void HttpMetaCache::SaveNow()
{
    m_saveTimer.stop();
    // A cache without an index file works in memory only.
    if (m_indexFile.isNull())
        return;
    qCDebug(taskHttpMetaCacheLogC) << "Saving metacache with" << m_bases.size() << "entries";

    QJsonArray entries;
    for (const Base& base : std::as_const(m_bases)) {
        for (const MetaEntryPtr& entry : base.entries) {
            if (!entry->stale)
                entries.append(toJson(*entry));
        }
    }
    try {
        Json::write({{"version", "1"}, {"entries", entries}}, m_indexFile);
    } catch (const Exception& e) {
        // Not fatal: the index in memory stays complete, and the next change leads to another
        // attempt.
        qCWarning(taskHttpMetaCacheLogC) << "Error writing cache:" << e.what();
    }
}

void HttpMetaCache::Load()
{
    QFile file(m_indexFile);
    // No message, as the file doesn't exist before the first save.
    if (m_indexFile.isNull() || !file.open(QIODevice::ReadOnly))
        return;

    QJsonParseError error;
    const QJsonDocument document = QJsonDocument::fromJson(file.readAll(), &error);
    if (error.error != QJsonParseError::NoError) {
        qCritical() << QString("Failed to parse HttpMetaCache file: %1 at offset %2")
                           .arg(error.errorString(), QString::number(error.offset));
        return;
    }
    if (!document.isObject()) {
        qCritical() << "HttpMetaCache root should be an object.";
        return;
    }
    // SaveNow() writes the version as a string. A number would be read as an empty string, and the
    // index ignored.
    if (document["version"].toString() != "1")
        return;

    for (const QJsonValue& value : document["entries"].toArray()) {
        const MetaEntryPtr entry = entryFromJson(value.toObject());
        // Files are not checked here, but in intactEntry() when an entry is requested. Entries of
        // unknown bases are missing from the next save too.
        if (const auto base = m_bases.find(entry->baseId); base != m_bases.end())
            base->entries.insert(entry->relativePath, entry);
    }
}
