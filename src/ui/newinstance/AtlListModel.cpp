// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/newinstance/AtlListModel.h"

#include "core/BuildConfig.h"
#include "core/Json.h"

namespace Atl {

using ATLauncher::IndexedPack;

namespace {

/// Skips unreadable packs. Throws when all packs are unreadable, so that the player sees an error.
QList<IndexedPack> readPacks(const QJsonArray& entries)
{
    QList<IndexedPack> packs;
    for (qsizetype i = 0; i < entries.size(); ++i) {
        try {
            packs += ATLauncher::loadIndexedPack(Json::requireIsType<QJsonObject>(entries[i]));
        } catch (const Json::JsonException& e) {
            // Rethrows only if the last entry fails and nothing was read before it. If the second
            // of three entries is the only readable one, `packs` holds one pack when the third
            // fails, so that failure is just logged. An empty array never enters the loop and
            // gives an empty list without an error.
            if (packs.isEmpty() && i + 1 == entries.size())
                throw;
            qWarning() << "Left out an unreadable pack of ATLauncher:" << e.what();
        }
    }
    return packs;
}

} // namespace

ListModel::ListModel(QObject* parent) : PackList(parent, "ATLauncherPacks", "atlauncher-placeholder") {}

void ListModel::fetch()
{
    ask("Atl::Request", QUrl(BuildConfig.atlDownloadBaseURL + "launcher/json/packsnew.json"),
        [this](const QJsonDocument& answer) {
            QList<IndexedPack> packs = readPacks(Json::requireArray(answer));
            // Packs without versions have to go, because the sorting by game version calls first()
            // on the versions, which is not allowed on an empty list.
            packs.removeIf([](const IndexedPack& pack) {
                return pack.versions.isEmpty() || pack.type == ATLauncher::PackVisibility::Private || pack.system;
            });
            setPacks(packs);
        });
}

PackInfo ListModel::packInfo(int row) const
{
    const IndexedPack& pack = packAt(row);
    return {pack.name, pack.description, BuildConfig.atlDownloadBaseURL + "launcher/images/" + pack.logoFile};
}

FilterModel::FilterModel(QObject* parent) : PackFilter(parent)
{
    addSorting(tr("Sort by Popularity"),
               [](const IndexedPack& left, const IndexedPack& right) { return left.position < right.position; });
    addSorting(tr("Sort by Name"), isNamedBefore);
    // The operands are swapped, so the pack with the higher game version goes first. Only the
    // first entry of each pack's versions counts.
    addSorting(tr("Sort by Game Version"), [](const IndexedPack& left, const IndexedPack& right) {
        return Version(right.versions.first().minecraft) < Version(left.versions.first().minecraft);
    });
    // The default is named by its label, so this text must stay the same as the one given to
    // addSorting above.
    setSorting(tr("Sort by Popularity"));
    enableCodeSearch([](const IndexedPack& pack) { return QString::number(pack.id); });
}

} // namespace Atl
