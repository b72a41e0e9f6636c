// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "launch/MinecraftTarget.h"

#include <QObject>
#include <QPixmap>

#include <optional>
#include <utility>
#include <vector>

/// Whether the game accepts the resource pack that a server sends.
enum class ResourcePolicy { Ask, Always, Never };

/// An entry in the game's list of servers.
struct ServerEntry
{
    QString name = QObject::tr("Minecraft Server");
    QString address;
    ResourcePolicy resourcePolicy = ResourcePolicy::Ask;
    QByteArray icon; ///< an image file
    std::optional<int> onlinePlayers = {};

    MinecraftTarget target() const { return MinecraftTarget::parse(address.trimmed(), false); }
    /// Identifies the server in a list that others may have changed.
    std::pair<QString, QString> identity() const { return {name.trimmed(), address.trimmed()}; }
    /// The icon, decoded on the first call. Null when it is missing or invalid.
    const QPixmap& picture() const;

private:
    mutable std::optional<QPixmap> m_picture = {};
};

/// The content of "servers.dat", which the game writes too.
struct ServerList
{
    std::vector<ServerEntry> servers;
    bool isWhole = true; ///< false when parts of the file could not be read

    bool isReadable() const { return isWhole || !servers.empty(); }

    static ServerList fromNbt(const QByteArray& file);
    static QByteArray toNbt(const std::vector<ServerEntry>& servers);
};
