// SPDX-License-Identifier: GPL-3.0-or-later
#include "meta/MojangDownloadInfo.h"

#include "core/BuildConfig.h"

// Derives an index address from an id, and clears `known` so that writeVersionProperties() omits
// the index.
MojangAssetIndexInfo::MojangAssetIndexInfo(const QString& id) : id(id), known(false)
{
    url = id == "legacy" ? BuildConfig.legacyAssetIndexURL : BuildConfig.oldAssetIndexesBaseURL + '/' + id + ".json";
}
