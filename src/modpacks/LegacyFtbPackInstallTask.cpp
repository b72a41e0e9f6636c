// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/LegacyFtbPackInstallTask.h"

#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/FileSystem.h"
#include "core/FileTree.h"
#include "core/Json.h"
#include "game/MinecraftInstance.h"
#include "game/PackProfile.h"
#include "meta/GradleSpecifier.h"
#include "modpacks/PackLoaders.h"
#include "net/Download.h"
#include "net/HttpMetaCache.h"
#include "net/NetJob.h"

namespace LegacyFTB {

// Builds an instance from the single archive of a pack version. createInstance() runs three steps
// in order and stops at the first that fails: downloadPack() stores the archive in the cache and
// leaves its place in m_archivePath, unzip() unpacks it to "unzip" in the staging folder, and
// install() moves the game folder out of there. Minecraft's version comes from the list of packs,
// Forge from the archive's "pack.json", and jar mods from its "instMods" folder.
PackInstallTask::PackInstallTask(QNetworkAccessManager* network, const Modpack& pack, QString version)
    : m_network(network), m_pack(pack), m_version(std::move(version))
{
}

QString PackInstallTask::stagedPath(const QString& path) const
{
    return FS::PathCombine(stagingFolder(), path);
}

std::unique_ptr<MinecraftInstance> PackInstallTask::createInstance()
{
    return downloadPack() && unzip() ? install() : nullptr;
}

bool PackInstallTask::downloadPack()
{
    setStatus(tr("Downloading zip for %1").arg(m_pack.name));
    setProgress(1, 4);
    // Only the dots of the version are replaced: "1.2.3" gives "dir/1_2_3/zipName".
    const QString path = QString("%1/%2/%3").arg(m_pack.dir, QString(m_version).replace('.', '_'), m_pack.zipName);
    // The folder and archive names come from a downloaded list, and ".." in them could lead out of
    // the server's pack folder. "packs" is only a base for this comparison and is not part of the
    // URL.
    if (!FS::isInside("packs", path)) {
        m_errorMessage = tr("The list of packs names no valid place for the archive of this one (%1).").arg(path);
        return false;
    }
    QUrl url(BuildConfig.legacyFTBBaseURL);
    const QString folder = m_pack.type == PackType::Private ? "privatepacks/" : "modpacks/";
    // setPath() replaces the whole path, so the path of the base URL has to be put in front again.
    url.setPath(url.path() + folder + path, QUrl::TolerantMode);

    const MetaEntryPtr entry = AppServices::instance()->metacache()->entryOfLink("FTBPacks", url);
    m_archivePath = entry->getFullPath();
    const auto job = makeShared<NetJob>("Download FTB Pack", m_network);
    job->addNetAction(Net::Download::makeCached(url, entry, Net::NetRequest::AutoRetry));
    return runJob(job);
}

bool PackInstallTask::unzip()
{
    setStatus(tr("Extracting modpack"));
    setProgress(2, 4);
    return extract(m_archivePath, stagedPath("unzip"));
}

std::unique_ptr<MinecraftInstance> PackInstallTask::install()
{
    setStatus(tr("Installing modpack"));
    setProgress(3, 4);
    const QString unpackedGame = stagedPath("unzip/minecraft");
    // An archive without a "minecraft" folder is accepted here; only a failed move is an error.
    if (QFileInfo(unpackedGame).isDir() && !FS::move(unpackedGame, gamePath())) {
        m_errorMessage = tr("Failed to move unpacked Minecraft!");
        return nullptr;
    }
    // Links from the archive have to go before anything reads or writes through them, starting
    // with the new instance and "pack.json".
    FS::removeLinksToOutside(gamePath());
    auto instance = createEmptyInstance();
    PackProfile& components = *instance->getPackProfile();
    components.setComponentVersion("net.minecraft", m_pack.mcVersion, true);
    const bool hasForge = installForge(components);
    const QString jarMods = stagedPath("unzip/instMods");
    // Remembered now, because installJarMods() deletes the folder when it is done.
    const bool hasJarMods = QFileInfo(jarMods).isDir();
    if (hasJarMods)
        installJarMods(components, jarMods);
    FS::deletePath(stagedPath("unzip"));
    // The pack needs Forge or jar mods. One with neither is refused, even though its game folder
    // was unpacked.
    if (!hasForge && !hasJarMods) {
        m_errorMessage = tr("No installation method found!");
        return nullptr;
    }
    instance->setIconKey(iconKeyOr("ftb_logo"));
    return saveInstance(std::move(instance));
}

/// Adds Forge as a component if the libraries in "pack.json" include it. Returns whether they do.
bool PackInstallTask::installForge(PackProfile& components)
{
    const QString path = gamePath("pack.json");
    if (!QFile::exists(path))
        return false;
    QJsonDocument json;
    try {
        json = Json::requireDocument(path);
    } catch (const Exception& error) {
        // An unreadable file is not fatal: the document stays empty, the loop below finds no
        // libraries, and the pack can still be installed by its jar mods.
        qWarning() << error.what();
    }
    for (const QJsonValue library : json["libraries"].toArray()) {
        const QString name = library["name"].toString();
        if (!name.startsWith("net.minecraftforge"))
            continue;
        components.setComponentVersion("net.minecraftforge", forgeVersionOf(GradleSpecifier(name)));
        // The file goes only when Forge has become a component; otherwise it stays in the game
        // folder.
        QFile::remove(path);
        return true;
    }
    return false;
}

} // namespace LegacyFTB
