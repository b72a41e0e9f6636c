// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QStringList>

/// Makes the data folder of a player who has been at it for a while: an offline account, and an instance with mods,
/// packs, worlds, screenshots and servers. A second one is of a game that still knew texture packs.
/// `modrinth` is the site that the mods came from, `gameServers` are the addresses of two, `modpack` is the archive of
/// "Lantern Trails 1.1".
void makeFilledData(const QString& folder, const QString& modrinth, const QStringList& gameServers,
                    const QByteArray& modpack);
