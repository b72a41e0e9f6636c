// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/ResourceFolderLoadTask.h"

#include "core/AppServices.h"
#include "core/FileSystem.h"

#include <QThread>

namespace {

/// One look through a folder, which knows nothing of the list that wants it.
class FolderScan
{
public:
    FolderScan(const ResourceFolderLoadTask::Folder& folder, ResourceFactory make)
        : m_folder(folder)
        , m_realPath(QFileInfo(folder.path).canonicalFilePath())
        , m_indexFolder(folder.indexPath)
        , m_make(make)
    {
    }

    ResourceMap operator()()
    {
        constexpr auto what = QDir::Dirs | QDir::Files | QDir::Readable | QDir::NoDotAndDotDot;
        const QFileInfoList files = QDir(m_folder.path).entryInfoList(what, QDir::Unsorted);
        // Asks for the times first, which `QFileInfo` keeps: the next scan then sees what changes during this one.
        for (const QFileInfo& file : files)
            file.lastModified();
        if (m_folder.isIndexed) // later than the files: a download writes its record first
            readRecords();
        for (const QFileInfo& file : files) {
            const bool isTemporary = hasTemporaryName(file.fileName()) && isBeingSaved(file.fileName());
            if (!isTemporary && !isRecord(file))
                add(m_make(withFreeName(file)));
        }
        for (const Packwiz::V1::Mod& record : std::as_const(m_records))
            addMissing(record);
        return std::move(m_resources);
    }

private:
    /// Like "a.jar.AbCdEf" while "a.jar" is being saved. What lies beside it, such as "a.jar.disabled", stays listed.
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
        for (const Packwiz::V1::Mod& record : Packwiz::V1::getIndex(m_indexFolder)) {
            // Hidden files, such as the folder of the records, are no resources.
            if (FS::isFileName(record.filename) && !record.filename.startsWith('.'))
                m_records.insert(record.filename, record);
        }
    }

    /// A disabled file makes way for an enabled one of the same name.
    static QFileInfo withFreeName(const QFileInfo& file)
    {
        const QString path = file.absoluteFilePath();
        const QString freePath = FS::getUniqueResourceName(path);
        return freePath != path && QFile::rename(path, freePath) ? QFileInfo(freePath) : file;
    }

    void add(std::unique_ptr<Resource> resource)
    {
        const QString id = resource->internalId();
        resource->setStatus(ResourceStatus::NO_METADATA);
        const auto record = m_records.find(resource->enabledFileName());
        if (record != m_records.end()) {
            resource->setMetadata(*record);
            m_records.erase(record);
        }
        m_resources[id] = std::move(resource);
    }

    void addMissing(const Packwiz::V1::Mod& record)
    {
        if (m_folder.forgetsMissing && !isBeingSaved(record.filename + '.') && !isThere(record.filename)) {
            qDebug().noquote() << QString("Destroying metadata for '%1' on purpose").arg(record.name);
            Packwiz::V1::deleteModIndex(m_indexFolder, record.slug);
            return;
        }
        auto resource = m_make(QFileInfo(FS::PathCombine(m_folder.path, record.filename)));
        resource->setMetadata(record);
        resource->setStatus(ResourceStatus::NOT_INSTALLED);
        m_resources[record.filename] = std::move(resource);
    }

    /// Enabled or disabled; it may be renamed right now.
    bool isThere(const QString& fileName) const
    {
        const QString path = FS::PathCombine(m_folder.path, fileName);
        return QFileInfo::exists(path) || QFileInfo::exists(path + ".disabled") || QFileInfo::exists(path);
    }

    const ResourceFolderLoadTask::Folder m_folder;
    const QString m_realPath; ///< others may save files there by other paths
    const QDir m_indexFolder;
    const ResourceFactory m_make;
    QHash<QString, Packwiz::V1::Mod> m_records; ///< whose files were not seen yet, by their names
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
