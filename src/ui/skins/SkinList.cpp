// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/skins/SkinList.h"

#include "core/DroppedFiles.h"
#include "core/FileSystem.h"
#include "core/ForeignPicture.h"
#include "core/Json.h"
#include "core/UnsavedFiles.h"

#include <QDebug>
#include <QUrl>

#include <algorithm>
#include <utility>

namespace {

constexpr char indexName[] = "index.json";

/// Returns the row, or -1.
int indexOfSkin(const QList<SkinModel>& skins, QString (SkinModel::*property)() const, const QString& value)
{
    // Takes the getter as a parameter, so that one search serves names, paths and URLs. The first
    // match wins.
    const auto skin =
        std::find_if(skins.begin(), skins.end(), [&](const SkinModel& skin) { return (skin.*property)() == value; });
    return skin == skins.end() ? -1 : int(skin - skins.begin());
}

QJsonArray skinsToJson(const QList<SkinModel>& skins)
{
    QJsonArray entries;
    for (const SkinModel& skin : skins)
        entries.append(skin.toJSON());
    return entries;
}

/// Returns a path for a new file. If the name is taken, adds a number to it.
QString freePath(const QDir& folder, const QString& name)
{
    if (!folder.exists(name))
        return folder.absoluteFilePath(name);
    // If "Steve.png" is taken, this tries "Steve1.png", then "Steve2.png", and so on up to
    // "Steve256.png". After that the path is empty, which callers treat as a failure.
    const QFileInfo file(name);
    for (int number = 1; number <= 256; ++number) {
        const QString next = QString("%1%2.%3").arg(file.completeBaseName(), QString::number(number), file.suffix());
        if (!folder.exists(next))
            return folder.absoluteFilePath(next);
    }
    return {};
}

} // namespace

SkinList::SkinList(QObject* parent, const QString& path, MinecraftAccount::Ptr account)
    : QAbstractListModel(parent), m_dir(QDir(path).absolutePath()), m_account(std::move(account))
{
    // The folder has to exist before it can be watched. `startWatching` then fills the list.
    FS::ensureFolderPathExists(getDir());
    // Goes through `directoryChanged` instead of `update`, so that a deleted folder is created
    // again before it is read.
    connect(&m_watcher, &FolderWatch::changed, this, [this] { directoryChanged(getDir()); });
    startWatching();
}

SkinList::~SkinList()
{
    // Keeps choices that were made through the pointer from `skin()` and not saved since.
    save();
}

void SkinList::startWatching()
{
    // Watching starts before the reading, so that a file arriving during `update` can still be
    // reported.
    if (!m_watcher.start({getDir()}))
        return;
    qDebug() << "Started watching" << getDir();
    update();
}

void SkinList::stopWatching()
{
    // Saves while `m_dir` still names the folder that the list belongs to. `directoryChanged`
    // relies on this when it switches folders.
    save();
    if (m_watcher.stop())
        qDebug() << "Stopped watching" << getDir();
}

void SkinList::directoryChanged(const QString& path)
{
    if (!FS::ensureFolderPathExists(path))
        return;
    const QString folder = QDir(path).absolutePath();
    if (folder == getDir()) {
        update();
        return;
    }
    // The order keeps the two folders apart. `stopWatching` saves the old list into the old
    // folder, and then everything known about that folder is cleared before `m_dir` changes. With
    // both the list and `m_knownEntries` empty, the next `update` sees no unsaved choices, so it
    // reads the new folder's index instead of overwriting it. The cleared outfit makes the
    // account's arms and cape apply again there.
    stopWatching();
    setSkins({});
    m_knownEntries = {};
    m_isIndexOutdated = false;
    m_knownOutfit.clear();
    m_dir.setPath(folder);
    startWatching();
}

bool SkinList::update()
{
    // Arms and capes are changed in place, without a save. A difference from the last known index
    // therefore means unsaved choices, which reading the index again would undo.
    if (skinsToJson(m_skins) != m_knownEntries)
        save();
    QList<SkinModel> skins = readIndexedSkins();
    // Taken before other skins are added, so that it mirrors the index. If only the outfit of a
    // listed skin changes below, the list differs from it, and the next `update` writes that
    // change.
    m_knownEntries = skinsToJson(skins);
    // The worn skin goes first: `addUnindexedSkins` then finds its name taken and does not list
    // the same file twice.
    const bool hasNewWornSkin = addWornSkin(skins);
    const bool hasNewFiles = addUnindexedSkins(skins);
    // `setSkins` compares the lists in order, so a fixed order avoids a reset when nothing but the
    // order of the index differs.
    std::stable_sort(skins.begin(), skins.end(), [](const SkinModel& left, const SkinModel& right) {
        return left.getPath().localeAwareCompare(right.getPath()) < 0;
    });
    setSkins(std::move(skins));
    if (hasNewWornSkin || hasNewFiles)
        save();
    return true;
}

void SkinList::save()
{
    // Set before writing, even though that may fail: `readIndexEntries` then returns these entries
    // in place of the older ones on disk.
    m_knownEntries = skinsToJson(m_skins);
    const QString path = m_dir.absoluteFilePath(indexName);
    try {
        Json::write({{"skins", m_knownEntries}}, path);
        m_isIndexOutdated = false;
    } catch (const FS::FileSystemException& error) {
        qCritical() << "Failed to write skin index file :" << error.what();
        m_isIndexOutdated = true;
        UnsavedFiles::report(this, path, [this] { save(); });
    }
}

QJsonArray SkinList::readIndexEntries() const
{
    // After a failed write the file is older than the list, and reading it would drop the player's
    // choices.
    if (m_isIndexOutdated)
        return m_knownEntries;
    if (!m_dir.exists(indexName))
        return {};
    try {
        const QJsonDocument index = Json::requireDocument(m_dir.absoluteFilePath(indexName), "SkinList JSON file");
        return index["skins"].toArray();
    } catch (const Exception& error) {
        qCritical() << "Couldn't load skins json:" << error.what();
        // A broken index counts as empty. `addUnindexedSkins` then lists the files again.
        return {};
    }
}

/// Leaves out entries whose file is no skin. Only reads changed files again. A file that another program is still
/// writing keeps its entry: otherwise the index would lose it, and the account's skin would be copied again.
QList<SkinModel> SkinList::readIndexedSkins() const
{
    QHash<QString, SkinModel> rows;
    for (const SkinModel& skin : m_skins)
        rows.insert(skin.name(), skin);

    QList<SkinModel> skins;
    for (const QJsonValue& value : readIndexEntries()) {
        const QJsonObject entry = value.toObject();
        const auto row = rows.constFind(entry["name"].toString());
        // A row is reused only if both its index entry and its file are unchanged. An entry that
        // was edited on disk thus replaces the row, and an untouched skin is not loaded again.
        const bool isKnown = row != rows.constEnd() && row->toJSON() == entry && row->isFileUnchanged();
        SkinModel skin = isKnown ? *row : SkinModel(m_dir, entry);
        // No texture although the file exists is taken as a file that is still being written, so
        // the old row stays. A deleted file fails the second test, and its entry is dropped below
        // if it is not valid.
        if (row != rows.constEnd() && skin.getTexture().isNull() && QFile::exists(skin.getPath()))
            skin = *row;
        if (skin.isValid())
            skins.append(skin);
    }
    return skins;
}

/// Adds the skin that the account wears. Returns true when the folder did not have it.
bool SkinList::addWornSkin(QList<SkinModel>& skins)
{
    const MinecraftProfile& profile = m_account->accountData()->profile;
    if (profile.skin.url.isEmpty() || profile.skin.data.isEmpty())
        return false;

    // The URL identifies the worn skin, as the player may have renamed the file.
    int row = indexOfSkin(skins, &SkinModel::getURL, profile.skin.url);
    const bool isNew = row < 0;
    if (isNew) {
        const QString path = writeWornSkin();
        if (path.isEmpty())
            return false;
        // `writeWornSkin` may return a file that is already listed under another URL or none. Its
        // old entry has to go, or the file would be listed twice.
        skins.removeIf([&path](const SkinModel& skin) { return skin.getPath() == path; });
        row = int(skins.size());
        skins.append(SkinModel(path));
        skins[row].setURL(profile.skin.url);
    }
    // Keep the player's choice for this skin unless the account's outfit has changed.
    const QStringList outfit = {profile.skin.url, profile.skin.variant, profile.currentCapeId};
    // On the first update `m_knownOutfit` is empty, so the account's arms and cape are applied. If
    // the player then picks other arms, the next update finds the same outfit and leaves them
    // alone. The exchange stands first in the condition, so that the outfit is also recorded for a
    // new skin.
    if (std::exchange(m_knownOutfit, outfit) != outfit || isNew) {
        skins[row].setModel(SkinModel::modelOf(profile.skin.variant.toUpper()));
        skins[row].setCapeId(profile.currentCapeId);
    }
    return isNew;
}

/// Returns the path of the file, or nothing when writing failed.
QString SkinList::writeWornSkin() const
{
    const AccountData& account = *m_account->accountData();
    const Skin& skin = account.profile.skin;
    // The file is named after the profile, or after the last part of the skin URL if that name is
    // taken. With "Alex.png" present, a URL ending in "/ab12" gives "ab12.png".
    QString name = account.profileName();
    if (m_dir.exists(name + ".png"))
        name = QUrl(skin.url).fileName(QUrl::FullyDecoded);
    if (!FS::isFileName(name) ||
        !SkinModel::isSkinSize(ForeignPicture::sizeOf(skin.data, ForeignPicture::Formats::Png)))
        return {};
    const QString usualPath = m_dir.absoluteFilePath(name + ".png");
    try {
        // A file with the same bytes is used as it is, so that no numbered copy piles up beside
        // it.
        if (QFile::exists(usualPath) && FS::read(usualPath) == skin.data)
            return usualPath;
        const QString path = freePath(m_dir, name + ".png"); // the player may have edited an earlier copy
        if (!path.isEmpty())
            FS::write(path, skin.data);
        return path;
    } catch (const FS::FileSystemException&) {
        return {};
    }
}

/// Adds skins that are not in the index. Returns whether there were any.
bool SkinList::addUnindexedSkins(QList<SkinModel>& skins) const
{
    // Needs no update in the loop: only the exact suffix "png" is accepted, so two files in one
    // folder cannot give the same name.
    QSet<QString> names;
    for (const SkinModel& skin : std::as_const(skins))
        names.insert(skin.name());

    const qsizetype count = skins.size();
    for (const QFileInfo& file : m_dir.entryInfoList(QDir::Files | QDir::Readable)) {
        const QString name = file.completeBaseName();
        if (file.suffix() != "png" || names.contains(name) || !FS::isFileName(name))
            continue;
        if (SkinModel::isSkin(file.absoluteFilePath()))
            skins.append(SkinModel(file.absoluteFilePath()));
    }
    return skins.size() > count;
}

/// Only resets the model after a change, as views lose their scroll position with a reset.
void SkinList::setSkins(QList<SkinModel> skins)
{
    if (skins == m_skins)
        return;
    beginResetModel();
    m_skins = std::move(skins);
    endResetModel();
}

QString SkinList::installSkin(const QString& file, const QString& name)
{
    const QFileInfo info(file);
    if (file.isEmpty())
        return tr("Path is empty.");
    if (!info.exists())
        return tr("File doesn't exist.");
    if (!info.isFile())
        return tr("Not a file.");
    if (!info.isReadable())
        return tr("File is not readable.");
    if (info.suffix().compare("png", Qt::CaseInsensitive) != 0 || !SkinModel::isSkin(file))
        return tr("Skin images must be 64x64 or 64x32 pixel PNG files.");
    // The name is built with a lower-case suffix: "Foo.PNG" is stored as "Foo.png", since
    // `addUnindexedSkins` skips other spellings.
    const QString path = addFile(file, name.isEmpty() ? info.completeBaseName() + ".png" : name);
    if (path.isEmpty())
        return tr("Unable to copy file");
    emit skinInstalled(path);
    return {};
}

void SkinList::installSkins(const QStringList& files)
{
    // A file that is refused does not keep the later ones from being added.
    for (const QString& file : files)
        installSkin(file);
}

QString SkinList::addFile(const QString& file, QString name)
{
    while (name.startsWith('.')) // the list does not show hidden files
        name.remove(0, 1);
    // ".png" has become "png" by now. Without this the file would have no suffix, and the list
    // would skip it.
    if (name == "png")
        name = "skin.png";
    const QString path = FS::isFileName(name) ? freePath(m_dir, name) : QString();
    if (path.isEmpty())
        return {};
    try {
        FS::write(path, FS::read(file));
        return path;
    } catch (const FS::FileSystemException&) {
        return {};
    }
}

int SkinList::getSkinIndex(const QString& key) const
{
    return indexOfSkin(m_skins, &SkinModel::name, key);
}

const SkinModel* SkinList::skin(const QString& key) const
{
    const int row = getSkinIndex(key);
    return row < 0 ? nullptr : &m_skins[row];
}

// The pointer leads into `m_skins`, so use it only until the list changes. Changes made through it
// neither notify views nor reach the index until the next save.
SkinModel* SkinList::skin(const QString& key)
{
    const int row = getSkinIndex(key);
    return row < 0 ? nullptr : &m_skins[row];
}

int SkinList::getSelectedAccountSkin() const
{
    return indexOfSkin(m_skins, &SkinModel::getURL, m_account->accountData()->profile.skin.url);
}

// Needs an account that has been refreshed already, as it reads the new URL from the profile. If
// copies A and B hold the same picture and A was uploaded, A gets the URL and B loses it, so that
// `getSelectedAccountSkin` finds A even if B comes first.
void SkinList::markAsWorn(const QString& key)
{
    const QString url = m_account->accountData()->profile.skin.url;
    for (SkinModel& skin : m_skins) {
        if (skin.name() == key)
            skin.setURL(url);
        else if (skin.getURL() == url)
            skin.setURL({});
    }
}

bool SkinList::deleteSkin(const QString& key, bool trash)
{
    const int row = getSkinIndex(key);
    if (row < 0)
        return false;
    const QString path = m_skins[row].getPath();
    // The row goes only after the file is gone. Otherwise the next `update` would bring the skin
    // back.
    if (!(trash ? FS::trash(path) : FS::deletePath(path)))
        return false;
    beginRemoveRows({}, row, row);
    m_skins.removeAt(row);
    endRemoveRows();
    save();
    return true;
}

void SkinList::updateSkin(const SkinModel& skin)
{
    // Matches by path, and leaves the name and picture of a listed skin as they are.
    const int row = indexOfSkin(m_skins, &SkinModel::getPath, skin.getPath());
    if (row < 0) {
        beginInsertRows({}, rowCount(), rowCount());
        m_skins.append(skin);
        endInsertRows();
    } else {
        m_skins[row].setCapeId(skin.getCapeId());
        m_skins[row].setModel(skin.getModel());
        m_skins[row].setURL(skin.getURL());
        emit dataChanged(index(row), index(row));
    }
    save();
}

int SkinList::rowCount(const QModelIndex& parent) const
{
    // A flat list: rows have no children, so a valid parent has none.
    return parent.isValid() ? 0 : int(m_skins.size());
}

QVariant SkinList::data(const QModelIndex& index, int role) const
{
    if (!checkIndex(index, CheckIndexOption::IndexIsValid))
        return {};
    const SkinModel& skin = m_skins[index.row()];
    switch (role) {
    case Qt::DisplayRole:
    case Qt::EditRole:
    // The dialog reads this role to get the name, which is its key for a skin.
    case Qt::UserRole:
        return skin.name();
    case Qt::DecorationRole:
        return skin.getPreview();
    }
    return {};
}

bool SkinList::setData(const QModelIndex& index, const QVariant& value, int role)
{
    if (role != Qt::EditRole || !checkIndex(index, CheckIndexOption::IndexIsValid))
        return false;
    SkinModel& skin = m_skins[index.row()];
    const QString name = value.toString();
    // Accepted early, because the duplicate check below would find the skin itself and refuse.
    if (name == skin.name())
        return true;
    if (getSkinIndex(name) != -1 || !skin.rename(name)) // the file may have been deleted
        return false;
    save();
    // Also tells the dialog the new name, which it needs to find the selected skin again. The row
    // keeps its place until the next `update` sorts the list.
    emit dataChanged(index, index);
    return true;
}

Qt::ItemFlags SkinList::flags(const QModelIndex& index) const
{
    // Dropping is also allowed for an invalid index, which stands for the empty area of the view.
    const Qt::ItemFlags flags = QAbstractListModel::flags(index) | Qt::ItemIsDropEnabled;
    return index.isValid() ? flags | Qt::ItemIsEditable : flags;
}

QStringList SkinList::mimeTypes() const
{
    return {"text/uri-list"};
}

bool SkinList::dropMimeData(const QMimeData* data, Qt::DropAction action, int, int, const QModelIndex&)
{
    // The drop position is ignored, as the list is sorted by path.
    return takeDroppedFiles(data, action, supportedDropActions(),
                            [this](const QStringList& files) { installSkins(files); });
}
