// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

/// The server or world that the game joins when it has started. If both are set, the game joins the server.
struct MinecraftTarget
{
    static constexpr quint16 defaultPort = 25565;

    /// Reads "host", "host:port" or "[IPv6]:port"; with `useWorld`, the name of a world. Never fails.
    static MinecraftTarget parse(const QString& fullAddress, bool useWorld);

    QString address; ///< an IPv6 address has no brackets
    quint16 port = defaultPort;
    QString world; ///< name of the world's folder
};
