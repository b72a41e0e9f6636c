// SPDX-License-Identifier: GPL-3.0-or-later
// The part of `PackServices` that plays ATLauncher's service.
#include "core/BuildConfig.h"
#include "kit/JsonText.h"
#include "kit/PackServices.h"

#include <QCryptographicHash>
#include <QJsonArray>
#include <QRegularExpression>

namespace {

// Plays the service with prepared answers: a list of packs, the files of each version and one
// share code. offerAtl() builds the list and, for each version of a pack, has offerAtlVersion()
// offer the mods, a library and the configs before it writes the document that refers to them.
// Checksums are computed from the very bytes offered, so they match the downloads. The pack named
// by atlPackWithChoices also gets optional mods, messages, colours and warnings, and the share
// code selects among its mods.
QString digestOf(const QByteArray& content, QCryptographicHash::Algorithm algorithm)
{
    return QCryptographicHash::hash(content, algorithm).toHex();
}

/// The service's own name of a pack: only the letters and digits.
QString atlNameOf(const ListedPack& pack)
{
    // "Coming Soon" becomes "ComingSoon" in the folders of versions and "comingsoon" in the
    // address of a logo.
    static const QRegularExpression others("[^A-Za-z0-9]");
    return QString(pack.name).remove(others);
}

} // namespace

/// Besides the `listedPacks()`, there are three packs that are not for players. Logos are twice as wide as high.
void PackServices::offerAtl()
{
    const QString& base = BuildConfig.atlDownloadBaseURL;
    QJsonArray list;
    // Adds one pack to the list and offers its files. The given members come after the usual ones
    // and replace those of the same name, as "private" does with "public".
    const auto add = [&](const ListedPack& pack, const QJsonObject& others = {}) {
        QJsonArray versions;
        for (const ListedPack::Version& version : pack.versions()) {
            versions.append(QJsonObject{{"version", version.number}, {"minecraft", version.game}});
            offerAtlVersion(pack, version);
        }
        // Both numbers use the size before the pack is appended, so ids count from 1. The
        // positions are shuffled, so a reader that sorts by id or keeps the order of the list
        // shows another order.
        const QJsonObject entry{{"id", list.size() + 1}, {"position", shuffled(list.size()) + 1},
                                {"name", pack.name},     {"type", "public"},
                                {"versions", versions},  {"description", pack.description + "\n\nHave fun!"}};
        list.append(with(entry, others));
        if (pack.hasLogo)
            offerPicture(base, "launcher/images/" + atlNameOf(pack).toLower() + ".png", pack.name, {192, 96});
    };
    for (const ListedPack& pack : listedPacks())
        add(pack);
    add({"Closed Circle", "For invited players.", {"1.20.1"}}, {{"type", "private"}});
    add({"Server Tools", "The service needs it.", {"1.20.1"}}, {{"system", true}});
    // Without versions the loop above does not run: the pack is listed with an empty array and has
    // no files.
    add({"Coming Soon", "There is no version yet.", {}});
    // Must follow the last add(), since the text is made from the list as it is now.
    offer(base, "launcher/json/packsnew.json", QJsonDocument(list).toJson());

    // Birch Tables is not selected by default, but Oak Tables of the same group is. The share code
    // therefore leads to another choice than the defaults.
    QJsonArray chosen;
    for (const char* mod : {"Lantern Library", "Birch Tables"})
        chosen.append(QJsonObject{{"selected", true}, {"name", mod}});
    const QJsonObject shared{
        {"pack", atlPackWithChoices}, {"version", "1.0"}, {"mods", QJsonObject{{"optional", chosen}}}};
    offer(BuildConfig.atlAPIBaseURL, "share-codes/" + atlShareCode,
          {{"error", false}, {"code", 200}, {"data", shared}});
}

void PackServices::offerAtlVersion(const ListedPack& pack, const ListedPack::Version& version)
{
    const QString& base = BuildConfig.atlDownloadBaseURL;
    // The first mod has to be Fabric API and the last Lantern Library, and the list must not be
    // empty.
    const QString fabricApi = version.mods().first();
    const QString lanternLib = version.mods().last();
    // The same jar is offered at a second address, for a mod that is downloaded directly. Its url
    // is the complete address, while mods with "server" have a path relative to the base.
    const QString elsewhere = offer(base, "elsewhere/" + lanternLib, m_mods[lanternLib]);
    QJsonArray mods{offerAtlMod("Fabric API", fabricApi), offerAtlMod("Lantern Library", lanternLib,
                                                                      {{"download", "direct"},
                                                                       {"url", elsewhere},
                                                                       {"optional", true},
                                                                       {"recommended", true},
                                                                       {"selected", true}})};

    const QByteArray jar = archiveOf({{"lantern.txt", "light"}});
    offer(base, "libraries/lantern-1.jar", jar);
    // The url is relative to the base, like that of a mod with "server".
    const QJsonObject library{{"url", "libraries/lantern-1.jar"},
                              {"file", "lantern-1.jar"},
                              {"server", "games/isles/lantern/1/lantern-1.jar"},
                              {"md5", digestOf(jar, QCryptographicHash::Md5)},
                              {"download", "server"}};
    const QByteArray configs = archiveOf({{"config/isles.txt", "isles=7\n"}});
    // Size and checksum of the configs are stated here, so the archive has to exist before the
    // document.
    QJsonObject document{
        {"version", version.number},
        {"minecraft", version.game},
        {"loader", QJsonObject{{"type", "fabric"}, {"metadata", QJsonObject{{"loader", "0.16.9"}}}}},
        {"libraries", QJsonArray{library}},
        {"configs", QJsonObject{{"filesize", configs.size()}, {"sha1", digestOf(configs, QCryptographicHash::Sha1)}}}};
    if (pack.name == atlPackWithChoices) {
        for (const QJsonValue& mod : offerAtlChoices())
            mods.append(mod);
        // Replaces the fixed loader 0.16.9 by one to choose, with no version given. The keys under
        // "colours" and "warnings" are those that the mods of offerAtlChoices() refer to.
        document =
            with(document, {{"loader", QJsonObject{{"type", "fabric"}, {"choose", true}, {"metadata", QJsonObject()}}},
                            {"messages", QJsonObject{{"install", "Welcome!<br><br>Read the <b>signs</b>."}}},
                            {"colours", QJsonObject{{"light", "c07000"}, {"danger", "b00020"}}},
                            {"warnings", QJsonObject{{"fire", "It burns <b>everything</b> down."}}}});
    }
    // Inserted last, because the optional mods are appended only after the document was begun.
    document.insert("mods", mods);
    const QString folder = "packs/" + atlNameOf(pack) + "/versions/" + version.number + '/';
    offer(base, folder + "Configs.zip", configs);
    offer(base, folder + "Configs.json", document);
}

// Offers the file and returns its entry for the document. The other members replace the usual
// ones, which is how Lantern Library gets its own url and download type while keeping the
// checksum.
QJsonObject PackServices::offerAtlMod(const QString& title, const QString& file, const QJsonObject& others)
{
    const QString path = "mods/" + file;
    offer(BuildConfig.atlDownloadBaseURL, path, m_mods[file]);
    return with({{"name", title},
                 {"version", "1"},
                 {"url", path},
                 {"file", file},
                 {"md5", digestOf(m_mods[file], QCryptographicHash::Md5)},
                 {"download", "server"},
                 {"type", "mods"},
                 {"client", true}},
                others);
}

/// Optional mods: some need or exclude others, some have a colour or a warning to confirm.
QJsonArray PackServices::offerAtlChoices()
{
    const auto optional = [this](const QString& title, const QString& file, const QString& description,
                                 const QJsonObject& others) {
        return offerAtlMod(title, file, with({{"optional", true}, {"description", description}}, others));
    };
    // Dependencies are given by title, so a renamed mod has to be renamed there too. Copper
    // Lanterns needs Lantern Library, which offerAtlVersion() adds. Torch Rain needs Kotlin for
    // Fabric, which is marked as a library. The two kinds of tables share a group, and only one of
    // them is selected at first.
    return {optional("Copper Lanterns", "copper-lanterns-1.4.0+fabric.jar", "Lanterns that turn green.",
                     {{"depends", QJsonArray{"Lantern Library"}}, {"colour", "light"}, {"selected", true}}),
            optional("Kotlin for Fabric", "kotlin-for-fabric-1.10.20.jar", "Other mods need it.", {{"library", true}}),
            optional("Torch Rain", "torch-rain-0.3.jar", "It rains torches. That is all.",
                     {{"depends", QJsonArray{"Kotlin for Fabric"}}, {"colour", "danger"}, {"warning", "fire"}}),
            optional("Oak Tables", "oak-tables-1.0.jar", "Only to sit and look at.",
                     {{"group", "tables"}, {"recommended", true}, {"selected", true}}),
            optional("Birch Tables", "birch-tables-1.0.jar", "Only to sit and look at.", {{"group", "tables"}})};
}
