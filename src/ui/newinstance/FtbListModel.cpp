// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/newinstance/FtbListModel.h"

#include "core/BuildConfig.h"
#include "core/Json.h"

namespace Ftb {

using FTB::Modpack;

// Fills the list of FTB packs in two stages: `fetch` requests all ids, and `fetchPacks` then
// requests the details of those not yet listed. Each answer adds its pack and starts the next
// request, so rows appear one by one. The filter model orders them by plays, installs or name.
ListModel::ListModel(QObject* parent) : PackList(parent, "FTBPacks") {}

/// Only requests the missing packs, so that the chosen pack stays when a player returns to the page.
void ListModel::fetch()
{
    ask("Ftb::Request", QUrl(BuildConfig.ftbAPIBaseURL + "/modpack/all"), [this](const QJsonDocument& answer) {
        QSet<int> known;
        // Packs that were left out have no row, so their ids count as missing and are requested
        // again by the next `fetch`.
        for (int row = 0; row < rowCount(); ++row)
            known.insert(packAt(row).id);
        QList<int> missing;
        for (const QJsonValue id : Json::requireIsType<QJsonArray>(Json::requireObject(answer), "packs")) {
            if (!known.contains(id.toInt()))
                missing.append(id.toInt());
        }
        fetchPacks(missing);
    });
}

void ListModel::fetchPacks(QList<int> ids)
{
    if (ids.isEmpty())
        return;
    // Taking the id out here makes the lambda capture just the rest: with 5, 8 and 9, it requests
    // 5 and carries on with 8 and 9. The empty list ends the chain.
    const QUrl url(BuildConfig.ftbAPIBaseURL + QString("/modpack/%1").arg(ids.takeFirst()));
    ask("Ftb::Search", url, [this, ids](const QJsonDocument& answer) {
        try {
            addPack(FTB::loadModpack(Json::requireObject(answer)));
        } catch (const Json::JsonException& e) {
            if (ids.isEmpty() && rowCount() == 0) // all were unreadable, so the player has to see an error
                throw;
            qWarning() << "Left out an unreadable pack of FTB:" << e.what();
        }
        fetchPacks(ids);
    });
}

void ListModel::addPack(const Modpack& pack)
{
    // A pack without versions would leave nothing to install.
    if (pack.versions.isEmpty())
        qWarning() << "FTB Pack" << pack.id << "ignored. reason: lacking any versions";
    else
        addPacks({pack});
}

PackInfo ListModel::packInfo(int row) const
{
    const Modpack& pack = packAt(row);
    // Uses the first square picture. Without one, the logo's address stays empty.
    const auto logo =
        std::find_if(pack.art.begin(), pack.art.end(), [](const auto& art) { return art.type == "square"; });
    return {pack.name, pack.synopsis, logo == pack.art.end() ? QString() : logo->url};
}

FilterModel::FilterModel(QObject* parent) : PackFilter(parent)
{
    addSorting(tr("Sort by Plays"), [](const Modpack& left, const Modpack& right) { return left.plays > right.plays; });
    addSorting(tr("Sort by Installs"),
               [](const Modpack& left, const Modpack& right) { return left.installs > right.installs; });
    addSorting(tr("Sort by Name"), isNamedBefore);
    setSorting(tr("Sort by Plays"));
}

} // namespace Ftb
