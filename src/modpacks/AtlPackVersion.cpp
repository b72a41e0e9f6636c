// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/AtlPackVersion.h"

#include "core/Json.h"

namespace ATLauncher {

namespace {

// Converts the JSON description of a pack version into a `PackVersion`. `loadVersion` drives the
// other functions: it reads the scalar fields itself and passes each array of objects to
// `loadList`, which calls one loader per element. Required fields throw when they are missing or
// have the wrong type, and that ends the whole load. Texts that name a kind or type go through
// lookup tables, where an unknown text becomes `Unknown` instead of an error.
DownloadKind toDownloadKind(const QString& text)
{
    static const QHash<QString, DownloadKind> kinds = {
        {"server", DownloadKind::Server}, {"browser", DownloadKind::Browser}, {"direct", DownloadKind::Direct}};
    return kinds.value(text, DownloadKind::Unknown);
}

ModType toModType(const QString& text)
{
    // Keys are matched exactly, including case, so "Mods" would give `Unknown`. Both spellings,
    // "dependency" and "depandency", lead to the same type.
    static const QHash<QString, ModType> types = {
        {"root", ModType::Root},
        {"forge", ModType::Forge},
        {"jar", ModType::Jar},
        {"mods", ModType::Mods},
        {"flan", ModType::Flan},
        {"dependency", ModType::Dependency},
        {"depandency", ModType::Dependency},
        {"ic2lib", ModType::Ic2Lib},
        {"denlib", ModType::DenLib},
        {"coremods", ModType::Coremods},
        {"mcpc", ModType::Mcpc},
        {"plugins", ModType::Plugins},
        {"extract", ModType::Extract},
        {"decomp", ModType::Decomp},
        {"texturepack", ModType::TexturePack},
        {"resourcepack", ModType::ResourcePack},
        {"shaderpack", ModType::ShaderPack},
        {"texturepackextract", ModType::TexturePackExtract},
        {"resourcepackextract", ModType::ResourcePackExtract},
        {"millenaire", ModType::Millenaire},
    };
    return types.value(text, ModType::Unknown);
}

/// Returns an empty object when there is none.
QJsonObject optionalObject(const QJsonObject& parent, const QString& key)
{
    // Only a missing key counts as absent. A key that is present goes through the strict read, so
    // a value of the wrong type is not mistaken for an empty section.
    return parent.contains(key) ? Json::requireIsType<QJsonObject>(parent, key) : QJsonObject();
}

// `Record` is deduced from the loader that is passed in. The list keeps the order of the array and
// is empty when the key is missing. One invalid element makes the whole call throw, so no partial
// list is returned.
template <typename Record>
QList<Record> loadList(const QJsonObject& parent, const QString& key, Record (*load)(const QJsonObject&))
{
    QList<Record> list;
    if (parent.contains(key)) {
        for (const QJsonValue value : Json::requireIsType<QJsonArray>(parent, key))
            list += load(Json::requireIsType<QJsonObject>(value));
    }
    return list;
}

VersionLibrary loadLibrary(const QJsonObject& object)
{
    VersionLibrary library;
    library.url = Json::requireIsType<QString>(object, "url");
    library.file = Json::requireIsType<QString>(object, "file");
    library.md5 = Json::requireIsType<QString>(object, "md5");
    library.downloadText = Json::requireIsType<QString>(object, "download");
    // The text is kept beside the enum, so a value that becomes `Unknown` can still be reported.
    library.download = toDownloadKind(library.downloadText);
    library.server = object["server"].toString();
    return library;
}

VersionMod loadMod(const QJsonObject& object)
{
    VersionMod mod;
    mod.name = Json::requireIsType<QString>(object, "name");
    mod.version = Json::requireIsType<QString>(object, "version");
    mod.url = Json::requireIsType<QString>(object, "url");
    mod.file = Json::requireIsType<QString>(object, "file");
    mod.md5 = object["md5"].toString();
    mod.downloadText = Json::requireIsType<QString>(object, "download");
    mod.download = toDownloadKind(mod.downloadText);
    mod.typeText = Json::requireIsType<QString>(object, "type");
    // Forge listed as a plain jar is treated as type "forge". This has to happen before the lookup
    // below, so that `typeText` and `type` agree.
    if (mod.name == "Minecraft Forge" && mod.typeText == "jar")
        mod.typeText = "forge";
    mod.type = toModType(mod.typeText);

    // Without this key `extractTo` keeps its default, `Root`, which is also a valid target. Only
    // the empty `extractToText` tells the two cases apart.
    if (object.contains("extractTo")) {
        mod.extractToText = Json::requireIsType<QString>(object, "extractTo");
        mod.extractTo = toModType(mod.extractToText);
        // "%s%" stands for a path separator: "config%s%shared" becomes "config/shared".
        mod.extractFolder = object["extractFolder"].toString().replace("%s%", "/");
    }
    // Once a "decompType" is given, "decompFile" is required as well.
    if (object.contains("decompType")) {
        mod.decompTypeText = Json::requireIsType<QString>(object, "decompType");
        mod.decompType = toModType(mod.decompTypeText);
        mod.decompFile = Json::requireIsType<QString>(object, "decompFile");
    }

    mod.description = object["description"].toString();
    mod.optional = object["optional"].toBool();
    mod.recommended = object["recommended"].toBool();
    mod.selected = object["selected"].toBool();
    mod.hidden = object["hidden"].toBool();
    mod.library = object["library"].toBool();
    mod.group = object["group"].toString();
    if (object.contains("depends")) {
        for (const QJsonValue name : Json::requireIsType<QJsonArray>(object, "depends"))
            mod.depends += Json::requireIsType<QString>(name);
    }
    mod.colour = object["colour"].toString();
    mod.warning = object["warning"].toString();
    mod.client = object["client"].toBool();
    return mod;
}

// A missing section, or one that is not an object, gives an empty map. Inside an existing section
// every value must be a string, otherwise this throws.
QMap<QString, QString> loadTextMap(const QJsonValue& value, const QString& what)
{
    const QJsonObject object = value.toObject();
    QMap<QString, QString> texts;
    for (auto text = object.begin(); text != object.end(); ++text)
        texts.insert(text.key(), Json::requireIsType<QString>(*text, what));
    return texts;
}

PathEntry loadPathEntry(const QJsonObject& object)
{
    const auto base = Json::requireIsType<QString>(object, "base");
    return {base, Json::requireIsType<QString>(object, "target")};
}

// The object and both of its arrays are optional, so a missing section gives two empty lists. Each
// entry that exists needs both "base" and "target".
PathList loadPathList(const QJsonValue& value)
{
    const QJsonObject object = value.toObject();
    const QList<PathEntry> files = loadList(object, "files", &loadPathEntry);
    return {files, loadList(object, "folders", &loadPathEntry)};
}

} // namespace

PackVersion loadVersion(const QJsonObject& document)
{
    PackVersion version;
    version.version = Json::requireIsType<QString>(document, "version");
    version.minecraft = Json::requireIsType<QString>(document, "minecraft");
    version.noConfigs = document["noConfigs"].toBool();

    // When the section is missing, the lookups in the empty object give empty strings.
    const QJsonObject mainClass = optionalObject(document, "mainClass");
    version.mainClass = {mainClass["mainClass"].toString(), mainClass["depends"].toString()};
    const QJsonObject arguments = optionalObject(document, "extraArguments");
    version.extraArguments = {arguments["arguments"].toString(), arguments["depends"].toString()};

    // The loader is optional, but if it is present its "type" and "metadata" are required.
    if (document.contains("loader")) {
        const auto loader = Json::requireIsType<QJsonObject>(document, "loader");
        version.loader.type = Json::requireIsType<QString>(loader, "type");
        version.loader.choose = loader["choose"].toBool();
        const auto metadata = Json::requireIsType<QJsonObject>(loader, "metadata");
        version.loader.latest = metadata["latest"].toBool();
        version.loader.recommended = metadata["recommended"].toBool();
        // The key that holds the version depends on the loader: "version" for Forge and NeoForge,
        // "loader" for Fabric. With other types the version stays empty, and this is not an error.
        if (version.loader.type == "forge" || version.loader.type == "neoforge")
            version.loader.version = metadata["version"].toString();
        else if (version.loader.type == "fabric")
            version.loader.version = metadata["loader"].toString();
    }

    version.libraries = loadList(document, "libraries", &loadLibrary);
    version.mods = loadList(document, "mods", &loadMod);
    // This section is read regardless of `noConfigs`. Without it the size stays 0 and the checksum
    // empty.
    if (document.contains("configs")) {
        const auto configs = Json::requireIsType<QJsonObject>(document, "configs");
        version.configs.filesize = Json::requireIsType<int>(configs, "filesize");
        version.configs.sha1 = Json::requireIsType<QString>(configs, "sha1");
    }

    // Indexing a const object yields an undefined value for a missing key, which `toObject` turns
    // into an empty object. That makes all the sections from here on optional.
    version.colours = loadTextMap(document["colours"], "colour");
    version.warnings = loadTextMap(document["warnings"], "warning");
    const QJsonObject messages = document["messages"].toObject();
    version.messages = {messages["install"].toString(), messages["update"].toString()};
    version.keeps = loadPathList(document["keeps"]);
    version.deletes = loadPathList(document["deletes"]);
    return version;
}

} // namespace ATLauncher
