// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/ResourceUtils.h"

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

const QString packInfo = "pack.mcmeta";

/// Packs for the game's Bedrock Edition have a "manifest.json" as well, and some are for both.
bool isModpack(const QStringList& entries)
{
    const PackKind kind = InstanceImportTask::kindOf(entries);
    return kind != PackKind::Unknown && !(kind == PackKind::Flame && entries.contains(packInfo));
}

bool isArchive(const QFileInfo& file)
{
    if (!file.isFile())
        return false;
    const ResourceType format = Resource(file).type();
    return format == ResourceType::ZIPFILE || format == ResourceType::LITEMOD;
}

/// A large modpack takes long to list, so that is done once, and a file only looked for where its name was found.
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

    // Many files are of several kinds, so the order matters.
    if (std::ranges::any_of(entries, ModUtils::tellsOfMod) && ModUtils::validate(file))
        return found(Kind::Mod, "is a mod");
    if (canBeModpack && isModpack(entries))
        return found(Kind::Modpack, "is a modpack");
    if (entries.contains(packInfo) && DataPackUtils::validateResourcePack(file)) {
        const bool hasOnlyData = archive.exists("data") && !archive.exists("assets");
        return hasOnlyData ? found(Kind::DataPack, "is a data pack") : found(Kind::ResourcePack, "is a resource pack");
    }
    if (entries.contains("pack.txt") && TexturePackUtils::validate(file))
        return found(Kind::TexturePack, "is a pre 1.6 texture pack");
    if (WorldSaveUtils::validate(entries))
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
