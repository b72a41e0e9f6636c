// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/ResourceRecords.h"

#include "core/DisabledName.h"
#include "core/FileCopy.h"
#include "core/FileSystem.h"
#include "modplatform/Hashing.h"

#include <QCoreApplication>
#include <QMap>
#include <QMutex>

#include <algorithm>
#include <atomic>
#include <map>

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>

namespace V1 = Packwiz::V1;

namespace {

const QString recordEnding = ".pw.toml";

/// Returns whether the file system of the folder distinguishes names by case.
Qt::CaseSensitivity caseSensitivityOf(const QString& folder)
{
    const QFileInfo file(folder);
    const QString otherName = file.fileName().toUpper();
    std::error_code error;
    const bool isSame =
        otherName != file.fileName() &&
        std::filesystem::equivalent(FS::toFilesystemPath(folder),
                                    FS::toFilesystemPath(FS::PathCombine(file.path(), otherName)), error);
    return isSame ? Qt::CaseInsensitive : Qt::CaseSensitive;
}

/// Writes the text, and waits until it is on the disk. Returns an error message, or an empty text.
QString writeRecordText(const QString& path, const QByteArray& text)
{
    QFile file(path);
    const bool isWritten = file.open(QFile::WriteOnly | QFile::Unbuffered) && FS::writeAll(file, text);
    return isWritten ? FS::syncToDisk(file.handle()) : file.errorString();
}

} // namespace

/// The cache that all objects for a folder share.
class ResourceRecords::Folder
{
public:
    explicit Folder(const QString& path) : m_path(path), m_case(caseSensitivityOf(QFileInfo(path).path())) {}

    static std::shared_ptr<Folder> at(const QString& path);

    QString key(const QString& fileName) const
    {
        return m_case == Qt::CaseSensitive ? fileName : fileName.toCaseFolded();
    }

    QList<Record> all();
    Record find(const QString& fileName);
    QString write(Record& record, const QString& oldFileName);
    void remove(const QString& fileName);

private:
    /// The properties by which a changed file is recognised.
    struct Stamp
    {
        static Stamp of(const char* path, int folder = AT_FDCWD);
        bool operator==(const Stamp&) const = default;

        bool isFile = false;
        std::pair<qint64, qint64> time; ///< in seconds and nanoseconds
        qint64 size = 0;
        quint64 number = 0;
    };

    struct Entry
    {
        void replaceIfNewer(const Entry*& other) const
        {
            if (record.isValid() && (!other || other->stamp.time < stamp.time))
                other = this;
        }

        Stamp stamp;
        Record record; ///< invalid when incomplete, but may still contain the name of a file
        quint64 lastRefresh = 0;
    };

    QString pathOf(const QString& name) const { return FS::PathCombine(m_path, name + recordEnding); }
    QMutexLocker<QMutex> refreshAndLock();
    // Only call these with the mutex locked.
    void refreshCache();
    Entry read(const QString& name, const Stamp& stamp) const;
    QStringList namesFor(const QString& fileName) const;
    QString chooseName(const Record& record, const QStringList& replaced) const;
    QString place(const QString& hiddenPath, Record& record, const QString& oldFileName);
    void removeEntry(const QString& name);

    const QString m_path;
    const Qt::CaseSensitivity m_case; ///< for the names of files
    QMutex m_mutex;
    std::map<QString, Entry> m_entries; ///< by the names of the records
    std::atomic<quint64> m_refreshCount = 0;
};

/// Returns the shared cache of a folder. Several paths can lead there, as instances can be copied as links.
std::shared_ptr<ResourceRecords::Folder> ResourceRecords::Folder::at(const QString& path)
{
    static QMutex mutex;
    static QHash<QString, std::shared_ptr<Folder>> folders;

    const QFileInfo file(path);
    const QString parent = QFileInfo(file.path()).canonicalFilePath();
    const QString realPath = file.exists()      ? file.canonicalFilePath()
                             : parent.isEmpty() ? file.absoluteFilePath()
                                                : FS::PathCombine(parent, file.fileName());
    const QMutexLocker lock(&mutex);
    constexpr int mostKept = 8;
    if (folders.size() >= mostKept && !folders.contains(realPath))
        folders.removeIf([](const auto& it) { return it.value().use_count() == 1; });
    std::shared_ptr<Folder>& folder = folders[realPath];
    if (!folder)
        folder = std::make_shared<Folder>(realPath);
    return folder;
}

ResourceRecords::Folder::Stamp ResourceRecords::Folder::Stamp::of(const char* path, int folder)
{
    struct stat status = {};
    if (::fstatat(folder, path, &status, 0) != 0)
        return {};
    return {S_ISREG(status.st_mode), {status.st_mtim.tv_sec, status.st_mtim.tv_nsec}, status.st_size, status.st_ino};
}

/// Updates the cache and returns the locked mutex. Threads that wait here at the same time share one update.
QMutexLocker<QMutex> ResourceRecords::Folder::refreshAndLock()
{
    const quint64 lastRefresh = m_refreshCount;
    QMutexLocker lock(&m_mutex);
    if (m_refreshCount == lastRefresh)
        refreshCache();
    return lock;
}

/// Updates the cache. Only reads changed files, as this runs again for each record that is written.
void ResourceRecords::Folder::refreshCache()
{
    ++m_refreshCount;
    const std::string ending = recordEnding.toStdString();
    DIR* const folder = ::opendir(FS::toFilesystemPath(m_path).c_str());
    while (const dirent* file = folder ? ::readdir(folder) : nullptr) {
        const std::string_view fileName = file->d_name;
        if (!fileName.ends_with(ending))
            continue;
        const QString name = FS::decodeName(fileName.substr(0, fileName.size() - ending.size()));
        const Stamp stamp = Stamp::of(file->d_name, ::dirfd(folder));
        Entry& entry = m_entries[name];
        if (entry.stamp != stamp)
            entry = read(name, stamp);
        entry.lastRefresh = m_refreshCount;
    }
    if (folder)
        ::closedir(folder);
    std::erase_if(m_entries, [this](const auto& it) { return it.second.lastRefresh != m_refreshCount; });
}

ResourceRecords::Folder::Entry ResourceRecords::Folder::read(const QString& name, const Stamp& stamp) const
{
    Entry entry;
    entry.stamp = stamp;
    try {
        if (stamp.isFile)
            entry.record = V1::fromText(FS::read(pathOf(name)), name);
    } catch (const std::exception& error) {
        qWarning() << "Could not read the record" << pathOf(name) << error.what();
    }
    entry.record.filename = enabledName(entry.record.filename); // other launchers include ".disabled"
    return entry;
}

QList<ResourceRecords::Record> ResourceRecords::Folder::all()
{
    const auto lock = refreshAndLock();
    QMap<QString, const Entry*> newest;
    for (const auto& [name, entry] : m_entries) {
        // Hidden files, such as the folder of the records, are no resources.
        const QString& fileName = entry.record.filename;
        if (FS::isFileName(fileName) && !fileName.startsWith('.'))
            entry.replaceIfNewer(newest[key(fileName)]);
    }
    QList<Record> records;
    for (const Entry* entry : std::as_const(newest)) {
        if (entry)
            records.append(entry->record);
    }
    return records;
}

ResourceRecords::Record ResourceRecords::Folder::find(const QString& fileName)
{
    const auto lock = refreshAndLock();
    const Entry* newest = nullptr;
    for (const QString& name : namesFor(fileName))
        m_entries[name].replaceIfNewer(newest);
    return newest ? newest->record : Record();
}

QStringList ResourceRecords::Folder::namesFor(const QString& fileName) const
{
    QStringList names;
    const QString wanted = enabledName(fileName);
    for (const auto& [name, entry] : m_entries) {
        if (!wanted.isEmpty() && entry.record.filename.compare(wanted, m_case) == 0)
            names.append(name);
    }
    return names;
}

/// Returns a free name: projects of two platforms can have the same slug, and unreadable records keep their names, too.
QString ResourceRecords::Folder::chooseName(const Record& record, const QStringList& replaced) const
{
    // Keeps the name, as other versions of the launcher allow more characters in it.
    if (replaced.contains(record.slug) || (record.slug.isEmpty() && !replaced.isEmpty()))
        return record.slug.isEmpty() ? replaced.first() : record.slug;

    // Ignores case, as the instance may be moved to a file system that does.
    const auto isFree = [&](const QString& name) {
        return std::ranges::none_of(m_entries, [&](const auto& other) {
            return other.first.compare(name, Qt::CaseInsensitive) == 0 && !replaced.contains(other.first);
        });
    };
    const QString wanted = FS::RemoveInvalidFilenameChars(record.slug);
    if (wanted.isEmpty() || isFree(wanted))
        return wanted;
    const QString ofPlatform = wanted + '-' + ModPlatform::ProviderCapabilities::name(record.provider);
    QString name = ofPlatform;
    for (int number = 2; !isFree(name); ++number)
        name = ofPlatform + '-' + QString::number(number);
    return name;
}

QString ResourceRecords::Folder::write(Record& record, const QString& oldFileName)
{
    const QByteArray text = V1::toText(record);
    if (text.isEmpty())
        return QCoreApplication::translate("LocalResourceUpdateTask", "Invalid metadata");
    QDir().mkdir(m_path);
    // Other threads may write records while this one waits for the disk, so `place` chooses the name afterwards.
    const QString hiddenPath = FS::PathCombine(m_path, FS::temporaryCopyName());
    QString failure = writeRecordText(hiddenPath, text);
    if (failure.isEmpty())
        failure = place(hiddenPath, record, oldFileName);
    if (!failure.isEmpty())
        QFile::remove(hiddenPath);
    return failure;
}

QString ResourceRecords::Folder::place(const QString& hiddenPath, Record& record, const QString& oldFileName)
{
    const auto lock = refreshAndLock();
    const QStringList replaced = namesFor(record.filename) + namesFor(oldFileName);
    const QString name = chooseName(record, replaced);
    if (name.isEmpty())
        return QCoreApplication::translate("LocalResourceUpdateTask", "Invalid metadata");
    const std::filesystem::path path = FS::toFilesystemPath(pathOf(name));
    std::error_code error;
    std::filesystem::rename(FS::toFilesystemPath(hiddenPath), path, error);
    if (error)
        return QString::fromStdString(error.message());
    for (const QString& other : replaced) {
        // If the file system ignores case, this may be the new record.
        if (other != name && !std::filesystem::equivalent(FS::toFilesystemPath(pathOf(other)), path, error))
            removeEntry(other);
    }
    record.slug = name;
    const Entry& entry = m_entries[name] = read(name, Stamp::of(path.c_str()));
    if (entry.record.isValid())
        record = entry.record;
    return {};
}

void ResourceRecords::Folder::remove(const QString& fileName)
{
    const auto lock = refreshAndLock();
    for (const QString& name : namesFor(fileName))
        removeEntry(name);
}

void ResourceRecords::Folder::removeEntry(const QString& name)
{
    QFile file(pathOf(name));
    if (!file.remove() && file.exists())
        qWarning() << "Could not delete the record" << file.fileName() << file.errorString();
    else
        m_entries.erase(name);
}

ResourceRecords::ResourceRecords(const QDir& indexFolder) : m_folder(Folder::at(indexFolder.absolutePath())) {}

QList<ResourceRecords::Record> ResourceRecords::all() const
{
    return m_folder->all();
}

ResourceRecords::Record ResourceRecords::find(const QString& fileName) const
{
    return m_folder->find(fileName);
}

QList<ResourceRecords::Record> ResourceRecords::recordsOfProject(ModPlatform::ResourceProvider provider,
                                                                 const QVariant& projectId) const
{
    QList<Record> records = all();
    records.removeIf([provider, &projectId](const Record& record) {
        return record.provider != provider || record.projectId != projectId;
    });
    return records;
}

QString ResourceRecords::write(Record& record, const QString& oldFileName) const
{
    return m_folder->write(record, oldFileName);
}

void ResourceRecords::remove(const QString& fileName) const
{
    m_folder->remove(fileName);
}

QString ResourceRecords::key(const QString& fileName) const
{
    return m_folder->key(fileName);
}

bool ResourceRecords::hasRecordedHash(const Record& record, const QString& path)
{
    return !record.hash.isEmpty() &&
           Hashing::hash(path, Hashing::algorithmFromString(record.hashFormat)) == record.hash.toLower();
}
