// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/FlameManifest.h"

#include "core/Json.h"

// Reads the manifest of a CurseForge pack and throws a `JsonException` if a needed value is
// missing or has the wrong type. The type and the version of the format are checked first, so that
// nothing else is read from an unknown one. Optional values get defaults, and `isLoaded` is set
// last, when all has been read.
Flame::Manifest Flame::loadManifest(const QString& filePath)
{
    const QJsonObject root = Json::requireObject(Json::requireDocument(filePath));
    Manifest manifest;
    manifest.type = Json::requireIsType<QString>(root, "manifestType");
    if (manifest.type != "minecraftModpack")
        throw Json::JsonException("Not a modpack manifest!");
    manifest.manifestVersion = Json::requireIsType<int>(root, "manifestVersion");
    if (manifest.manifestVersion != 1)
        throw Json::JsonException(QString("Unknown manifest version (%1)").arg(manifest.manifestVersion));

    const auto game = Json::requireIsType<QJsonObject>(root, "minecraft");
    manifest.gameVersion = Json::requireIsType<QString>(game, "version");
    manifest.libraries = game["libraries"].toString();
    for (const QJsonValue value : game["modLoaders"].toArray()) {
        const auto loader = Json::requireIsType<QJsonObject>(value);
        manifest.loaders.append({Json::requireIsType<QString>(loader, "id"), loader["primary"].toBool()});
    }
    manifest.recommendedRam = game["recommendedRam"].toInt();

    manifest.name = root["name"].toString("Unnamed");
    manifest.version = root["version"].toString();
    manifest.author = root["author"].toString("Anonymous");
    for (const QJsonValue value : root["files"].toArray()) {
        const auto object = Json::requireIsType<QJsonObject>(value);
        ManifestFile file;
        file.projectId = Json::requireIsType<int>(object, "projectID");
        file.fileId = Json::requireIsType<int>(object, "fileID");
        // A file counts as required unless the manifest says otherwise.
        file.isRequired = object["required"].toBool(true);
        // The key is the file id, so several files of one project can stand side by side.
        manifest.files.insert(file.fileId, file);
    }
    // The default applies to a missing entry. An empty text stays empty and means no overrides.
    manifest.overrides = root["overrides"].toString("overrides");
    manifest.isLoaded = true;
    return manifest;
}
