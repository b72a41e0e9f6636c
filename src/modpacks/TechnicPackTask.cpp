// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/TechnicPackTask.h"

#include "core/FileSystem.h"
#include "core/INIFile.h"
#include "core/Json.h"
#include "core/StringUtils.h"
#include "formats/ArchiveReader.h"
#include "game/MinecraftInstance.h"
#include "game/PackProfile.h"
#include "meta/GradleSpecifier.h"
#include "modpacks/PackLoaders.h"

namespace Technic {

namespace {

/// Libraries that have the version of their loader, and the uid of that loader's component.
constexpr std::pair<const char*, const char*> loaderLibraries[] = {
    {"net.fabricmc:fabric-loader:", "net.fabricmc.fabric-loader"},
    {"net.minecraftforge:minecraftforge:", "net.minecraftforge"},
    {"org.quiltmc:quilt-loader:", "org.quiltmc.quilt-loader"},
};

/// Throws if the entry is missing, even if `exists` has found it, as that ignores case.
QByteArray readEntry(BWRZip::ArchiveReader& jar, const QString& name, const QString& error)
{
    const auto file = jar.goToFile(name);
    if (!file)
        throw Exception(error);
    const QByteArray text = file->readAll();
    // An entry that is too large gets the same message as a missing one.
    if (text.size() > FS::maxReadSize)
        throw Exception(error);
    return text;
}

/// Returns the version of NeoForge, which only the arguments of the game contain.
QString findNeoForgeVersion(const QJsonArray& gameArguments)
{
    // The value is the argument after the name, so the last argument is never tried as a name:
    // "--fml.neoForgeVersion", "20.4.80" gives "20.4.80". Arguments that are objects instead of
    // texts read as empty and match nothing.
    for (qsizetype i = 0; i + 1 < gameArguments.size(); ++i) {
        const QString argument = gameArguments[i].toString();
        if (argument == "--fml.neoForgeVersion" || argument == "--fml.forgeVersion")
            return gameArguments[i + 1].toString();
    }
    return {};
}

void addLoaders(const QJsonObject& versionFile, PackProfile& components)
{
    for (const QJsonValue library : versionFile["libraries"].toArray()) {
        const QString name = library["name"].toString();
        // This library has a version of its own, not that of NeoForge, so it only shows which
        // loader it is. The return also applies if no version was found, and keeps the libraries
        // after it from adding another loader.
        if (name.startsWith("net.neoforged.fancymodloader:")) {
            const QString neoForge = findNeoForgeVersion(versionFile["arguments"]["game"].toArray());
            if (!neoForge.isEmpty())
                components.setComponentVersion("net.neoforged", neoForge);
            return;
        }
        const bool isForge =
            name.startsWith("net.minecraftforge:forge:") || name.startsWith("net.minecraftforge:fmlloader:");
        // Only a version with a dash contains the game version in front of that of Forge:
        // "net.minecraftforge:forge:1.20.1-47.2.0" gives "47.2.0". Without a dash, the library is
        // passed over, and a later one can still match.
        if (const GradleSpecifier forge(name); isForge && forge.version().contains('-')) {
            components.setComponentVersion("net.minecraftforge", forgeVersionOf(forge));
            return;
        }
        for (const auto& [beginning, uid] : loaderLibraries) {
            // Everything after the second colon is the version:
            // "net.fabricmc:fabric-loader:0.15.0" gives "0.15.0".
            if (name.startsWith(QLatin1String(beginning)))
                components.setComponentVersion(uid, name.section(':', 2));
        }
    }
}

} // namespace

std::unique_ptr<MinecraftInstance> PackTask::createInstance()
{
    if (!downloadAndExtract())
        return nullptr;
    auto instance = createEmptyInstance();
    instance->setIconKey(iconKeyOr("default"));
    // The components are set before the instance is saved, so an exception from them leaves no
    // saved instance. The messages of syntax errors don't name the file, which is why they get
    // their own text.
    try {
        addComponents(*instance->getPackProfile());
        return saveInstance(std::move(instance));
    } catch (const Json::JsonException& error) {
        m_errorMessage = tr("Could not understand \"version.json\":\n%1").arg(error.what());
    } catch (const Exception& error) {
        m_errorMessage = error.what();
    }
    return nullptr;
}

void PackTask::addComponents(PackProfile& components) const
{
    const QString jar = gamePath("bin/modpack.jar");
    QFile versionFile(gamePath("bin/version.json"));
    // The jar takes precedence, and a "version.json" beside it is then ignored. The game version
    // that the task was given is only used without either file, or for a jar that contains no
    // "version.json".
    if (QFileInfo::exists(jar)) {
        readJar(jar, components);
    } else if (!versionFile.exists()) {
        components.setComponentVersion("net.minecraft", m_minecraftVersion, true);
    } else {
        if (!versionFile.open(QIODevice::ReadOnly))
            throw Exception(tr("Unable to open \"version.json\": %1").arg(versionFile.errorString()));
        readVersionFile(FS::read(versionFile), {}, components);
    }
}

void PackTask::readJar(const QString& path, PackProfile& components) const
{
    BWRZip::ArchiveReader jar(path);
    if (!jar.collectFiles(true))
        throw Exception(tr("Unable to open \"bin/modpack.jar\" file!"));
    // A jar without this file is not a description of the loader but a set of changed game files.
    if (!jar.exists("version.json")) {
        installLegacyJar(jar, components);
        return;
    }
    // Stays empty if the jar has no such file. The game version read from it is then empty too,
    // and "version.json" has to name one itself.
    INIFile fml;
    if (jar.exists("fmlversion.properties"))
        fml.loadFile(readEntry(jar, "fmlversion.properties", tr("Unable to open \"fmlversion.properties\"!")));
    readVersionFile(readEntry(jar, "version.json", tr("Unable to open \"version.json\"!")),
                    fml.get("fmlbuild.mcversion", {}).toString(), components);
}

void PackTask::readVersionFile(const QByteArray& text, const QString& otherGameVersion, PackProfile& components) const
{
    const QJsonObject versionFile = Json::requireObject(Json::requireDocument(text), "version.json");
    const QString named = versionFile["inheritsFrom"].toString();
    // "inheritsFrom" takes precedence over the version from "fmlversion.properties". A
    // "version.json" outside of the jar has no such fallback.
    const QString gameVersion = named.isEmpty() ? otherGameVersion : named;
    if (gameVersion.isEmpty())
        throw Json::JsonException(tr("inheritsFrom is missing"));
    components.setComponentVersion("net.minecraft", gameVersion, true);
    addLoaders(versionFile, components);
}

/// Adds the "modpack.jar" of an old pack to the game's own jar, as it contains changed files of the game.
void PackTask::installLegacyJar(BWRZip::ArchiveReader& jar, PackProfile& components) const
{
    // Checked before anything is changed, as a jar mod only fits one version of the game.
    if (m_minecraftVersion.isEmpty())
        throw Exception(
            tr("Could not find \"version.json\" inside \"bin/modpack.jar\", but Minecraft version is unknown"));
    components.setComponentVersion("net.minecraft", m_minecraftVersion, true);
    if (!components.installJarMods({jar.getZipName()}))
        throw Exception(
            StringUtils::withReason(tr("Could not install \"bin/modpack.jar\"."), FS::whyNotWritable(stagingFolder())));
    // Not an error, as an old pack can change the game without Forge.
    if (!jar.exists("forgeversion.properties"))
        return;

    INIFile forge;
    forge.loadFile(readEntry(jar, "forgeversion.properties", tr("Unable to open \"forgeversion.properties\"")));
    QStringList numbers;
    for (const char* number : {"major", "minor", "revision", "build"})
        numbers += forge.get(QString("forge.%1.number").arg(number), {}).toString();
    if (numbers.contains(""))
        throw Exception(tr("Invalid \"forgeversion.properties\"!"));
    components.setComponentVersion("net.minecraftforge", numbers.join('.'));
}

} // namespace Technic
