// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/FileSystem.h"
#include "core/Json.h"
#include "kit/ListedPacks.h"
#include "kit/TestPicture.h"

/// The FTB App keeps each of its instances in a folder with this file and a picture beside those of the game.
inline void writeFtbAppInstance(const QString& folder, const QString& name, const QString& game)
{
    FS::write(folder + "/instance.json", Json::toText({{"uuid", QFileInfo(folder).fileName()},
                                                       {"id", 101},
                                                       {"versionId", 1010},
                                                       {"name", name},
                                                       {"version", "1.0"},
                                                       {"mcVersion", game},
                                                       {"modLoader", "fabric-0.16.9"},
                                                       {"jvmArgs", ""},
                                                       {"totalPlayTime", 5'400'000}}));
    FS::write(folder + "/folder.jpg", patternPicture(name, {96, 96}, "jpg"));
}

/// What the App has of the `listedPacks()`, and a folder that is no instance. `mods` are those of `ModPlatforms`.
inline void makeFtbAppFolder(const QString& folder, const QMap<QString, QByteArray>& mods)
{
    for (const ListedPack& pack : listedPacks()) {
        const QString instance = folder + '/' + pack.slug();
        const ListedPack::Version version = pack.versions().first();
        writeFtbAppInstance(instance, pack.name, version.game);
        for (const QString& mod : version.mods())
            FS::write(instance + "/mods/" + mod, mods[mod]);
        FS::write(instance + "/config/isles.txt", "isles=7\n");
    }
    FS::write(folder + "/.localCache/packs.json", "{}");
}
