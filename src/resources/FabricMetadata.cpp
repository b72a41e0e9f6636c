// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/Json.h"
#include "formats/CssMetadata.h"
#include "resources/ModMetadata.h"

#include <QDebug>

namespace ModUtils {

namespace {

// Fills a ModDetails from four kinds of mod metadata, three in JSON and one in a CSS-like format.
// The Fabric and Quilt readers share the helpers for licenses, icons and ids, which accept the
// several shapes such a value may take. Most values of a wrong type simply become empty. The Quilt
// reader is stricter: some of its fields must have the right type, and a failure ends the reading
// with a warning but keeps what was read before.
LicenseEntry licenseOf(const QJsonObject& object)
{
    LicenseEntry license;
    license.name = object["name"].toString();
    license.id = object["id"].toString();
    license.url = object["url"].toString();
    license.description = object["description"].toString();
    return license;
}

/// Reads a string, an object, or an array of both.
QList<LicenseEntry> licensesOf(const QJsonValue& value)
{
    QList<LicenseEntry> licenses;
    // A single value is wrapped in an array, so that one loop serves both shapes. A missing
    // license becomes one entry that is neither string nor object, which leaves the list empty.
    for (const QJsonValue& license : value.isArray() ? value.toArray() : QJsonArray{value}) {
        if (license.isString())
            licenses << LicenseEntry(license.toString());
        else if (license.isObject())
            licenses << licenseOf(license.toObject());
    }
    return licenses;
}

/// Reads a single path, or the one for the largest width ("64" or "64x64").
QString iconOf(const QJsonValue& value)
{
    if (!value.isObject())
        return value.toString();
    const QJsonObject icons = value.toObject();
    // Starting with the first entry gives an icon even when no key begins with a positive number.
    QJsonValue widest = icons.isEmpty() ? QJsonValue() : *icons.begin();
    int largestWidth = 0;
    for (auto icon = icons.begin(); icon != icons.end(); ++icon) {
        // The widths are compared as numbers, because the keys are sorted as text, where "128"
        // comes before "32". A key that is not a number counts as 0 and never replaces the current
        // choice.
        const int width = icon.key().section('x', 0, 0).toInt();
        if (width > largestWidth) {
            largestWidth = width;
            widest = *icon;
        }
    }
    return widest.toString();
}

/// Reads an array of ids, or of objects with an id.
QStringList idsOf(const QJsonValue& value)
{
    QStringList ids;
    // A value that is not an array gives no ids. An entry without a textual id still adds an empty
    // one.
    for (const QJsonValue& id : value.toArray())
        ids << (id.isObject() ? id["id"] : id).toString();
    return ids;
}

// Writes into the caller's object rather than returning one, so that the fields set before an
// exception are kept. For example, a missing version still leaves the id.
void readQuilt(const QJsonDocument& document, ModDetails& details)
{
    const QJsonObject root = Json::requireObject(document, "quilt.mod.json");
    // Any other schema, or none, leaves the details empty without a warning.
    if (root["schema_version"].toInt() != 1)
        return;
    const auto mod = Json::requireIsType<QJsonObject>(root["quilt_loader"], "Quilt mod info");
    details.mod_id = Json::requireIsType<QString>(mod["id"], "Mod ID");
    details.version = Json::requireIsType<QString>(mod["version"], "Mod version");

    const QJsonObject metadata = mod["metadata"].toObject();
    details.name = metadata["name"].toString(details.mod_id);
    details.description = metadata["description"].toString();
    // The contributors are an object with the names as keys; the values are not used.
    details.authors = metadata["contributors"].toObject().keys();

    const QJsonObject contact = metadata["contact"].toObject();
    // The homepage may be absent, but one that is not a string throws, and then the licenses, icon
    // and ids below stay empty too.
    if (contact.contains("homepage"))
        details.homepage = Json::requireIsType<QString>(contact["homepage"]);
    if (contact.contains("issues"))
        details.issue_tracker = Json::requireIsType<QString>(contact["issues"]);
    details.licenses = licensesOf(metadata["license"]);
    details.icon_file = iconOf(metadata["icon"]);
    details.provided_ids = idsOf(mod["provides"]);

    for (const QJsonValue& dependency : mod["depends"].toArray()) {
        // Keeps plain ids and objects that are not marked optional. Entries of other types, such
        // as nested arrays, are skipped.
        if (!dependency.isString() && (!dependency.isObject() || dependency["optional"].toBool()))
            continue;
        const QString id = dependency.isObject() ? dependency["id"].toString() : dependency.toString();
        if (id != "minecraft" && !id.startsWith("quilt_"))
            details.dependencies << id;
    }
}

} // namespace

ModDetails ReadFabricModInfo(const QByteArray& contents)
{
    // Invalid JSON gives an empty object, so every field stays empty and the schema check below
    // returns early.
    const QJsonObject mod = QJsonDocument::fromJson(contents).object();
    ModDetails details;
    details.mod_id = mod["id"].toString();
    details.version = mod["version"].toString();
    // The id replaces the name only when the key is absent; a name that is not a string gives an
    // empty text.
    details.name = mod.contains("name") ? mod["name"].toString() : details.mod_id;
    details.description = mod["description"].toString();
    // A missing schema version reads as 0, so such a file yields only the four fields above.
    if (mod["schemaVersion"].toInt() <= 0)
        return details;

    for (const QJsonValue& author : mod["authors"].toArray())
        details.authors << (author.isObject() ? author["name"] : author).toString();
    details.homepage = mod["contact"]["homepage"].toString();
    details.issue_tracker = mod["contact"]["issues"].toString();
    details.licenses = licensesOf(mod["license"]);
    details.icon_file = iconOf(mod["icon"]);
    details.provided_ids = idsOf(mod["provides"]);

    for (const QString& id : mod["depends"].toObject().keys()) {
        // Drops ids such as "fabric-rendering-v1", but keeps "fabric-api" and
        // "fabric-language-kotlin". The loader's id has no hyphen after "fabric", so it needs its
        // own test below.
        const bool isModuleOfApi = id.startsWith("fabric-") && id != "fabric-api" && !id.startsWith("fabric-language-");
        if (id != "fabricloader" && id != "minecraft" && !isModuleOfApi)
            details.dependencies << id;
    }
    return details;
}

ModDetails ReadQuiltModInfo(const QByteArray& contents)
{
    // Declared outside the try block, so that the partly filled details can be returned after an
    // exception.
    ModDetails details;
    try {
        readQuilt(QJsonDocument::fromJson(contents), details);
    } catch (const Exception& error) {
        qWarning() << "Unable to parse mod info:" << error.what();
    }
    return details;
}

ModDetails ReadLiteModInfo(const QByteArray& contents)
{
    const QJsonObject mod = QJsonDocument::fromJson(contents).object();
    ModDetails details;
    details.name = mod["name"].toString();
    // No separate id is read from this format, so the name doubles as the id.
    details.mod_id = details.name;
    details.version = mod[mod.contains("version") ? "version" : "revision"].toString();
    details.mc_version = mod["mcversion"].toString();
    if (const QString author = mod["author"].toString(); !author.isEmpty())
        details.authors << author;
    details.description = mod["description"].toString();
    details.homepage = mod["url"].toString();
    return details;
}

ModDetails ReadNilModInfo(const QByteArray& contents, const QString& fileName)
{
    const QDCSS sheet(QString::fromUtf8(contents));
    ModDetails details;
    // The id comes from the file name and not from the sheet: "foo.nilmod.css" gives "foo".
    details.mod_id = QString(fileName).remove(".nilmod.css");
    details.name = sheet.get("@nilmod.name").value_or(QString());
    details.description = sheet.get("@nilmod.description").value_or(QString());
    details.version = sheet.get("@nilmod.version").value_or("?");
    // The authors stay one entry, even if the text names several.
    if (const auto authors = sheet.get("@nilmod.authors"))
        details.authors << *authors;
    return details;
}

} // namespace ModUtils
