// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/OfferedProjects.h"

#include "core/Json.h"
#include "kit/TestArchive.h"
#include "kit/TestPicture.h"

#include <QDate>
#include <QRegularExpression>
#include <QVersionNumber>

namespace {

// clang-format off
/// The ids of the four libraries for Fabric and Quilt are the real ones: the launcher knows which replaces which.
QList<OfferedProject> tableOfProjects()
{
    using P = OfferedProject;
    // The pack leaves out projects that its platform lacks. On CurseForge, its newer versions include files that
    // launchers may not download there: Rune Stones, and Paper World, which Modrinth does share.
    const QList<OfferedVersion> trails = {
        {"1.0", "1.19.4", "fabric",
         {"includes fabric-api 0.77.0", "includes lantern-lib 1.0.0", "offers guide-book 3.0",
          "includes soft-stones 1.0"}},
        {"1.1", "1.20.1", "fabric",
         {"includes fabric-api 0.92.2", "includes lantern-lib 2.0.0", "includes kotlin-for-fabric 1.10.20",
          "offers torch-rain 0.3", "includes soft-stones 1.0", "includes paper-world r4", "includes harder-nights 1.0",
          "includes rune-stones 1.1", "includes cave-echoes 0.9"}},
        {"2.0-beta", "1.21.4", "fabric",
         {"includes fabric-api 0.119.2", "includes lantern-lib 2.1.0", "includes kotlin-for-fabric 1.10.20",
          "offers torch-rain 0.3", "includes soft-stones 1.1", "includes paper-world r4",
          "includes rune-stones 1.1", "includes cave-echoes 1.1"},
         "beta"}};
    // The columns follow the fields of OfferedProject, and within a version those of
    // OfferedVersion. A later field can only be set when all before it are, hence the `{},
    // "release", false` of Rune Stones 1.1. An id of 0 or {} keeps a project off CurseForge or
    // Modrinth. makeProjects derives the dates from the order of the rows, so a row put in between
    // moves the dates of all after it by a day.
    return {
        {"mod", "fabric-api", 306612, "P7dR8mSH", "Library",
         "Fabric API", "What most other mods for Fabric build on.",
         {{"0.42.0", "1.16.5", "fabric"},
          {"0.77.0", "1.18.2 1.19.4", "fabric"},
          {"0.92.2", "1.20.1", "fabric"},
          {"0.119.2", "1.21.4", "fabric"}}},
        // Not for 1.21.4, where Quilt uses the Fabric API.
        {"mod", "quilt-api", 634179, "qvIfYCYJ", "Library",
         "Quilt API", "Stands in for the Fabric API on Quilt.",
         {{"7.7.0", "1.20.1", "quilt"}}},
        {"mod", "kotlin-for-fabric", 308769, "Ha28R6CL", "Library",
         "Kotlin for Fabric", "For mods written in Kotlin.",
         {{"1.10.20", "1.20.1 1.21.4", "fabric"}}},
        {"mod", "kotlin-for-quilt", 720410, "lwVhp9o5", "Library",
         "Kotlin for Quilt", "For mods written in Kotlin.",
         {{"2.1.3", "1.20.1 1.21.4", "quilt"}}},

        {"mod", "lantern-lib", 900101, "LanternL", "Library",
         "Lantern Library", "Everything that glows needs this.",
         {{"1.0.0", "1.18.2 1.19.4", "fabric quilt, forge"},
          {"2.0.0", "1.20.1", "fabric quilt, forge"},
          {"2.1.0", "1.20.1 1.21.4", "fabric quilt, forge, neoforge"}}, 0, "deep-mining"},
        {"mod", "copper-lanterns", 900102, "CoppLant", "Decoration",
         "Copper Lanterns", "Lanterns that turn green with the years, and wax that stops them.",
         {{"1.4.0+forge", "1.20.1", "forge", {"needs lantern-lib", "wants guide-book"}},
          {"1.4.0+fabric", "1.20.1", "fabric quilt", {"needs fabric-api", "needs lantern-lib", "wants guide-book"}},
          {"2.0.0+neoforge", "1.21.4", "neoforge", {"needs lantern-lib", "breaks torch-rain"}},
          {"2.0.0+fabric", "1.21.4", "fabric quilt", {"needs fabric-api", "needs lantern-lib", "breaks torch-rain"}},
          {"2.1.0-beta.1+fabric", "1.21.4", "fabric", {"needs fabric-api", "needs lantern-lib 2.1.0"}, "beta"}},
         P::WellLinked, "lantern-lib"},
        {"mod", "torch-rain", 900103, "TorchRai", "Adventure",
         "Torch Rain", "It rains torches. That is all.",
         {{"0.3", "1.20.1 1.21.4", "fabric quilt", {"needs kotlin-for-fabric"}, "alpha"}}, P::Archived},
        {"mod", "guide-book", 900104, "GuideBoo", "Adventure",
         "Fish & Chips: the Guide Book #1 <3", "100 % of all recipes + pictures, in a book that opens with G.",
         {{"3.0", "1.19.4 1.20.1", "fabric forge"},
          {"3.1", "1.20.1 1.21.4", "fabric forge neoforge"},
          {"3.2", "1.21.4", "fabric forge neoforge"}}, P::OnlyForClients},
        {"mod", "ancient-maps", 900105, "AncientM", "Adventure",
         "Ancient Maps", "Maps as they were drawn of old.",
         {{"1.2", "1.7.10", "forge"},
          {"1.9", "1.12.2", "forge"}}},

        // Each of these is on one platform only.
        {"mod", "deep-mining", 900106, {}, "Technology",
         "Deep Mining", "Drills that reach the void.",
         {{"5.0", "1.20.1", "forge"},
          {"5.1", "1.20.1 1.21.4", "forge, neoforge", {"needs lantern-lib"}}}, P::Unshared | P::ClosedSource},
        {"mod", "night-lamp", 900107, {}, "Decoration",
         "Night Lamp", "A small lamp beside the hot bar.",
         {{"1.0.1", "1.12.2", "liteloader"}}, P::OnlyForClients | P::Bare},
        {"mod", "rune-stones", 900108, {}, "Adventure",
         "Rune Stones", "Stones that hum when it gets dark.",
         {{"1.0", "1.20.1 1.21.4", "fabric"},
          {"1.1", "1.20.1 1.21.4", "fabric", {}, "release", false}}},
        {"mod", "cave-echoes", 0, "CaveEcho", "Adventure",
         "Cave Echoes", "Hear how deep it goes.",
         {{"0.9", "1.20-pre1 1.20.1", "fabric", {"needs fabric-api"}},
          {"1.0", "1.21.4 25w02a", "fabric quilt"},
          {"1.1", "1.21.4", "fabric quilt"}}, P::OnlyForClients | P::Bare},

        {"resourcepack", "soft-stones", 900201, "SoftSton", "Simple",
         "Soft Stones", "Stones without sharp edges.",
         {{"1.0", "1.20.1"},
          {"1.1", "1.21.4"},
          {"1.2", "1.21.4"}}, P::OnlyForClients, "paper-world"},
        {"resourcepack", "paper-world", 900202, "PaperWor", "Simple",
         "Paper World", "All blocks are folded of paper.",
         {{"r4", "1.20.1"}}, P::OnlyForClients | P::Unshared | P::ClosedSource},
        // Texture packs, for games without resource packs.
        {"resourcepack", "chalk-board", 900203, "ChalkBoa", "Simple",
         "Chalk Board", "White lines on black boards.",
         {{"1.0", "1.5.2"},
          {"1.1", "1.4.7 1.5.2"}}, P::OnlyForClients, "charcoal"},
        {"resourcepack", "charcoal", 900204, "Charcoal", "Simple",
         "Charcoal", "Black lines on white paper.",
         {{"1.0", "1.5.2"},
          {"2.0", "1.20.1"}}, P::OnlyForClients},
        {"shader", "golden-hour", 900301, "GoldenHo", "Realistic",
         "Golden Hour", "The sun always stands low.",
         {{"1.8", "1.20.1", "iris optifine"},
          {"2.0", "1.20.1 1.21.4", "iris"},
          {"2.1", "1.20.1 1.21.4", "iris"}}, P::OnlyForClients, "morning-mist"},
        {"shader", "morning-mist", 900302, "MorningM", "Realistic",
         "Morning Mist", "You will not see far, and not mind.",
         {{"0.4", "1.20.1 1.21.4", "iris"}}, P::OnlyForClients},
        {"datapack", "harder-nights", 900401, "HarderNi", "Challenge",
         "Harder Nights", "Sleep is for the brave.",
         {{"1.0", "1.20.1", "datapack"},
          {"1.1", "1.21.4", "datapack"},
          {"1.2", "1.21.4", "datapack"}}, P::OnlyForServers, "longer-days"},
        {"datapack", "longer-days", 900402, "LongerDa", "Challenge",
         "Longer Days", "For those who never finish.",
         {{"3", "1.20.1 1.21.4", "datapack"}}, P::OnlyForServers},

        // Modpacks have another format on each platform. "Trails10" is the id of the first version on Modrinth,
        // 90060101 that on CurseForge.
        {"modpack", "lantern-trails", 0, "TrailsMP", "Adventure",
         "Lantern Trails", "Walk from lantern to lantern, and never twice the same way.", trails},
        {"modpack", "lantern-trails", 900601, {}, "Adventure",
         "Lantern Trails", "Walk from lantern to lantern, and never twice the same way.", trails},
    };
}
// clang-format on

/// Enough mods for more than one page of search results.
QList<OfferedProject> furniture()
{
    QList<OfferedProject> projects;
    for (const char* wood : {"Acacia", "Birch", "Cherry", "Jungle", "Oak", "Spruce"}) {
        for (const char* thing : {"Beds", "Chairs", "Clocks", "Shelves", "Tables"}) {
            const QString title = QString("%1 %2").arg(wood, thing);
            // Taken before the project is appended, so the numbers of the 30 projects run from 10
            // to 39. With two digits, the ids on Modrinth have eight characters, "Furn10It" to
            // "Furn39It"; those on CurseForge run from 900510 to 900539.
            const int number = 10 + int(projects.size());
            projects.append({"mod", title.toLower().replace(' ', '-'), 900500 + number,
                             "Furn" + QString::number(number) + "It", "Decoration", title, "Only to sit and look at."});
            projects.last().versions = {{"1.0", "1.20.1 1.21.4", "fabric quilt"}};
        }
    }
    return projects;
}

/// Modpacks on both platforms: many ordinary ones, and some with texts or gaps that could break a list or a page.
QList<OfferedProject> morePacks()
{
    using P = OfferedProject;
    QList<OfferedProject> packs;
    // Adds the pack twice, first for Modrinth and then for CurseForge, with the same slug and
    // texts. Which id is set tells the two apart, and later decides the format of the archive.
    const auto add = [&packs](const QString& title, const QString& summary, const QList<OfferedVersion>& versions,
                              int traits = 0) {
        static const QStringList categories = {"Adventure", "Magic", "Quests", "Technology"};
        // Halved because each call appends two projects: both get the same number, 10 for the
        // first pack, 11 for the second. Four named packs and 64 generated ones take it to 77, so
        // the Modrinth ids keep eight characters.
        const int number = 10 + int(packs.size()) / 2;
        // Each run of other characters becomes a single "-", also at the end: the title of the
        // first pack gives "bread-butter-b-deluxe-b-3-4-".
        const QString slug = title.toLower().replace(QRegularExpression("[^a-z0-9]+"), "-");
        const QString category = categories[number % categories.size()];
        packs.append({"modpack", slug, 0, QString("Pack%1Mr").arg(number), category, title, summary, versions, traits});
        packs.append({"modpack", slug, 900600 + number, {}, category, title, summary, versions, traits});
    };
    // The relations must name versions that the table has, or findPacked ends the program. Cave
    // Echoes is not on CurseForge, so the newer version lists one file less there.
    const OfferedVersion older{"1.0", "1.20.1", "fabric", {"includes fabric-api 0.92.2"}};
    const OfferedVersion newer{"1.1", "1.21.4", "fabric", {"includes fabric-api 0.119.2", "includes cave-echoes 1.1"}};
    add("Bread & Butter <b>Deluxe</b> \"3 < 4\"", "Eggs & ham, <i>no</i> spam.", {older, newer});
    add("Closed Mine", "Nobody digs here any more.", {older}, P::Archived);
    add("Unbuilt Bridge", "There is no version yet.", {});
    add("Plain Plains", "Grass, and more of it.", {older}, P::Bare);
    for (const char* place : {"Caves", "Coast", "Forest", "Harbour", "Hills", "Marshes", "Towers", "Valley"}) {
        for (const char* kind : {"Amber", "Broken", "Crystal", "Distant", "Emerald", "Frozen", "Hidden", "Sunken"}) {
            // The size grows by two with each pack, so every third one has two versions. The loop
            // starts at 8: 8 % 6 is 2, 10 % 6 is 4 and 12 % 6 is 0, which makes "Crystal Caves"
            // the first. Another pack added above shifts the pattern.
            const bool isUpdated = packs.size() % 6 == 0;
            add(QString("%1 %2").arg(kind, place), "Go there, and come back with a story.",
                isUpdated ? QList{older, newer} : QList{older});
        }
    }
    return packs;
}

/// The id of a mod for loaders other than Fabric and Quilt, which allow no "-".
QString plainId(const QString& slug)
{
    return QString(slug).replace('-', '_');
}

// Gives the slugs of the mods that a version cannot do without; "wants" and "breaks" stay out of
// the metadata. A version number behind the slug is dropped: "needs lantern-lib 2.1.0" gives
// "lantern-lib".
QStringList neededMods(const OfferedVersion& version)
{
    QStringList slugs;
    for (const QString& relation : version.relations) {
        if (relation.startsWith("needs "))
            slugs.append(relation.section(' ', 1, 1));
    }
    return slugs;
}

// Slugs go in unchanged, as Fabric's ids may contain "-". One author is plain text and the other
// an object, since the format allows both and a reader has to cope with either.
ArchivedEntry fabricMetadata(const OfferedProject& project, const OfferedVersion& version)
{
    QJsonObject depends{{"fabricloader", ">=0.15.0"}, {"minecraft", version.games.section(' ', 0, 0)}};
    for (const QString& slug : neededMods(version))
        depends.insert(slug, "*");
    return {"fabric.mod.json",
            Json::toText({{"schemaVersion", 1},
                          {"id", project.slug},
                          {"version", version.number},
                          {"name", project.title},
                          {"description", project.summary},
                          {"authors", QJsonArray{"Robin", QJsonObject{{"name", "Kim"}}}},
                          {"contact", QJsonObject{{"homepage", "https://mods.example.org/"}}},
                          {"license", "MIT"},
                          {"icon", "pack.png"},
                          {"environment", project.is(OfferedProject::OnlyForClients) ? "client" : "*"},
                          {"depends", depends}})};
}

// Quilt keeps the id, version and dependencies in "quilt_loader" and the texts one level deeper in
// "metadata". This is used only for jars that do not name Fabric as well, such as that of the
// Quilt API.
ArchivedEntry quiltMetadata(const OfferedProject& project, const OfferedVersion& version)
{
    QJsonArray depends{"quilt_loader",
                       QJsonObject{{"id", "minecraft"}, {"versions", version.games.section(' ', 0, 0)}}};
    for (const QString& slug : neededMods(version))
        depends.append(QJsonObject{{"id", slug}, {"versions", "*"}});
    const QJsonObject metadata{{"name", project.title},
                               {"description", project.summary},
                               {"contributors", QJsonObject{{"Robin", "Owner"}}},
                               {"contact", QJsonObject{{"homepage", "https://mods.example.org/"}}},
                               {"license", "MIT"},
                               {"icon", "pack.png"}};
    const QJsonObject loader{{"group", "org.example"},
                             {"id", project.slug},
                             {"version", version.number},
                             {"metadata", metadata},
                             {"depends", depends}};
    return {"quilt.mod.json", Json::toText({{"schema_version", 1}, {"quilt_loader", loader}})};
}

/// The version is read from the manifest, as with most mods.
ArchivedEntry tomlMetadata(const QByteArray& file, const OfferedProject& project, const OfferedVersion& version)
{
    const QString id = plainId(project.slug);
    // The loader replaces "${file.jarVersion}" by the Implementation-Version that modMetadata
    // writes into the manifest. The three texts are inserted in one call, so a "%" with a digit in
    // a title would not be taken for a placeholder. They go in unescaped and must not contain a
    // double quote.
    QString text = QString(R"(
modLoader = "javafml"
loaderVersion = '[1,)'
license = "MIT"

[[mods]]
modId = "%1"
version = "${file.jarVersion}"
displayName = "%2"
description = "%3"
authors = "Robin, Kim"
logoFile = "pack.png"
)")
                       .arg(id, project.title, project.summary);
    // The game comes first, then the needed mods. Each table is filed under the mod's own id, so
    // `id` has to equal the modId above. Forge marks a needed mod by "mandatory", NeoForge by
    // "type", and the name of the file tells which of them is being written.
    for (const QString& slug : QStringList("minecraft") + neededMods(version))
        text += QString(R"(
[[dependencies.%1]]
modId = "%2"
%3
versionRange = '[1,)'
)")
                    .arg(id, plainId(slug), file == "META-INF/mods.toml" ? "mandatory = true" : R"(type = "required")");
    return {file, text.toUtf8()};
}

// The root is an array, as mcmod.info holds a list of mods, even for a single one. Unlike in the
// TOML files, the version is written out here.
ArchivedEntry oldForgeMetadata(const OfferedProject& project, const OfferedVersion& version)
{
    const QJsonObject mod{{"modid", plainId(project.slug)},
                          {"name", project.title},
                          {"description", project.summary},
                          {"version", version.number},
                          {"mcversion", version.games},
                          {"url", "mods.example.org"},
                          {"authorList", QJsonArray{"Robin"}},
                          {"logoFile", "pack.png"},
                          {"dependencies", QJsonArray::fromStringList(neededMods(version))}};
    return {"mcmod.info", QJsonDocument(QJsonArray{mod}).toJson()};
}

ArchivedEntry liteMetadata(const OfferedProject& project, const OfferedVersion& version)
{
    return {"litemod.json", Json::toText({{"name", plainId(project.slug)},
                                          {"version", version.number},
                                          {"mcversion", version.games},
                                          {"author", "Robin"},
                                          {"description", project.summary}})};
}

// A jar can serve several loaders at once and then has metadata for each: Guide Book 3.1, "fabric
// forge neoforge", gets fabric.mod.json, mods.toml and neoforge.mods.toml beside the manifest.
QList<ArchivedEntry> modMetadata(const OfferedProject& project, const OfferedVersion& version,
                                 const QStringList& loaders)
{
    QList<ArchivedEntry> entries = {{"META-INF/MANIFEST.MF", "Manifest-Version: 1.0\r\nImplementation-Version: " +
                                                                 version.number.toUtf8() + "\r\n"}};
    if (loaders.contains("fabric")) // Quilt reads it too
        entries.append(fabricMetadata(project, version));
    else if (loaders.contains("quilt"))
        entries.append(quiltMetadata(project, version));
    if (loaders.contains("liteloader"))
        entries.append(liteMetadata(project, version));
    // `fromString` stops at the first character that fits no version, so "1.20.1 1.21.4" counts as
    // 1.20.1. Versions are compared number by number, which puts 1.7.10 before 1.13; as text it
    // would come after. Forge changed from mcmod.info to mods.toml with 1.13.
    if (loaders.contains("forge") && QVersionNumber::fromString(version.games) < QVersionNumber(1, 13))
        entries.append(oldForgeMetadata(project, version));
    else if (loaders.contains("forge"))
        entries.append(tomlMetadata("META-INF/mods.toml", project, version));
    if (loaders.contains("neoforge"))
        entries.append(tomlMetadata("META-INF/neoforge.mods.toml", project, version));
    return entries;
}

// Makes the content for everything but mods and modpacks. The version number goes into some text
// of each archive, so that versions with the same game and picture still differ, such as Soft
// Stones 1.1 and 1.2.
QList<ArchivedEntry> packContent(const OfferedProject& project, const OfferedVersion& version)
{
    if (project.kind == "shader")
        return {{"shaders/final.fsh", "// " + version.number.toUtf8() + "\nvoid main() {}\n"}};
    // Games before 1.6 have texture packs, with a plain pack.txt and a folder "blocks". This has
    // to come before the part for pack.mcmeta, which would take such a version for a new one
    // because it lacks 1.20.1.
    if (version.games.contains("1.5.2"))
        return {{"pack.txt", project.summary.toUtf8() + '\n' + version.number.toUtf8()},
                {"textures/blocks/stone.png", project.picture}};
    // A pack that covers both games counts as one for 1.20.1: Longer Days, "1.20.1 1.21.4", gets
    // format 15. For 1.21.4 alone, data packs get 61 and resource packs 46, as the two are
    // numbered separately.
    const bool isNew = !version.games.contains("1.20.1");
    const bool isDataPack = project.kind == "datapack";
    const QJsonObject pack{{"pack_format", isNew ? isDataPack ? 61 : 46 : 15},
                           {"description", project.summary + ' ' + version.number}};
    const ArchivedEntry content = isDataPack
                                      ? ArchivedEntry{"data/nights/functions/fall.mcfunction", "say Good night\n"}
                                      : ArchivedEntry{"assets/minecraft/textures/block/stone.png", project.picture};
    return {{"pack.mcmeta", Json::toText({{"pack", pack}})}, content};
}

// curseForgeEntry looks up the id of a file by this name, so the files of one project need
// different names. The extension of a modpack follows its platform.
QString nameOfFile(const OfferedProject& project, const OfferedVersion& version, const QStringList& loaders)
{
    if (project.kind == "modpack")
        return project.slug + '-' + version.number + (project.modrinthId.isEmpty() ? ".zip" : ".mrpack");
    if (project.kind != "mod")
        return project.slug + '-' + version.number + ".zip";
    const QString end = loaders.contains("liteloader") ? ".litemod" : ".jar";
    // Only a version with several files needs the loader in their names, or they would be equal:
    // "lantern-lib-fabric-2.0.0.jar" and "lantern-lib-forge-2.0.0.jar". A group such as "fabric
    // quilt" is named after its first loader.
    const QString loader = version.loaders.contains(',') ? '-' + loaders.first() : QString();
    return project.slug + loader + '-' + version.number + end;
}

QList<ArchivedEntry> contentOfFile(const OfferedProject& project, const OfferedVersion& version,
                                   const QStringList& loaders)
{
    QList<ArchivedEntry> entries =
        project.kind == "mod" ? modMetadata(project, version, loaders) : packContent(project, version);
    entries.append({"pack.png", project.picture});
    return entries;
}

// Completes the rows with what can be derived from them: pictures, dates, sharing and files. The
// picture has to be set before the files are made, since contentOfFile packs it into them.
QList<OfferedProject> makeProjects()
{
    QList<OfferedProject> projects = tableOfProjects() + furniture() + morePacks();
    QDate firstDay(2023, 1, 1);
    for (OfferedProject& project : projects) {
        project.picture = patternPicture(project.slug, {64, 64});
        // Moves on by a day for each project, so no two begin on the same date. The first, the
        // Fabric API, starts on 2023-01-02, and its versions follow on the 2nd of February, March
        // and April. `day` is a copy, so these months do not affect the next project.
        QDate day = firstDay = firstDay.addDays(1);
        project.date = day.toString(Qt::ISODate) + "T08:30:00Z";
        for (OfferedVersion& version : project.versions) {
            // The trait overrules the versions: all of Paper World is unshared, while Rune Stones
            // only holds back 1.1.
            version.isShared = version.isShared && !project.is(OfferedProject::Unshared);
            version.date = day.toString(Qt::ISODate) + "T08:30:00Z";
            day = day.addMonths(1);
            // Splitting an empty text still gives one empty group, so a resource pack without
            // loaders gets its one file, with an empty list of loaders. "fabric quilt, forge,
            // neoforge" gives three files.
            for (const QString& group : version.loaders.split(", ")) {
                const QStringList loaders = group.split(' ', Qt::SkipEmptyParts);
                const QString name = nameOfFile(project, version, loaders);
                // The content of a modpack refers to other files, by hash and address on Modrinth,
                // which takes the finished list and a server. It stays empty until makePacks.
                if (project.kind == "modpack") {
                    version.files.append({name, loaders});
                    continue;
                }
                version.files.append({name, loaders, archiveOf(contentOfFile(project, version, loaders))});
            }
        }
    }
    return projects;
}

} // namespace

// The list is built on the first call and kept for the whole run. Callers get a copy that shares
// its data until written to, so makePacks can fill in the modpacks of one copy without changing
// what the next caller gets. The modpacks in it have file names but no content.
QList<OfferedProject> offeredProjects()
{
    static const QList<OfferedProject> projects = makeProjects(); // slow to make
    return projects;
}
