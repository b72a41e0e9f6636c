// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/FtbRecords.h"

#include "core/Json.h"

#include <QRegularExpression>

namespace FTB {

namespace {

/// Members that have to be there: `{.id = members["id"]}` reads one as the type that it goes into.
class RequiredMembers
{
public:
    explicit RequiredMembers(const QJsonObject& json) : m_json(json) {}

    struct Member
    {
        const QJsonObject& json;
        const char* const key;

        template <typename T>
        operator T() const
        {
            return Json::requireIsType<T>(json, key);
        }
        operator qint64() const { return Json::requireIsType<int>(json, key); }
    };

    Member operator[](const char* key) const { return {m_json, key}; }

    template <typename Record>
    QList<Record> list(const char* key, Record (*read)(const QJsonObject&)) const
    {
        QList<Record> records;
        for (const QJsonValue& element : Json::requireIsType<QJsonArray>(m_json, key))
            records.append(read(Json::requireIsType<QJsonObject>(element)));
        return records;
    }

private:
    const QJsonObject& m_json;
};

PackArt readArt(const QJsonObject& json)
{
    const RequiredMembers art(json);
    return {.id = art["id"],
            .url = art["url"],
            .type = art["type"],
            .width = art["width"],
            .height = art["height"],
            .compressed = art["compressed"],
            .sha1 = art["sha1"],
            .size = json["size"].toInt(),
            .updated = art["updated"]};
}

PackAuthor readAuthor(const QJsonObject& json)
{
    const RequiredMembers author(json);
    return {.id = author["id"],
            .name = author["name"],
            .type = author["type"],
            .website = author["website"],
            .updated = author["updated"]};
}

VersionSpecs readSpecs(const QJsonObject& json)
{
    const RequiredMembers specs(json);
    return {.id = specs["id"], .minimum = specs["minimum"], .recommended = specs["recommended"]};
}

VersionSummary readSummary(const QJsonObject& json)
{
    const RequiredMembers version(json);
    return {.id = version["id"],
            .name = version["name"],
            .type = version["type"],
            .updated = version["updated"],
            .specs = readSpecs(version["specs"])};
}

PackTag readTag(const QJsonObject& json)
{
    const RequiredMembers tag(json);
    return {.id = tag["id"], .name = tag["name"]};
}

PackTarget readTarget(const QJsonObject& json)
{
    const RequiredMembers target(json);
    return {.id = target["id"],
            .name = target["name"],
            .type = target["type"],
            .version = target["version"],
            .updated = target["updated"]};
}

PackFile readFile(const QJsonObject& json)
{
    const RequiredMembers file(json);
    const QJsonValue curseforge = json["curseforge"];
    return {.id = file["id"],
            .type = file["type"],
            .path = file["path"],
            .name = file["name"],
            .version = file["version"],
            .url = json["url"].toString(),
            .sha1 = file["sha1"],
            .size = json["size"].toInt(),
            .clientonly = file["clientonly"],
            .serveronly = file["serveronly"],
            .optional = file["optional"],
            .updated = file["updated"],
            .curseforge = {.project = curseforge["project"].toInt(), .file = curseforge["file"].toInt()}};
}

QString logoNameOf(const QString& packName)
{
    static const QRegularExpression others("[^A-Za-z0-9]");
    return QString(packName).remove(others).toLower() + ".png";
}

} // namespace

Modpack loadModpack(const QJsonObject& json)
{
    const RequiredMembers pack(json);
    return {.id = pack["id"],
            .name = pack["name"],
            .synopsis = pack["synopsis"],
            .description = pack["description"],
            .type = pack["type"],
            .featured = pack["featured"],
            .installs = pack["installs"],
            .plays = pack["plays"],
            .updated = pack["updated"],
            .refreshed = json["refreshed"].toInt(),
            .art = pack.list("art", &readArt),
            .authors = pack.list("authors", &readAuthor),
            .versions = pack.list("versions", &readSummary),
            .tags = pack.list("tags", &readTag),
            .logoName = logoNameOf(pack["name"])};
}

Version loadVersion(const QJsonObject& json)
{
    const RequiredMembers version(json);
    return {.id = version["id"],
            .parent = version["parent"],
            .name = version["name"],
            .type = version["type"],
            .installs = version["installs"],
            .plays = version["plays"],
            .updated = version["updated"],
            .refreshed = json["refreshed"].toInt(),
            .specs = readSpecs(version["specs"]),
            .targets = version.list("targets", &readTarget),
            .files = version.list("files", &readFile)};
}

} // namespace FTB
