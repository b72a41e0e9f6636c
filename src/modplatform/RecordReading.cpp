// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/RecordReading.h"

#include <QJsonObject>

#include <algorithm>

namespace ModPlatform {

// Converts values from the platforms' answers and sorts versions, with independent functions that
// keep no state.
ModLoaderTypes supportedLoaderFromName(const QString& name)
{
    // A loader outside this mask gives no flags.
    return getModLoaderFromString(name) & (NeoForge | Forge | Cauldron | LiteLoader | Fabric | Quilt);
}

QString readUrl(const QJsonObject& object, const QString& key)
{
    QString link = object[key].toString();
    // Removes a single slash: "a//" becomes "a/".
    if (link.endsWith('/'))
        link.chop(1);
    return link;
}

void sortNewestFirst(QList<IndexedVersion>& versions)
{
    // Stable, so versions with the same date keep their order.
    std::stable_sort(versions.begin(), versions.end(),
                     [](const IndexedVersion& a, const IndexedVersion& b) { return a.date > b.date; });
}

} // namespace ModPlatform
