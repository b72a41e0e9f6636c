// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/BuildConfig.h"
#include "core/INIFile.h"
#include "formats/TomlText.h"
#include "resources/ModMetadata.h"

#include <QDebug>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

#include <toml++/toml.h>

namespace ModUtils {

namespace {

// Reads the metadata of Forge mods from JSON or TOML, and that of Forge itself from an INI text,
// into a ModDetails. The two mod readers first check and unwrap the document, then pass it to
// `parseLegacyMod` or `parseModsToml`. Both of these take the details from the first mod in the
// list and add just the ids of the others. Text that cannot be parsed gives empty details instead
// of an exception.
QString withScheme(const QString& address)
{
    const bool isWhole = address.isEmpty() || address.startsWith("http://") || address.startsWith("https://") ||
                         address.startsWith("ftp://");
    return isWhole ? address : "http://" + address;
}

/// Returns the value of the first key if it exists, even if it is invalid, else that of the second one.
QJsonValue eitherOf(const QJsonObject& object, const QString& key, const QString& otherKey)
{
    return object.contains(key) ? object[key] : object[otherKey];
}

/// Reads the ids from entries such as "required-after:Foo@[1.0,)".
QStringList parseLegacyDependencies(const QJsonArray& entries)
{
    QStringList ids;
    for (const QJsonValue& entry : entries) {
        QString id = entry.toString();
        if (id == "mod_MinecraftForge" || id == "Forge")
            continue;
        // Without a colon, `indexOf` gives -1 and `mid(0)` keeps the whole text.
        // "required-after:Foo@[1.0,)" becomes "Foo@[1.0,)" here and "Foo" in the next step.
        id = id.mid(id.indexOf(':') + 1);
        id = id.left(id.indexOf('@')); // the whole text when there is no "@"
        // Strips the same prefix as `parseLegacyMod` does from the mod's own id, so that the two
        // can match.
        ids << (id.startsWith("mod_") ? id.mid(4) : id);
    }
    return ids;
}

ModDetails parseLegacyMod(const QJsonArray& mods)
{
    // For an empty array, `first` gives an undefined value and thus an empty object, so the
    // details stay empty.
    const QJsonObject mod = mods.first().toObject();
    ModDetails details;
    details.mod_id = mod["modid"].toString();
    if (details.mod_id.startsWith("mod_"))
        details.mod_id.remove(0, 4);
    details.name = mod["name"].toString();
    if (details.name == "Example Mod") // left over from the template
        details.name.clear();
    details.version = mod["version"].toString();
    // Trimmed first, because a leading space would hide an existing scheme from `withScheme`.
    details.homepage = withScheme(mod["url"].toString().trimmed());
    details.description = mod["description"].toString();
    details.icon_file = mod["logoFile"].toString();

    QJsonArray authors = mod["authorList"].toArray();
    // Falls back even when "authorList" exists but is empty, unlike `eitherOf`, which goes by the
    // presence of the key.
    if (authors.isEmpty())
        authors = mod["authors"].toArray();
    for (const QJsonValue& author : authors)
        details.authors << author.toString();
    details.dependencies = parseLegacyDependencies(eitherOf(mod, "requiredMods", "dependencies").toArray());
    // Starts at 1, since the first mod's id is already in `mod_id`.
    for (qsizetype i = 1; i < mods.size(); ++i)
        details.other_ids << mods[i]["modid"].toString();
    return details;
}

/// Returns nothing unless the value is a string.
std::optional<QString> textOf(const toml::table& table, std::string_view key)
{
    const auto text = table[key].value_exact<std::string>();
    return text ? std::optional(QString::fromStdString(*text)) : std::nullopt;
}

/// Finds the array of dependencies, which may be in a table under the mod's id. Null when there is none.
const toml::array* dependencyList(const toml::table& document, const QString& modId)
{
    const toml::node* list = document.get("dependencies");
    // "dependencies" may be the array itself or a table with one array for each mod id. In the
    // second case, `list` moves down to the entry for this mod.
    if (const toml::table* lists = list ? list->as_table() : nullptr) {
        list = lists->get(modId.toStdString());
        // If no key matches the mod's id, the first list is used: for mod "a" and a sole key "b",
        // that of "b".
        if (!list && !lists->empty())
            list = &lists->begin()->second;
    }
    return list ? list->as_array() : nullptr;
}

QStringList requiredMods(const toml::array& entries)
{
    static const QStringList alwaysThere = {"", "forge", "neoforge", "minecraft"};
    QStringList ids;
    for (const toml::node& entry : entries) {
        const toml::table* const dependency = entry.as_table();
        const auto id = dependency ? textOf(*dependency, "modId") : std::nullopt;
        // An id exists only if the entry is a table, so `dependency` is not null after this line.
        if (!id || alwaysThere.contains(*id))
            continue;
        // Accepts both ways of marking a requirement, type = "required" and mandatory = true. An
        // absent key compares unequal, so an entry with neither is left out.
        if (textOf(*dependency, "type") == "required" || (*dependency)["mandatory"].value_exact<bool>() == true)
            ids << *id;
    }
    return ids;
}

ModDetails parseModsToml(const toml::table& document)
{
    const toml::array* const mods = document["mods"].as_array();
    if (!mods) {
        qWarning("Corrupted mods.toml? Couldn't find [[mods]] array!");
        return {};
    }
    // Must come before `front`, which needs at least one element.
    if (mods->empty()) {
        qWarning("Corrupted mods.toml? [[mods]] didn't have an element at index 0!");
        return {};
    }
    const toml::table* const mod = mods->front().as_table();
    if (!mod) {
        qWarning("Corrupted mods.toml? [[mods]] was not a table!");
        return {};
    }
    const auto own = [mod](std::string_view key) { return textOf(*mod, key).value_or(QString()); };
    // A text at the top of the document wins over the one in the first mod, even if it is empty.
    // The mod's own text is used only when the top has no string under that key.
    const auto shared = [&](std::string_view key) {
        const auto text = textOf(document, key);
        return text ? *text : own(key);
    };

    ModDetails details;
    details.mod_id = own("modId");
    details.version = own("version");
    details.name = own("displayName");
    details.description = own("description");
    details.homepage = withScheme(shared("displayURL"));
    details.issue_tracker = shared("issueTrackerURL");
    details.icon_file = shared("logoFile");
    if (const QString authors = shared("authors"); !authors.isEmpty())
        details.authors << authors;
    if (const QString license = shared("license"); !license.isEmpty())
        details.licenses << LicenseEntry(license);
    // Needs `mod_id` from above, as the dependencies may be stored under it.
    if (const toml::array* dependencies = dependencyList(document, details.mod_id))
        details.dependencies = requiredMods(*dependencies);
    // A further mod without a textual id adds an empty one.
    for (size_t i = 1; i < mods->size(); ++i)
        details.other_ids << QString::fromStdString(document["mods"][i]["modId"].value_or(std::string()));
    return details;
}

} // namespace

ModDetails ReadMCModInfo(const QByteArray& contents)
{
    const QJsonDocument document = QJsonDocument::fromJson(contents);
    // The list of mods may be the whole document or sit inside an object. Invalid JSON gives a
    // document that is neither, and so empty details.
    if (document.isArray())
        return parseLegacyMod(document.array());
    if (!document.isObject())
        return {};

    const QJsonObject root = document.object();
    const QJsonValue format = eitherOf(root, "modinfoversion", "modListVersion");
    // The version may be a number or a text: 2 and "2" both give 2. The default of -1 shows that
    // it is no number, and a missing version ends up as 0.
    int version = format.toInt(-1);
    if (version < 0)
        version = format.toString().toInt();
    // An unexpected version causes only a warning; the list is still read in the same way.
    if (version != 2) {
        qWarning().noquote() << QString("The value of 'modListVersion' is \"%1\" (expected \"2\")! "
                                        "The file may be corrupted.")
                                    .arg(version);
        qWarning("The contents of 'mcmod.info' are as follows:");
        qWarning() << contents;
    }
    return parseLegacyMod(eitherOf(root, "modlist", "modList").toArray());
}

ModDetails ReadMCModTOML(const QByteArray& contents)
{
    // Runs before the parser, so text that fails this check never reaches it.
    if (!isShallowToml(contents))
        return {};
    try {
        // The view refers to the bytes without copying them and carries their size, so no
        // terminating zero is needed.
        return parseModsToml(toml::parse(std::string_view(contents.data(), size_t(contents.size()))));
    } catch (const toml::parse_error&) {
        return {};
    }
}

ModDetails ReadForgeInfo(const QByteArray& contents)
{
    // These three fields are set before the file is loaded, so they are returned even if loading
    // fails.
    ModDetails details;
    details.name = "Minecraft Forge";
    details.mod_id = "Forge";
    details.homepage = BuildConfig.forgeForumURL;

    INIFile values;
    if (!values.loadFile(contents))
        return details;
    QStringList numbers;
    for (const char* part : {"major", "minor", "revision", "build"})
        numbers << values.get(QString("forge.%1.number").arg(part), "0").toString();
    details.version = numbers.join('.');
    return details;
}

} // namespace ModUtils
