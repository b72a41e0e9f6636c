// SPDX-License-Identifier: GPL-3.0-or-later
// Installs random versions of a pack, with random changes by the player in between. An update must change what the pack
// changes, and nothing else.
#include "core/FileSystem.h"
#include "core/Json.h"
#include "instances/InstanceImportTask.h"
#include "kit/ModPlatforms.h"
#include "kit/TestArchive.h"
#include "modpacks/FlameCreationTask.h"
#include "modpacks/ModrinthCreationTask.h"
#include "modpacks/PackInstallation.h"
#include "modplatform/ResourceRecords.h"

#include <QCryptographicHash>
#include <QRandomGenerator>
#include <QTest>

using ModPlatform::ResourceProvider;

namespace {

// A file is disabled by appending this suffix to its name; its content stays the same.
const QString off = ".disabled";

// Gives the enabled form of a path and leaves a path without the suffix as it is:
// "mods/0-1.jar.disabled" becomes "mods/0-1.jar".
QString withoutOff(const QString& path)
{
    return path.endsWith(off) ? path.chopped(off.size()) : path;
}

/// A file of a pack.
struct PackFile
{
    // An Override travels inside the pack's archive, the other two are downloaded. anyFile() casts
    // a random 0 to 2 to this type and tell() uses it as an index, so the order and number of
    // values matter there.
    enum Kind { Override, Required, Optional };

    QString path; ///< overrides can be disabled files
    Kind kind = Override;
    int build = 0; ///< different builds have different content
    // The archive also holds a file at the path of this download, with a different text. The
    // download has to win.
    bool isOverrideToo = false;

    bool isDownload() const { return kind != Override; }
    // Optional files count as not enabled by the pack, because the player decides about them.
    bool isEnabledByPack() const { return kind != Optional && !path.endsWith(off); }
    // The text is built from the path without the suffix, so enabling or disabling does not alter
    // it, for example "mods/0-1.jar build 1". Resource packs become real archives; contains() is
    // used because a disabled one ends with ".zip.disabled".
    QByteArray content() const
    {
        const QByteArray text = withoutOff(path).toUtf8() + " build " + QByteArray::number(build);
        const QByteArray description = "{\"pack\": {\"pack_format\": 15, \"description\": \"" + text + "\"}}";
        return path.contains(".zip") ? archiveOf({{"pack.mcmeta", description}, {"assets/a", text}}) : text;
    }
};

/// The files of a pack, each in several versions. The first ones are mods.
enum Thing {
    // Things 0 to 5 are mods, 6 and 7 resource packs. The code compares against these values:
    // below Config a thing may be a download, and from Settings on an update does not simply
    // delete the old file. A new thing must be placed accordingly.
    FirstResourcePack = 6,
    Config = 8,
    HiddenFile,
    HiddenFolder,
    // A file in one version and a folder of the same name in another, so the old one must be gone
    // before the new one can be written.
    FileOrFolder,
    Settings,
    Servers,
    World,
    OtherWorld,
    ThingCount
};
using PackVersion = QMap<int, PackFile>; ///< by `Thing`

} // namespace

// Keeps a model of the game folder beside the real one. Each round draws a version, installs it,
// applies the same update to the model with expectUpdate() and compares both with findFault().
// Then the player's random actions change the folder and the model together. Since install() needs
// the previous version in m_pack, expectUpdate() must come after it.
class tst_PackUpdates : public QObject
{
    Q_OBJECT

    std::unique_ptr<PackInstallation> m_launcher;
    ResourceProvider m_platform = ResourceProvider::CurseForge;
    // Seeded for each row, so a failing row can be repeated. An added or removed draw changes
    // everything that follows for the same seed.
    QRandomGenerator m_random;
    QString m_story; ///< the actions so far, printed on failure

    PackVersion m_pack;                ///< the installed version
    // Keys are relative to the game folder and include the suffix of disabled files.
    QMap<QString, QByteArray> m_files; ///< expected in the game folder
    // The paths are stored without the suffix, so look them up with find().
    QMap<int, QString> m_modsOfPlayer; ///< mods of the pack in versions that the player has installed
    int m_questions = 0;               ///< expected about worlds during the last update

    bool isCurseForge() const { return m_platform == ResourceProvider::CurseForge; }
    // bounded(100) gives 0 to 99, so 0 percent never happens and 100 percent always does.
    bool chance(int percent) { return m_random.bounded(100) < percent; }
    static QString gamePath(const QString& path) { return "instances/Trails/minecraft/" + path; }

    // Creating versions of the pack.

    PackFile anyFile(int thing)
    {
        // With only two names and two builds per thing, versions often share a name, a content or
        // both, which produces many kinds of partial changes.
        const int name = m_random.bounded(2);
        PackFile file;
        file.build = m_random.bounded(2);
        if (thing < Config) {
            file.path =
                QString(thing < FirstResourcePack ? "mods/%1-%2.jar" : "resourcepacks/%1-%2.zip").arg(thing).arg(name);
            file.kind = PackFile::Kind(m_random.bounded(3));
            // Only a download can have a second copy among the overrides, and only an override can
            // come disabled.
            file.isOverrideToo = file.isDownload() && chance(20);
            if (!file.isDownload() && chance(20))
                file.path += off;
            return file;
        }
        // Settings and Servers have the same path twice, so only their build can differ. World
        // stays within one world, while OtherWorld can swap one world for another.
        static const QMap<int, QStringList> paths = {{Config, {"config/a.txt", "config/b.txt"}},
                                                     {HiddenFile, {".hidden", "config/.hidden"}},
                                                     {HiddenFolder, {".folder/a", ".folder/b"}},
                                                     {FileOrFolder, {"thing", "thing/a"}},
                                                     {Settings, {"options.txt", "options.txt"}},
                                                     {Servers, {"servers.dat", "servers.dat"}},
                                                     {World, {"saves/One/level.dat", "saves/One/a"}},
                                                     {OtherWorld, {"saves/Two/level.dat", "saves/Three/level.dat"}}};
        file.path = paths[thing][name];
        return file;
    }

    /// Equal for all files with the same name and content.
    static int idOf(int thing, const PackFile& file)
    {
        // Thing 3 as "mods/3-1.jar" in build 1 gives 1000 + 30 + 2 + 1 = 1033. The last two terms
        // give 0 to 3, so the ids of different things cannot meet.
        return 1000 + thing * 10 + file.path.contains("-1.") * 2 + file.build;
    }

    // Makes the server offer the content and returns the matching entry in the format of the
    // current platform. Modrinth entries carry the full path; CurseForge entries only have the
    // file name.
    QJsonObject describe(int thing, const PackFile& file)
    {
        HttpServer& server = m_launcher->server();
        const int id = idOf(thing, file);
        const QByteArray content = file.content();
        // The project part equals the project id that updateMod() records for Modrinth.
        const QString path = QString("/data/project%1/versions/%2/x").arg(thing).arg(id);
        server.on(path.toUtf8(), Answer(content));
        if (!isCurseForge()) {
            const QByteArray hash = QCryptographicHash::hash(content, QCryptographicHash::Sha512).toHex();
            return {{"path", file.path},
                    {"hashes", QJsonObject{{"sha512", QString(hash)}}},
                    {"env", QJsonObject{{"client", file.kind == PackFile::Optional ? "optional" : "required"}}},
                    {"downloads", QJsonArray{"https://cdn.modrinth.com" + path}}};
        }
        // The ids of projects are one higher than the thing, which keeps thing 0 from having the
        // project id 0. updateMod() uses the same numbers.
        return {{"id", id},
                {"modId", thing + 1},
                {"fileName", file.path.section('/', 1)},
                {"displayName", "File"},
                {"fileDate", "2024-01-01T08:30:00Z"},
                {"releaseType", 1},
                {"gameVersions", QJsonArray()},
                {"downloadUrl", server.url(path.toUtf8()).toString()}};
    }

    /// Returns the manifest. The platform may no longer have the old mods.
    QJsonObject offerOnCurseForge(const PackVersion& version)
    {
        QJsonArray entries;
        QJsonArray files;
        QJsonArray projects;
        // Drawn once for a whole version. expectUpdate() does not know the outcome, so the result
        // must be the same whether or not the old mods can still be looked up.
        const bool hasOldMods = chance(50);
        for (int thing = 0; thing < Config; ++thing) {
            // A missing thing yields a default PackFile, whose kind is Override, so isDownload()
            // is false and it is skipped below.
            const PackFile next = version.value(thing);
            const PackFile old = m_pack.value(thing);
            if (next.isDownload()) {
                entries += QJsonObject{{"projectID", thing + 1},
                                       {"fileID", idOf(thing, next)},
                                       {"required", next.kind == PackFile::Required}};
                files += describe(thing, next);
            }
            // m_pack still is the installed version here. Old resource packs are always described,
            // old mods only if the draw above allows it.
            if (old.isDownload() && (hasOldMods || thing >= FirstResourcePack))
                files += describe(thing, old);
            // All eight projects are listed, even those that the version lacks. The class tells
            // mods from resource packs, as a CurseForge file has no folder in its name.
            projects += QJsonObject{{"id", thing + 1},
                                    {"name", "Thing"},
                                    {"slug", QString("thing%1").arg(thing)},
                                    {"classId", thing < FirstResourcePack ? 6 : 12}};
        }
        m_launcher->server().on("/v1/mods/files", Answer(Json::toText({{"data", files}})));
        m_launcher->server().on("/v1/mods", Answer(Json::toText({{"data", projects}})));
        return {{"manifestType", "minecraftModpack"},
                {"manifestVersion", 1},
                {"minecraft", QJsonObject{{"version", "1.20.1"}}},
                {"files", entries}};
    }

    // Only downloads belong in the index; install() puts the overrides into the archive.
    QJsonObject offerOnModrinth(const PackVersion& version)
    {
        QJsonArray files;
        for (auto file = version.begin(); file != version.end(); ++file) {
            if (file->isDownload())
                files += describe(file.key(), *file);
        }
        return {{"formatVersion", 1},
                {"game", "minecraft"},
                {"name", "Trails"},
                {"dependencies", QJsonObject{{"minecraft", "1.20.1"}}},
                {"files", files}};
    }

    /// Installs a version. Returns the reason of a failure, or an empty text.
    QString install(const PackVersion& version)
    {
        QList<ArchivedEntry> entries;
        // Creating the manifest also registers the downloads at the server, so it has to happen
        // before the task starts.
        entries += isCurseForge() ? ArchivedEntry{"manifest.json", Json::toText(offerOnCurseForge(version))}
                                  : ArchivedEntry{"modrinth.index.json", Json::toText(offerOnModrinth(version))};
        for (const PackFile& file : version) {
            // Modrinth packs may have two folders of overrides. The build selects one, so a file
            // can move between them from version to version.
            const QByteArray folder = isCurseForge() || file.build == 0 ? "overrides/" : "client-overrides/";
            // A download that is an override too gets a text unlike its real content, so
            // findFault() notices if the wrong copy ends up in the game folder.
            if (!file.isDownload() || file.isOverrideToo)
                entries += ArchivedEntry{folder + file.path.toUtf8(),
                                         file.isDownload() ? "covered by the download" : file.content()};
        }
        writeArchive("pack.zip", entries);
        // Only the first installation of a row finds no instance folder. Later ones name the
        // existing instance as the one to update.
        const bool isUpdate = QFile::exists("instances/Trails");
        auto task = std::make_unique<InstanceImportTask>(
            QUrl::fromLocalFile(QFileInfo("pack.zip").absoluteFilePath()), true, nullptr,
            QMap<QString, QString>{{"original_instance_id", isUpdate ? "Trails" : ""}});
        task->setName(InstanceName("Trails", {}));
        task->setIconKey("default");
        task->setConfirmsUpdate(false);
        return m_launcher->install(task.release());
    }

    // Calculating the expected result.

    /// The file's current path, enabled or disabled. Empty if the file is missing.
    QString find(const QString& path) const
    {
        // Accepts a path in either form. If both forms exist, the enabled one is returned; an
        // empty path yields an empty result.
        const QString name = withoutOff(path);
        return m_files.contains(name) ? name : m_files.contains(name + off) ? name + off : QString();
    }

    // True for downloads that an update leaves alone. Overrides never qualify. The last condition
    // makes a file that turns from optional to required count as changed, since it may have to be
    // enabled; from required to optional it does not.
    bool isUnchanged(int thing, const PackFile& next) const
    {
        const PackFile old = m_pack.value(thing);
        return old.isDownload() && next.isDownload() && old.path == next.path && old.build == next.build &&
               (old.kind == PackFile::Required || next.kind == PackFile::Optional);
    }

    /// The expected path of a file from the next version.
    QString placeOf(int thing, const PackFile& next, bool isAsked) const
    {
        const PackFile old = m_pack.value(thing);
        // The old file is a predecessor if it has the same name, or if both are downloads of the
        // same project. An override that merely belongs to the same thing but has another name is
        // unrelated.
        const bool isKnown = m_pack.contains(thing) &&
                             (withoutOff(old.path) == withoutOff(next.path) || (old.isDownload() && next.isDownload()));
        QString before = isKnown ? find(old.path) : QString();
        bool wasEnabledByPack = old.isEnabledByPack();
        // The player's own version of a mod has replaced the pack's file, so its state is the one
        // to carry over. It counts as enabled by the pack, hence a disabled one was disabled by
        // the player.
        if (before.isEmpty() && next.isDownload() && m_modsOfPlayer.contains(thing)) {
            before = find(m_modsOfPlayer[thing]);
            wasEnabledByPack = true;
        }
        const bool wasEnabled = !before.isEmpty() && !before.endsWith(off);
        // The pack decides unless the player has switched the previous file. If a required
        // "mods/2-0.jar" was disabled by the player, a required "mods/2-1.jar" arrives as
        // "mods/2-1.jar.disabled". A disabled optional file was not switched, so it becomes
        // enabled once it is required.
        bool isEnabled = next.isEnabledByPack();
        // If the player is asked, the answer counts. Otherwise the file keeps its state, and one
        // that did not exist before comes disabled.
        if (next.kind == PackFile::Optional)
            isEnabled = isAsked ? m_launcher->player().optionalFiles->contains(next.path) : wasEnabled;
        else if (!before.isEmpty() && wasEnabled != wasEnabledByPack) // changed by the player
            isEnabled = wasEnabled;
        return withoutOff(next.path) + (isEnabled ? "" : off);
    }

    // Applies an update to the model. All lookups in the old state come first, then the removals,
    // then the new files; m_pack is replaced last because the steps before compare with it.
    void expectUpdate(const PackVersion& next, bool isFirst)
    {
        PackVersion brought = next;
        brought.removeIf([this](const auto& file) { return isUnchanged(file.key(), *file); });
        // A Modrinth version without any changed download is treated as a repair: every file is
        // brought again, including the unchanged ones.
        const bool isRepair = !isCurseForge() && std::none_of(brought.begin(), brought.end(),
                                                              [](const PackFile& file) { return file.isDownload(); });
        if (isRepair)
            brought = next;

        QMap<QString, QByteArray> newFiles;
        QStringList gone;
        for (auto file = brought.begin(); file != brought.end(); ++file) {
            // placeOf() reads the player's version of the mod, so it must run before take()
            // removes that entry below.
            newFiles.insert(placeOf(file.key(), *file, isCurseForge() || isRepair || isFirst), file->content());
            // A brought download replaces the player's version of the same mod. A mod that is not
            // brought again leaves the player's version in place.
            if (file->isDownload())
                gone += find(m_modsOfPlayer.take(file.key()));
        }
        // Files go if the new version lacks or replaces them. A mod that the player has updated is
        // not found under its old path and therefore survives being dropped by the pack. Settings,
        // servers and worlds are excluded by the comparison.
        for (auto file = m_pack.begin(); file != m_pack.end(); ++file) {
            if (file.key() < Settings && (!next.contains(file.key()) || brought.contains(file.key())))
                gone += find(file->path);
        }
        // Removed before the new files are inserted, or a new file at the same path would be lost.
        // Empty paths from find() match nothing.
        for (const QString& file : std::as_const(gone))
            m_files.remove(file);
        // Needs the old m_pack and the worlds that exist before the new files are added.
        expectWorlds(next, newFiles);
        // These two files are only written if there are none, so neither the player's changes nor
        // earlier versions are overwritten.
        for (const char* settings : {"options.txt", "servers.dat"}) {
            if (m_files.contains(settings))
                newFiles.remove(settings);
        }
        // Replaces existing entries, so a change by the player to a file that is brought again is
        // lost.
        m_files.insert(newFiles);
        m_pack = next;
    }

    /// Existing worlds are kept, except those that the new version lacks, if the player agrees to delete them.
    void expectWorlds(const PackVersion& next, QMap<QString, QByteArray>& newFiles)
    {
        // "saves/One/level.dat" gives "saves/One"; a path outside the worlds gives an empty text.
        const auto worldOf = [](const QString& path) {
            return path.startsWith("saves/") ? path.section('/', 0, 1) : QString();
        };
        QSet<QString> worlds;
        for (const QString& path : m_files.keys())
            worlds += worldOf(path);
        // An existing world gets nothing from the pack, not even a file that it lacks. The check
        // for "saves/" is needed because the set also holds the empty text of all other files.
        newFiles.removeIf(
            [&](const auto& file) { return file.key().startsWith("saves/") && worlds.contains(worldOf(file.key())); });

        // Collects the worlds of the old version that still have one of its files, then takes out
        // those in the new version. Going from "saves/Two" to "saves/Three" leaves "saves/Two".
        QSet<QString> gone;
        for (const PackFile& file : std::as_const(m_pack)) {
            if (m_files.contains(file.path))
                gone += worldOf(file.path);
        }
        for (const PackFile& file : next)
            gone -= worldOf(file.path);
        // The empty text stands for everything outside the worlds. If it stayed, a question would
        // be expected without a world, and the removal below would drop all other files.
        gone -= QString();
        // One question covers all worlds, however many there are.
        m_questions = gone.isEmpty() ? 0 : 1;
        // The whole world goes, including files that the player has added to it, such as
        // "saves/One/region".
        if (m_launcher->player().saves == SavesAnswer::DeleteSaves)
            m_files.removeIf([&](const auto& file) { return gone.contains(worldOf(file.key())); });
    }

    // Actions of the player.

    void write(const QString& path, const QByteArray& content)
    {
        m_story += "\nThe player writes " + path;
        FS::write(gamePath(path), content);
        m_files.insert(path, content);
    }

    // Moves the file on disk and its model entry together. If the renaming fails, QVERIFY returns
    // before the model is touched.
    void rename(const QString& path, const QString& newPath)
    {
        m_story += "\nThe player renames " + path + " to " + newPath;
        QVERIFY(QFile::rename(gamePath(path), gamePath(newPath)));
        m_files.insert(newPath, m_files.take(path));
    }

    void doSomething()
    {
        // The keys of a QMap are sorted, so the same seed picks the same file again.
        const QString path =
            m_files.isEmpty() ? "options.txt" : m_files.keys().at(m_random.bounded(int(m_files.size())));
        const int thing = m_random.bounded(int(FirstResourcePack));
        const bool isResource = path.startsWith("mods/") || path.startsWith("resourcepacks/");
        // Mods and resource packs are switched on or off, other files overwritten. The comparison
        // fails for a disabled file whose enabled twin exists; QFile::rename() would refuse to
        // replace the twin, so that file is overwritten too.
        if (isResource && find(path) == path)
            rename(path, path.endsWith(off) ? withoutOff(path) : path + off);
        else
            write(path, "changed by the player");
        // A mix of paths that the pack may use as well, a file inside a world of the pack, and
        // paths that belong to the player alone.
        const QString mine = QStringList{"mods/mine.jar",        "config/a.txt",     "config/mine.txt",
                                         "saves/Mine/level.dat", "saves/One/region", "options.txt"}
                                 .at(m_random.bounded(6));
        // An earlier action may have disabled "mods/mine.jar". Writing it again would leave both
        // forms side by side.
        if (!m_files.contains(mine + off))
            write(mine, "mine");
        const PackFile mod = m_pack.value(thing);
        if (chance(50) && mod.isDownload() && !find(mod.path).isEmpty())
            updateMod(thing, find(mod.path));
    }

    // Imitates an update of a single mod by the player: "mods/3-0.jar.disabled" becomes
    // "mods/3-by-player.jar.disabled" with the same content, and a new record names the file and
    // its version.
    void updateMod(int thing, const QString& path)
    {
        const QString name = QString("%1-by-player.jar").arg(thing);
        m_modsOfPlayer.insert(thing, "mods/" + name);
        rename(path, "mods/" + name + (path.endsWith(off) ? off : ""));
        Packwiz::V1::Mod record;
        record.slug = QString("thing%1").arg(thing);
        record.filename = name;
        record.provider = m_platform;
        // Neither value can come from idOf(), whose results start at 1000, so the record never
        // matches a version from the pack.
        record.fileId = isCurseForge() ? QVariant(7) : QVariant("by-player");
        record.projectId = isCurseForge() ? QVariant(thing + 1) : QVariant(QString("project%1").arg(thing));
        QCOMPARE(ResourceRecords(QDir(gamePath("mods/.index"))).write(record, path.section('/', 1)), "");
    }

    /// Describes the differences from the expected files; empty if there are none.
    QString findFault() const
    {
        // Compares in both directions: the first loop finds surplus and altered files, the second
        // missing ones.
        QStringList faults;
        QStringList found = filesOf(gamePath("."));
        // The launcher's own records are not part of the model, so they must not count as surplus.
        found.removeIf([](const QString& path) { return path.startsWith("mods/.index/"); });
        for (const QString& path : std::as_const(found)) {
            if (!m_files.contains(path))
                faults += path + " should not be there";
            else if (FS::read(gamePath(path)) != m_files[path])
                faults += path + " has other content";
        }
        for (const QString& path : m_files.keys()) {
            if (!found.contains(path))
                faults += path + " is missing";
        }
        return faults.join('\n');
    }

    PackVersion nextVersion()
    {
        PackVersion version = m_pack;
        // Gives 0, 40 or 80. With 0, an installed version that is not empty comes again unchanged,
        // which on Modrinth leads to a repair.
        const int changes = m_random.bounded(3) * 40; // percent
        // The small share produces versions that drop most of what they redraw, so deletions are
        // covered as well.
        const int share = chance(75) ? 75 : 10;       // percentage of things that the version contains
        for (int thing = 0; thing < ThingCount; ++thing) {
            // With nothing installed, every thing is drawn regardless of the percentage.
            if (!m_pack.isEmpty() && !chance(changes))
                continue;
            // Removed before the draw, so a thing that is not drawn again is missing from the new
            // version.
            version.remove(thing);
            if (chance(share))
                version.insert(thing, anyFile(thing));
        }
        return version;
    }

    void tell(const PackVersion& version)
    {
        m_story += "\nA version comes";
        for (const PackFile& file : version)
            m_story += QString("\n  %1 %2, build %3%4")
                           .arg(QStringList{"override", "required", "optional"}[file.kind], file.path)
                           .arg(file.build)
                           .arg(file.isOverrideToo ? ", also an override" : "");
    }

private slots:
    // The import task picks the installer by the kind of pack it finds, so both kinds must be
    // registered before the first row runs.
    void initTestCase()
    {
        InstanceImportTask::s_installers[PackKind::Flame] = [](const ExtractedPack& pack) {
            return std::make_unique<FlameCreationTask>(pack);
        };
        InstanceImportTask::s_installers[PackKind::Modrinth] = [](const ExtractedPack& pack) {
            return std::make_unique<ModrinthCreationTask>(pack);
        };
    }

    void cleanup() { m_launcher.reset(); }

    void changeWhatThePackChanges_data()
    {
        QTest::addColumn<ResourceProvider>("platform");
        QTest::addColumn<int>("seed");
        // Without the variable the seeds are 0 to 2. FIRST_SEED=40 runs 40 to 42, each on both
        // platforms, which makes six rows.
        const int first = qEnvironmentVariableIntValue("FIRST_SEED");
        for (int seed = first; seed < first + 3; ++seed) {
            for (const auto platform : {ResourceProvider::CurseForge, ResourceProvider::Modrinth})
                QTest::addRow("%s %d", ModPlatform::ProviderCapabilities::name(platform), seed) << platform << seed;
        }
    }
    void changeWhatThePackChanges()
    {
        QFETCH(const ResourceProvider, platform);
        QFETCH(const int, seed);
        m_platform = platform;
        // One test object serves all rows, so the generator and the whole model have to start
        // afresh here.
        m_random.seed(quint32(seed));
        m_story.clear();
        m_pack.clear();
        m_files.clear();
        m_modsOfPlayer.clear();
        m_launcher = std::make_unique<PackInstallation>();
        ModPlatforms(m_launcher->server()).serve(m_launcher->services());
        PackPlayer& player = m_launcher->player();
        for (int update = 0; update < 6; ++update) {
            const PackVersion next = nextVersion();
            tell(next);
            // The log of questions and the prepared answers must be reset before install(), as the
            // task consults them while it runs.
            player.asked.clear();
            player.saves = chance(50) ? SavesAnswer::DeleteSaves : SavesAnswer::KeepSaves;
            player.optionalFiles->clear();
            for (const PackFile& file : next) {
                // For "resourcepacks/6-0.zip" the name "mods/6-0.zip" is added as well, so the
                // answer holds under either folder. Files that are not optional may be listed too;
                // placeOf() ignores them.
                if (chance(50)) // CurseForge does not know the file's folder yet
                    *player.optionalFiles += {file.path, "mods/" + file.path.section('/', 1)};
            }
            const QString reason = install(next);
            QCOMPARE(reason, "");
            // The first installation is marked because on Modrinth the player is then asked about
            // all optional files. Later updates there only ask during a repair.
            expectUpdate(next, update == 0);
            const QString fault = findFault();
            // Printed before QCOMPARE, which leaves the function when there is a fault.
            if (!fault.isEmpty())
                qInfo().noquote() << m_story;
            QCOMPARE(fault, "");
            QCOMPARE(player.asked.count("saves"), m_questions);
            for (int i = 0; i < 4; ++i)
                doSomething();
        }
    }
};

QTEST_GUILESS_MAIN(tst_PackUpdates)
#include "tst_PackUpdates.moc"
