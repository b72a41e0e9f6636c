// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/FtbRecords.h"

#include "core/Json.h"

#include <QRegularExpression>

namespace FTB {

namespace {

// Turns the JSON answers of the FTB service into plain records. `loadModpack()` and
// `loadVersion()` are the entry points; they read nested objects with the small readers, and
// arrays through this template, which applies one of those readers to each element. Required
// values are checked for presence and type, and a mismatch throws, so one bad element rejects the
// whole answer rather than giving a partial record. Values read with a plain `toInt()` or
// `toString()` are optional and fall back to 0 or an empty string. No state is kept between calls.
template <typename Record>
QList<Record> readList(const QJsonObject& json, const char* key, Record (*read)(const QJsonObject&))
{
    QList<Record> records;
    for (const QJsonValue element : Json::requireIsType<QJsonArray>(json, key))
        records += read(Json::requireIsType<QJsonObject>(element));
    return records;
}

PackArt readArt(const QJsonObject& json)
{
    // The initializers must stay in the order in which the header declares the fields, as C++
    // requires. `size` is optional, and `toInt()` also gives 0 for a number that does not fit:
    // 3000000000 becomes 0.
    return {.id = Json::requireIsType<int>(json, "id"),
            .url = Json::requireIsType<QString>(json, "url"),
            .type = Json::requireIsType<QString>(json, "type"),
            .width = Json::requireIsType<int>(json, "width"),
            .height = Json::requireIsType<int>(json, "height"),
            .compressed = Json::requireIsType<bool>(json, "compressed"),
            .sha1 = Json::requireIsType<QString>(json, "sha1"),
            .size = json["size"].toInt(),
            .updated = Json::requireIsType<int>(json, "updated")};
}

PackAuthor readAuthor(const QJsonObject& json)
{
    // Every key is required, `website` too: an author without one must have an empty string, as a
    // missing key would reject the whole pack.
    return {.id = Json::requireIsType<int>(json, "id"),
            .name = Json::requireIsType<QString>(json, "name"),
            .type = Json::requireIsType<QString>(json, "type"),
            .website = Json::requireIsType<QString>(json, "website"),
            .updated = Json::requireIsType<int>(json, "updated")};
}

VersionSpecs readSpecs(const QJsonObject& json)
{
    return {.id = Json::requireIsType<int>(json, "id"),
            .minimum = Json::requireIsType<int>(json, "minimum"),
            .recommended = Json::requireIsType<int>(json, "recommended")};
}

VersionSummary readSummary(const QJsonObject& json)
{
    // `name` is what the installer compares with the chosen version, and `id` is what it puts into
    // the address of the manifest. The specs are required here, so a version without them rejects
    // the pack.
    return {.id = Json::requireIsType<int>(json, "id"),
            .name = Json::requireIsType<QString>(json, "name"),
            .type = Json::requireIsType<QString>(json, "type"),
            .updated = Json::requireIsType<int>(json, "updated"),
            .specs = readSpecs(Json::requireIsType<QJsonObject>(json, "specs"))};
}

PackTag readTag(const QJsonObject& json)
{
    return {.id = Json::requireIsType<int>(json, "id"), .name = Json::requireIsType<QString>(json, "name")};
}

PackTarget readTarget(const QJsonObject& json)
{
    // `type` and `name` are kept exactly as sent. The installer compares them with "game",
    // "minecraft" and "modloader", so their case matters.
    return {.id = Json::requireIsType<int>(json, "id"),
            .name = Json::requireIsType<QString>(json, "name"),
            .type = Json::requireIsType<QString>(json, "type"),
            .version = Json::requireIsType<QString>(json, "version"),
            .updated = Json::requireIsType<int>(json, "updated")};
}

PackFile readFile(const QJsonObject& json)
{
    // May be missing. Indexing a value that is not an object gives an undefined value, so both ids
    // then become 0, which the installer treats as no ids at all.
    const QJsonValue curseforge = json["curseforge"];
    // `url` is optional as well: an empty one makes the installer ask CurseForge, unless the file
    // is for servers only. `sha1` must be present but may be empty, and then the download is not
    // verified.
    return {.id = Json::requireIsType<int>(json, "id"),
            .type = Json::requireIsType<QString>(json, "type"),
            .path = Json::requireIsType<QString>(json, "path"),
            .name = Json::requireIsType<QString>(json, "name"),
            .version = Json::requireIsType<QString>(json, "version"),
            .url = json["url"].toString(),
            .sha1 = Json::requireIsType<QString>(json, "sha1"),
            .size = json["size"].toInt(),
            .clientonly = Json::requireIsType<bool>(json, "clientonly"),
            .serveronly = Json::requireIsType<bool>(json, "serveronly"),
            .optional = Json::requireIsType<bool>(json, "optional"),
            .updated = Json::requireIsType<int>(json, "updated"),
            .curseforge = {.project = curseforge["project"].toInt(), .file = curseforge["file"].toInt()}};
}

QString logoNameOf(const QString& packName)
{
    // Keeps only ASCII letters and digits: "My Pack 2!" becomes "mypack2.png". Names that differ
    // just in case, spaces or punctuation share a logo name, and a name without any such character
    // gives ".png".
    static const QRegularExpression others("[^A-Za-z0-9]");
    return QString(packName).remove(others).toLower() + ".png";
}

} // namespace

Modpack loadModpack(const QJsonObject& json)
{
    // The four lists must be present but may be empty. `refreshed` is optional and becomes 0.
    // `logoName` is not in the answer, but is derived from the name.
    return {.id = Json::requireIsType<int>(json, "id"),
            .name = Json::requireIsType<QString>(json, "name"),
            .synopsis = Json::requireIsType<QString>(json, "synopsis"),
            .description = Json::requireIsType<QString>(json, "description"),
            .type = Json::requireIsType<QString>(json, "type"),
            .featured = Json::requireIsType<bool>(json, "featured"),
            .installs = Json::requireIsType<int>(json, "installs"),
            .plays = Json::requireIsType<int>(json, "plays"),
            .updated = Json::requireIsType<int>(json, "updated"),
            .refreshed = json["refreshed"].toInt(),
            .art = readList(json, "art", &readArt),
            .authors = readList(json, "authors", &readAuthor),
            .versions = readList(json, "versions", &readSummary),
            .tags = readList(json, "tags", &readTag),
            .logoName = logoNameOf(Json::requireIsType<QString>(json, "name"))};
}

Version loadVersion(const QJsonObject& json)
{
    // The targets give the game and loader versions, and the files are what gets downloaded, so
    // both lists are required. An empty list is accepted and gives a version without components or
    // files to install. `refreshed` may be missing, as in `loadModpack()`.
    return {.id = Json::requireIsType<int>(json, "id"),
            .parent = Json::requireIsType<int>(json, "parent"),
            .name = Json::requireIsType<QString>(json, "name"),
            .type = Json::requireIsType<QString>(json, "type"),
            .installs = Json::requireIsType<int>(json, "installs"),
            .plays = Json::requireIsType<int>(json, "plays"),
            .updated = Json::requireIsType<int>(json, "updated"),
            .refreshed = json["refreshed"].toInt(),
            .specs = readSpecs(Json::requireIsType<QJsonObject>(json, "specs")),
            .targets = readList(json, "targets", &readTarget),
            .files = readList(json, "files", &readFile)};
}

} // namespace FTB
