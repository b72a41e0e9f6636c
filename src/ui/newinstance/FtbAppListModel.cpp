// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/newinstance/FtbAppListModel.h"

#include "appearance/IconUtils.h"
#include "core/AppServices.h"
#include "core/FileSystem.h"
#include "core/Json.h"
#include "core/SettingsObject.h"

#include <QDirIterator>

namespace FTBImportAPP {

namespace {

/// Returns the instances sorted by name. Sorting by game version keeps that order within each version.
QList<Modpack> findInstances(const QStringList& folders, const IsAborted& isAborted)
{
    QStringList places;
    for (const QString& folder : folders)
        places.append(QFileInfo(folder).canonicalFilePath());
    // Canonical paths have links and `..` resolved, so a chosen folder that is also the app's own
    // is searched once. A folder that doesn't exist has an empty canonical path, which the next
    // line drops.
    places.removeDuplicates();
    places.removeAll({});

    QList<Modpack> packs;
    for (const QString& place : std::as_const(places)) {
        QDirIterator entries(place, QDir::Dirs | QDir::Readable | QDir::Hidden | QDir::NoDotAndDotDot);
        // Looks at direct subfolders, without going deeper. An abort is noticed between two
        // folders, and the packs found so far are still sorted and returned.
        while (entries.hasNext() && !isAborted()) {
            const Modpack pack = parseDirectory(entries.next());
            if (!pack.path.isEmpty())
                packs.append(pack);
        }
    }
    std::sort(packs.begin(), packs.end(), FilterModel::isNamedBefore);
    return packs;
}

// The checks run from left to right, so without a picture the file isn't even created. A short
// write also counts as a failure.
bool copyPicture(const QString& folder, const QString& path)
{
    const QByteArray picture = readPicture(folder);
    QFile file(path);
    return !picture.isEmpty() && file.open(QIODevice::WriteOnly) && file.write(picture) == picture.size();
}

} // namespace

QString getFTBRoot()
{
    // Tries the place on macOS first. The fallback is returned unchecked, so callers have to
    // expect a folder that doesn't exist.
    const QString root = FS::PathCombine(QDir::homePath(), "Library/Application Support", ".ftba");
    return QFileInfo::exists(root) ? root : FS::PathCombine(QDir::homePath(), ".ftba"); // the folder on Linux
}

QString getDynamicPath()
{
    // The settings in `storage` win over those in `bin`, which are used when the former don't
    // exist. Missing files, unreadable JSON and a missing entry all end in an empty string, which
    // `findInstances` drops.
    QString file = FS::PathCombine(getFTBRoot(), "storage", "settings.json");
    if (!QFileInfo::exists(file))
        file = FS::PathCombine(getFTBRoot(), "bin", "settings.json");
    if (!QFileInfo::exists(file)) {
        qWarning() << "The ftb app setings doesn't exist.";
        return {};
    }
    try {
        return Json::requireIsType<QString>(Json::requireObject(Json::requireDocument(file)), "instanceLocation");
    } catch (const Exception& e) {
        qCritical() << "Could not read ftb settings file:" << e.what();
        return {};
    }
}

ListModel::ListModel(QObject* parent) : PackList(parent, "FTBPacks") {}

void ListModel::setPath(const QString& path)
{
    // Has to be stored before `fetch`, which reads the folder back from the settings.
    AppServices::instance()->settings()->set("FTBAppInstancesPath", path);
    fetch();
}

QString ListModel::getUserPath() const
{
    const QString chosen = AppServices::instance()->settings()->get("FTBAppInstancesPath").toString();
    return chosen.isEmpty() ? getDynamicPath() : chosen;
}

void ListModel::fetch()
{
    setPacks({});
    // Read before the task starts, so the worker gets its own copy of the string. `getDynamicPath`
    // is called within the worker, as it reads files.
    const QString chosen = AppServices::instance()->settings()->get("FTBAppInstancesPath").toString();
    m_search = makeShared<WorkerTask<QList<Modpack>>>(
        [chosen](const IsAborted& isAborted) { return findInstances({chosen, getDynamicPath()}, isAborted); });
    connect(m_search.get(), &Task::succeeded, this, [this] {
        setPacks(m_search->result());
        endLoading();
    });
    enterLoadingState();
    m_search->start();
}

PackInfo ListModel::packInfo(int row) const
{
    // Leaves the logo's address empty, as the pictures are local files and come from `data`.
    return {packAt(row).name, tr("Minecraft %1").arg(packAt(row).mcVersion), {}};
}

QVariant ListModel::data(const QModelIndex& index, int role) const
{
    if (index.isValid() && (role == Qt::DecorationRole || role == LogoFileRole)) {
        const QString& folder = packAt(index.row()).path;
        const auto picture = m_pictures.find(folder);
        // Three cases: an unknown folder starts loading, an entry with a null icon is still
        // loading or has no picture, and otherwise the picture is returned. The first two fall
        // through to the base class. The cast is needed because Qt declares `data` as const.
        if (picture == m_pictures.end())
            const_cast<ListModel*>(this)->loadPicture(folder);
        else if (!picture->icon.isNull())
            return role == LogoFileRole ? QVariant(picture->file) : picture->icon;
    }
    return PackList::data(index, role);
}

/// Reads the picture on another thread, as the list is being drawn and must not wait for files.
void ListModel::loadPicture(const QString& folder)
{
    // Entries are not removed from the hash, so its size gives an unused name: `0.png` for the
    // first folder, `1.png` for the second.
    const QString file = m_pictureFiles.filePath(QString::number(m_pictures.size()) + ".png");
    // The empty entry marks the folder as requested. Without it, each repaint before the picture
    // arrives would start another task.
    m_pictures.insert(folder, {});
    auto* const task = new WorkerTask<bool>([folder, file] { return copyPicture(folder, file); });
    task->setParent(this);
    connect(task, &Task::finished, task, &QObject::deleteLater);
    connect(task, &Task::succeeded, this, [this, folder, file] { showPicture(folder, file); });
    task->start();
}

/// Finds the row by its folder, as the list may have been loaded again meanwhile.
void ListModel::showPicture(const QString& folder, const QString& file)
{
    // Stored even if the folder is no longer listed, so the picture is there when the folder
    // returns. The signal then makes views call `data` again.
    m_pictures[folder] = {file, IconUtils::iconFromFile(file)};
    for (int row = 0; row < rowCount(); ++row) {
        if (packAt(row).path == folder)
            emit dataChanged(index(row), index(row), {Qt::DecorationRole, LogoFileRole});
    }
}

FilterModel::FilterModel(QObject* parent) : PackFilter(parent)
{
    addSorting(tr("Sort by Name"), isNamedBefore);
    addSorting(tr("Sort by Game Version"), isForNewerGame);
    // Picks the sorting by its label, so the text has to match one added above.
    setSorting(tr("Sort by Game Version"));
}

} // namespace FTBImportAPP
