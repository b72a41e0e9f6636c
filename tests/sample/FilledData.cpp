// SPDX-License-Identifier: GPL-3.0-or-later
#include "sample/FilledData.h"

#include "accounts/AccountList.h"
#include "core/FileSystem.h"
#include "core/INIFile.h"
#include "core/Json.h"
#include "formats/ArchiveOperations.h"
#include "kit/CurseForgeService.h"
#include "kit/MetadataTree.h"
#include "kit/ModrinthService.h"
#include "kit/PaintedSkins.h"
#include "kit/TestPack.h"
#include "kit/TestWorld.h"
#include "kit/WriteRecord.h"
#include "modplatform/Packwiz.h"

#include <QBuffer>
#include <QDateTime>
#include <QPainter>
#include <QTemporaryDir>

#include <cmath>

namespace {

// Builds a launcher data folder with an offline account, skins and three instances, so that the
// launcher starts with plenty to show. The function at the end fixes the order and the paths, and
// the helpers above write one kind of content each. One Installer holds the list of offered
// projects, and the helpers for mods and packs choose from it by game version, install the oldest
// match and so leave newer versions as updates. Pictures come from one drawing function and differ
// by place and hour. The game version here has to be one that the metadata offers.
const QString game = "1.21.4";

/// Draws hills of blocks, with the light of that hour.
QByteArray drawLandscape(const QSize& size, int place, int hour)
{
    // The light follows a sine from 5 to 19 o'clock: hour 12 gives sin(7π/14) = 1, and hour 5
    // gives 0. Night hours would be zero or negative, so 0.35 is the lowest value, which also
    // keeps the color values below in their range.
    const double light = std::max(0.35, std::sin((hour - 5) * M_PI / 14));
    QImage picture(size, QImage::Format_RGB32);
    picture.fill(QColor::fromHsv(210, 110, int(255 * light)));
    QPainter painter(&picture);
    // A picture 854 wide gets blocks of 13 pixels. Without the lower bound, a width below 64 would
    // give 0, and the loop over x would never end.
    const int block = std::max(1, size.width() / 64);
    // Later hills are lower and darker and are painted over the earlier ones, so the order of this
    // loop makes the depth. At noon their brightness is 200, 150 and 100.
    for (int hills = 0; hills < 3; ++hills) {
        const QColor color = QColor::fromHsv((90 + 50 * place) % 360, 130, int((200 - 50 * hills) * light));
        for (int x = 0; x * block < size.width(); ++x) {
            const double height = 0.55 - 0.15 * hills + 0.1 * std::sin((x + 17 * place) * (0.07 + 0.05 * hills));
            // Dividing and multiplying by the block cuts the height to whole blocks. With a height
            // of 480, a share of 0.5 and blocks of 13, 240 becomes 18 * 13 = 234, so the top is at
            // 246.
            const int top = size.height() - int(size.height() * height) / block * block;
            painter.fillRect(x * block, top, block, size.height() - top, color);
        }
    }
    // Painting has to end before the image is read for saving, as the painter would otherwise
    // still be active on it.
    painter.end();
    QByteArray file;
    QBuffer buffer(&file);
    picture.save(&buffer, "PNG");
    return file;
}

/// Adds resources to an instance as the launcher does after a download.
class Installer
{
public:
    // The address is put directly before the path of a file, so it has to end where that path
    // begins.
    explicit Installer(const QString& modrinth) : m_modrinth(modrinth) {}

    // The reference points into the installer and is valid as long as that lives.
    const QList<OfferedProject>& projects() const { return m_projects; }

    void install(const QString& folder, const OfferedProject& project, const OfferedVersion& version) const
    {
        // The version needs at least one file. The records below take the first file too, so their
        // name and hash fit what is written here.
        const OfferedFile& file = version.files.first();
        FS::write(folder + '/' + file.name, file.content);
        QDir().mkpath(folder + "/.index");
        // Most mods are recorded as downloaded from Modrinth.
        const bool isFromCurseForge = project.modrinthId.isEmpty() || project.slug == "guide-book";
        writeRecord(folder + "/.index",
                    isFromCurseForge ? curseForgeRecord(project, version) : modrinthRecord(project, version));
    }

private:
    // Sets what both platforms share. The callers add the project ID, which differs between them.
    static ModPlatform::IndexedPack packOf(const OfferedProject& project)
    {
        ModPlatform::IndexedPack pack;
        pack.name = project.title;
        pack.slug = project.slug;
        pack.side = project.is(OfferedProject::OnlyForClients) ? ModPlatform::Side::Client : ModPlatform::Side::Both;
        return pack;
    }

    // Sets what both records share. The file ID, the hash and its type are left to the callers, as
    // they depend on the platform.
    static ModPlatform::IndexedVersion describe(const OfferedVersion& version)
    {
        const OfferedFile& file = version.files.first();
        ModPlatform::IndexedVersion described;
        described.versionNumber = version.number;
        described.versionType = ModPlatform::IndexedVersionType::fromString(version.type);
        described.gameVersions = version.games.split(' ');
        described.fileName = file.name;
        // The loaders are flags, so a file for two loaders ends up with both bits set.
        for (const QString& loader : file.loaders)
            described.loaders |= ModPlatform::getModLoaderFromString(loader);
        return described;
    }

    static Packwiz::V1::Mod curseForgeRecord(const OfferedProject& project, const OfferedVersion& version)
    {
        const OfferedFile& file = version.files.first();
        ModPlatform::IndexedPack pack = packOf(project);
        pack.provider = ModPlatform::ResourceProvider::CurseForge;
        pack.projectId = project.curseForgeId;
        ModPlatform::IndexedVersion described = describe(version);
        // Replaces the number that describe() has set, so it has to come after that call.
        described.versionNumber = project.title + ' ' + version.number; // CurseForge has no version numbers
        // The ID is found by the name of the file here, but by the version number for Modrinth.
        described.fileId = CurseForgeService::fileId(project, file.name);
        described.hashType = "sha1";
        described.hash = QCryptographicHash::hash(file.content, QCryptographicHash::Sha1).toHex();
        return Packwiz::V1::createModFormat(pack, described);
    }

    Packwiz::V1::Mod modrinthRecord(const OfferedProject& project, const OfferedVersion& version) const
    {
        const OfferedFile& file = version.files.first();
        ModPlatform::IndexedPack pack = packOf(project);
        // The provider stays at the initial value of IndexedPack, unlike in curseForgeRecord().
        pack.projectId = project.modrinthId;
        ModPlatform::IndexedVersion described = describe(version);
        described.fileId = ModrinthService::versionId(project, version.number);
        // Slashes are exempt from the encoding because they separate the parts of the path. A path
        // like "a b/c+d" becomes "a%20b/c%2Bd".
        described.downloadUrl =
            m_modrinth + QUrl::toPercentEncoding(ModrinthService::pathOf(project, version, file), "/");
        described.hashType = "sha512";
        described.hash = QCryptographicHash::hash(file.content, QCryptographicHash::Sha512).toHex();
        // Relations name other projects by slug, but the record takes their Modrinth IDs, so all
        // offered projects are tried. A needed slug that is not on offer adds nothing.
        for (const OfferedProject& other : m_projects) {
            if (version.relations.contains("needs " + other.slug))
                described.dependencies.append({.projectId = other.modrinthId});
        }
        return Packwiz::V1::createModFormat(pack, described);
    }

    const QString m_modrinth;
    // Fetched once for each installer, so all lookups and installations see the same projects.
    const QList<OfferedProject> m_projects = offeredProjects();
};

/// The project's versions for this game and loader, the oldest first.
QList<OfferedVersion> versionsFor(const OfferedProject& project, const QString& gameVersion, const QString& loader = {})
{
    // The order is that of the project's own list, which therefore has to begin with the oldest.
    // Callers rely on it when they take first() as the outdated version.
    QList<OfferedVersion> versions;
    for (const OfferedVersion& version : project.versions) {
        // The list of games is split before the search, so whole versions are compared: "1.21"
        // does not match "1.21.4".
        if (version.games.split(' ').contains(gameVersion) && version.loaders.contains(loader))
            versions.append(version);
    }
    return versions;
}

/// A mod from no platform, with texts too long for the page.
void makeLongMod(const QString& folder, const QByteArray& picture)
{
    // The text mixes the game's § codes with an HTML tag and a bare ampersand. With the eight
    // lines added below it has nine lines.
    QString description = "§6All blocks§r, <b>explained</b> & weighed.";
    for (const char* block : {"Amethyst", "Basalt", "Copper", "Deepslate", "Emerald", "Granite", "Obsidian", "Quartz"})
        description += QString("\n%1: where it lies, which tool breaks it, how long that takes, and what it is good "
                               "for, with a drawing of each side and a table of all recipes that need it.")
                           .arg(block);
    QString terms = "You may play with it, alone and with others.";
    // Adds 30 numbered lines to the first one. The blank after § keeps the sign from forming a
    // formatting code with the number.
    for (int paragraph = 1; paragraph <= 30; ++paragraph)
        terms += QString("\n§ %1. Whoever passes it on passes on these terms, too, whole and readable.").arg(paragraph);
    const QJsonObject license{{"name", "Encyclopedia Licence"},
                              {"id", "LicenseRef-Encyclopedia"},
                              {"url", "https://mods.example.org/licence"},
                              {"description", terms}};
    const QJsonObject contact{{"homepage", "https://mods.example.org/encyclopedia"},
                              {"issues", "https://mods.example.org/encyclopedia/issues"}};
    // The jar gets no record in .index, so nothing ties it to a platform. Its version is in the
    // file name and in the JSON, and the icon's name is in the JSON and in the list of entries;
    // change both places together.
    makePack(folder + "/encyclopedia-of-blocks-12.4.0-rc.3+mc1.21.4.jar",
             {{"fabric.mod.json", Json::toText({{"schemaVersion", 1},
                                                {"id", "encyclopedia-of-blocks"},
                                                {"version", "12.4.0-rc.3+mc1.21.4"},
                                                {"name", "The Great Illustrated Encyclopedia of All Blocks"},
                                                {"description", description},
                                                {"authors", QJsonArray{"Robin", "Kim", "Sascha", "Toni", "Alex"}},
                                                {"contact", contact},
                                                {"license", license},
                                                {"icon", "icon.png"}})},
              {"icon.png", picture}});
}

/// Some mods have an update, one lacks a library that it needs, and one was copied into the folder by hand.
void makeMods(const QString& folder, const Installer& installer)
{
    QDir().mkpath(folder);
    makeLongMod(folder, installer.projects().first().picture);
    // Starts at 1 for the long mod above.
    int count = 1;
    for (const OfferedProject& project : installer.projects()) {
        const QList<OfferedVersion> versions = versionsFor(project, game, "fabric");
        // The count comes last in the condition, so it grows just for mods that pass the other
        // tests. The 29th of them makes it 30 and is installed; the next makes it 31 and is
        // skipped, so the folder has at most 30 mods.
        if (project.kind != "mod" || versions.isEmpty() || project.slug == "kotlin-for-fabric" || ++count > 30)
            continue;
        const OfferedFile& file = versions.first().files.first();
        // This is the mod copied by hand: it gets another file name and no record.
        if (project.slug == "cave-echoes")
            FS::write(folder + "/caves.jar", file.content);
        else
            installer.install(folder, project, versions.first());
        // The suffix turns the mod off. It is added after the installation, so the record still
        // has the name without it.
        if (project.slug == "acacia-clocks")
            QFile::rename(folder + '/' + file.name, folder + '/' + file.name + ".disabled");
    }
}

/// Installs the packs of this kind that have an update. The others are left for the player to download.
void makePacks(const QString& folder, const QString& kind, const QString& gameVersion, const Installer& installer)
{
    for (const OfferedProject& project : installer.projects()) {
        const QList<OfferedVersion> versions = versionsFor(project, gameVersion);
        // With two or more matching versions, the first is the oldest and the last is its update.
        // Projects with a single match are skipped.
        if (project.kind == kind && versions.size() > 1)
            installer.install(folder, project, versions.first());
    }
}

void makeOwnPacks(const QString& root)
{
    // The description is a list of text components instead of a plain string: the first has its
    // own color and weight, the second is bare text.
    const QJsonArray description{QJsonObject{{"text", "Golden "}, {"color", "gold"}, {"bold", true}},
                                 "frames around everything, drawn by hand in one long winter"};
    // Resource packs and data packs count their formats separately, so the same pack needs 46 in
    // one folder and 61 in the other. The type of the first pair also serves for the second, which
    // is a bare list.
    for (const auto& [kind, format] : {std::pair("resourcepacks", 46), {"datapacks", 61}}) {
        const QJsonObject pack{{"pack_format", format}, {"description", description}};
        // Names that end with a slash are folders without content. Both kinds of pack get both
        // folders, so they differ just in the format.
        makePack(root + '/' + kind + "/Golden Frames", {{"pack.mcmeta", Json::toText({{"pack", pack}})},
                                                        {"pack.png", drawLandscape({128, 128}, 5, 13)},
                                                        {"assets/", {}},
                                                        {"data/", {}}});
    }
}

void makeWorlds(const QString& folder)
{
    // The age is in hours before now, and the size is that of the region file in bytes.
    struct
    {
        const char* name;
        int gameType;
        int hoursAgo;
        qint64 size;
        bool hasIcon;
    } const worlds[] = {
        {"New World", 0, 2, 3'500'000, true},          {"Building Site", 1, 30, 40'000'000, true},
        {"Islands of the Sky", 2, 200, 800'000, true}, {"Küste & Wälder", 0, 5000, 12'000'000, true},
        {"Ghost Town", 3, 20000, 90'000, false},
    };
    // Counts the icons drawn so far, not the worlds, so the four icons show places 0 to 3.
    int place = 0;
    for (const auto& world : worlds) {
        const QString root = folder + '/' + world.name;
        // The time is relative to now, so the worlds keep their ages whenever this runs. The
        // largest age, 20000 hours, is 72,000,000 seconds and still fits an int.
        const qint64 lastPlayed = QDateTime::currentDateTime().addSecs(-3600 * world.hoursAgo).toMSecsSinceEpoch();
        // The casts name the 64-bit type exactly, as qint64 can be a different type of the same
        // size. The seed comes from the size and is the same in each run: 90,000 gives 90,000 *
        // 7919 - 42 = 712,709,958.
        FS::write(root + "/level.dat", levelDat({{"LevelName", world.name},
                                                 {"LastPlayed", std::int64_t(lastPlayed)},
                                                 {"GameType", world.gameType},
                                                 {"RandomSeed", std::int64_t(world.size * 7919 - 42)}}));
        // QFile::resize() needs an existing file, so an empty one is written first. Growing it
        // sets the size without writing the content, which costs little space on file systems with
        // sparse files.
        FS::write(root + "/region/r.0.0.mca", {});
        QFile::resize(root + "/region/r.0.0.mca", world.size);
        if (world.hasIcon)
            FS::write(root + "/icon.png", drawLandscape({64, 64}, place++, 12));
    }
    const QJsonObject pack{{"pack_format", 61}, {"description", "Only for those who can fly"}};
    // The folder's name has to be the same as in the table of worlds, or the data pack ends up in
    // a folder that has no level.dat.
    QDir().mkpath(folder + "/Islands of the Sky/datapacks");
    makePack(folder + "/Islands of the Sky/datapacks/feathers.zip",
             {{"pack.mcmeta", Json::toText({{"pack", pack}})}, {"data/", {}}});
}

void makeScreenshots(const QString& folder)
{
    QDateTime time = QDateTime::currentDateTime();
    for (int number = 0; number < 40; ++number) {
        // Goes back five hours plus 61 more seconds for each earlier picture: 5:00:00, then
        // 5:01:01, then 5:02:02. The times keep falling, so the file names differ, and the hours
        // vary the light.
        time = time.addSecs(-3600 * 5 - 61 * number);
        QFile file(folder + '/' + time.toString("yyyy-MM-dd_HH.mm.ss") + ".png");
        // Four pictures in a row show the same place at different hours; numbers 0 to 3 give place
        // 0 and 36 to 39 give place 9.
        FS::write(file.fileName(), drawLandscape({854, 480}, number / 4, time.time().hour()));
        // The time is set after the writing, which would reset it to now. It needs an open file,
        // and ReadWrite keeps the content where WriteOnly alone would empty it.
        if (file.open(QIODevice::ReadWrite))
            file.setFileTime(time, QFile::FileModificationTime);
    }
}

void makeServerList(const QString& file, const QStringList& addresses, const QByteArray& picture)
{
    const std::string icon = picture.toBase64().toStdString();
    nbt::tag_list servers;
    // value() gives an empty string if an address is missing, where an index out of range would
    // stop the program.
    servers.push_back(compoundOf({{"name", "Lantern Bay"}, {"ip", addresses.value(0).toStdString()}, {"icon", icon}}));
    // This server has no icon, and its textures are declined. The game stores this flag as a byte,
    // hence the narrow type.
    servers.push_back(compoundOf(
        {{"name", "The Silent One"}, {"ip", addresses.value(1).toStdString()}, {"acceptTextures", std::int8_t(0)}}));
    nbt::tag_compound root;
    root.put("servers", std::move(servers));
    std::ostringstream stream;
    // The root tag has an empty name, and the numbers are big-endian, as in the game's own files.
    // The list is written without compression.
    nbt::io::write_tag({}, root, stream, endian::big);
    FS::write(file, QByteArray::fromStdString(stream.str()));
}

/// `trait` is "important", "dependencyOnly" or empty.
QJsonObject component(const QString& uid, const QString& name, const QString& version, const QString& trait,
                      const QStringList& needed = {})
{
    QJsonObject entry{{"uid", uid}, {"version", version}, {"cachedName", name}, {"cachedVersion", version}};
    // The trait itself is the key, with the value true. An empty trait adds no key, as for the
    // Fabric loader below.
    if (!trait.isEmpty())
        entry.insert(trait, true);
    if (!needed.isEmpty())
        entry.insert("cachedRequires", MetadataTree::needs(needed));
    return entry;
}

QJsonArray gameComponents(const QString& version)
{
    // The library comes before the game that requires it. Its version is the same for all games,
    // and the metadata server offers just this one.
    return {component("org.lwjgl3", "LWJGL 3", "3.3.3", "dependencyOnly"),
            component("net.minecraft", "Minecraft", version, "important", {"org.lwjgl3 ~ 3.3.3"})};
}

void makeInstance(const QString& root, const QMap<QString, QVariant>& settings, const QJsonArray& components)
{
    INIFile file;
    file.set("InstanceType", "OneSix");
    for (auto setting = settings.begin(); setting != settings.end(); ++setting)
        file.set(setting.key(), *setting);
    // The folder has to exist before the settings are saved into it.
    QDir().mkpath(root);
    file.saveFile(root + "/instance.cfg");
    FS::write(root + "/bwr-pack.json",
              QJsonDocument(QJsonObject{{"formatVersion", 1}, {"components", components}}).toJson());
}

void makeAccount(const QString& file)
{
    const auto account = MinecraftAccount::createOffline("Alex");
    AccountList accounts;
    // saveList() takes no path, so the path is set first. The account is added and made the
    // default before saving, so that the file has both.
    accounts.setListFilePath(file);
    accounts.addAccount(account);
    accounts.setDefaultAccount(account);
    accounts.saveList();
}

/// Adds a small collection of skins.
void makeSkins(const QString& folder)
{
    const PaintedSkin skins[] = {
        {"Diver", false, "#2b2b33", "#b98260", "#1d3f5e", "#16304a", "#e0a81c"},
        {"Gardener", true, "#a5512a", "#e2b08f", "#5d8c3a", "#6b4a2c", "#d9c27a"},
        {"Keeper of the Lighthouse", false, "#d8d8d8", "#c99474", "#b8322a", "#2a2f45"},
        {"Winter Coat", true, "#1c1512", "#8a5a3c", "#e6e9ef", "#4a5b78", "#c8d3e6"},
    };
    QJsonArray index;
    for (const PaintedSkin& skin : skins) {
        FS::write(folder + '/' + skin.name + ".png", paintSkin(skin));
        // The index refers to a picture by its name without ".png", so both have to come from the
        // same field.
        index.append(QJsonObject{{"name", skin.name}, {"model", skin.isSlim ? "SLIM" : "CLASSIC"}});
    }
    Json::write({{"skins", index}}, folder + "/index.json");
}

/// Writes the files with which an update of the modpack compares the new version.
void recordModpack(const QString& folder, const QByteArray& archive)
{
    // The extraction reads from a path, so the archive in memory goes through a file. The folder
    // and the file vanish when this function returns.
    const QTemporaryDir temporary;
    const QString path = temporary.filePath("pack.mrpack");
    FS::write(path, archive);
    QDir().mkpath(folder);
    BWRZip::extractFile(path, "modrinth.index.json", folder + "/modrinth.index.json");
    // The list has one path on each line.
    FS::write(folder + "/overrides.txt", "config/trails.txt\nconfig/lanterns.txt\n");
}

} // namespace

void makeFilledData(const QString& folder, const QString& modrinth, const QStringList& gameServers,
                    const QByteArray& modpack)
{
    // All instances share this installer and its one list of projects.
    const Installer installer(modrinth);
    makeAccount(folder + "/accounts.json");
    makeSkins(folder + "/skins");

    QJsonArray components = gameComponents(game);
    // The components build on each other: the mappings need exactly this game version, and the
    // loader needs the mappings. They are appended in that order.
    components.append(component("net.fabricmc.intermediary", "Intermediary Mappings", game, "dependencyOnly",
                                {"net.minecraft == " + game}));
    components.append(
        component("net.fabricmc.fabric-loader", "Fabric Loader", "0.16.9", {}, {"net.fabricmc.intermediary"}));
    const QString trails = folder + "/instances/Lantern Trails 1.1";
    makeInstance(trails,
                 {{"name", "Lantern Trails 1.1"},
                  {"notes", "Build the lighthouse before winter."},
                  {"GlobalDataPacksEnabled", true},
                  {"ManagedPack", true},
                  {"ManagedPackType", "modrinth"},
                  {"ManagedPackID", "TrailsMP"},
                  {"ManagedPackName", "Lantern Trails"},
                  {"ManagedPackVersionID", "Trails11"},
                  {"ManagedPackVersionName", "Lantern Trails 1.1"}},
                 components);
    // The records lie beside the game folder, not in it.
    recordModpack(trails + "/mrpack", modpack);
    makeMods(trails + "/minecraft/mods", installer);
    makePacks(trails + "/minecraft/resourcepacks", "resourcepack", game, installer);
    makePacks(trails + "/minecraft/shaderpacks", "shader", game, installer);
    makePacks(trails + "/minecraft/datapacks", "datapack", game, installer);
    makeOwnPacks(trails + "/minecraft");
    makeWorlds(trails + "/minecraft/saves");
    // Has to name the same world as makeWorlds(), and gives it data packs with records of their
    // own.
    makePacks(trails + "/minecraft/saves/Islands of the Sky/datapacks", "datapack", game, installer);
    makeScreenshots(trails + "/minecraft/screenshots");
    makeServerList(trails + "/minecraft/servers.dat", gameServers, installer.projects().first().picture);

    makeInstance(folder + "/instances/Without Mods", {{"name", "Without Mods"}}, gameComponents(game));

    const QString old = folder + "/instances/As It Was";
    // This game is from the time of texture packs, so the packs below go into "texturepacks" and
    // not "resourcepacks".
    makeInstance(old, {{"name", "As It Was"}}, gameComponents("1.5.2"));
    makePack(old + "/minecraft/texturepacks/Charcoal", {{"pack.txt", "Black lines"}});
    makePack(old + "/minecraft/texturepacks/Chalk.zip",
             {{"pack.txt", "§eWhite lines\n§fon black boards"}, {"pack.png", drawLandscape({128, 128}, 3, 13)}});
    // Packs that are offered as resource packs are installed as texture packs here, if they have
    // at least two versions for this old game.
    makePacks(old + "/minecraft/texturepacks", "resourcepack", "1.5.2", installer);
}
