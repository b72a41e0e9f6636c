// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/Packwiz.h"

#include "core/Exception.h"
#include "core/Version.h"
#include "formats/TomlText.h"

#include <QDebug>

#include <toml++/toml.h>

#include <algorithm>
#include <sstream>

using namespace ModPlatform;

namespace Packwiz::V1 {

namespace {

// Converts mod metadata between the Mod record and TOML text. For writing, toText first builds the
// provider's table and returns empty text if an id is missing; otherwise it builds the whole table
// and formats it with a check that it parses back unchanged. For reading, fromText refuses text
// with too many tables, parses the rest and lets fromTable fill the record. createModFormat and
// toIndexedVersion translate from and to the platform records. Game versions pass through
// ascendingVersions on both ways into a Mod, so equal sets give equal lists.
QStringList ascendingVersions(QStringList texts)
{
    texts.removeDuplicates();
    QList<Version> versions(texts.begin(), texts.end());
    // Versions with different texts can compare as equal. The text then breaks the tie, so that
    // the result doesn't depend on the order of the input.
    std::ranges::sort(versions, [](const Version& a, const Version& b) {
        const auto order = a <=> b;
        return order != 0 ? order < 0 : a.toString() < b.toString();
    });
    // The duplicates were removed before the versions were copied, so both lists have the same
    // length and the texts can be overwritten in place.
    std::ranges::transform(versions, texts.begin(), &Version::toString);
    return texts;
}

/// The table with the ids of project and file. Empty when one is missing.
toml::table providerTable(const Mod& mod)
{
    if (mod.provider == ResourceProvider::CurseForge) {
        // toInt() returns 0 for a null or non-numeric id, so 0 counts as missing here.
        const int fileId = mod.fileId.toInt();
        const int projectId = mod.projectId.toInt();
        return fileId && projectId ? toml::table{{"file-id", fileId}, {"project-id", projectId}} : toml::table();
    }
    const std::string version = mod.fileId.toString().toStdString();
    const std::string modId = mod.projectId.toString().toStdString();
    return !version.empty() && !modId.empty() ? toml::table{{"mod-id", modId}, {"version", version}} : toml::table();
}

toml::array dependencyTables(const QList<Dependency>& dependencies)
{
    toml::array tables;
    for (const Dependency& dependency : dependencies) {
        toml::table table{{"addonId", dependency.projectId.toString().toStdString()},
                          {"type", DependencyTypeUtils::toString(dependency.type).toStdString()}};
        // Without the key, optionalText() gives an empty version again, which stands for any
        // version.
        if (!dependency.version.isEmpty())
            table.insert("version", dependency.version.toStdString());
        tables.push_back(std::move(table));
    }
    return tables;
}

// The provider's table ends up in "update" under the provider's name, and readProvider()
// recognizes the provider by that key alone. A CurseForge file thus has the table
// update.curseforge with "file-id" and "project-id".
toml::table toTable(const Mod& mod, toml::table provider)
{
    toml::array loaders;
    for (const ModLoaderType loader : modLoaderTypesToList(mod.loaders))
        loaders.push_back(getModLoaderAsString(loader).toStdString());
    toml::array mcVersions;
    for (const QString& version : mod.mcVersions)
        mcVersions.push_back(version.toStdString());

    toml::table table{
        {"name", mod.name.toStdString()},
        {"filename", mod.filename.toStdString()},
        {"x-korvellauncher-loaders", std::move(loaders)},
        {"x-korvellauncher-mc-versions", std::move(mcVersions)},
        {"x-korvellauncher-release-type", mod.releaseType.toString().toStdString()},
        {"x-korvellauncher-version-number", mod.versionNumber.toStdString()},
        {"x-korvellauncher-dependencies", dependencyTables(mod.dependencies)},
        {"download", toml::table{{"mode", mod.mode.toStdString()},
                                 {"url", mod.url.toString().toStdString()},
                                 {"hash-format", mod.hashFormat.toStdString()},
                                 {"hash", mod.hash.toStdString()}}},
        {"update", toml::table{{ProviderCapabilities::name(mod.provider), std::move(provider)}}},
    };
    // NoSide has no text, so the key is left out. fromTable() reads a missing key as Both, so
    // NoSide doesn't survive a round trip.
    if (mod.side != Side::NoSide)
        table.insert("side", SideUtils::toString(mod.side).toStdString());
    return table;
}

// Tells whether the text reads back as exactly this table. The check for shallow TOML comes first,
// so the parser doesn't run on text that fails it. A parse error counts as a mismatch.
bool parsesTo(const std::string& text, const toml::table& table)
{
    try {
        return isShallowToml(QByteArray::fromStdString(text)) && toml::parse(text) == table;
    } catch (const toml::parse_error&) {
        return false;
    }
}

/// Formats the table. The library does not escape quotes in multi-line strings, so a project's title could add keys.
std::string formatTable(const toml::table& table)
{
    std::ostringstream stream;
    stream << table;
    // The default format is kept when it survives the round trip, which also covers names with
    // quotes that happen to do no harm.
    if (parsesTo(stream.str(), table))
        return stream.str();

    using toml::format_flags;
    // Without literal and multi-line strings, the formatter writes basic strings, in which quotes
    // and line breaks are escaped and stay part of the value.
    constexpr auto unescaped = format_flags::allow_literal_strings | format_flags::allow_multi_line_strings;
    std::ostringstream escaped;
    escaped << toml::toml_formatter(table, toml::toml_formatter::default_flags & ~unescaped);
    return escaped.str();
}

// A missing key and a value that is no string both give an empty text, so callers can't tell them
// apart.
QString optionalText(const toml::table& table, const char* key)
{
    return QString::fromStdString(table[key].value_or(std::string()));
}

// Gives the same result as optionalText(), but logs a missing key. A value of the wrong type isn't
// logged.
QString textProperty(const toml::table& table, const char* key)
{
    if (!table.contains(key))
        qDebug("Failed to read str property '%s' in mod metadata.", key);
    return optionalText(table, key);
}

// Returns 0 when the key is missing or its value doesn't fit an int. For the ids this means that
// providerTable() will treat them as missing when the record is written again.
int intProperty(const toml::table& table, const char* key)
{
    if (!table.contains(key))
        qDebug("Failed to read int property '%s' in mod metadata.", key);
    return table[key].value<int>().value_or(0);
}

QStringList textArray(const toml::table& table, const char* key)
{
    QStringList texts;
    // as_array() returns null for a missing key as well as for a value of another type. Both give
    // an empty list.
    if (const toml::array* array = table[key].as_array()) {
        for (const toml::node& node : *array)
            texts << QString::fromStdString(node.value_or(std::string()));
    }
    // Elements that are no strings were added as empty texts above. A null QString equals an empty
    // one, so this removes them all.
    texts.removeAll(QString());
    return texts;
}

QList<Dependency> dependenciesOf(const toml::table& record)
{
    QList<Dependency> dependencies;
    const toml::array* array = record["x-korvellauncher-dependencies"].as_array();
    if (!array)
        return {};
    for (const toml::node& node : *array) {
        // Entries that are no tables are skipped. A table without "type" is kept, with the type
        // UNKNOWN.
        if (const toml::table* table = node.as_table())
            dependencies << Dependency{.projectId = textProperty(*table, "addonId"),
                                       .type = DependencyTypeUtils::fromString(textProperty(*table, "type")),
                                       .version = optionalText(*table, "version")};
    }
    return dependencies;
}

// CurseForge is looked up first, so it wins when a file has tables for both providers. Returns
// false and leaves the record as it is when there is neither.
bool readProvider(const toml::table& update, Mod& mod)
{
    if (const toml::table* curseForge = update["curseforge"].as_table()) {
        mod.provider = ResourceProvider::CurseForge;
        mod.fileId = intProperty(*curseForge, "file-id");
        mod.projectId = intProperty(*curseForge, "project-id");
        return true;
    }
    if (const toml::table* modrinth = update["modrinth"].as_table()) {
        mod.provider = ResourceProvider::Modrinth;
        mod.projectId = textProperty(*modrinth, "mod-id");
        mod.fileId = textProperty(*modrinth, "version");
        return true;
    }
    return false;
}

Mod fromTable(const toml::table& record, const QString& slug)
{
    Mod mod;
    mod.slug = slug;
    mod.name = textProperty(record, "name");
    mod.filename = textProperty(record, "filename");
    mod.side = SideUtils::fromString(optionalText(record, "side"));
    // Each name adds its flag to the set, so the order of the loaders in the file is not kept.
    for (const QString& loader : textArray(record, "x-korvellauncher-loaders"))
        mod.loaders |= getModLoaderFromString(loader);
    mod.mcVersions = ascendingVersions(textArray(record, "x-korvellauncher-mc-versions"));
    mod.releaseType = IndexedVersionType::fromString(optionalText(record, "x-korvellauncher-release-type"));
    mod.versionNumber = optionalText(record, "x-korvellauncher-version-number");

    // Returned in place of the half-filled record when the origin can't be read. It has no slug
    // and no project id, so isValid() is false, but the caller still learns which file the
    // metadata names.
    Mod foreign;
    foreign.filename = mod.filename;
    const toml::table* download = record["download"].as_table();
    if (!download) {
        qCritical() << "No [download] section found on mod metadata!";
        return foreign;
    }
    mod.mode = textProperty(*download, "mode");
    mod.url = QUrl(textProperty(*download, "url"));
    mod.hashFormat = textProperty(*download, "hash-format");
    mod.hash = textProperty(*download, "hash");

    const toml::table* update = record["update"].as_table();
    if (!update) {
        qCritical() << "No [update] section found on mod metadata!";
        return foreign;
    }
    if (!readProvider(*update, mod)) {
        qCritical() << "No mod provider on mod metadata!";
        return foreign;
    }
    mod.dependencies = dependenciesOf(record);
    return mod;
}

} // namespace

// The side of the file takes precedence over that of the project: a version with NoSide in a
// project for Client is stored as Client. For CurseForge, the mode replaces the download URL,
// which is left empty even if the version has one.
Mod createModFormat(const IndexedPack& pack, const IndexedVersion& version)
{
    const bool isCurseForge = pack.provider == ResourceProvider::CurseForge;
    return {
        .slug = pack.slug,
        .name = pack.name,
        .filename = version.fileName,
        .side = version.side != Side::NoSide ? version.side : pack.side,
        .loaders = version.loaders,
        .mcVersions = ascendingVersions(version.gameVersions),
        .releaseType = version.versionType,
        .mode = isCurseForge ? "metadata:curseforge" : "url",
        .url = isCurseForge ? QUrl() : QUrl(version.downloadUrl),
        .hashFormat = version.hashType,
        .hash = version.hash,
        .provider = pack.provider,
        .fileId = version.fileId,
        .projectId = pack.projectId,
        .versionNumber = versionNumberOrName(version),
        .dependencies = version.dependencies,
    };
}

QByteArray toText(const Mod& mod)
{
    toml::table provider = providerTable(mod);
    return provider.empty() ? QByteArray() : QByteArray::fromStdString(formatTable(toTable(mod, std::move(provider))));
}

Mod fromText(const QByteArray& text, const QString& slug)
{
    // Has to run before the parser, as in parsesTo(). Callers must expect two kinds of exceptions:
    // this one, and toml::parse_error for invalid TOML.
    if (!isShallowToml(text))
        throw Exception("Too many tables");
    return fromTable(toml::parse(text.toStdString()), slug);
}

// The version's name, download URL and date stay empty. The version number may really be a name,
// because createModFormat() stores the name when there is no number.
IndexedVersion toIndexedVersion(const Mod& mod)
{
    IndexedVersion version;
    version.projectId = mod.projectId;
    version.fileId = mod.fileId;
    version.versionNumber = mod.versionNumber;
    version.versionType = mod.releaseType;
    version.gameVersions = mod.mcVersions;
    version.fileName = mod.filename;
    version.loaders = mod.loaders;
    version.hashType = mod.hashFormat;
    version.hash = mod.hash;
    version.dependencies = mod.dependencies;
    return version;
}

} // namespace Packwiz::V1
