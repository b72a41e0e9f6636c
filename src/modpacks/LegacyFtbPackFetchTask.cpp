// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/LegacyFtbPackFetchTask.h"

#include "core/BuildConfig.h"
#include "net/Download.h"
#include "net/NetJob.h"

#include <QDebug>
#include <QXmlStreamReader>

namespace LegacyFTB {

namespace {

// Downloads XML lists of packs and turns each "modpack" element into a Modpack with a usable list
// of versions. fetch() loads both public lists in one job, held in m_job, and
// fileDownloadFinished() reports them together: one unreadable list makes the whole fetch fail.
// fetchPrivate() runs an independent job for each code, whose results and failures carry that
// code. Both ways share parseAndAddPacks().
void repairVersions(Modpack& pack)
{
    // removeAll() has removed every empty entry before the first round; the loop only logs once
    // for each. "1.0;;1.1;" splits into four parts and keeps two. A missing attribute splits into
    // one empty part, so it also sets hadEmptyVersions.
    for (qsizetype empty = pack.oldVersions.removeAll({}); empty > 0; --empty) {
        pack.hadEmptyVersions = true;
        qWarning() << "Removed some empty versions from" << pack.name;
    }
    if (!pack.oldVersions.isEmpty())
        return;
    // Only a pack with neither old versions nor a current one is broken. If old versions remain, a
    // missing current version does not matter here.
    pack.broken = pack.currentVersion.isEmpty();
    if (pack.broken) {
        qWarning() << "Broken pack:" << pack.name << "=> No valid version!";
    } else {
        pack.oldVersions.append(pack.currentVersion);
        qWarning().nospace() << "Added current version to oldVersions because oldVersions was empty! (" << pack.name
                             << ")";
    }
}

Modpack readPack(const QXmlStreamAttributes& attributes, PackType type)
{
    // An absent attribute yields an empty string, so an incomplete element still becomes a pack.
    const auto text = [&](const char* attribute) { return attributes.value(QLatin1String(attribute)).toString(); };
    Modpack pack{.name = text("name"),
                 .description = text("description"),
                 .author = text("author"),
                 .oldVersions = text("oldVersions").split(';'),
                 .currentVersion = text("version"),
                 .mcVersion = text("mcVersion"),
                 .mods = text("mods"),
                 .logo = text("logo"),
                 .dir = text("dir"),
                 .zipName = text("url"),
                 .type = type};
    repairVersions(pack);
    return pack;
}

/// Returns false when the document is invalid.
bool parseAndAddPacks(const QByteArray& data, PackType type, QList<Modpack>& list)
{
    QXmlStreamReader reader(data);
    // With this off, an undeclared namespace prefix is no error.
    reader.setNamespaceProcessing(false);
    // The packs are collected here first, so that a document which turns out to be damaged halfway
    // adds nothing to the caller's list.
    QList<QXmlStreamAttributes> packs;
    // atEnd() is also true after an error, so the loop ends on damaged input, too, and hasError()
    // has to tell the two cases apart.
    while (!reader.atEnd()) {
        if (reader.readNext() == QXmlStreamReader::StartElement && reader.name() == u"modpack")
            packs.append(reader.attributes());
    }
    if (reader.hasError()) {
        qWarning().noquote() << QString("Failed to fetch modpack data: %1 %2:%3!")
                                    .arg(reader.errorString(), QString::number(reader.lineNumber()),
                                         QString::number(reader.columnNumber()));
        return false;
    }
    for (const QXmlStreamAttributes& pack : std::as_const(packs))
        list.append(readPack(pack, type));
    return true;
}

QUrl listUrl(const QString& name)
{
    // Encoding keeps the name a single part of the path: "a/b" becomes "a%2Fb.xml" and cannot name
    // another folder.
    return QUrl(BuildConfig.legacyFTBBaseURL + "static/" + QUrl::toPercentEncoding(name) + ".xml");
}

QString describeFailure(const NetJob& job)
{
    // At least one action must have failed, as first() needs a list that is not empty. Call this
    // only when the job has failed.
    return job.getFailedActions().first()->describeFailure(); // all are for the same host
}

QString describeUnreadable(const QStringList& lists)
{
    return PackFetchTask::tr("Failed to download some pack lists: %1").arg(lists.join("\n- "));
}

} // namespace

void PackFetchTask::fetch()
{
    if (m_job && m_job->isRunning())
        return;
    const auto job = makeShared<NetJob>("LegacyFTB::ModpackFetch", m_network);
    job->setAskRetry(false);
    const QUrl publicUrl = listUrl("modpacks");
    const QUrl thirdPartyUrl = listUrl("thirdparty");
    qDebug() << "Downloading public version info from" << publicUrl.toString();
    qDebug() << "Downloading thirdparty version info from" << thirdPartyUrl.toString();
    const auto [publicList, publicData] = Net::Download::makeByteArray(publicUrl, Net::NetRequest::AutoRetry);
    const auto [thirdPartyList, thirdPartyData] =
        Net::Download::makeByteArray(thirdPartyUrl, Net::NetRequest::AutoRetry);
    connect(publicList.get(), &Net::NetRequest::paused, this, &PackFetchTask::paused);
    job->addNetAction(publicList);
    job->addNetAction(thirdPartyList);
    // The lambda holds its own copies of the data pointers, as the local names are gone when the
    // download ends.
    connect(job.get(), &Task::succeeded, this, [this, publicData = publicData, thirdPartyData = thirdPartyData] {
        fileDownloadFinished(*publicData, *thirdPartyData);
    });
    connect(job.get(), &Task::failed, this, &PackFetchTask::fileDownloadFailed);
    connect(job.get(), &Task::aborted, this, &PackFetchTask::aborted);
    // Set before start(), because fileDownloadFailed() reads the failed request from m_job.
    m_job = job;
    m_job->start();
}

void PackFetchTask::fileDownloadFinished(const QByteArray& publicData, const QByteArray& thirdPartyData)
{
    QList<Modpack> publicPacks;
    QList<Modpack> thirdPartyPacks;
    QStringList unreadable;
    if (!parseAndAddPacks(publicData, PackType::Public, publicPacks))
        unreadable += tr("Public Packs");
    if (!parseAndAddPacks(thirdPartyData, PackType::ThirdParty, thirdPartyPacks))
        unreadable += tr("Third Party Packs");
    // Released before the signals, so that a receiver can call fetch() again at once without being
    // turned away by its check for a running job.
    m_job.reset();
    if (unreadable.isEmpty())
        emit finished(publicPacks, thirdPartyPacks);
    else
        emit failed(describeUnreadable(unreadable));
}

void PackFetchTask::fileDownloadFailed(const QString& reason)
{
    qWarning() << "Fetching FTBPacks failed:" << reason;
    // The text for the player comes from the failed request, not from the job's reason, which is
    // only logged. The job therefore stays in m_job until the next fetch() replaces it.
    emit failed(describeFailure(*m_job));
}

void PackFetchTask::fetchPrivate(const QStringList& codes)
{
    for (const QString& code : codes) {
        auto* const job = new NetJob("Fetching private pack", m_network);
        // No member holds these jobs. The parent deletes them together with this object, and
        // deleteLater() does so earlier, once a job has finished.
        job->setParent(this);
        job->setAskRetry(false);
        const auto [list, data] = Net::Download::makeByteArray(listUrl(code), Net::NetRequest::AutoRetry);
        job->addNetAction(list);
        connect(job, &Task::succeeded, this, [this, data = data, code] {
            QList<Modpack> packs;
            if (!parseAndAddPacks(*data, PackType::Private, packs)) {
                emit privateFileDownloadFailed(describeUnreadable({code}), code);
                return;
            }
            // The list itself does not tell the code, so it is filled in before the packs are
            // handed out.
            for (Modpack& pack : packs)
                pack.packCode = code;
            emit privateFileDownloadFinished(packs, code);
        });
        // The plain pointer is still valid here, as deleteLater() waits for the event loop. A
        // shared owner is not needed.
        connect(job, &Task::failed, this,
                [this, job, code] { emit privateFileDownloadFailed(describeFailure(*job), code); });
        // This signal carries no code, and is the same one that fetch() uses.
        connect(job, &Task::aborted, this, &PackFetchTask::aborted);
        connect(job, &Task::finished, job, &QObject::deleteLater);
        job->start();
    }
}

} // namespace LegacyFTB
