// SPDX-License-Identifier: GPL-3.0-or-later
// The functions of `InstanceList` that load the instances and watch their folder.
#include "instances/InstanceList.h"

#include "core/FileSystem.h"
#include "core/INISettingsObject.h"
#include "instances/NullInstance.h"

#include <QDirIterator>
#include <QElapsedTimer>
#include <QThreadPool>
#include <QtConcurrentMap>

#include <algorithm>
#include <cerrno>
#include <chrono>

#include <sys/stat.h>

using namespace std::chrono_literals;

namespace {

/// Returns the canonical path of a folder, which is created if it is missing. Empty on errors.
QString ensureFolder(const QString& path)
{
    if (!QFileInfo::exists(path))
        QDir().mkpath(path);
    const QFileInfo folder(path);
    return folder.isDir() ? folder.canonicalFilePath() : QString();
}

/// Identifies the folder at a path. Includes the creation time, as a new folder can get the inode of a deleted one.
/// Empty when there is no folder.
QString identityOf(const QString& folder)
{
    struct stat status = {};
    if (::stat(QFile::encodeName(folder), &status) != 0 || !S_ISDIR(status.st_mode))
        return {};
    const qint64 birth = QFileInfo(folder).birthTime().toMSecsSinceEpoch();
    return QString("%1 %2 %3").arg(status.st_dev).arg(status.st_ino).arg(birth);
}

/// Whether the folder is inaccessible but may exist, as when the server of a network disk does not answer.
bool isOutOfReach(const QString& folder)
{
    struct stat status = {};
    return ::stat(QFile::encodeName(folder), &status) != 0 && errno != ENOENT && errno != ENOTDIR;
}

/// Whether another program has just created the file, and not written it yet. Loading the instance now would write
/// default settings.
bool isBeingWritten(const QFileInfo& file)
{
    return file.size() == 0 && file.lastModified().secsTo(QDateTime::currentDateTime()) < 2;
}

/// Reads the settings of all instances on many threads, so that the system has them cached. On a slow disk, reading
/// them one by one takes longer than all the rest of the start.
void prefetchSettings(const QString& instancesFolder)
{
    const auto read = [](const QString& path) {
        QFile file(path);
        if (file.open(QIODevice::ReadOnly | QIODevice::Unbuffered))
            file.read(1);
    };
    QStringList files;
    QDirIterator folders(instancesFolder, QDir::AllEntries | QDir::NoDotAndDotDot | QDir::Hidden);
    while (folders.hasNext())
        files += folders.next() + "/instance.cfg";

    const QStringList sample = files.mid(0, 10);
    QElapsedTimer timer;
    timer.start();
    std::for_each(sample.begin(), sample.end(), read);
    if (timer.elapsed() < 1) // the files are cached, and threads would only cost time
        return;
    QThreadPool threads;
    threads.setMaxThreadCount(16);
    QtConcurrent::blockingMap(&threads, files, read);
}

/// Whether the copy can have its own settings. False if links lead to the same file, or the copy is read-only.
bool canGetOwnSettings(const BaseInstance& copy, const BaseInstance& original)
{
    const auto settingsOf = [](const BaseInstance& instance) {
        return QFileInfo(instance.instanceRoot() + "/instance.cfg").canonicalFilePath();
    };
    return QFileInfo(copy.instanceRoot()).isWritable() && settingsOf(copy) != settingsOf(original);
}

} // namespace

InstanceList::InstanceList(SettingsObject* globalSettings, const QString& instancesFolder, QObject* parent,
                           InstanceFactory makeGameInstance)
    : QAbstractListModel(parent)
    , m_globalSettings(globalSettings)
    , m_makeGameInstance(std::move(makeGameInstance))
    , m_path(QDir(instancesFolder).absolutePath())
    , m_folder(m_path)
    , m_groups(m_folder)
{
    QDir().mkpath(m_path);
    connect(this, &InstanceList::instancesChanged, this, &InstanceList::providerUpdated);
    connect(&m_watch, &FolderWatch::changed, this, &InstanceList::instancesChanged);
    connect(&m_folderRetryTimer, &QTimer::timeout, this, [this] {
        if (QFileInfo::exists(m_path))
            emit instancesChanged();
    });
    m_settingsRetryTimer.setSingleShot(true);
    connect(&m_settingsRetryTimer, &QTimer::timeout, this, &InstanceList::instancesChanged);
    connect(&m_incompleteFolderWatch, &FolderWatch::changed, this, [this] {
        if (hasUnknownChanges())
            emit instancesChanged();
    });
    m_watch.start({m_path});
    resetFolderState();
}

InstanceList::~InstanceList() = default;

/// Keeps the watch from reporting the list's own changes. Checks for changes by others itself.
void InstanceList::ignoreOwnWrites()
{
    m_watch.forgetChanges();
    if (hasUnknownChanges())
        QMetaObject::invokeMethod(this, &InstanceList::instancesChanged, Qt::QueuedConnection);
}

QStringList InstanceList::findInstances()
{
    QStringList ids;
    QStringList unfinished;
    QDirIterator folders(m_folder, QDir::Dirs | QDir::NoDotAndDotDot | QDir::Readable | QDir::Hidden,
                         QDirIterator::FollowSymlinks);
    while (folders.hasNext()) {
        const QString path = folders.next();
        const QFileInfo settings(path + "/instance.cfg");
        if (!settings.exists()) {
            if (path != stagingArea())
                unfinished += path;
            continue;
        }
        if (isBeingWritten(settings) && !m_discoveredIds.contains(folders.fileName())) {
            m_settingsRetryTimer.start(1s);
            continue;
        }
        const QFileInfo folder = folders.fileInfo();
        if (folder.isSymLink() && QFileInfo(folder.symLinkTarget()).dir().canonicalPath() == m_folder) {
            qDebug() << "Ignoring symlink" << path << "that leads into the instances folder";
            continue;
        }
        ids += folders.fileName();
    }
    if (!unfinished.isEmpty())
        m_incompleteFolderWatch.start({});
    m_incompleteFolderWatch.watchSubfolders(unfinished);
    return ids;
}

bool InstanceList::hasUnknownChanges()
{
    const QStringList ids = findInstances();
    return QSet<QString>(ids.begin(), ids.end()) != m_discoveredIds;
}

QStringList InstanceList::discoverInstances()
{
    qInfo() << "Discovering instances in" << m_folder;
    const QStringList ids = findInstances();
    for (const QString& id : ids)
        qInfo() << "Found instance ID" << id;
    m_discoveredIds = QSet<QString>(ids.begin(), ids.end());
    m_instancesProbed = true;
    return ids;
}

int InstanceList::loadList()
{
    m_dirty = true;
    if (m_isLoading) // a window that closes with its instance may run an event loop, and call this
        return 0;
    m_isLoading = true;
    while (m_dirty) {
        m_dirty = false;
        syncWithFolder();
    }
    m_isLoading = false;
    return 0;
}

void InstanceList::syncWithFolder()
{
    if (isOutOfReach(m_path)) {
        m_folderRetryTimer.start(2s); // keep the instances until then, as some may be running
        return;
    }
    if (identityOf(m_path) != m_identity)
        resetFolderState();
    else if (!m_identity.isEmpty())
        m_folderRetryTimer.stop();
    if (!m_instancesProbed)
        prefetchSettings(m_folder);
    QHash<QString, int> rows;
    for (int row = 0; row < count(); ++row) {
        const QString id = at(row)->id();
        if (rows.contains(id))
            qWarning() << "Duplicate ID" << id << "in instance list";
        rows.insert(id, row);
    }

    QStringList newIds;
    for (const QString& id : discoverInstances()) {
        const int row = rows.value(id, -1);
        if (row >= 0 && at(row)->instanceRoot() == FS::PathCombine(m_folder, id) && at(row)->isFolderStillPresent()) {
            qInfo() << "Should keep and soft-reload" << id;
            rows.remove(id);
        } else {
            newIds += id;
        }
    }
    m_groups.load();
    std::vector<std::unique_ptr<BaseInstance>> newInstances;
    for (const QString& id : newIds) {
        const auto& instance = newInstances.emplace_back(loadInstance(id));
        const BaseInstance* former = getInstanceById(instance->uuid());
        if (former && !former->isFolderStillPresent()) // the folder was renamed
            instance->adoptLaunchLog(*former);
    }

    removeFromList(rows.values());
    if (newInstances.empty())
        return;
    assignUuidsToCopies(newInstances); // after the removal of instances whose folders were renamed
    appendInstances(std::move(newInstances));
}

std::unique_ptr<BaseInstance> InstanceList::loadInstance(const QString& id)
{
    const QString root = FS::PathCombine(m_folder, id);
    std::unique_ptr<SettingsObject> settings =
        std::make_unique<INISettingsObject>(FS::PathCombine(root, "instance.cfg"));
    settings->registerSetting("InstanceType", "");
    const QString type = settings->get("InstanceType").toString();

    std::unique_ptr<BaseInstance> instance;
    if (m_makeGameInstance && isGame(type))
        instance = m_makeGameInstance(m_globalSettings, std::move(settings), root);
    else
        instance = std::make_unique<NullInstance>(m_globalSettings, std::move(settings), root);

    qDebug() << "Loaded instance" << instance->name() << "from" << root;
    if (const qsizetype shortcuts = instance->shortcuts().size())
        qDebug() << "Loaded" << shortcuts << "shortcut(s) for instance" << instance->name();
    return instance;
}

/// Gives manually copied folders a new uuid. The original keeps the old one, and the shortcuts.
void InstanceList::assignUuidsToCopies(const std::vector<std::unique_ptr<BaseInstance>>& newInstances)
{
    QHash<QString, BaseInstance*> originals;
    for (const auto* instances : {&std::as_const(m_instances), &newInstances}) {
        for (const auto& added : *instances) {
            BaseInstance* instance = added.get();
            BaseInstance*& original = originals[instance->uuid()];
            if (!original || isOriginal(*instance, *original))
                std::swap(instance, original);
            if (instance && canGetOwnSettings(*instance, *original)) {
                qInfo() << "Instance" << instance->id() << "is a copy of" << original->id() << "and gets its own uuid";
                instance->setShortcuts({});
                instance->regenerateUuid();
            }
        }
    }
}

/// Whether `instance` is the older one. If that is unknown, "Pack" is the original of "Pack (copy)".
bool InstanceList::isOriginal(const BaseInstance& instance, const BaseInstance& other) const
{
    // The official pack always counts as the original, even if it is newer, as after restoring a backup.
    const QString officialPack = m_globalSettings->get("TarnwickInstanceId").toString();
    if (instance.id() == officialPack || other.id() == officialPack)
        return instance.id() == officialPack;
    if (instance.wasCreatedBefore(other) || other.wasCreatedBefore(instance))
        return instance.wasCreatedBefore(other);
    return other.id().startsWith(instance.id());
}

void InstanceList::appendInstances(std::vector<std::unique_ptr<BaseInstance>> instances)
{
    beginInsertRows({}, count(), count() + int(instances.size()) - 1);
    for (auto& instance : instances) {
        connect(instance.get(), &BaseInstance::propertiesChanged, this, &InstanceList::propertiesChanged);
        m_instances.push_back(std::move(instance));
    }
    m_instancesById.clear();
    endInsertRows();
}

/// Removes adjacent rows together, the last ones first, so that the other row numbers stay valid.
void InstanceList::removeFromList(QList<int> rows)
{
    std::sort(rows.begin(), rows.end(), std::greater());
    for (const int row : rows)
        at(row)->invalidate();

    for (auto row = rows.begin(); row != rows.end();) {
        const int last = *row;
        int first = last;
        while (++row != rows.end() && *row == first - 1)
            --first;

        beginRemoveRows({}, first, last);
        const auto begin = m_instances.begin() + first;
        const auto end = m_instances.begin() + last + 1;
        // The instances are deleted after the views have removed their rows.
        const std::vector<std::unique_ptr<BaseInstance>> removed(std::make_move_iterator(begin),
                                                                 std::make_move_iterator(end));
        m_instances.erase(begin, end);
        m_instancesById.clear();
        endRemoveRows();
    }
}

/// Starts to use the folder at `m_path`, which players may remove, restore or replace.
void InstanceList::resetFolderState()
{
    m_identity = identityOf(m_path);
    if (m_identity.isEmpty()) {
        qWarning() << "The instances folder has gone:" << m_folder;
        m_folderRetryTimer.start(2s);
    } else {
        m_folderRetryTimer.stop();
        m_folder = QFileInfo(m_path).canonicalFilePath();
        tidyStagingArea();
    }
    m_groups = InstanceGroups(m_folder); // read again by `syncWithFolder`
    m_instancesProbed = false;
}

bool InstanceList::isFolderStillPresent() const
{
    return !m_identity.isEmpty() && identityOf(m_path) == m_identity;
}

void InstanceList::providerUpdated()
{
    m_dirty = true;
    if (m_watchLevel == 1)
        loadList();
}

void InstanceList::resumeWatch()
{
    if (m_watchLevel > 0) {
        qWarning() << "Bad suspend level resume in instance list";
        return;
    }
    ++m_watchLevel;
    if (m_watchLevel > 0 && m_dirty)
        loadList();
}

bool InstanceList::on_InstFolderChanged(const Setting&, QVariant value)
{
    const QString folder = ensureFolder(value.toString());
    if (folder.isEmpty()) {
        qWarning() << "Keeping the instances folder, as" << value.toString() << "cannot be used";
        return false;
    }
    const bool isAnother = identityOf(folder) != m_identity;
    if (isAnother) {
        saveNow();
        if (m_groups.isLoaded())
            saveGroupList();
    }
    m_path = QDir(value.toString()).absolutePath();
    m_watch.stop();
    m_watch.start({m_path});
    if (isAnother) {
        resetFolderState();
        emit instancesChanged();
    }
    return true;
}
