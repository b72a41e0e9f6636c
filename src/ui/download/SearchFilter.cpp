// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/SearchFilter.h"

#include <algorithm>

bool SearchFilter::matchesGameVersions(const QStringList& versions) const
{
    return gameVersions.isEmpty() || std::ranges::any_of(gameVersions, [&versions](const Version& version) {
               return versions.contains(version.toString());
           });
}

bool ResourceDownload::checkSide(ModPlatform::Side wanted, ModPlatform::Side offered)
{
    using enum ModPlatform::Side;
    return !(wanted == Client && offered == Server) && !(wanted == Server && offered == Client);
}
