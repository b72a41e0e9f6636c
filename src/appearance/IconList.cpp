// SPDX-License-Identifier: GPL-3.0-or-later
#include "appearance/IconList.h"

#include "appearance/IconUtils.h"
#include "core/DroppedFiles.h"
#include "core/FileCopy.h"
#include "core/FileSystem.h"
#include "core/FileTree.h"
#include "core/Setting.h"

#include <QDirIterator>

#include <algorithm>

// Keeps a list of icons with one entry per key in step with the theme folders and the icons
// folder. The constructor lists the theme icons once; after that, rescan compares the files in the
// folder with the entries, drops missing ones through forgetDeletedFile, hands the rest to addFile
// and sorts. The watcher starts rescan when a folder changes and fileChanged when a single file
// does. The rows of m_entries and the map m_keyIndex must change together, or lookups by key would
// reach the wrong entry. Listeners learn of changes through the model signals and iconUpdated.
IconList::IconList(const QStringList& builtinPaths, const QString& path, QObject* parent) : QAbstractListModel(parent)
{
    for (const QString& folder : builtinPaths) {
        for (const QFileInfo& file : QDir(folder).entryInfoList(QDir::Files)) {
            const QString name = file.completeBaseName();
            // The first folder that has a name wins, so the order of builtinPaths sets the
            // priority.
            if (m_keyIndex.contains(name))
                continue;
            m_keyIndex.insert(name, int(m_entries.size()));
            m_entries.append({.key = name, .displayName = name});
            m_entries.last().replace(IconType::BuiltIn, name);
        }
    }
    connect(&m_watcher, &QFileSystemWatcher::directoryChanged, this, &IconList::rescan);
    connect(&m_watcher, &QFileSystemWatcher::fileChanged, this, &IconList::fileChanged);
    // Must follow the theme icons, so that a file with the same key joins the existing entry. If
    // files came first, the loop above would skip their theme icons.
    directoryChanged(path);
}

QIcon IconList::getIcon(const QString& key) const
{
    const BWRIcon* found = icon(key);
    if (!found)
        found = icon("grass");
    // Without a "grass" entry there is nothing to fall back on, and the result is a null icon.
    return found ? found->icon() : QIcon();
}

const BWRIcon* IconList::icon(const QString& key) const
{
    const int row = getIconIndex(key);
    return row < 0 ? nullptr : &m_entries[row];
}

int IconList::getIconIndex(const QString& key) const
{
    // The alias is resolved here, so the functions that look up a picture by key agree on it.
    return m_keyIndex.value(key == "default" ? "grass" : key, -1);
}

bool IconList::iconFileExists(const QString& key) const
{
    return !filePath(key).isEmpty();
}

void IconList::saveIcon(const QString& key, const QString& path, const char* format) const
{
    // The fixed pixel ratio keeps the file independent of the screen. A picture file smaller than
    // 128 pixels keeps its size, because its engine does not enlarge.
    getIcon(key).pixmap(QSize(128, 128), 1.0).save(path, format);
}

QString IconList::filePath(const QString& key) const
{
    // Looks in m_keyIndex directly instead of calling getIconIndex. With the alias, deleting
    // "default" would delete the file of "grass".
    const int row = m_keyIndex.value(key, -1);
    return row < 0 ? QString() : m_entries[row].image(IconType::File).filePath;
}

QString IconList::iconDirectory(const QString& key) const
{
    const QString path = filePath(key);
    return path.isEmpty() ? getDirectory() : QFileInfo(path).path();
}

QString IconList::installIcon(const QString& file, const QString& name)
{
    const QFileInfo source(file);
    // iconFromFile only checks the size of the picture. Asking for one pixel makes the engine read
    // the file, so that a broken or too slow picture is refused before it is copied.
    if (!source.isFile() || !IconUtils::isIconSuffix(source.suffix()) ||
        IconUtils::iconFromFile(file).pixmap(1).isNull())
        return {};
    QString key = findIdenticalIcon(file);
    if (key.isEmpty()) {
        const QString path = freePath(name.isEmpty() ? source.fileName() : name, source.suffix());
        // A true result of copyFile counts as failure, and addFile then does not run.
        if (FS::copyFile(file, path) || !addFile(path))
            return {};
        m_watcher.addPath(path);
        key = QFileInfo(path).completeBaseName();
    }
    emit iconInstalled(key);
    return key;
}

/// The key of an icon with the same content, or empty.
QString IconList::findIdenticalIcon(const QString& file) const
{
    const auto shown = std::find_if(m_entries.begin(), m_entries.end(), [&file](const BWRIcon& icon) {
        return icon.key != "default" && FS::haveSameContent(icon.getFilePath(), file); // "default" shows "grass"
    });
    return shown == m_entries.end() ? QString() : shown->key;
}

/// An unused path for a new icon, with a number where the key is taken. `suffix` is for names without one.
QString IconList::freePath(QString name, QString suffix) const
{
    // Only a known icon suffix is cut off: "cat.png" becomes "cat", while "v1.2" stays whole and
    // gets the suffix of the source file.
    if (const QString own = QFileInfo(name).suffix(); IconUtils::isIconSuffix(own)) {
        suffix = own;
        name.chop(own.size() + 1);
    }
    name = FS::FileNameFromString(name, {});
    QString key = name;
    const auto path = [&] { return getDirectory() + '/' + key + '.' + suffix; };
    // The lambda reads the current key, so each round tests a new path: "cat", then "cat 2", then
    // "cat 3". Because getIconIndex resolves the alias, "default" counts as taken while "grass" is
    // listed.
    for (int number = 2; getIconIndex(key) >= 0 || m_isUsed(key) || QFileInfo::exists(path()); ++number)
        key = name + ' ' + QString::number(number);
    return path();
}

void IconList::installIcons(const QStringList& files)
{
    for (const QString& file : files)
        installIcon(file);
}

bool IconList::deleteIcon(const QString& key)
{
    const QString path = filePath(key);
    // Deletes just the file. The entry stays until a rescan finds the file missing.
    return !path.isEmpty() && FS::deletePath(path);
}

bool IconList::trashIcon(const QString& key)
{
    const QString path = filePath(key);
    return !path.isEmpty() && FS::trash(path);
}

int IconList::rowCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : int(m_entries.size());
}

QVariant IconList::data(const QModelIndex& index, int role) const
{
    if (index.row() < 0 || index.row() >= m_entries.size())
        return {};

    const BWRIcon& icon = m_entries[index.row()];
    switch (role) {
    case Qt::DisplayRole:
        return icon.name();
    case Qt::DecorationRole:
        return icon.icon();
    case Qt::UserRole:
        return icon.key;
    default:
        return {};
    }
}

QStringList IconList::mimeTypes() const
{
    return {"text/uri-list"};
}

bool IconList::dropMimeData(const QMimeData* data, Qt::DropAction action, int, int, const QModelIndex&)
{
    return takeDroppedFiles(data, action, supportedDropActions(),
                            [this](const QStringList& files) { installIcons(files); });
}

Qt::ItemFlags IconList::flags(const QModelIndex& index) const
{
    // Applies to an invalid index too, which stands for the empty area of a view, so files can
    // also be dropped there.
    return QAbstractListModel::flags(index) | Qt::ItemIsDropEnabled;
}

void IconList::SettingChanged(const Setting& setting, const QVariant& value)
{
    if (setting.id() == "IconsDir")
        directoryChanged(value.toString());
}

void IconList::directoryChanged(const QString& path)
{
    if (QDir(path).absolutePath() != getDirectory()) {
        // Qt logs a warning when removePaths gets an empty list, as it would on the first call.
        if (const QStringList watched = m_watcher.files() + m_watcher.directories(); !watched.isEmpty())
            m_watcher.removePaths(watched);
        m_iconsDir.setPath(path);
        FS::ensureFolderPathExists(getDirectory());
        m_isWatching = m_iconsDir.exists() && m_watcher.addPath(getDirectory());
        qDebug() << (m_isWatching ? "Started watching" : "Failed to start watching") << getDirectory();
    }
    rescan();
}

void IconList::rescan()
{
    if (!FS::ensureFolderPathExists(getDirectory()))
        return;

    QSet<QString> files;
    listFiles(getDirectory(), files);
    // Goes backwards because forgetDeletedFile may remove the row, which moves the later ones.
    // Taking each listed file out of the set leaves those that no entry shows: new files, and
    // second files of a key.
    for (int row = rowCount() - 1; row >= 0; --row) {
        if (m_entries[row].has(IconType::File) && !files.remove(m_entries[row].image(IconType::File).filePath))
            forgetDeletedFile(row);
    }
    // A set has no fixed order. Sorting makes the choice between new files with the same key
    // repeatable: "a/cat.png" is added before "b/cat.png" and is the one shown.
    QStringList added(files.begin(), files.end());
    added.sort();
    for (const QString& path : std::as_const(added)) {
        qDebug() << "Adding icon" << path;
        // Also watch files that are no valid picture yet, as they may still be written.
        if (addFile(path) || IconUtils::isIconSuffix(QFileInfo(path).suffix()))
            m_watcher.addPath(path);
    }
    sortIcons();
}

void IconList::listFiles(const QString& folder, QSet<QString>& files)
{
    if (m_isWatching)
        m_watcher.addPath(folder); // a subfolder may be new
    for (QDirIterator entries(folder, QDir::Files | QDir::Dirs | QDir::NoDotAndDotDot); entries.hasNext();) {
        // A link that leads back to a folder above it would make this recursion endless.
        const QFileInfo entry = entries.nextFileInfo();
        if (!entry.isDir())
            files.insert(entry.filePath());
        else if (!entry.isSymLink() || !FS::isCyclicLink(entry.filePath()))
            listFiles(entry.filePath(), files);
    }
}

void IconList::fileChanged(const QString& path)
{
    qDebug() << "Checking icon" << path;
    // A deleted file is left to rescan, which the watch on its folder starts.
    if (!QFile::exists(path))
        return;
    m_watcher.addPath(path); // replacing the file has ended its watch

    const int before = rowCount();
    addFile(path);
    // A new row appears when a file has only now become a valid picture. A changed picture keeps
    // its key, and so its place.
    if (rowCount() > before)
        sortIcons();
}

bool IconList::addFile(const QString& path)
{
    const QIcon picture = IconUtils::iconFromFile(path);
    if (picture.isNull())
        return false;

    const QFileInfo file(path);
    const QString key = file.completeBaseName();
    // The key may belong to a theme icon, to this same file or to another file. Another file keeps
    // its place while it exists; otherwise this picture goes into the entry without a new row.
    if (const int row = m_keyIndex.value(key, -1); row >= 0) {
        const QString shown = m_entries[row].image(IconType::File).filePath;
        if (shown != path && QFile::exists(shown)) // otherwise two files would alternate with each change
            return true;
        m_entries[row].replace(IconType::File, picture, path);
        reportChange(row);
        return true;
    }

    const int row = rowCount();
    // For "animals/cat.png" in the icons folder, the key is "cat" and the shown name "animals »
    // cat".
    const QString name = m_iconsDir.relativeFilePath(file.path() + '/' + key).replace("/", " » ");
    beginInsertRows({}, row, row);
    m_entries.append({.key = key, .displayName = name});
    m_entries.last().replace(IconType::File, picture, path);
    // The index is complete before endInsertRows, since views may look up the new row at once. The
    // row goes last; sorting is up to the caller.
    m_keyIndex.insert(key, row);
    endInsertRows();
    emit iconUpdated(key);
    return true;
}

void IconList::forgetDeletedFile(int row)
{
    const QString key = m_entries[row].key;
    const QString path = m_entries[row].image(IconType::File).filePath;
    qDebug() << "Removing icon" << path;
    m_watcher.removePath(path);
    m_entries[row].remove(IconType::File);
    // Another image, such as the theme icon that the file was hiding, keeps the entry alive.
    if (m_entries[row].type() != IconType::NoImage) {
        reportChange(row);
        return;
    }

    beginRemoveRows({}, row, row);
    m_entries.removeAt(row);
    // The rows after the removed one have moved up by one, so their numbers in the index are out
    // of date.
    reindex();
    endRemoveRows();
    emit iconUpdated(key);
}

void IconList::reportChange(int row)
{
    emit dataChanged(index(row), index(row));
    emit iconUpdated(m_entries[row].key);
}

void IconList::sortIcons()
{
    qDebug() << "Sorting icon list...";
    emit layoutAboutToBeChanged();
    // Views keep selections as persistent indexes, which hold row numbers. Their keys are noted
    // before sorting: if "dog" is held in row 0 and "cat" sorts before it, the held index must
    // move to row 1.
    const QModelIndexList held = persistentIndexList();
    QStringList heldKeys;
    for (const QModelIndex& index : held)
        heldKeys.append(m_entries[index.row()].key);

    std::sort(m_entries.begin(), m_entries.end(),
              [](const BWRIcon& a, const BWRIcon& b) { return a.key.localeAwareCompare(b.key) < 0; });
    // Must come before the lookups below, which need the new rows.
    reindex();

    QModelIndexList moved;
    for (const QString& key : heldKeys)
        moved.append(index(m_keyIndex[key]));
    changePersistentIndexList(held, moved);
    emit layoutChanged();

    for (const BWRIcon& icon : QList(m_entries)) // a listener may change the list
        emit iconUpdated(icon.key);
}

void IconList::reindex()
{
    m_keyIndex.clear();
    for (int row = 0; row < rowCount(); ++row)
        m_keyIndex.insert(m_entries[row].key, row);
}
