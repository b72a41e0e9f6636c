// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/BlockedMod.h"

#include <QDebug>

// Prints five of a mod's fields for logs; the state saver restores the caller's spacing, which
// `nospace` changes.
QDebug operator<<(QDebug debug, const BlockedMod& mod)
{
    const QDebugStateSaver saver(debug);
    debug.nospace() << "{ name: " << mod.name << ", websiteUrl: " << mod.websiteUrl << ", hash: " << mod.hash
                    << ", matched: " << mod.matched << ", localPath: " << mod.localPath << "}";
    return debug;
}
