// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/newinstance/TechnicListModel.h"

#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/Json.h"
#include "core/SettingsObject.h"

namespace Technic {

namespace {

/// Returns the slug if the term names a single pack, and nothing for an ordinary search.
std::optional<QString> slugIn(const QString& term)
{
    // A lone "#" gives an empty slug, which still counts as naming a pack.
    if (term.startsWith('#'))
        return term.mid(1);
    QUrl packs(BuildConfig.technicAPIBaseURL + "modpack/");
    for (const char* scheme : {"http", "https"}) {
        packs.setScheme(scheme);
        // Cuts the common path off and keeps the part up to the next slash: from a path that goes
        // on with "some-pack/changelog", "some-pack" is left. Both schemes are tried, whichever
        // one the base address has.
        if (term.startsWith(packs.toString()))
            return QUrl(term).path().mid(packs.path().size()).section('/', 0, 0);
    }
    return {};
}

QString searchAddress(const QString& term, const std::optional<QString>& slug)
{
    const QString build = "?build=" + BuildConfig.technicBuildID;
    QString address = BuildConfig.technicAPIBaseURL;
    if (slug)
        address = packDetailsUrl(*slug);
    else if (term.isEmpty())
        address += "trending" + build;
    else
        address += "search" + build + "&q=" + QUrl::toPercentEncoding(term);
    const QString client = AppServices::instance()->settings()->get("TechnicClientID").toString();
    // Each of the three addresses already has a query that starts with "?build=", so the client
    // can follow with "&".
    return client.isEmpty() ? address : address + "&cid=" + QUrl::toPercentEncoding(client);
}

Modpack makePack(const QString& slug, const QString& name, const QString& logo)
{
    // The service can send the word "null" as the address of a missing logo.
    return {slug, name, logo == "null" ? QString() : logo};
}

QList<Modpack> readList(const QJsonObject& answer)
{
    QList<Modpack> packs;
    for (const QJsonValue value : Json::requireIsType<QJsonArray>(answer, "modpacks")) {
        const auto entry = Json::requireIsType<QJsonObject>(value);
        // Name and slug are required, so an entry without them makes the whole answer unreadable.
        // A missing icon only gives an empty address.
        const auto name = Json::requireIsType<QString>(entry, "name");
        const auto slug = Json::requireIsType<QString>(entry, "slug");
        if (slug != "vanilla") // the game without a modpack
            packs.append(makePack(slug, name, entry["iconUrl"].toString()));
    }
    return packs;
}

/// Returns an empty list when the service does not know the pack.
QList<Modpack> readSinglePack(const QJsonObject& answer)
{
    if (answer.contains("error"))
        return {};
    // In this answer, "name" is the slug and "displayName" is the name to show, unlike in the
    // entries of readList().
    return {makePack(Json::requireIsType<QString>(answer, "name"), Json::requireIsType<QString>(answer, "displayName"),
                     answer["icon"]["url"].toString())};
}

} // namespace

QString packDetailsUrl(const QString& slug)
{
    return BuildConfig.technicAPIBaseURL + "modpack/" + QUrl::toPercentEncoding(slug) +
           "?build=" + BuildConfig.technicBuildID;
}

ListModel::ListModel(QObject* parent) : PackList(parent, "TechnicPacks") {}

// m_term is an optional, so the first search runs even with an empty term: no term yet differs
// from an empty one. Later, the same term returns early unless the last search left a problem.
void ListModel::searchWithTerm(const QString& term)
{
    if (m_term == term && problem().isEmpty())
        return;
    m_term = term;
    setPacks({});
    const auto slug = slugIn(term);
    // The slug decides both the address and the reader, as a single pack is answered by one object
    // and a search by an array. Both readers return a list, which may be empty.
    ask("Technic::Search", QUrl(searchAddress(term, slug)),
        [this, read = slug ? readSinglePack : readList](const auto& answer) {
            setPacks(read(Json::requireObject(answer)));
        });
}

PackInfo ListModel::packInfo(int row) const
{
    const Modpack& pack = packAt(row);
    return {pack.name, {}, pack.logoUrl};
}

} // namespace Technic
