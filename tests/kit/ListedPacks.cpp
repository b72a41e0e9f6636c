// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/ListedPacks.h"

#include "kit/PackServices.h"

#include <QRegularExpression>

// Defines the one list of modpacks that the simulated services share, and derives version numbers,
// slugs and mod files from its entries. The services work with places in the list, so moving an
// entry changes its ids, counts and legacy game version.
QStringList ListedPack::Version::mods() const
{
    const QMap<QString, QStringList> mods = {{"1.19.4", {"fabric-api-0.77.0.jar", "lantern-lib-fabric-1.0.0.jar"}},
                                             {"1.20.1", {"fabric-api-0.92.2.jar", "lantern-lib-fabric-2.0.0.jar"}},
                                             {"1.21.4", {"fabric-api-0.119.2.jar", "lantern-lib-fabric-2.1.0.jar"}}};
    // A game that is not in the table gives an empty list.
    return mods[game];
}

QList<ListedPack::Version> ListedPack::versions() const
{
    QList<Version> versions;
    for (const QString& game : games)
        versions.append({QString::number(games.size() - versions.size()) + ".0", game});
    return versions;
}

QString ListedPack::slug() const
{
    static const QRegularExpression others("[^a-z0-9]+");
    // A whole run becomes one dash, and letters outside a-z count as others: "Salt & Pepper
    // <b>Kitchen" gives "salt-pepper-b-kitchen", "Am Südmeer" gives "am-s-dmeer".
    return name.toLower().replace(others, "-");
}

// clang-format off
/// No slug may be that of a modpack on Modrinth, whose pages have the same paths as the packs of Technic.
QList<ListedPack> listedPacks()
{
    // shuffled() counts modulo 12, so it gives distinct keys for up to twelve packs; a thirteenth
    // would share the key of the first.
    return {
        {"Lantern Isles", "Small islands, each with a lantern.", {"1.20.1"}},
        {PackServices::atlPackWithChoices, "Four roads meet here, and you say what comes along.", {"1.20.1"}},
        {"Deep Roads 10", "Ten levels of tunnels, and no map of any.", {"1.21.4", "1.20.1", "1.19.4"}},
        {"Deep Roads 2", "Two levels of tunnels, for those who want to see the sun again.", {"1.19.4"}},
        {"Salt & Pepper <b>Kitchen", "Cook what you grow & grow what you cook, < 100 recipes.", {"1.21.4", "1.20.1"}},
        {"Am Südmeer", "Häuser aus Muscheln, mit Aussicht.", {"1.21.4"}},
        {"The Unreasonably Long Way Through All Seven Valleys and Over the Mountains Back Home",
         "You walk.<br>In each of the seven valleys somebody waits who knows the way to the next one, or says so. "
         "Bring bread, a bed and a map, and do not trust the third one.", {"1.20.1", "1.19.4"}},
        {"Quiet Harbour", "Boats, fog and a bell.", {"1.20.1"}, false},
        {"Clockwork Garden", "Plants that are wound up in the morning.", {"1.21.4"}},
        {"Winter Post", "Letters have to get through.", {"1.19.4"}},
        {"Glass Desert", "The sand melted long ago.", {"1.21.4", "1.20.1"}},
        {"Zero Gravity", "Do not drop anything.", {"1.20.1"}},
    };
}
// clang-format on
