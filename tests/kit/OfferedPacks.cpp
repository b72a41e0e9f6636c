// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/OfferedPacks.h"

#include "core/Json.h"
#include "kit/CurseForgeService.h"
#include "kit/ModrinthService.h"
#include "kit/TestArchive.h"
#include "kit/TestWorld.h"

namespace {

// Builds the archives of the modpacks on offer, in the format of either Modrinth or CurseForge.
// For a version of a pack, modpackContent resolves the relations through findPacked, lists those
// files that the pack's platform has and adds the overrides. A PackedFile only refers to its
// project, version and file, so the list that was searched must outlive it. The mods need their
// finished content beforehand, because the Modrinth entries hold its hashes and size.
struct PackedFile
{
    const OfferedProject& project;
    const OfferedVersion& version;
    const OfferedFile& file;
    bool isOptional;
};

/// `relation` is such as "includes lantern-lib 2.0.0".
PackedFile findPacked(const QList<OfferedProject>& projects, const QString& relation, const QString& loader)
{
    // All three words must be there: "offers guide-book 3.0" gives the verb, the slug and the
    // version number.
    const QStringList words = relation.split(' ');
    // Returns a reference into the list, as PackedFile keeps it beyond this function. A slip in
    // the table of projects ends the program here.
    const auto find = [&relation](const auto& list, auto predicate) -> const auto& {
        const auto found = std::find_if(list.begin(), list.end(), predicate);
        if (found == list.end())
            qFatal("Nobody offers what a pack %s", qPrintable(relation));
        return *found;
    };
    const OfferedProject& project = find(projects, [&](const auto& one) { return one.slug == words[1]; });
    const OfferedVersion& version = find(project.versions, [&](const auto& one) { return one.number == words[2]; });
    // A mod version may have one file per group of loaders: "lantern-lib 2.0.0" with "fabric"
    // finds the jar for Fabric and Quilt, not that for Forge. The loader is compared as one name,
    // so "fabric quilt" would match nothing. Other kinds take their first file.
    const OfferedFile& file =
        find(version.files, [&](const auto& one) { return project.kind != "mod" || one.loaders.contains(loader); });
    return {project, version, file, words[0] == "offers"};
}

QJsonObject modrinthEntry(const PackedFile& packed, const HttpServer& server)
{
    static const QMap<QString, QString> folders = {
        {"mod", "mods/"}, {"resourcepack", "resourcepacks/"}, {"shader", "shaderpacks/"}, {"datapack", "datapacks/"}};
    const auto& [project, version, file, isOptional] = packed;
    const auto digest = [&content = file.content](QCryptographicHash::Algorithm algorithm) {
        return QString(QCryptographicHash::hash(content, algorithm).toHex());
    };
    const QString needed = isOptional ? "optional" : "required";
    const QByteArray path = QUrl::toPercentEncoding(ModrinthService::pathOf(project, version, file), "/");
    const QString address = server.url(path, ModrinthService::host).toString(QUrl::FullyEncoded);
    return {{"path", folders[project.kind] + file.name},
            {"hashes",
             QJsonObject{{"sha1", digest(QCryptographicHash::Sha1)}, {"sha512", digest(QCryptographicHash::Sha512)}}},
            {"env", QJsonObject{{"client", project.is(OfferedProject::OnlyForServers) ? "unsupported" : needed},
                                {"server", project.is(OfferedProject::OnlyForClients) ? "unsupported" : needed}}},
            {"downloads", QJsonArray{address}},
            {"fileSize", file.content.size()}};
}

QJsonObject curseForgeEntry(const PackedFile& packed)
{
    return {{"projectID", packed.project.curseForgeId},
            {"fileID", CurseForgeService::fileId(packed.project, packed.file.name)},
            {"required", !packed.isOptional}};
}

ArchivedEntry modrinthIndex(const OfferedProject& pack, const OfferedVersion& version, const QJsonArray& files)
{
    return {"modrinth.index.json",
            Json::toText({{"formatVersion", 1},
                          {"game", "minecraft"},
                          {"versionId", version.number},
                          {"name", pack.title},
                          {"summary", pack.summary},
                          {"files", files},
                          {"dependencies", QJsonObject{{"minecraft", version.games}, {"fabric-loader", "0.16.9"}}}})};
}

ArchivedEntry curseForgeManifest(const OfferedProject& pack, const OfferedVersion& version, const QJsonArray& files)
{
    const QJsonArray loaders{QJsonObject{{"id", "fabric-0.16.9"}, {"primary", true}}};
    return {"manifest.json",
            Json::toText({{"minecraft", QJsonObject{{"version", version.games}, {"modLoaders", loaders}}},
                          {"manifestType", "minecraftModpack"},
                          {"manifestVersion", 1},
                          {"name", pack.title},
                          {"version", version.number},
                          {"author", "Robin"},
                          {"files", files},
                          {"overrides", "overrides"}})};
}

QList<ArchivedEntry> modpackContent(const QList<OfferedProject>& projects, const OfferedProject& pack,
                                    const OfferedVersion& version, const HttpServer& server)
{
    const bool isForModrinth = !pack.modrinthId.isEmpty();
    QJsonArray files;
    for (const QString& relation : version.relations) {
        // Runs before the check of the platform, so that a wrong relation is noticed even where
        // the project is left out. Version 1.1 of Lantern Trails has nine relations: its Modrinth
        // pack drops rune-stones, its CurseForge pack drops cave-echoes, and eight files remain in
        // each.
        const PackedFile packed = findPacked(projects, relation, version.loaders);
        if (isForModrinth && !packed.project.modrinthId.isEmpty())
            files.append(modrinthEntry(packed, server));
        else if (!isForModrinth && packed.project.curseForgeId != 0)
            files.append(curseForgeEntry(packed));
    }
    static const QByteArray world = levelDat({{"LevelName", "First Trail"}});
    QList<ArchivedEntry> entries = {
        isForModrinth ? modrinthIndex(pack, version, files) : curseForgeManifest(pack, version, files),
        {"overrides/config/trails.txt", version.number.toUtf8() + '\n'}, // tells which version is installed
        {"overrides/config/lanterns.txt", "bright\n"},
        {"overrides/saves/First Trail/level.dat", world}};
    // On clients, Modrinth's format lays this folder over "overrides", so "brighter" replaces
    // "bright" in the same file.
    if (isForModrinth)
        entries.append(ArchivedEntry{"client-overrides/config/lanterns.txt", "brighter\n"});
    return entries;
}

} // namespace

void makePacks(QList<OfferedProject>& projects, const HttpServer& server)
{
    // An unchanged copy to search in: writing to `projects` detaches it from this one, so the
    // references in PackedFile stay valid.
    const QList<OfferedProject> offered = projects;
    for (OfferedProject& pack : projects) {
        if (pack.kind != "modpack")
            continue;
        // A modpack version has exactly one file, already named by makeProjects, as its loaders
        // contain no comma. A pack without versions is passed over.
        for (OfferedVersion& version : pack.versions)
            version.files[0].content = archiveOf(modpackContent(offered, pack, version, server));
    }
}
