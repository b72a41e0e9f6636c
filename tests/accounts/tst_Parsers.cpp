// SPDX-License-Identifier: GPL-3.0-or-later
#include "accounts/Parsers.h"
#include "core/BuildConfig.h"
#include "core/Json.h"
#include "kit/LogCapture.h"

#include <QLoggingCategory>
#include <QTest>
#include <QTimeZone>

#include <limits>

using namespace Parsers;
using Json::toText;

namespace {

// The reply is complete except for the claims, which the caller chooses. Tests of refusals take it
// and spoil or remove a single member.
QJsonObject xboxReply(const QJsonArray& claims)
{
    return {{"IssueInstant", "2024-03-01T10:00:00.5Z"},
            {"NotAfter", "2024-03-02T10:00:00Z"},
            {"Token", "secret"},
            {"DisplayClaims", QJsonObject{{"xui", claims}}}};
}

/// A profile in the format of the session service.
QByteArray sessionProfile(const QString& id, const QJsonObject& textures)
{
    // The service wraps the textures twice: they are a JSON text of their own, encoded as Base64
    // inside a property.
    const auto payload = QString::fromLatin1(toText({{"textures", textures}}).toBase64());
    // Two decoys come before the real property, one with another name and one whose value can't be
    // decoded. A parser that stops at the first property, or at the first one named textures,
    // finds nothing.
    const QJsonArray properties{QJsonObject{{"name", "other"}, {"value", "e30="}},
                                QJsonObject{{"name", "textures"}, {"value", "no Base64"}},
                                QJsonObject{{"name", "textures"}, {"value", payload}}};
    return toText({{"id", id}, {"name", "Steve"}, {"properties", properties}});
}

// These are paths only. The expected address is made by putting BuildConfig.textureServerBaseURL
// in front.
const QString classicSkin = "/texture/1a4af718455d4aab528e7a61f86fa25e6a369d1768dcb13f7df319a713eb810b";
const QString slimSkin = "/texture/83cee5ca6afcdb171285aa00e8049c297b2dbeba0efb8ff970a5677a1b644032";

} // namespace

// The parsers take the bytes of a reply, fill an object passed by reference and return whether the
// reply was usable. The tests therefore often fill the object beforehand, to see what a reply
// replaces, what it leaves alone and what a refused reply must not touch. Refusals are checked by
// their log message too, as the return value gives no reason.
class tst_Parsers : public QObject
{
    Q_OBJECT

private slots:
    void readsNumbersOf64Bits()
    {
        qint64 number = 7;
        // The fraction is cut off towards zero, so -86400.9 gives -86400 and not -86401.
        QVERIFY(getNumber(-86400.9, number));
        QCOMPARE(number, -86400);
        // A number in quotes is no number. The others lie outside the range of qint64; 0x1p63 is 2
        // to the power of 63, just one more than the maximum.
        for (const auto& bad : {QJsonValue("1"), QJsonValue(1e19), QJsonValue(0x1p63), QJsonValue(-1e19)})
            QVERIFY(!getNumber(bad, number));
        // A refused value leaves the target as it was.
        QCOMPARE(number, -86400);
        // The lowest qint64 is a power of two, so a double holds it exactly and it must pass.
        QVERIFY(getNumber(-0x1p63, number));
        QCOMPARE(number, std::numeric_limits<qint64>::min());
    }

    void readsXboxTokens()
    {
        // Claims of others may precede those of the user.
        const QJsonObject user{{"uhs", "hash"}, {"gtg", "Steve"}};
        Token token;
        // Neither the number 1 nor the object without uhs may be taken for the user. The xid of
        // that object isn't a string, which would be refused in the claims of the user.
        QVERIFY(parseXTokenResponse(toText(xboxReply({1, QJsonObject{{"xid", 5}}, user})), token, "UToken"));
        // The fraction .5 stands for 500 milliseconds.
        QCOMPARE(token.issuedAt, QDateTime({2024, 3, 1}, {10, 0, 0, 500}, QTimeZone::utc()));
        QCOMPARE(token.expiresAt, QDateTime({2024, 3, 2}, {10, 0}, QTimeZone::utc()));
        QCOMPARE(token.token, "secret");
        // Only the claims of the object with uhs are kept, not those of its neighbours.
        QCOMPARE(token.extra, user.toVariantMap());
        QCOMPARE(token.validity, Validity::Certain);
    }

    void readsTheProfileOfThePlayer()
    {
        const auto texture = [](const QString& id, const QString& state) {
            return QJsonObject{{"id", id}, {"state", state}, {"url", "http://textures.minecraft.net/texture/" + id}};
        };
        auto oldSkin = texture("old", "INACTIVE");
        auto skin = texture("new", "ACTIVE");
        // Both skins have the same variant and the inactive one comes first, so only the state can
        // lead the parser to the right one.
        oldSkin["variant"] = skin["variant"] = "SLIM";
        auto cape = texture("kept", "INACTIVE");
        cape["alias"] = "Migrator";
        const QJsonObject reply{{"id", "0123"},
                                {"name", "Steve"},
                                {"skins", QJsonArray{oldSkin, skin}},
                                {"capes", QJsonArray{cape, texture("unnamed", "ACTIVE")}}};

        MinecraftProfile profile;
        // This cape isn't in the reply. It is still there afterwards, so the capes of the reply
        // are added to those already known.
        profile.capes["earlier"] = {};
        QVERIFY(parseMinecraftProfile(toText(reply), profile));
        QCOMPARE(profile.id, "0123");
        QCOMPARE(profile.name, "Steve");
        QCOMPARE(profile.skin.id, "new");
        // The reply gives an http address, which is raised to https.
        QCOMPARE(profile.skin.url, "https://textures.minecraft.net/texture/new");
        QCOMPARE(profile.skin.variant, "SLIM");
        // The cape without an alias isn't listed, yet its id still becomes that of the current
        // cape below.
        QCOMPARE(profile.capes.keys(), QStringList({"earlier", "kept"}));
        QCOMPARE(profile.capes["kept"].alias, "Migrator");
        QCOMPARE(profile.currentCapeId, "unnamed");
        QCOMPARE(profile.validity, Validity::Certain);

        // This reply has neither skins nor capes. The known skin stays, but the current cape is
        // cleared.
        QVERIFY(parseMinecraftProfile(toText({{"id", "0123"}, {"name", "Alex"}}), profile));
        QCOMPARE(profile.name, "Alex");
        QCOMPARE(profile.skin.id, "new");
        QCOMPARE(profile.currentCapeId, "");
    }

    // The default skin depends on whether the id is even or odd once its four groups of 32 bits
    // are combined by exclusive or: even gives the classic skin, odd the slim one.
    void knowsTheSkinOfPlayersWithoutOne_data()
    {
        QTest::addColumn<QString>("id");
        QTest::addColumn<bool>("classic");

        QTest::newRow("even") << QString(32, '0') << true;
        QTest::newRow("odd") << QString(31, '0') + '1' << false;
        // The last digit is even, but the 1 in the first group counts as well.
        QTest::newRow("odd above 32 bits") << "00000001000000000000000000000000" << false;
        // The ones in the first and last group cancel out, 1 xor 1 = 0, so the result is even. The
        // hyphens don't matter.
        QTest::newRow("odd twice") << "00000001-0000-0000-0000-000000000001" << true;
        // An odd digit, but not an id of 32 digits, so the classic skin is used.
        QTest::newRow("other length") << "1" << true;
    }

    void knowsTheSkinOfPlayersWithoutOne()
    {
        QFETCH(QString, id);
        QFETCH(bool, classic);

        MinecraftProfile profile;
        profile.currentCapeId = "before";
        QVERIFY(parseMinecraftProfileMojang(sessionProfile(id, {}), profile));
        QCOMPARE(profile.name, "Steve");
        QCOMPARE(profile.skin.id, "00000000-0000-0000-0000-000000000000");
        QCOMPARE(profile.skin.variant, classic ? "CLASSIC" : "SLIM");
        QCOMPARE(profile.skin.url, BuildConfig.textureServerBaseURL + (classic ? classicSkin : slimSkin));
        // Textures without a cape leave the current cape alone, whereas a reply about the player's
        // own profile clears it.
        QCOMPARE(profile.currentCapeId, "before");
    }

    void readsTheTexturesOfAnybody()
    {
        const QJsonObject skin{{"url", "http://textures.minecraft.net/texture/s"},
                               {"metadata", QJsonObject{{"model", "slim"}}}};
        // The scheme is in capitals and the address of the cape is expected back unchanged, while
        // that of the skin is raised to https.
        const QJsonObject cape{{"url", "HTTP://textures.minecraft.net/texture/c"}};
        MinecraftProfile profile;
        profile.capes["before"] = {};
        QVERIFY(parseMinecraftProfileMojang(sessionProfile("0", {{"SKIN", skin}, {"CAPE", cape}}), profile));
        QCOMPARE(profile.skin.url, "https://textures.minecraft.net/texture/s");
        QCOMPARE(profile.skin.variant, "slim");
        // Here the capes are replaced and not added to. The reply has no id for the cape, so it is
        // stored under the fixed key "cape".
        QCOMPARE(profile.capes.keys(), QStringList("cape"));
        QCOMPARE(profile.capes["cape"].url, cape["url"].toString());
        QCOMPARE(profile.currentCapeId, "cape");
    }

    void readsEntitlements()
    {
        MinecraftEntitlement entitlement{true, true, Validity::None};
        // A reply that isn't JSON returns false and keeps the earlier rights, so a broken answer
        // doesn't take the game away.
        QVERIFY(!parseMinecraftEntitlements("<html>", entitlement));
        QVERIFY(entitlement.canPlayMinecraft);

        // The 3 is no object and is passed over. Owning the product alone doesn't give the right
        // to play, so canPlayMinecraft must fall from true to false.
        const QJsonArray items{QJsonObject{{"name", "product_minecraft"}}, 3};
        QVERIFY(parseMinecraftEntitlements(toText({{"items", items}}), entitlement));
        QVERIFY(entitlement.ownsMinecraft);
        QVERIFY(!entitlement.canPlayMinecraft);
        QCOMPARE(entitlement.validity, Validity::Certain);
        // Valid JSON without a list of items isn't an error; it means that nothing is owned.
        QVERIFY(parseMinecraftEntitlements("[]", entitlement));
        QVERIFY(!entitlement.ownsMinecraft);
    }

    void readsTheLoginAtTheGameServices()
    {
        Token token;
        QVERIFY(parseMojangResponse(toText({{"expires_in", 86400.9}, {"username", "u"}, {"access_token", "secret"}}),
                                    token));
        // secsTo() drops fractions, so the check passes as long as less than a second has gone by
        // since the parsing.
        QCOMPARE(token.issuedAt.secsTo(QDateTime::currentDateTimeUtc()), 0);
        // The lifetime of 86400.9 is cut to 86400 whole seconds. The end is counted from issuedAt
        // itself, so the difference is exact.
        QCOMPARE(token.issuedAt.msecsTo(token.expiresAt), 86400 * 1000);
        QCOMPARE(token.token, "secret");
        QCOMPARE(token.validity, Validity::Certain);
    }

    void refusesOtherReplies_data()
    {
        using Read = std::function<bool(const QByteArray&)>;
        QTest::addColumn<Read>("read");
        QTest::addColumn<QByteArray>("reply");
        QTest::addColumn<QString>("warning");

        // Each reader starts with a new object and also returns true if its validity was changed.
        // A single false thus means that the reply was refused and nothing was marked as valid.
        const Read xbox = [](const QByteArray& data) {
            Token token;
            return parseXTokenResponse(data, token, "UToken") || token.validity != Validity::None;
        };
        const Read login = [](const QByteArray& data) {
            Token token;
            return parseMojangResponse(data, token) || token.validity != Validity::None;
        };
        const Read own = [](const QByteArray& data) {
            MinecraftProfile profile;
            return parseMinecraftProfile(data, profile) || profile.validity != Validity::None;
        };
        const Read session = [](const QByteArray& data) {
            MinecraftProfile profile;
            return parseMinecraftProfileMojang(data, profile) || profile.validity != Validity::None;
        };

        // The claims are empty as well, so the row "date" also shows that the date is checked
        // before the claims.
        auto undated = xboxReply({});
        undated["IssueInstant"] = "yesterday";
        auto unclaimed = xboxReply({});
        unclaimed.remove("DisplayClaims");
        QTest::newRow("no JSON") << xbox << QByteArray("no JSON") << "Failed to parse response: illegal value";
        QTest::newRow("date") << xbox << toText(undated) << "User IssueInstant is not a timestamp";
        QTest::newRow("no claims") << xbox << toText(unclaimed) << "Missing xui claims array";
        QTest::newRow("no user") << xbox << toText(xboxReply({})) << "Missing uhs";
        // The user is found by uhs, but one claim that isn't text is enough to refuse the whole
        // reply.
        QTest::newRow("claim") << xbox << toText(xboxReply({QJsonObject{{"uhs", "hash"}, {"age", 7}}}))
                               << "display claim \"age\" is not a string...";
        // 1e300 doesn't fit into 64 bits. The user name is missing too, but the lifetime is looked
        // at first.
        QTest::newRow("lifetime") << login << toText({{"expires_in", 1e300}}) << "expires_in is not a valid number";
        QTest::newRow("user") << login << toText({{"expires_in", 1}}) << "username is not valid";
        QTest::newRow("id") << own << QByteArray("[]") << "Minecraft profile id is not a string";
        QTest::newRow("list") << session << QByteArray("[]") << "mojang minecraft profile is not an object";
        QTest::newRow("no textures") << session << toText({{"id", "0"}, {"name", "Steve"}})
                                     << "No texture payload data";
        // A skin that is named but has no address is an error, unlike a missing one, for which the
        // default skin steps in.
        QTest::newRow("skin") << session << sessionProfile("0", {{"SKIN", QJsonObject()}})
                              << "Skin url is not a string";
    }

    void refusesOtherReplies()
    {
        QFETCH(std::function<bool(const QByteArray&)>, read);
        QFETCH(QByteArray, reply);
        QFETCH(QString, warning);

        LogCapture log;
        QVERIFY(!read(reply));
        // The whole list is compared, so a second warning for the same reply fails the test as
        // well.
        QCOMPARE(log.texts(QtWarningMsg), QStringList(warning));
    }

    void logsRepliesWithoutTheirTokens()
    {
        const auto reply = toText(
            {{"access_token", "secret"}, {"list", QJsonArray{QJsonObject{{"Token", "secret"}, {"user", "Steve"}}}}});
        LogCapture log;
        logReply(reply);
        // The category is silent unless it is switched on.
        QVERIFY(log.lines().isEmpty());

        QLoggingCategory::setFilterRules("launcher.auth.credentials.debug=true");
        logReply(reply);
        // Text that isn't JSON can't be searched for tokens, so only its length is logged:
        // "token=secret" has 12 bytes.
        logReply("token=secret");
        // The rules hold for the whole process. They are reset before the comparison, because a
        // failed QCOMPARE leaves the method at once.
        QLoggingCategory::setFilterRules({});
        // Keys are masked at any depth and in either spelling, access_token or Token, while other
        // values such as the user stay readable.
        QCOMPARE(
            log.texts(QtDebugMsg),
            QStringList({"{\"access_token\":\"***\",\"list\":[{\"Token\":\"***\",\"user\":\"Steve\"}]}", "12 bytes"}));
    }
};

QTEST_GUILESS_MAIN(tst_Parsers)
#include "tst_Parsers.moc"
