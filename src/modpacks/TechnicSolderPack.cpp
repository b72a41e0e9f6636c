// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/TechnicSolderPack.h"

#include "core/Json.h"

namespace TechnicSolder {

// Turns the JSON answers of a Solder server into plain structs, one reader for the pack and one
// for a single build. A required member that is missing or has the wrong type throws, so the
// caller gets either a complete struct or an exception.
Pack loadPack(const QJsonObject& answer)
{
    Pack pack;
    // A missing or null value becomes an empty string here instead of an exception.
    pack.recommended = answer["recommended"].toString();
    pack.latest = answer["latest"].toString();
    for (const QJsonValue build : Json::requireIsType<QJsonArray>(answer, "builds"))
        pack.builds += Json::requireIsType<QString>(build);
    return pack;
}

PackBuild loadPackBuild(const QJsonObject& answer)
{
    PackBuild build;
    build.minecraft = Json::requireIsType<QString>(answer, "minecraft");
    for (const QJsonValue value : Json::requireIsType<QJsonArray>(answer, "mods")) {
        const auto mod = Json::requireIsType<QJsonObject>(value);
        build.mods.append({.name = Json::requireIsType<QString>(mod, "name"),
                           .version = mod["version"].toString(),
                           .md5 = Json::requireIsType<QString>(mod, "md5"),
                           .url = Json::requireIsType<QString>(mod, "url")});
    }
    return build;
}

} // namespace TechnicSolder
