// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/newinstance/AtlListModel.h"

#include "core/BuildConfig.h"
#include "core/Json.h"

namespace Atl {

using ATLauncher::IndexedPack;

ListModel::ListModel(QObject* parent) : PackList(parent, "ATLauncherPacks", "atlauncher-placeholder") {}

void ListModel::fetch()
{
    ask("Atl::Request", QUrl(BuildConfig.atlDownloadBaseURL + "launcher/json/packsnew.json"),
        [this](const QJsonDocument& answer) {
            QList<IndexedPack> packs;
            for (const QJsonValue entry : Json::requireArray(answer)) {
                const IndexedPack pack = ATLauncher::loadIndexedPack(Json::requireIsType<QJsonObject>(entry));
                if (!pack.versions.isEmpty() && pack.type == ATLauncher::PackVisibility::Public && !pack.system)
                    packs.append(pack);
            }
            setPacks(packs);
        });
}

PackLook ListModel::lookOf(int row) const
{
    const IndexedPack& pack = packAt(row);
    return {pack.name, pack.description, BuildConfig.atlDownloadBaseURL + "launcher/images/" + pack.logoFile};
}

FilterModel::FilterModel(QObject* parent) : PackFilter(parent)
{
    addSorting(tr("Sort by Popularity"),
               [](const IndexedPack& left, const IndexedPack& right) { return left.position < right.position; });
    addSorting(tr("Sort by Name"), isNamedBefore);
    addSorting(tr("Sort by Game Version"), [](const IndexedPack& left, const IndexedPack& right) {
        return Version(right.versions.first().minecraft) < Version(left.versions.first().minecraft);
    });
    setSorting(tr("Sort by Popularity"));
    findBy([](const IndexedPack& pack) { return QString::number(pack.id); });
}

} // namespace Atl
