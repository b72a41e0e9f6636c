// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/ResourceUtils.h"

#include "resources/DataPackUtils.h"
#include "resources/ModUtils.h"
#include "resources/ShaderPackUtils.h"
#include "resources/TexturePackUtils.h"
#include "resources/WorldSaveUtils.h"

#include <QDebug>
#include <QDir>

namespace ResourceUtils {

ModPlatform::ResourceType identify(const QFileInfo& file)
{
    using ModPlatform::ResourceType;
    if (!file.isFile()) {
        qDebug() << "Can't find" << file.absolutePath();
        return ResourceType::Unknown;
    }
    // Many files are of several kinds, so the order matters.
    static constexpr struct
    {
        bool (*accepts)(const QFileInfo& file);
        const char* text;
        ResourceType type;
    } kinds[] = {
        {ModUtils::validate, "is a mod", ResourceType::Mod},
        {DataPackUtils::validateResourcePack, "is a resource pack", ResourceType::ResourcePack},
        {TexturePackUtils::validate, "is a pre 1.6 texture pack", ResourceType::TexturePack},
        {DataPackUtils::validate, "is a data pack", ResourceType::DataPack},
        {WorldSaveUtils::validate, "is a world save", ResourceType::WorldSave},
        {ShaderPackUtils::validate, "is a shader pack", ResourceType::ShaderPack},
    };
    for (const auto& [accepts, text, type] : kinds) {
        if (accepts(file)) {
            qDebug() << file.fileName() << text;
            return type;
        }
    }
    qDebug() << "Can't Identify" << file.fileName();
    return ResourceType::Unknown;
}

} // namespace ResourceUtils
