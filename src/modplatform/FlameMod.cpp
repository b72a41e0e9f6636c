// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/FlameMod.h"

#include "core/FileSystem.h"
#include "core/Json.h"
#include "modplatform/RecordReading.h"

namespace FlameMod {

using namespace ModPlatform;

namespace {

// Converts the JSON of CurseForge into the records that the platforms share. A project fills an
// `IndexedPack`, whose long description arrives in a separate answer, and each file becomes an
// `IndexedVersion`. Required members throw when they are missing, while optional ones fall back to
// empty values. The two functions that go through lists of files or matches catch this for each
// entry, so one bad entry does not cost the others. `extraDataLoaded` links the project readers:
// it tells whether the long description is already in the record.
DependencyType dependencyType(int relation)
{
    // The position in the table is the relation number of the service, so the order must not
    // change: 3 gives REQUIRED. Zero, negative numbers and those from 7 on give UNKNOWN.
    constexpr DependencyType types[] = {
        DependencyType::UNKNOWN, DependencyType::EMBEDDED,     DependencyType::OPTIONAL, DependencyType::REQUIRED,
        DependencyType::TOOL,    DependencyType::INCOMPATIBLE, DependencyType::INCLUDE};
    return relation > 0 && relation < int(std::size(types)) ? types[relation] : DependencyType::UNKNOWN;
}

/// Reads the member "gameVersions", which also contains loaders and sides.
void readGameVersions(IndexedVersion& version, const QJsonArray& names)
{
    // The sides are collected as bits, because a file may name both client and server. Without
    // either name, the value stays 0.
    quint8 sides = 0;
    for (const QJsonValue& value : names) {
        const QString name = value.toString();
        // A dot tells game versions from the other names: "1.20.1" is added, but "Fabric" and
        // "Client" are not.
        if (name.contains('.'))
            version.gameVersions.append(name);

        const QString key = name.toLower();
        version.loaders |= supportedLoaderFromName(key);
        if (key == "client")
            sides |= quint8(Side::Client);
        else if (key == "server")
            sides |= quint8(Side::Server);
    }
    version.side = Side(sides);
}

void readHash(IndexedVersion& version, const QJsonArray& hashes)
{
    // A file without hashes is valid and leaves both hash members as they were.
    if (hashes.isEmpty())
        return;
    const QJsonObject hash = hashes.first().toObject();
    version.hash = Json::requireIsType<QString>(hash, "value");
    // Only the first hash is used. Algorithm 2 is MD5, and every other number, or a missing one,
    // is taken as SHA-1.
    version.hashType = hash["algo"].toInt() == 2 ? "md5" : "sha1";
}

QList<ResourceType> projectTypes(const QJsonObject& project)
{
    const int classId = project["classId"].toInt();
    // A missing class id reads as 0 and gives an empty list, meaning that the type was not told.
    // An id that is not in the table gives `Unknown` instead, while 12 gives `ResourcePack`.
    if (classId == 0)
        return {};
    const auto* const found = std::ranges::find(classIds, classId, &std::pair<ResourceType, int>::second);
    return {found == std::end(classIds) ? ResourceType::Unknown : found->first};
}

} // namespace

void loadIndexedPack(IndexedPack& pack, const QJsonObject& project)
{
    pack.projectId = Json::requireIsType<int>(project, "id");
    pack.provider = ResourceProvider::CurseForge;
    pack.name = Json::requireIsType<QString>(project, "name");
    pack.slug = Json::requireIsType<QString>(project, "slug");
    pack.websiteUrl = project["links"]["websiteUrl"].toString();
    pack.description = project["summary"].toString();

    const QJsonObject logo = project["logo"].toObject();
    pack.logoName = logo["title"].toString();
    pack.logoUrl = logo["thumbnailUrl"].toString();
    // Falls back to the full logo if there is no thumbnail.
    if (pack.logoUrl.isEmpty())
        pack.logoUrl = logo["url"].toString();

    // The old authors are cleared only if the answer has new ones, so an answer without authors
    // keeps those already in the record.
    if (const QJsonArray authors = project["authors"].toArray(); !authors.isEmpty()) {
        pack.authors.clear();
        for (const QJsonValue& value : authors) {
            const auto author = Json::requireIsType<QJsonObject>(value);
            pack.authors.append(
                {Json::requireIsType<QString>(author, "name"), Json::requireIsType<QString>(author, "url")});
        }
    }

    pack.types = projectTypes(project);
    // This must come before `loadURLs`, which sets the flag again if the record still has a
    // description from an earlier `loadBody`. In the other order, that description would count as
    // not loaded.
    pack.extraDataLoaded = false;
    loadURLs(pack, project);
}

void loadURLs(IndexedPack& pack, const QJsonObject& project)
{
    const QJsonObject links = project["links"].toObject();
    pack.extraData.issuesUrl = readUrl(links, "issuesUrl");
    pack.extraData.sourceUrl = readUrl(links, "sourceUrl");
    pack.extraData.wikiUrl = readUrl(links, "wikiUrl");
    // An empty description leaves the flag alone, as it can't be told from one that was never
    // requested.
    if (!pack.extraData.body.isEmpty())
        pack.extraDataLoaded = true;
}

void loadBody(IndexedPack& pack, const QJsonObject& description)
{
    pack.extraData.body = Json::requireIsType<QString>(description, "data");
    // Here even an empty description counts as loaded, since the service has answered. If "data"
    // is missing, the line above throws and the flag keeps its value.
    pack.extraDataLoaded = true;
}

IndexedVersion loadIndexedPackVersion(const QJsonObject& file)
{
    IndexedVersion version;
    readGameVersions(version, Json::requireIsType<QJsonArray>(file, "gameVersions"));
    version.projectId = Json::requireIsType<int>(file, "modId");
    version.fileId = Json::requireIsType<int>(file, "id");
    version.date = Json::requireIsType<QString>(file, "fileDate");
    version.versionName = Json::requireIsType<QString>(file, "displayName");
    version.downloadUrl = file["downloadUrl"].toString();
    version.fileName = FS::RemoveInvalidFilenameChars(Json::requireIsType<QString>(file, "fileName"));
    // The range check protects the cast to the enum. A number outside 1 to `Alpha` leaves the
    // default type in place.
    if (const int type = Json::requireIsType<int>(file, "releaseType"); type > 0 && type <= IndexedVersionType::Alpha)
        version.versionType = IndexedVersionType::Type(type);
    readHash(version, file["hashes"].toArray());

    // A file without this list simply has no dependencies, but an entry without "modId" throws and
    // so rejects the whole file.
    for (const QJsonValue& value : file["dependencies"].toArray()) {
        const QJsonObject dependency = value.toObject();
        version.dependencies.append({.projectId = Json::requireIsType<int>(dependency, "modId"),
                                     .type = dependencyType(dependency["relationType"].toInt())});
    }
    return version;
}

void loadIndexedPackVersions(IndexedPack& pack, const QJsonArray& files)
{
    QList<IndexedVersion> versions;
    for (const QJsonValue& file : files) {
        try {
            versions.append(loadIndexedPackVersion(file.toObject()));
        } catch (const Json::JsonException& e) {
            qWarning() << "CurseForge sent an unreadable file:" << e.what() << file;
        }
    }
    sortNewestFirst(versions);
    pack.versions = versions;
    // This is set even if no file was readable, so an empty list also counts as loaded.
    pack.versionsLoaded = true;
}

void readMatches(const QJsonDocument& answer,
                 const std::function<bool(const QString& fingerprint, const QJsonObject& file)>& take)
{
    const QJsonArray matches = answer["data"]["exactMatches"].toArray();
    if (matches.isEmpty())
        qWarning() << "No matches found for fingerprint search!";
    for (const QJsonValue& match : matches) {
        const QJsonObject file = match["file"].toObject();
        try {
            // Fingerprints are unsigned 32-bit numbers, so one like 3000000000 would not fit into
            // an `int`. The decimal text has the same form as the Murmur2 result in `Hashing`.
            if (!take(QString::number(file["fileFingerprint"].toInteger()), file))
                qWarning() << "Invalid fingerprint from the API response.";
        } catch (const Json::JsonException& e) {
            qWarning() << "CurseForge sent an unreadable match:" << e.what() << match;
        }
    }
}

} // namespace FlameMod
