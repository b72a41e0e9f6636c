// SPDX-License-Identifier: GPL-3.0-or-later
#include "meta/LaunchProfile.h"

#include "core/Version.h"
#include "meta/RuntimeContext.h"

#include <QDir>

namespace {

void replaceUnlessEmpty(QString& value, const QString& newValue)
{
    if (!newValue.isEmpty())
        value = newValue;
}

} // namespace

void LaunchProfile::applyMinecraftVersion(const QString& version)
{
    replaceUnlessEmpty(m_minecraftVersion, version);
}

void LaunchProfile::applyMinecraftVersionType(const QString& type)
{
    replaceUnlessEmpty(m_minecraftVersionType, type);
}

void LaunchProfile::applyMinecraftAssets(const std::shared_ptr<MojangAssetIndexInfo>& assets)
{
    if (assets)
        m_minecraftAssets = assets;
}

void LaunchProfile::applyMainClass(const QString& mainClass)
{
    replaceUnlessEmpty(m_mainClass, mainClass);
}

void LaunchProfile::applyAppletClass(const QString& appletClass)
{
    replaceUnlessEmpty(m_appletClass, appletClass);
}

void LaunchProfile::applyMinecraftArguments(const QString& arguments)
{
    replaceUnlessEmpty(m_minecraftArguments, arguments);
}

void LaunchProfile::applyAddnJvmArguments(const QStringList& arguments)
{
    m_addnJvmArguments += arguments;
}

void LaunchProfile::applyTweakers(const QStringList& tweakers)
{
    m_tweakers.removeIf([&](const QString& tweaker) { return tweakers.contains(tweaker); });
    m_tweakers += tweakers;
}

void LaunchProfile::applyTraits(const QSet<QString>& traits)
{
    m_traits += traits;
}

void LaunchProfile::applyJarMods(const QList<LibraryPtr>& jarMods)
{
    m_jarMods += jarMods;
}

void LaunchProfile::applyCompatibleJavaMajors(const QList<int>& majors)
{
    m_compatibleJavaMajors += majors;
}

void LaunchProfile::applyCompatibleJavaName(const QString& name)
{
    replaceUnlessEmpty(m_compatibleJavaName, name);
}

void LaunchProfile::applyMainJar(const LibraryPtr& jar)
{
    if (jar)
        m_mainJar = jar;
}

void LaunchProfile::applyLibrary(const LibraryPtr& library, const RuntimeContext& context)
{
    if (!library->isActive(context))
        return;
    QList<LibraryPtr>& libraries = library->isNative() ? m_nativeLibraries : m_libraries;
    const auto earlier = std::find_if(libraries.begin(), libraries.end(),
                                      [&](const LibraryPtr& other) { return other->name.sameArtifact(library->name); });
    if (earlier == libraries.end())
        libraries.append(Library::profileCopy(library));
    else if (Version(library->name.version()) > Version((*earlier)->name.version()))
        *earlier = Library::profileCopy(library);
}

void LaunchProfile::applyMavenFile(const LibraryPtr& file, const RuntimeContext& context)
{
    if (!file->isNative() && file->isActive(context))
        m_mavenFiles.append(Library::profileCopy(file));
}

void LaunchProfile::applyAgent(const Agent& agent, const RuntimeContext& context)
{
    if (!agent.library->isNative() && agent.library->isActive(context))
        m_agents.append(agent);
}

void LaunchProfile::applyProblemSeverity(ProblemSeverity severity)
{
    m_problemSeverity = std::max(m_problemSeverity, severity);
}

std::shared_ptr<MojangAssetIndexInfo> LaunchProfile::getMinecraftAssets() const
{
    return m_minecraftAssets ? m_minecraftAssets : std::make_shared<MojangAssetIndexInfo>("legacy");
}

void LaunchProfile::getLibraryFiles(const RuntimeContext& context, QStringList& jarList, QStringList& nativeList,
                                    const QString& localLibraryFolder, const QString& moddedJarFolder,
                                    bool useModdedJar) const
{
    jarList.clear();
    nativeList.clear(); // cleared before files are added, as both lists may be the same

    QStringList native32List;
    QStringList native64List;
    const auto addFilesOf = [&](const LibraryPtr& library) {
        library->getApplicableFiles(context, jarList, nativeList, native32List, native64List, localLibraryFolder);
    };

    for (const LibraryPtr& library : m_libraries)
        addFilesOf(library);
    if (m_mainJar && useModdedJar && !m_jarMods.isEmpty())
        jarList.append(QDir(moddedJarFolder).absoluteFilePath("minecraft.jar"));
    else if (m_mainJar)
        addFilesOf(m_mainJar);
    for (const LibraryPtr& library : m_nativeLibraries)
        addFilesOf(library);

    if (context.javaArchitecture == "32")
        nativeList += native32List;
    else if (context.javaArchitecture == "64")
        nativeList += native64List;
}
