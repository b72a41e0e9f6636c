// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/TechnicSolderPackInstallTask.h"

#include "core/AppServices.h"
#include "core/FileSystem.h"
#include "core/StringUtils.h"
#include "net/Download.h"
#include "net/NetJob.h"
#include "net/Sinks.h"

#include <QTemporaryDir>

namespace Technic {

namespace {

// Installs a Solder build in three steps: fetch the list of mods, download their archives into a
// temporary folder, and unpack them into the game folder. The steps share `m_mods`, and the
// position of a mod in it is the file name of its archive, so the list must not change between
// download and unpacking. A step that returns false keeps the later ones from running.
QString archiveOfMod(const QTemporaryDir& archives, qsizetype index)
{
    return archives.filePath(QString::number(index));
}

} // namespace

SolderPackInstallTask::SolderPackInstallTask(QUrl solderUrl, QString pack, QString version,
                                             const QString& minecraftVersion)
    : PackTask(minecraftVersion)
    , m_solderUrl(std::move(solderUrl))
    , m_pack(std::move(pack))
    , m_version(std::move(version))
{
}

bool SolderPackInstallTask::downloadAndExtract()
{
    // The folder is deleted when this method returns, so no archives are left behind after success
    // or failure.
    const QTemporaryDir archives;
    if (!archives.isValid()) {
        m_errorMessage = StringUtils::withReason(tr("Could not create a temporary folder."), archives.errorString());
        return false;
    }
    return fetchModList() && downloadMods(archives) && extractMods(archives);
}

bool SolderPackInstallTask::fetchModList()
{
    setStatus(tr("Resolving modpack files"));
    // One call of `arg` fills in all three values in a single pass. In chained calls, an escape
    // such as %20 in a value could be taken for a placeholder.
    const QString address = QString("%1/modpack/%2/%3")
                                .arg(m_solderUrl.toString(QUrl::FullyEncoded), QString(QUrl::toPercentEncoding(m_pack)),
                                     QString(QUrl::toPercentEncoding(m_version)));
    const auto read = [this](const QJsonObject& answer) {
        TechnicSolder::PackBuild build = TechnicSolder::loadPackBuild(answer);
        m_mods = std::move(build.mods);
        // The version named by the build wins over the one given to the constructor, which stays
        // as the fallback for an empty text.
        if (!build.minecraft.isEmpty())
            m_minecraftVersion = build.minecraft;
    };
    return fetchJsonAndWait("Resolving modpack files", QUrl(address), read);
}

bool SolderPackInstallTask::downloadMods(const QTemporaryDir& archives)
{
    setStatus(tr("Downloading modpack"));
    const auto job = makeShared<NetJob>(tr("Downloading modpack"), AppServices::instance()->network());
    for (qsizetype i = 0; i < m_mods.size(); ++i) {
        const auto download =
            Net::ApiDownload::makeFile(QUrl(m_mods[i].url), archiveOfMod(archives, i), Net::NetRequest::SkipSync);
        if (!m_mods[i].md5.isEmpty())
            download->addValidator(new Net::ChecksumValidator(QCryptographicHash::Md5, m_mods[i].md5));
        job->addNetAction(download);
    }
    return runJob(job);
}

bool SolderPackInstallTask::extractMods(const QTemporaryDir& archives)
{
    setStatus(tr("Extracting modpack"));
    // Gives a build without mods a game folder too, as the loop below then does nothing.
    FS::ensureFolderPathExists(gamePath());
    for (qsizetype i = 0; i < m_mods.size(); ++i) {
        setProgress(i, m_mods.size());
        const QString archive = archiveOfMod(archives, i);
        if (!extract(archive, gamePath(), m_mods[i].name))
            return false;
        QFile::remove(archive); // temporary files may be in memory
    }
    return true;
}

} // namespace Technic
