// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/TechnicSingleZipPackInstallTask.h"

#include "core/AppServices.h"
#include "net/Download.h"
#include "net/HttpMetaCache.h"
#include "net/NetJob.h"

namespace Technic {

// Fetches the pack's one archive through the shared cache and then unpacks it into the game
// folder. A failed download returns false before any unpacking starts.
bool SingleZipPackInstallTask::downloadAndExtract()
{
    setStatus(tr("Downloading modpack:\n%1").arg(m_sourceUrl.toDisplayString()));
    const AppServices* const app = AppServices::instance();
    const MetaEntryPtr entry = app->metacache()->entryOfLink("general", m_sourceUrl);
    const auto job = makeShared<NetJob>(tr("Modpack download"), app->network());
    const auto download = Net::ApiDownload::makeCached(m_sourceUrl, entry);
    job->addNetAction(download);
    // Doubling the total keeps the download in the first half of the progress bar: 30 of 60 bytes
    // is reported as 30 of 120, a quarter.
    connect(download.get(), &Task::progress, this,
            [this](qint64 current, qint64 total) { setProgress(current, 2 * total); }); // half is for unpacking
    if (!runJob(job))
        return false;

    setStatus(tr("Extracting modpack"));
    return extract(entry->getFullPath(), gamePath());
}

} // namespace Technic
