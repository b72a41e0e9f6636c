// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/FileSystem.h"
#include "core/Json.h"
#include "kit/ListedPacks.h"
#include "kit/TestPicture.h"

/// The folder in which the FTB App keeps its instances: those of the `listedPacks()`, and one that is none. `mods` are
/// the files of `ModPlatforms`.
inline void makeFtbAppFolder(const QString& folder, const QMap<QString, QByteArray>& mods)
{
    for (const ListedPack& pack : listedPacks()) {
        const ListedPack::Version version = pack.versions().first();
        const QString instance = folder + '/' + pack.slug() + '/';
        FS::write(instance + "instance.json", Json::toText({{"uuid", pack.slug()},
                                                            {"id", 101},
                                                            {"versionId", 1010},
                                                            {"name", pack.name},
                                                            {"version", version.number},
                                                            {"mcVersion", version.game},
                                                            {"modLoader", "fabric-0.16.9"},
                                                            {"jvmArgs", ""},
                                                            {"totalPlayTime", 5'400'000}}));
        FS::write(instance + "folder.jpg", patternPicture(pack.name, {96, 96}, "jpg"));
        for (const QString& mod : version.mods())
            FS::write(instance + "mods/" + mod, mods[mod]);
        FS::write(instance + "config/isles.txt", "isles=7\n");
    }
    FS::write(folder + "/.localCache/packs.json", "{}");
}
