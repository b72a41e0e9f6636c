// SPDX-License-Identifier: GPL-3.0-or-later
#include "meta/VersionFile.h"

#include "meta/LaunchProfile.h"

void VersionFile::applyTo(LaunchProfile* profile, const RuntimeContext& context) const
{
    // A loader has a version of its own, which is not the game's.
    if (uid == "net.minecraft") {
        profile->applyMinecraftVersion(version);
        profile->applyMinecraftVersionType(type);
        profile->applyMinecraftAssets(assetIndex);
    }
    profile->applyMainJar(mainJar);
    profile->applyMainClass(mainClass);
    profile->applyAppletClass(appletClass);
    profile->applyMinecraftArguments(minecraftArguments);
    profile->applyAddnJvmArguments(addnJvmArguments);
    profile->applyTweakers(tweakers);
    profile->applyJarMods(jarMods);
    profile->applyTraits(traits);
    profile->applyCompatibleJavaMajors(compatibleJavaMajors);
    profile->applyCompatibleJavaName(compatibleJavaName);
    for (const LibraryPtr& library : libraries)
        profile->applyLibrary(library, context);
    for (const LibraryPtr& file : mavenFiles)
        profile->applyMavenFile(file, context);
    for (const Agent& agent : agents)
        profile->applyAgent(agent, context);
    profile->applyProblemSeverity(getProblemSeverity());
}
