// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/FileSystem.h"
#include "core/Json.h"
#include "kit/JsonText.h"
#include "kit/ListedPacks.h"
#include "kit/TestPicture.h"

/// The content of the FTB App's "instance.json", with `members` added or replaced.
inline QByteArray ftbAppInstance(const QJsonObject& members = {})
{
    const QJsonObject instance{{"uuid", "u"},      {"id", 7},         {"versionId", 70},       {"name", "Lamps"},
                               {"version", "1.1"}, {"modLoader", ""}, {"mcVersion", "1.20.1"}, {"totalPlayTime", 0}};
    return Json::toText(with(instance, members));
}

/// Fills a folder as the FTB App does: an instance for each of the `listedPacks()`, and a subfolder that is no
/// instance. `mods` are the files of `ModPlatforms`.
inline void makeFtbAppFolder(const QString& folder, const QMap<QString, QByteArray>& mods)
{
    for (const ListedPack& pack : listedPacks()) {
        const ListedPack::Version version = pack.versions().first();
        const QString instance = folder + '/' + pack.slug() + '/';
        FS::write(instance + "instance.json", ftbAppInstance({{"uuid", pack.slug()},
                                                              {"name", pack.name},
                                                              {"version", version.number},
                                                              {"mcVersion", version.game},
                                                              {"modLoader", "fabric-0.16.9"},
                                                              {"totalPlayTime", 5'400'000}}));
        FS::write(instance + "folder.jpg", patternPicture(pack.name, {96, 96}, "jpg"));
        for (const QString& mod : version.mods())
            FS::write(instance + "mods/" + mod, mods[mod]);
        FS::write(instance + "config/isles.txt", "isles=7\n");
    }
    FS::write(folder + "/.localCache/packs.json", "{}");
}
