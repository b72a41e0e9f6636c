// SPDX-License-Identifier: GPL-3.0-or-later
#include "launch/MinecraftTarget.h"

#include <QStringList>

// Splits the text at its colons to part host and port, with separate handling of IPv6 addresses,
// whose own colons would break that split.
MinecraftTarget MinecraftTarget::parse(const QString& fullAddress, bool useWorld)
{
    MinecraftTarget target;
    if (useWorld) {
        target.world = fullAddress;
        return target;
    }

    QStringList parts = fullAddress.split(':');
    // In "[::1]:25566" the bracket is at 4, which gives "::1" as the address and ":25566" as the
    // rest.
    if (const qsizetype bracket = fullAddress.indexOf(']'); bracket > 0 && fullAddress.startsWith('[')) {
        parts = {fullAddress.sliced(1, bracket - 1)};
        const QString rest = fullAddress.sliced(bracket + 1).trimmed();
        if (rest.startsWith(':') && !parts.first().isEmpty())
            parts.append(rest.sliced(1));
    } else if (parts.size() > 2) {
        parts = {fullAddress}; // an IPv6 address without brackets
    }

    target.address = parts.first();
    if (parts.size() == 2) {
        bool isPort = false;
        // Text such as "abc" or "70000" does not convert, and the default port stays.
        const quint16 port = parts.last().toUShort(&isPort);
        if (isPort)
            target.port = port;
    }
    return target;
}
