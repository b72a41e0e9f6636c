// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/newinstance/LegacyFtbListModel.h"

#include "core/AppServices.h"
#include "core/BuildConfig.h"

#include <QColor>

namespace LegacyFTB {

QVariant ListModel::data(const QModelIndex& index, int role) const
{
    if (role != Qt::ForegroundRole || !index.isValid())
        return PackList::data(index, role);
    const Modpack& pack = packAt(index.row());
    if (pack.broken)
        return QColor(255, 0, 50);
    return pack.hadEmptyVersions ? QColor(244, 229, 66) : QVariant();
}

PackLook ListModel::lookOf(int row) const
{
    const Modpack& pack = packAt(row);
    const QString logo = QUrl::toPercentEncoding(pack.logo, "/");
    return {pack.name, pack.description, logo.isEmpty() ? logo : BuildConfig.legacyFTBBaseURL + "static/" + logo};
}

PublicListModel::PublicListModel(std::shared_ptr<PackFetchTask> lists, PackType type, QObject* parent)
    : ListModel(parent), m_lists(std::move(lists))
{
    connect(m_lists.get(), &PackFetchTask::finished, this,
            [this, type](const QList<Modpack>& publicPacks, const QList<Modpack>& thirdPartyPacks) {
                setPacks(type == PackType::Public ? publicPacks : thirdPartyPacks);
                endLoading();
            });
    connect(m_lists.get(), &PackFetchTask::failed, this, &PublicListModel::endLoading);
    connect(m_lists.get(), &PackFetchTask::paused, this, &PublicListModel::tellOfPause);
}

void PublicListModel::fetch()
{
    startLoading();
    m_lists->fetch();
}

PrivateListModel::PrivateListModel(QObject* parent) : ListModel(parent), m_lists(AppServices::instance()->network())
{
    connect(&m_lists, &PackFetchTask::privateFileDownloadFinished, this,
            [this](const QList<Modpack>& packs, const QString& code) {
                addPacks(packs);
                endCode(code);
            });
    connect(&m_lists, &PackFetchTask::privateFileDownloadFailed, this,
            [this](const QString& reason, const QString& code) { endCode(code, reason); });
}

void PrivateListModel::fetch()
{
    if (m_codes) {
        ask(m_missing.keys());
        return;
    }
    m_codes.emplace().load();
    ask(m_codes->packCodes());
}

void PrivateListModel::ask(const QStringList& codes)
{
    m_awaited += int(codes.size());
    startLoading();
    if (codes.isEmpty())
        tellOutcome();
    m_lists.fetchPrivate(codes);
}

void PrivateListModel::endCode(const QString& code, const QString& problem)
{
    --m_awaited;
    if (problem.isEmpty())
        m_missing.remove(code);
    else
        m_missing[code].problem = problem;
    tellOutcome();
}

void PrivateListModel::tellOutcome()
{
    if (m_awaited == 0)
        endLoading(m_missing.isEmpty() ? QString() : m_missing.first().problem);
}

void PrivateListModel::addCode(const QString& code)
{
    m_codes->add(code);
    m_missing.remove(code);
    ask({code});
}

void PrivateListModel::removeCode(const QString& code)
{
    m_codes->remove(code);
    m_missing.remove(code);
    tellOutcome();
}

QStringList PrivateListModel::takeFailedCodes()
{
    QStringList codes;
    for (auto missing = m_missing.begin(); missing != m_missing.end(); ++missing) {
        if (!std::exchange(missing->isTaken, true))
            codes.append(missing.key());
    }
    return codes;
}

void PrivateListModel::remove(int row)
{
    removeCode(packAt(row).packCode);
    removePack(row);
}

FilterModel::FilterModel(QObject* parent) : PackFilter(parent)
{
    addSorting(tr("Sort by Name"), isNamedBefore);
    addSorting(tr("Sort by Game Version"), isForNewerGame);
    setSorting(tr("Sort by Game Version"));
    findBy([](const Modpack& pack) { return pack.packCode; });
}

} // namespace LegacyFTB
