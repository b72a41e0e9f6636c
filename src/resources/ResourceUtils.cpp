// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/ResourceUtils.h"

#include "core/DisabledName.h"
#include "formats/ArchiveReader.h"
#include "instances/InstanceImportTask.h"
#include "resources/DataPackUtils.h"
#include "resources/ModUtils.h"
#include "resources/Resource.h"
#include "resources/ShaderPackUtils.h"
#include "resources/TexturePackUtils.h"
#include "resources/WorldSaveUtils.h"

#include <QDebug>

#include <algorithm>

namespace ResourceUtils {

namespace {

using Kind = ModPlatform::ResourceType;

/// Checks the content of "manifest.json", which other files also have, such as packs for both editions of the game.
bool isModpack(const QFileInfo& file, const QStringList& entries)
{
    const PackKind kind = InstanceImportTask::kindOf(entries);
    if (kind != PackKind::Flame)
        return kind != PackKind::Unknown;
    const auto manifest = BWRZip::ArchiveReader(file.absoluteFilePath()).goToFile("manifest.json");
    return manifest && manifest->readAll().contains("minecraftModpack");
}

bool isJar(const QFileInfo& file)
{
    return enabledName(file.fileName()).endsWith(".jar", Qt::CaseInsensitive);
}

bool isArchive(const QFileInfo& file)
{
    if (!file.isFile())
        return false;
    const ResourceType format = Resource(file).type();
    return isJar(file) || format == ResourceType::ZIPFILE || format == ResourceType::LITEMOD;
}

/// Lists the archive only once, as that is slow for a large modpack, and only opens files that are in the list.
Kind kindOf(const QFileInfo& file, bool canBeModpack)
{
    const auto found = [&file](Kind kind, const char* text) {
        qDebug() << file.fileName() << text;
        return kind;
    };
    if (!isArchive(file))
        return found(Kind::Unknown, "cannot hold a resource");
    BWRZip::ArchiveReader archive(file.absoluteFilePath());
    archive.collectFiles(false);
    const QStringList entries = archive.getFiles();

    // Many files match several kinds, so the order matters.
    if (std::ranges::any_of(entries, ModUtils::isModMetadata) && ModUtils::validate(file))
        return found(Kind::Mod, "is a mod");
    if (canBeModpack && isModpack(file, entries))
        return found(Kind::Modpack, "is a modpack");
    const auto isClass = [](const QString& name) { return name.endsWith(".class"); };
    if (isJar(file) && std::ranges::any_of(entries, isClass))
        return found(Kind::Mod, "is a mod without metadata");
    const bool isWorld = entries.contains("level.dat"); // which may contain an unpacked data pack
    if (!isWorld && entries.contains("pack.mcmeta") && DataPackUtils::validateResourcePack(file)) {
        const bool hasOnlyData = archive.exists("data") && !archive.exists("assets");
        return hasOnlyData ? found(Kind::DataPack, "is a data pack") : found(Kind::ResourcePack, "is a resource pack");
    }
    if (entries.contains("pack.txt") && TexturePackUtils::validate(file))
        return found(Kind::TexturePack, "is a pre 1.6 texture pack");
    if (!WorldSaveUtils::findWorld(entries).isEmpty())
        return found(Kind::WorldSave, "is a world save");
    if (ShaderPackUtils::validate(entries))
        return found(Kind::ShaderPack, "is a shader pack");
    return found(Kind::Unknown, "is of no known kind");
}

} // namespace

ModPlatform::ResourceType identify(const QFileInfo& file)
{
    return kindOf(file, false);
}

ModPlatform::ResourceType identifyImport(const QFileInfo& file)
{
    return kindOf(file, true);
}

} // namespace ResourceUtils
