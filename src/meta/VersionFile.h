// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "meta/Library.h"
#include "meta/ProblemProvider.h"
#include "meta/Require.h"

#include <QDateTime>
#include <QSet>

class LaunchProfile;
struct RuntimeContext;
namespace Java {
class Metadata;
}

/// A jar that the Java runtime loads before the game.
struct Agent
{
    LibraryPtr library;
    QString argument;
};

/// The data of one component of the game: a version of a package of the metadata index, or a patch file of an instance.
/// Components and the index share it, so it is immutable once it is read.
class VersionFile : public ProblemContainer
{
public:
    void applyTo(LaunchProfile* profile, const RuntimeContext& context) const;

    bool isReadable = true; ///< if not, there is only a problem with the reason
    int order = 0;          ///< the wanted position in the list of components
    QString name;
    QString uid;
    QString version;
    int minimumLauncherVersion = -1;
    QString minecraftVersion;
    QString mainClass;
    QString appletClass;
    QString minecraftArguments; ///< a template, which the launch fills in
    QStringList addnJvmArguments;
    QList<int> compatibleJavaMajors;
    QString compatibleJavaName;
    QString type;
    QDateTime releaseTime;
    QDateTime time; ///< of the last update
    QString assets;
    QStringList tweakers;
    QList<LibraryPtr> libraries;
    QList<LibraryPtr> mavenFiles; ///< fetched like libraries, but not on the class path
    QList<Agent> agents;
    LibraryPtr mainJar;
    QSet<QString> traits;
    QList<LibraryPtr> jarMods;
    QList<LibraryPtr> mods;
    Meta::RequireSet requirements; ///< "requires" is a C++ keyword
    Meta::RequireSet conflicts;
    bool isVolatile = false; ///< removed when no component requires it any more
    QList<std::shared_ptr<Java::Metadata>> runtimes;
    QMap<QString, std::shared_ptr<MojangDownloadInfo>> downloads;
    std::shared_ptr<MojangAssetIndexInfo> assetIndex;
};

using VersionFilePtr = std::shared_ptr<VersionFile>;
