// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QStringList>

/// Fills the data folder of a player who has used the launcher for a while: an offline account, an instance with mods,
/// packs, worlds, screenshots and servers, and one of an old game with texture packs. `modrinth` is the address of the
/// mods' site, `gameServers` has two addresses, `modpack` is the archive of "Lantern Trails 1.1".
void makeFilledData(const QString& folder, const QString& modrinth, const QStringList& gameServers,
                    const QByteArray& modpack);
