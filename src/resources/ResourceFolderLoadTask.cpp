// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/ResourceFolderLoadTask.h"

#include "core/AppServices.h"
#include "core/DisabledName.h"
#include "core/FileCopy.h"
#include "core/FileSystem.h"
#include "modplatform/ResourceRecords.h"
#include "resources/SameResource.h"

#include <QThread>

namespace {

/// A single scan of a folder. Does not access the list, which is on another thread.
class FolderScan
{
public:
    FolderScan(const ResourceFolderLoadTask::Folder& folder, ResourceFactory make)
        : m_folder(folder)
        , m_realPath(QFileInfo(folder.path).canonicalFilePath())
        , m_recordsOnDisk(folder.indexPath)
        , m_make(make)
    {
    }

    ResourceMap operator()()
    {
        if (m_folder.deletesOrphans) {
            FS::deleteStaleCopies(m_folder.path);
            FS::deleteStaleCopies(m_folder.indexPath);
        }
        constexpr auto what = QDir::Dirs | QDir::Files | QDir::Readable | QDir::NoDotAndDotDot;
        QFileInfoList files = QDir(m_folder.path).entryInfoList(what, QDir::Unsorted);
        // Read the times first, which `QFileInfo` caches, so that the next scan notices changes during this one.
        for (QFileInfo& file : files) {
            makeNameUnique(file);
            file.lastModified();
        }
        if (m_folder.isIndexed) // after the files, as a download writes its metadata first
            readRecords();
        for (const QFileInfo& file : files) {
            const bool isTemporary = hasTemporaryName(file.fileName()) && isBeingSaved(file.fileName());
            if (!isTemporary && !isRecord(file))
                add(m_make(file));
        }
        for (const Packwiz::V1::Mod& record : std::as_const(m_records))
            addOrDeleteOrphan(record);
        return std::move(m_resources);
    }

private:
    /// Whether the name looks like that of a file being saved, such as "a.jar.AbCdEf", but not "a.jar.disabled".
    static bool hasTemporaryName(const QString& name)
    {
        return name.lastIndexOf('.') == name.size() - 7 || name.endsWith(".new");
    }

    bool isBeingSaved(const QString& name) const
    {
        const auto* app = AppServices::instance();
        return app && app->checkQSavePath(FS::PathCombine(m_realPath, name));
    }

    bool isRecord(const QFileInfo& file) const
    {
        return m_folder.path == m_folder.indexPath && file.fileName().endsWith(".pw.toml");
    }

    void readRecords()
    {
        for (const ResourceRecords::Record& record : m_recordsOnDisk.all())
            m_records.insert(m_recordsOnDisk.key(record.filename), record);
    }

    /// Renames a disabled file if there is an enabled one of the same name. The metadata stays with its file.
    void makeNameUnique(QFileInfo& file)
    {
        const QString path = file.absoluteFilePath();
        const QString freePath = getUniqueResourceName(path);
        if (freePath == path || !file.isFile() || isBeingSaved(file.fileName()) || !QFile::rename(path, freePath))
            return;
        file = QFileInfo(freePath);
        const QString otherPath = path.left(path.lastIndexOf('.'));
        const QString newName = file.completeBaseName();
        ResourceRecords::Record record = m_recordsOnDisk.find(QFileInfo(otherPath).fileName());
        if (ResourceRecords::hasRecordedHash(record, freePath) &&
            !ResourceRecords::hasRecordedHash(record, otherPath)) {
            const QString oldName = std::exchange(record.filename, newName);
            m_recordsOnDisk.write(record, oldName);
        } else {
            m_recordsOnDisk.remove(newName); // the metadata of a deleted file
        }
    }

    void add(std::unique_ptr<Resource> resource)
    {
        const QString id = resource->internalId();
        resource->setStatus(ResourceStatus::NO_METADATA);
        const auto record = m_records.find(m_recordsOnDisk.key(resource->enabledFileName()));
        if (record != m_records.end()) {
            resource->setMetadata(*record);
            m_records.erase(record);
        }
        m_resources[id] = std::move(resource);
    }

    void addOrDeleteOrphan(const Packwiz::V1::Mod& record)
    {
        if (m_folder.deletesOrphans && !isBeingSaved(record.filename + '.') && !isThere(record.filename)) {
            qDebug().noquote() << QString("Destroying metadata for '%1' on purpose").arg(record.name);
            m_recordsOnDisk.remove(record.filename);
            return;
        }
        auto resource = m_make(QFileInfo(FS::PathCombine(m_folder.path, record.filename)));
        resource->setMetadata(record);
        resource->setStatus(ResourceStatus::NOT_INSTALLED);
        m_resources[record.filename] = std::move(resource);
    }

    /// Whether the file exists, enabled or disabled. Checks twice, as the file may be renamed meanwhile.
    bool isThere(const QString& fileName) const
    {
        const QString path = FS::PathCombine(m_folder.path, fileName);
        return QFileInfo::exists(path) || QFileInfo::exists(disabledName(path)) || QFileInfo::exists(path);
    }

    const ResourceFolderLoadTask::Folder m_folder;
    const QString m_realPath; ///< canonical, as `checkQSavePath` expects
    const ResourceRecords m_recordsOnDisk;
    const ResourceFactory m_make;
    QHash<QString, Packwiz::V1::Mod> m_records; ///< metadata whose file was not found yet, by `ResourceRecords::key`
    ResourceMap m_resources;
};

} // namespace

ResourceFolderLoadTask::ResourceFolderLoadTask(const Folder& folder, ResourceFactory make)
    : WorkerTask([folder, make, thread = QThread::currentThread()] {
        ResourceMap resources = FolderScan(folder, make)();
        for (const auto& [id, resource] : resources)
            resource->moveToThread(thread);
        return resources;
    })
{
}
