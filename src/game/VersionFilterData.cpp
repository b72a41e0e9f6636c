// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/VersionFilterData.h"

#include "meta/TimeStamp.h"

// Fills a constant table before main() starts, so constructors of globals in other source files
// must not read it.
const VersionFilterData g_VersionFilterData;

VersionFilterData::VersionFilterData() : legacyReleaseCutoff(timeFromS3Time("2013-06-25T15:08:56+02:00"))
{
    const QStringList first{"argo-2.25.jar", "guava-12.0.1.jar", "asm-all-4.0.jar"};
    fmlLibraries["1.3.2"] = first;
    // These versions need one file more than 1.3.2, four in all.
    for (const char* version : {"1.4", "1.4.1", "1.4.2", "1.4.3", "1.4.4", "1.4.5", "1.4.6", "1.4.7"})
        fmlLibraries[version] = first + QStringList{"bcprov-jdk15on-147.jar"};
    for (const QString version : {"1.5", "1.5.1", "1.5.2"}) {
        fmlLibraries[version] = {"argo-small-3.2.jar",
                                 "guava-14.0-rc3.jar",
                                 "asm-all-4.1.jar",
                                 "bcprov-jdk15on-148.jar",
                                 "deobfuscation_data_" + version + ".zip",
                                 "scala-library.jar"};
    }
}
