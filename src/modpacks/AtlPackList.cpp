// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/AtlPackList.h"

#include "core/Json.h"

#include <QRegularExpression>

namespace ATLauncher {

// Turns parsed JSON answers of the pack services into plain structs: one reader handles a single
// entry of the pack index, the other the answer to a share code. Fields read with
// `Json::requireIsType` must exist with the right type, while those read with `toBool` or
// `toString` fall back to false or an empty string.
IndexedPack loadIndexedPack(const QJsonObject& entry)
{
    IndexedPack pack;
    pack.id = Json::requireIsType<int>(entry, "id");
    pack.position = Json::requireIsType<int>(entry, "position");
    pack.name = Json::requireIsType<QString>(entry, "name");
    // Any other type, even an unknown one, leaves the pack public.
    if (Json::requireIsType<QString>(entry, "type") == "private")
        pack.type = PackVisibility::Private;
    for (const QJsonValue value : Json::requireIsType<QJsonArray>(entry, "versions")) {
        const auto version = Json::requireIsType<QJsonObject>(value);
        const auto name = Json::requireIsType<QString>(version, "version");
        pack.versions.append({name, Json::requireIsType<QString>(version, "minecraft")});
    }
    pack.system = entry["system"].toBool();
    pack.description = entry["description"].toString();
    // A pack named "My Pack 2!" gets the logo file "mypack2.png".
    pack.logoFile = safePackName(pack.name).toLower() + ".png";
    return pack;
}

QString safePackName(QString name)
{
    static const QRegularExpression others("[^A-Za-z0-9]");
    return name.remove(others);
}

ShareCodeResponse loadShareCodeResponse(const QJsonObject& answer)
{
    ShareCodeResponse response;
    response.error = Json::requireIsType<bool>(answer, "error");
    response.code = Json::requireIsType<int>(answer, "code");
    // A missing or null message stays empty, but any other value must be a string.
    if (answer.contains("message") && !answer["message"].isNull())
        response.message = Json::requireIsType<QString>(answer, "message");
    // A refused code needs no "data", so this returns before the strict reads below would throw.
    if (response.error)
        return response;

    const auto data = Json::requireIsType<QJsonObject>(answer, "data");
    response.pack = Json::requireIsType<QString>(data, "pack");
    response.version = Json::requireIsType<QString>(data, "version");
    const auto mods = Json::requireIsType<QJsonObject>(data, "mods");
    for (const QJsonValue value : Json::requireIsType<QJsonArray>(mods, "optional")) {
        const auto mod = Json::requireIsType<QJsonObject>(value);
        const auto isSelected = Json::requireIsType<bool>(mod, "selected");
        response.optionalMods.append({isSelected, Json::requireIsType<QString>(mod, "name")});
    }
    return response;
}

} // namespace ATLauncher
