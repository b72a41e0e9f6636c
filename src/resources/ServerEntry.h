// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "launch/MinecraftTarget.h"

#include <QObject>
#include <QPixmap>

#include <optional>
#include <utility>
#include <vector>

/// Whether the game takes the resource pack that a server sends.
enum class ResourcePolicy { Ask, Always, Never };

/// One line of the game's list of servers.
struct ServerEntry
{
    QString name = QObject::tr("Minecraft Server");
    QString address;
    ResourcePolicy resourcePolicy = ResourcePolicy::Ask;
    QByteArray icon; ///< an image file
    std::optional<int> onlinePlayers = {};

    MinecraftTarget target() const { return MinecraftTarget::parse(address.trimmed(), false); }
    /// Finds a server again in a list that others have written meanwhile.
    std::pair<QString, QString> identity() const { return {name.trimmed(), address.trimmed()}; }
    /// The icon, decoded when it is first asked for. Null when there is none or it is no picture.
    const QPixmap& picture() const;

private:
    mutable std::optional<QPixmap> m_picture = {};
};

/// What "servers.dat" holds. The game writes it too.
struct ServerList
{
    std::vector<ServerEntry> servers;
    bool isWhole = true; ///< false when there may be more in the file

    bool isReadable() const { return isWhole || !servers.empty(); }

    static ServerList fromFile(const QByteArray& file);
    static QByteArray toFile(const std::vector<ServerEntry>& servers);
};
