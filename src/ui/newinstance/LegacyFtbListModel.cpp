// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/newinstance/LegacyFtbListModel.h"

#include "core/AppServices.h"
#include "core/BuildConfig.h"

#include <QColor>

namespace LegacyFTB {

// Provides the lists of the old FTB service: one model for public or third-party packs and one for
// private packs. The public models get their packs from a task they can share, whose result
// carries both lists. The private model asks for each code's packs, counts the open answers and
// ends loading when none is left. Failed codes are kept, so that they can be retried and the page
// can offer to remove them. `m_codes` is filled by the first `fetch`, which has to run before
// codes are added or removed.
QVariant ListModel::data(const QModelIndex& index, int role) const
{
    if (role != Qt::ForegroundRole || !index.isValid())
        return PackList::data(index, role);
    const Modpack& pack = packAt(index.row());
    // A broken pack is red, even if it also had empty versions.
    if (pack.broken)
        return QColor(255, 0, 50);
    return pack.hadEmptyVersions ? QColor(244, 229, 66) : QVariant();
}

PackInfo ListModel::packInfo(int row) const
{
    const Modpack& pack = packAt(row);
    // Slashes are kept as parts of the path, while `my logo.png` becomes `my%20logo.png`.
    const QString logo = QUrl::toPercentEncoding(pack.logo, "/");
    return {pack.name, pack.description, logo.isEmpty() ? logo : BuildConfig.legacyFTBBaseURL + "static/" + logo};
}

PublicListModel::PublicListModel(std::shared_ptr<PackFetchTask> fetchTask, PackType type, QObject* parent)
    : ListModel(parent), m_fetchTask(std::move(fetchTask))
{
    connect(m_fetchTask.get(), &PackFetchTask::finished, this,
            [this, type](const QList<Modpack>& publicPacks, const QList<Modpack>& thirdPartyPacks) {
                // The signal carries both lists and reaches each model connected to the task, so
                // each one picks its own.
                setPacks(type == PackType::Public ? publicPacks : thirdPartyPacks);
                endLoading();
            });
    connect(m_fetchTask.get(), &PackFetchTask::failed, this, &PublicListModel::endLoading);
    connect(m_fetchTask.get(), &PackFetchTask::paused, this, &PublicListModel::setPauseNotice);
}

void PublicListModel::fetch()
{
    enterLoadingState();
    m_fetchTask->fetch();
}

PrivateListModel::PrivateListModel(QObject* parent) : ListModel(parent), m_fetchTask(AppServices::instance()->network())
{
    connect(&m_fetchTask, &PackFetchTask::privateFileDownloadFinished, this,
            [this](const QList<Modpack>& packs, const QString& code) {
                addPacks(packs);
                recordCodeResult(code);
            });
    connect(&m_fetchTask, &PackFetchTask::privateFileDownloadFailed, this,
            [this](const QString& reason, const QString& code) { recordCodeResult(code, reason); });
}

void PrivateListModel::fetch()
{
    // Later calls ask again for the failed codes alone. The packs of the others are already
    // listed, and `addPacks` would be called for them a second time.
    if (m_codes) {
        ask(m_failedCodes.keys());
        return;
    }
    m_codes.emplace().load();
    ask(m_codes->packCodes());
}

void PrivateListModel::ask(const QStringList& codes)
{
    // Adds to the count, as earlier requests may still be open: with two pending, one more code
    // makes three, and loading ends after the third answer.
    m_pendingCodeCount += int(codes.size());
    enterLoadingState();
    // No answer will arrive for an empty list, so nothing else would end the loading.
    if (codes.isEmpty())
        finishLoadingIfDone();
    m_fetchTask.fetchPrivate(codes);
}

void PrivateListModel::recordCodeResult(const QString& code, const QString& problem)
{
    --m_pendingCodeCount;
    if (problem.isEmpty())
        m_failedCodes.remove(code);
    else
        m_failedCodes[code].problem = problem;
    finishLoadingIfDone();
}

void PrivateListModel::finishLoadingIfDone()
{
    // With several failed codes, the problem shown is that of the first one in the map's order by
    // code.
    if (m_pendingCodeCount == 0)
        endLoading(m_failedCodes.isEmpty() ? QString() : m_failedCodes.first().problem);
}

void PrivateListModel::addCode(const QString& code)
{
    m_codes->add(code);
    // Forgets an old failure, so a code that is entered again can also be reported again.
    m_failedCodes.remove(code);
    ask({code});
}

void PrivateListModel::removeCode(const QString& code)
{
    m_codes->remove(code);
    m_failedCodes.remove(code);
    // Updates the problem shown, which may have belonged to the removed code. While answers are
    // pending, this does nothing.
    finishLoadingIfDone();
}

QStringList PrivateListModel::takeUnreportedFailedCodes()
{
    QStringList codes;
    for (auto failed = m_failedCodes.begin(); failed != m_failedCodes.end(); ++failed) {
        // Marks the code as reported and yields the old mark in one step.
        if (!std::exchange(failed->isReported, true))
            codes.append(failed.key());
    }
    return codes;
}

void PrivateListModel::remove(int row)
{
    // Has to come first, as the code is read from the row that is removed next.
    removeCode(packAt(row).packCode);
    removePack(row);
}

FilterModel::FilterModel(QObject* parent) : PackFilter(parent)
{
    addSorting(tr("Sort by Name"), isNamedBefore);
    addSorting(tr("Sort by Game Version"), isForNewerGame);
    setSorting(tr("Sort by Game Version"));
    enableCodeSearch([](const Modpack& pack) { return pack.packCode; });
}

} // namespace LegacyFTB
