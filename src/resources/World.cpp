// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/World.h"

#include "core/FileCopy.h"
#include "core/FileSystem.h"
#include "core/FileTree.h"
#include "formats/Extraction.h"
#include "formats/NbtText.h"
#include "resources/LevelData.h"
#include "resources/WorldSaveUtils.h"

#include <QDebug>
#include <QScopeGuard>

namespace {

/// Moves the world to a folder with this or a similar name. Replaces a leading dot, which would hide the folder.
bool moveWorld(const QFileInfo& world, QString name, const QString& parent)
{
    if (name.startsWith('.'))
        name[0] = '-';
    const QString folder = FS::DirNameFromString(name, parent);
    // The rename stays within one parent directory tree in both uses, so no files have to be
    // copied.
    return !folder.isEmpty() && QFile::rename(world.absoluteFilePath(), FS::PathCombine(parent, folder));
}

/// Stores the name in the world's level data.
bool storeName(const QFileInfo& world, const QString& name)
{
    // An archive yields null here, so a world in a zip file cannot be renamed.
    const auto root = world.isDir() ? parseLevelDat(getDatDataFromFS(world, "level.dat")) : nullptr;
    if (!root || !root->has_key("Data", nbt::tag_type::Compound))
        return false;
    // The cast relies on the check above that "Data" is a compound.
    static_cast<nbt::tag_compound*>(root->at("Data").get_tag())->put("LevelName", nbt::encodeText(name));
    return putLevelDatDataToFS(world, serializeLevelDat(root.get()));
}

const nbt::tag_long* findWorldSeed(const nbt::value& data)
{
    const auto& members = static_cast<const nbt::tag_compound&>(*data.get_tag());
    // `at()` throws for a missing key, so the key is looked up first. Without a seed in
    // "WorldGenSettings", the older "RandomSeed" is used.
    const bool isNewer = std::any_of(members.begin(), members.end(),
                                     [](const auto& member) { return member.first == "WorldGenSettings"; });
    const auto* seed = isNewer ? findTag<nbt::tag_long>(data.at("WorldGenSettings"), "seed") : nullptr;
    return seed ? seed : findTag<nbt::tag_long>(data, "RandomSeed");
}

} // namespace

// A path with a trailing slash has an empty file name. Cleaning turns "saves/My World/" into
// "saves/My World", so the folder name becomes "My World". Anything but a zip file or a folder
// leaves the world invalid.
World::World(const QFileInfo& container, const QStringList& passed)
    : m_container(container.fileName().isEmpty() ? QFileInfo(QDir::cleanPath(container.filePath())) : container)
    , m_folderName(m_container.fileName())
{
    if (m_container.isFile() && m_container.suffix() == "zip")
        readFromZip(passed);
    else if (m_container.isDir())
        readFromFS();
}

QList<World> World::allIn(const QFileInfo& container)
{
    QList<World> worlds;
    QStringList passed;
    // Each round opens the archive anew and passes over the folders found so far, until no world
    // is left. A folder holds one world, so its loop ends after the first round.
    for (World world(container); world.isValid(); world = World(container, passed)) {
        worlds += world;
        passed += world.m_pathInContainer;
        if (!container.isFile())
            break;
    }
    return worlds;
}

void World::readFromFS()
{
    m_iconFile = getDatFromFS(m_container, "icon.png");
    // Stands in for the time of the last game if the level data has none.
    m_levelDatTime = m_container.lastModified();
    loadFromLevelDat(getDatDataFromFS(m_container, "level.dat"));
    // A seed of 0 counts as missing, which leads to the separate settings file.
    if (!m_isValid || m_seed != 0)
        return;
    const QByteArray settings = getDatDataFromFS(m_container, "data/minecraft/world_gen_settings.dat");
    if (!settings.isEmpty())
        m_seed = loadSeed(settings);
}

void World::readFromZip(const QStringList& passed)
{
    BWRZip::ArchiveReader reader(m_container.absoluteFilePath());
    reader.collectFiles(true);
    const QString levelDat = WorldSaveUtils::findWorld(reader.getFiles(), passed);
    const auto file = levelDat.isEmpty() ? nullptr : reader.goToFile(levelDat);
    if (!file)
        return;
    // "backup/My World/level.dat" gives the path "backup/My World/" and the folder name "My
    // World". A "level.dat" at the top gives an empty path, and the archive's name without ".zip"
    // serves as the folder name.
    m_pathInContainer = levelDat.left(levelDat.lastIndexOf('/') + 1);
    m_folderName = m_pathInContainer.isEmpty() ? m_container.completeBaseName() : levelDat.section('/', -2, -2);
    m_levelDatTime = file->dateTime();
    loadFromLevelDat(file->readAll());
    // Holds even if the level data could not be parsed. Otherwise `allIn()` would stop here and
    // miss the worlds after this one.
    m_isValid = true;
}

void World::loadFromLevelDat(const QByteArray& zipped)
{
    const auto root = parseLevelDat(zipped);
    if (!root)
        return;
    try {
        // `at()` throws when "Data" is missing; the world then stays invalid and the fields below
        // keep their defaults.
        m_isValid = root->at("Data").get_type() == nbt::tag_type::Compound;
    } catch (const std::out_of_range& error) {
        qWarning().noquote() << "Unable to read NBT tags from" << m_folderName + ": " + error.what();
    }
    if (!m_isValid)
        return;

    const nbt::value& data = root->at("Data");
    const auto* name = findTag<nbt::tag_string>(data, "LevelName");
    m_name = name ? nbt::decodeText(name->get()) : m_folderName;
    const auto* lastPlayed = findTag<nbt::tag_long>(data, "LastPlayed");
    m_lastPlayed = lastPlayed ? QDateTime::fromMSecsSinceEpoch(lastPlayed->get()) : m_levelDatTime;
    const auto* gameType = findTag<nbt::tag_int>(data, "GameType");
    // An absent game type is passed on as such rather than as 0, which would be a type of its own.
    m_gameType = GameType(gameType ? std::optional<int>(gameType->get()) : std::nullopt);
    const auto* seed = findWorldSeed(data);
    m_seed = seed ? seed->get() : 0;

    qDebug() << "World Name:" << m_name;
    qDebug() << "Last Played:" << m_lastPlayed.toString();
    if (seed)
        qDebug() << "Seed:" << m_seed;
    qDebug() << "Size:" << m_size;
    qDebug() << "GameType:" << m_gameType.toLogString();
}

bool World::extractTo(const QString& folder, const IsAborted& isAborted) const
{
    // Keep names that other systems don't allow, as the level data refers to data packs by their file names.
    BWRZip::Extraction extraction(m_pathInContainer, folder, BWRZip::Extraction::Names::AsTheyAre);
    BWRZip::ArchiveReader reader(m_container.absoluteFilePath());
    const bool isExtracted = reader.parse([&](BWRZip::ArchiveReader::File* file) {
        if (isAborted && isAborted())
            return false;
        const auto place = extraction.placeOf(file->filename());
        // An entry without a place is skipped and reading goes on. One that lies outside the
        // target, or that cannot be written, ends the extraction with an error.
        return !place || (extraction.isInTarget(*place) && extraction.write(file, *place));
    });
    // An archive that is cut off may still be parsed without an error, so its end is checked
    // separately.
    return isExtracted && !reader.endedEarly();
}

bool World::copyTo(const QString& folder, const IsAborted& isAborted) const
{
    if (m_container.isFile())
        return extractTo(folder, isAborted);

    FS::copy copy(m_container.absoluteFilePath(), folder);
    copy.setLinkedFolderHandling(FS::LinkedFolders::Enter).setAbort(isAborted);
    copy.setFilesMayVanish(true); // the game may run now
    // The first file that fails stops the copy, as an incomplete world is of no use.
    QObject::connect(&copy, &FS::copy::copyFailed, &copy, &FS::copy::stop);
    // Files may vanish without an error, so this makes sure that "level.dat" is still in the
    // source and has reached the copy.
    return copy() && !getLevelDatFromFS(m_container).isEmpty() && !getLevelDatFromFS(QFileInfo(folder)).isEmpty();
}

bool World::install(const QString& targetFolder, const QString& newName, const IsAborted& isAborted) const
{
    FS::deleteStaleCopies(targetFolder);
    // Copy into a temporary folder, where the game does not find the incomplete world.
    const QString temporaryFolder = FS::PathCombine(targetFolder, FS::temporaryCopyName());
    // Runs on every return. After a successful move the world is no longer in the temporary
    // folder, so only the rest is deleted.
    const auto cleanUp = qScopeGuard([&temporaryFolder] { FS::deletePath(temporaryFolder); });
    const QFileInfo copy(temporaryFolder + "/world");
    if (!copyTo(copy.filePath(), isAborted) || (isAborted && isAborted())) // aborted during the last file
        return false;
    FS::makeWritable(copy); // otherwise the game could not save the world

    // The copy is read again because an archive counts as valid even with unreadable level data,
    // in which no name can be stored. Such a world is installed under its folder name.
    const bool isRenamed = !newName.isEmpty() && newName != m_name && World(copy).isValid();
    if (isRenamed && !storeName(copy, newName))
        return false;
    const QString name = isRenamed ? newName : m_name;
    return moveWorld(copy, name.isEmpty() ? m_folderName : name, targetFolder);
}

bool World::rename(const QString& newName)
{
    // The name in the level data comes first, as it decides the result. If only the folder cannot
    // be moved, the rename still counts as done.
    if (!storeName(m_container, newName))
        return false;
    m_name = newName;
    if (!moveWorld(m_container, newName, m_container.absolutePath()))
        qWarning() << "The folder of the world" << newName << "keeps its name" << m_folderName;
    return true;
}

bool World::destroy() const
{
    const QString path = m_container.absoluteFilePath();
    // The check keeps a folder that was not recognized as a world from being deleted.
    return m_isValid && (FS::trash(path) || FS::deletePath(path));
}

bool World::resetIcon()
{
    if (m_iconFile.isEmpty() || !QFile::remove(m_iconFile))
        return false;
    // A second call then returns false instead of trying to delete the file again.
    m_iconFile.clear();
    return true;
}

bool World::isSymLinkUnder(const QString& folder) const
{
    return FS::hasSymLinkBetween(folder, m_container);
}

bool World::isMoreThanOneHardLink() const
{
    // For a folder, "level.dat" stands for the whole world. A count above 1 means that its content
    // is also reachable under another path, so changes there would show in both.
    const QString file = m_container.isDir() ? getLevelDatFromFS(m_container) : m_container.absoluteFilePath();
    return FS::hardLinkCount(file) > 1;
}
