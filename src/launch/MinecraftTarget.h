// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

/// What the game joins right after it has started: a server when there is an address, else a world when one is named.
struct MinecraftTarget
{
    static constexpr quint16 defaultPort = 25565;

    /// Reads "host", "host:port" or "[IPv6]:port"; with `useWorld`, the name of a world. Never fails.
    static MinecraftTarget parse(const QString& fullAddress, bool useWorld);

    QString address; ///< an IPv6 address has no brackets
    quint16 port = defaultPort;
    QString world; ///< name of the world's folder
};
