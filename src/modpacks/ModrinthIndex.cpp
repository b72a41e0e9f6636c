// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/ModrinthIndex.h"

#include "core/FileSystem.h"
#include "core/Json.h"
#include "modpacks/PackLoaders.h"

#include <QCoreApplication>
#include <QDebug>

namespace {

// Turns the JSON index of a Modrinth pack into a `ModrinthIndex`. `load` checks the format version
// and the game first, then reads the files and the dependencies. Missing or mistyped required
// values, unknown loaders and files with only malformed URLs raise an exception, so callers never
// get a partly filled index. Paths are only normalised here; whether they stay in the game folder
// is for the caller to check.
constexpr char indexName[] = "modrinth.index.json";

QList<QUrl> readDownloads(const QJsonArray& addresses, const QString& path)
{
    QList<QUrl> valid;
    for (const QJsonValue& address : addresses) {
        // A value that is not a string becomes an empty text, which is not a valid URL, so it is
        // skipped like a malformed address.
        const QUrl url(address.toString());
        if (url.isValid())
            valid += url;
        else
            qDebug().noquote()
                << QString("Download URL (%1) for %2 is not a correctly formatted URL").arg(address.toString(), path);
    }
    // One valid URL is enough. An empty list does not throw here either;
    // `ModrinthCreationTask::createDownloads` reports it.
    if (valid.isEmpty() && !addresses.isEmpty())
        throw Json::JsonException(
            QCoreApplication::translate("ModrinthCreationTask", "Download URL for %1 is not a correctly formatted URL")
                .arg(path));
    return valid;
}

ModrinthIndex::File readIndexedFile(const QJsonObject& entry, bool isOptional)
{
    ModrinthIndex::File file;
    // Backslashes become slashes first, so "mods\a.jar" is stored as "mods/a.jar" and later tests
    // for "mods/" work on it.
    file.path = FS::RemoveInvalidPathChars(Json::requireIsType<QString>(entry, "path").replace('\\', '/'));
    const auto hashes = Json::requireIsType<QJsonObject>(entry, "hashes");
    // Stored as bytes, so "AB" and "ab" in two indexes compare as equal.
    file.hash = QByteArray::fromHex(Json::requireIsType<QString>(hashes, "sha512").toLatin1());
    file.downloads = readDownloads(entry["downloads"].toArray(), file.path);
    file.isOptional = isOptional;
    return file;
}

QList<ModrinthIndex::File> readIndexedFiles(const QJsonArray& entries)
{
    QList<ModrinthIndex::File> files;
    QList<ModrinthIndex::File> optional;
    for (const QJsonValue& value : entries) {
        const auto entry = Json::requireIsType<QJsonObject>(value);
        const QJsonObject environment = entry["env"].toObject();
        // Without an "env" object the file is required. If there is one but it has no "client"
        // text, the file counts as unsupported and is skipped. Any word other than "unsupported"
        // and "optional" means required.
        const QString need = environment.isEmpty() ? "required" : environment["client"].toString("unsupported");
        if (need == "unsupported")
            continue;
        const bool isOptional = need == "optional";
        (isOptional ? optional : files) += readIndexedFile(entry, isOptional);
    }
    return files + optional;
}

void readDependencies(ModrinthIndex& index, const QJsonObject& dependencies)
{
    for (const QString& key : dependencies.keys()) {
        if (key == "minecraft") {
            index.gameVersion = Json::requireIsType<QString>(dependencies, key, "Minecraft version");
            continue;
        }
        const auto* const loader = std::find_if(std::begin(packLoaders), std::end(packLoaders),
                                                [&key](const PackLoader& it) { return key == it.modrinthKey; });
        // An unknown key is an error, because the pack would otherwise be installed without
        // something it depends on.
        if (loader == std::end(packLoaders))
            throw Json::JsonException("Unknown dependency type: " + key);
        // Names the value in error messages: the key "fabric-loader" adds " Loader version" to the
        // title, and "forge" adds just " version".
        const QString what = loader->title + QString(key.endsWith("-loader") ? " Loader version" : " version");
        index.loaderVersions[loader->uid] = Json::requireIsType<QString>(dependencies, key, what);
    }
}

} // namespace

ModrinthIndex ModrinthIndex::load(const QString& filePath)
{
    const QJsonObject root = Json::requireObject(Json::requireDocument(filePath), indexName);
    // Comes before the other fields are read, because their meaning depends on the format version.
    if (const int format = Json::requireIsType<int>(root, "formatVersion", indexName); format != 1)
        throw Json::JsonException("Unknown format version: " + QString::number(format));
    if (const auto game = Json::requireIsType<QString>(root, "game", indexName); game != "minecraft")
        throw Json::JsonException("Unknown game: " + game);

    ModrinthIndex index;
    index.name = root["name"].toString();
    index.versionId = root["versionId"].toString();
    index.files = readIndexedFiles(Json::requireIsType<QJsonArray>(root, "files", indexName));
    readDependencies(index, Json::requireIsType<QJsonObject>(root, "dependencies", indexName));
    return index;
}
