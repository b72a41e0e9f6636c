// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/FtbAppInstance.h"

#include "core/FileSystem.h"
#include "core/Json.h"

namespace FTBImportAPP {

namespace {

/// Reads a loader with its version, such as "Forge-47.2.0".
void readLoader(Modpack& pack, const QString& text)
{
    // "Forge-47.2.0" becomes "Forge" and "47.2.0". Text without a "-" leaves the loader null,
    // which makes `parseDirectory()` look in the older file.
    QStringList parts = text.split('-');
    if (parts.size() < 2)
        return;
    pack.loader = findPackLoader(parts.takeFirst().toLower());
    const bool isNeoForge = pack.loader && pack.loader->type == ModPlatform::NeoForge;
    // Drops a repeated game version: with `mcVersion` "1.20.1", "NeoForge-1.20.1-47.1.79" leaves
    // "47.1.79". The size check keeps the last part from being removed, so there is always a
    // version to read.
    if (isNeoForge && parts.size() > 1 && parts.first() == pack.mcVersion)
        parts.removeFirst();
    // Only versions of NeoForge have a "-" in them: "20.4.80-beta".
    pack.loaderVersion = (isNeoForge ? parts.join('-') : parts.first()).trimmed();
}

// Throws when a required value is missing or has another type, which can leave `pack` half filled;
// `parseDirectory()` then discards it. The game version must be set before `readLoader()`, which
// compares with it.
void readInstance(Modpack& pack, const QString& file)
{
    const QJsonObject instance = Json::requireObject(Json::requireDocument(file, "FTB_APP instance JSON file"));
    pack.uuid = Json::requireIsType<QString>(instance, "uuid");
    pack.id = Json::requireIsType<int>(instance, "id");
    pack.versionId = Json::requireIsType<int>(instance, "versionId");
    pack.name = Json::requireIsType<QString>(instance, "name");
    pack.version = Json::requireIsType<QString>(instance, "version");
    pack.mcVersion = Json::requireIsType<QString>(instance, "mcVersion");
    // Optional: a missing value becomes an empty string.
    pack.jvmArgs = instance["jvmArgs"].toVariant().toString();
    Json::requireIsType<double>(instance, "totalPlayTime"); // `int` would overflow after 25 days
    // `toInteger()` gives 0 for a value that is no number, so the type is checked separately
    // before.
    pack.totalPlayTime = instance["totalPlayTime"].toInteger();
    readLoader(pack, Json::requireIsType<QString>(instance, "modLoader"));
}

/// Instances of older versions of the app name the loader in another file.
void legacyInstanceParsing(Modpack& pack, const QString& folder)
{
    QString file = FS::PathCombine(folder, ".ftbapp", "version.json");
    if (!QFileInfo(file).isFile())
        file = FS::PathCombine(folder, "version.json");
    if (!QFileInfo(file).isFile()) {
        qDebug() << "Couldn't find ftb version json";
        return;
    }
    try {
        const QJsonObject version = Json::requireObject(Json::requireDocument(file, "FTB_APP version JSON file"));
        // The first target that is a known loader wins, and other targets are passed over. If
        // there is none, the pack stays without a loader.
        for (const QJsonValue& value : Json::requireIsType<QJsonArray>(version, "targets")) {
            const auto target = Json::requireIsType<QJsonObject>(value, "target");
            const auto name = Json::requireIsType<QString>(target, "name");
            const auto loaderVersion = Json::requireIsType<QString>(target, "version");
            if (const PackLoader* loader = findPackLoader(name)) {
                // Both values were read before this, so an exception cannot leave a loader without
                // its version.
                pack.loader = loader;
                pack.loaderVersion = loaderVersion;
                return;
            }
        }
    } catch (const Exception& e) {
        // Not passed on, because the instance can still be imported without a loader.
        qDebug() << "Couldn't load ftb version json:" << e.what();
    }
}

/// Skips the first byte of the file, which tells the format of the picture.
QByteArray readLogo(const QString& path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return {};
    char type = 0;
    if (!file.getChar(&type)) {
        qDebug() << "Missing FTB image type header at" << path;
        return {};
    }
    // `char` may be signed, in which case bytes from 0x80 are negative; where it is unsigned, the
    // upper limit rejects them.
    if (type < 0 || type > 3) { // PNG, JPEG, GIF, WebP
        qDebug().noquote() << "Don't recognize FTB image type 0x" + QString::number(int(type), 16);
        return {};
    }
    return file.readAll();
}

} // namespace

Modpack parseDirectory(const QString& folder)
{
    const QString file = FS::PathCombine(folder, "instance.json");
    if (!QFileInfo(file).isFile())
        return {};
    Modpack pack;
    try {
        readInstance(pack, file);
    } catch (const Exception& e) {
        qDebug() << "Couldn't load ftb instance json:" << e.what();
        // Returns a fresh record, not the half-filled `pack`.
        return {};
    }
    if (!pack.loader)
        legacyInstanceParsing(pack, folder);
    // Set only after `instance.json` was read, as a path that is not empty marks a valid instance.
    pack.path = folder;
    return pack;
}

QByteArray readPicture(const QString& folder)
{
    QFile picture(FS::PathCombine(folder, "folder.jpg"));
    if (!QFileInfo(picture).isFile())
        return readLogo(FS::PathCombine(folder, ".ftbapp", "logo"));
    // A picture that exists but cannot be opened gives an empty result, without trying the logo.
    return picture.open(QIODevice::ReadOnly) ? picture.readAll() : QByteArray();
}

} // namespace FTBImportAPP
