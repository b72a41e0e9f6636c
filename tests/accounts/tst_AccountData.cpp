// SPDX-License-Identifier: GPL-3.0-or-later
#include "accounts/AccountData.h"

#include "kit/LogCapture.h"
#include "kit/MemorySecretStore.h"
#include "kit/TemporaryData.h"
#include "kit/TestServices.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QTest>

namespace {

const QString playerId = "0123456789abcdef0123456789abcdef";

/// Counts the calls that would block the window.
class CountingSecretStore : public MemorySecretStore
{
public:
    int m_calls = 0;

protected:
    Reading load(const QString& key) override
    {
        ++m_calls;
        return MemorySecretStore::load(key);
    }
    bool store(const QString& key, const QString& value) override
    {
        ++m_calls;
        return MemorySecretStore::store(key, value);
    }
    bool erase(const QString& key) override
    {
        ++m_calls;
        return MemorySecretStore::erase(key);
    }
};

QJsonObject profileObject()
{
    return {{"id", playerId},
            {"name", "Player"},
            {"skin", QJsonObject{{"id", "skin"}, {"url", "u"}, {"variant", "SLIM"}, {"data", "UE5H"}}},
            {"cape", "b"},
            {"capes", QJsonArray{QJsonObject{{"id", "b"}, {"url", "old"}, {"alias", "Old"}},
                                 QJsonObject{{"id", "b"}, {"url", "new"}, {"alias", "New"}, {"data", "UE5H"}},
                                 QJsonObject{{"id", "a"}, {"url", "u"}, {"alias", "A"}}}}};
}

/// The account as older versions saved it, with its tokens in the clear.
QJsonObject clearAccount()
{
    return {{"type", "MSA"},
            {"msa-client-id", "client"},
            {"msa", QJsonObject{{"iat", 1700000000.9},
                                {"exp", 1700003600},
                                {"token", "msa-secret"},
                                {"refresh_token", "refresh-secret"},
                                {"extra", QJsonObject{{"access_token", "msa-secret"},
                                                      {"refresh_token", "refresh-secret"},
                                                      {"id_token", "id-secret"},
                                                      {"scope", "s"}}}}},
            {"utoken", QJsonObject{{"token", "user-secret"}, {"extra", QJsonObject{{"uhs", "hash"}}}}},
            {"xrp-mc", QJsonObject{{"iat", 1}, {"exp", 2}}},
            {"ygg", QJsonObject{{"token", "game-secret"}}},
            {"profile", profileObject()}};
}

AccountData loaded(const QJsonObject& object)
{
    AccountData account;
    if (!account.resumeStateFromV3(object))
        qFatal("no account");
    return account;
}

} // namespace

class tst_AccountData : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        m_store.emplace();
        m_services.m_secrets = &*m_store;
    }

    void readsAndWritesAnAccount()
    {
        QJsonObject object = clearAccount();
        object["entitlement"] = QJsonObject{{"ownsMinecraft", true}, {"canPlayMinecraft", false}};
        AccountData account = loaded(object);
        QCOMPARE(account.msaClientId, "client");
        QCOMPARE(account.profileName(), "Player");
        QCOMPARE(account.profile.skin.data, "PNG");
        QCOMPARE(account.profile.capes.keys(), QStringList({"a", "b"}));
        QCOMPARE(account.profile.capes["b"].alias, "New");
        QCOMPARE(account.profile.currentCapeId, "b");
        QCOMPARE(account.validity, Validity::Assumed);

        const QJsonObject saved = account.saveState();
        const QJsonArray capes = profileObject()["capes"].toArray();
        QJsonObject profile = profileObject();
        profile["capes"] = QJsonArray{capes[2], capes[1]};
        QCOMPARE(saved["profile"], profile);
        QCOMPARE(saved["entitlement"], object["entitlement"]);
    }

    void refusesUnknownTypes()
    {
        QVERIFY(!AccountData().resumeStateFromV3({}));
        QVERIFY(!AccountData().resumeStateFromV3({{"type", "msa"}}));
    }

    void dropsOnlyWhatIsSpoiled_data()
    {
        QTest::addColumn<QString>("path"); // of the member in the profile
        QTest::addColumn<QJsonValue>("value");
        QTest::addColumn<QString>("warning");

        QTest::newRow("name") << "name" << QJsonValue(1) << "mandatory profile attributes";
        QTest::newRow("no skin") << "skin" << QJsonValue(QJsonValue::Undefined) << "skin is missing";
        QTest::newRow("skin") << "skin" << QJsonValue(QJsonObject{{"id", "i"}}) << "mandatory skin attributes";
        QTest::newRow("skin data") << "skin"
                                   << QJsonValue(QJsonObject{
                                          {"id", "i"}, {"url", "u"}, {"variant", "v"}, {"data", QJsonValue::Null}})
                                   << "skin data is something unexpected";
        QTest::newRow("no capes") << "capes" << QJsonValue(QJsonValue::Undefined) << "capes is not an array!";
        QTest::newRow("cape") << "capes" << QJsonValue(QJsonArray{1}) << "cape is not an object!";
        QTest::newRow("cape url") << "capes" << QJsonValue(QJsonArray{QJsonObject{{"id", "i"}}})
                                  << "mandatory cape attributes";
    }

    void dropsOnlyWhatIsSpoiled()
    {
        QFETCH(QString, path);
        QFETCH(QJsonValue, value);
        QFETCH(QString, warning);

        QJsonObject profile = profileObject();
        profile[path] = value;
        QJsonObject object = clearAccount();
        object["profile"] = profile;
        object["msa-client-id"] = 5;
        object["entitlement"] = QJsonObject{{"ownsMinecraft", true}};

        const LogCapture log;
        AccountData account = loaded(object);
        QVERIFY(log.contains(warning));
        QVERIFY(log.contains("mandatory attributes are missing"));
        QCOMPARE(account.profileName(), "No Minecraft profile");
        QCOMPARE(account.validity, Validity::None);
        QCOMPARE(account.accessToken(), "game-secret");

        const QJsonObject saved = account.saveState();
        QCOMPARE(saved["msa-client-id"], "");
        QVERIFY(!saved.contains("profile") && !saved.contains("entitlement"));
        QCOMPARE(loaded(saved).accessToken(), "game-secret");
    }

    void movesTokensOfOlderFilesToTheKeyStore()
    {
        m_store->m_unavailable = true;
        AccountData account = loaded(clearAccount());
        QCOMPARE(account.msaToken.validity, Validity::Assumed);
        QCOMPARE(account.saveState()["msa"].toObject()["refresh_token"], "refresh-secret"); // the only copy

        m_store->m_unavailable = false;
        const QJsonObject saved = account.saveState();
        const QByteArray text = QJsonDocument(saved).toJson();
        QVERIFY2(!text.contains("secret"), text);
        QCOMPARE(saved["msa"],
                 (QJsonObject{{"iat", 1700000000}, {"exp", 1700003600}, {"extra", QJsonObject{{"scope", "s"}}}}));
        QCOMPARE(saved["ygg"], QJsonObject());

        AccountData again = loaded(saved);
        again.readSecrets();
        QCOMPARE(again.msaToken.token, "msa-secret");
        QCOMPARE(again.msaToken.refreshToken, "refresh-secret");
        QCOMPARE(again.msaToken.validity, Validity::Assumed);
        QCOMPARE(again.xboxUserToken.extra["uhs"], "hash");
        QCOMPARE(again.accessToken(), "game-secret");
    }

    void asksTheKeyStoreOnlyWhenItMust()
    {
        const QJsonObject saved = loaded(clearAccount()).saveState();
        m_store->m_calls = 0;

        AccountData account = loaded(saved);
        QCOMPARE(account.saveState(), saved);
        QCOMPARE(m_store->m_calls, 0); // not needed to load an account, or to save unchanged tokens

        QCOMPARE(account.accessToken(), "game-secret");
        m_store->m_calls = 0;
        account.gameServicesToken.token = "new";
        account.saveState();
        account.saveState();
        account.accessToken();
        QCOMPARE(m_store->m_calls, 1);
        QCOMPARE(loaded(saved).accessToken(), "new");
    }

    void leavesTheItemsOfALockedKeyStoreAlone()
    {
        const QJsonObject saved = loaded(clearAccount()).saveState();

        m_store->m_unavailable = true;
        AccountData account = loaded(saved);
        QCOMPARE(account.accessToken(), "");
        m_store->m_unavailable = false;
        QCOMPARE(account.saveState(), saved);
        QCOMPARE(account.accessToken(), "game-secret");

        // Tokens received meanwhile take precedence over stored ones, even after they are cleared.
        m_store->m_unavailable = true;
        account = loaded(saved);
        account.gameServicesToken.token = "new";
        QVERIFY(!account.readSecrets());
        account.saveState();
        account.gameServicesToken.token.clear();
        m_store->m_unavailable = false;
        QVERIFY(!account.saveState().contains("ygg"));
        QVERIFY(account.readSecrets());
        QCOMPARE(account.msaToken.token, "msa-secret");
        QCOMPARE(account.accessToken(), "");
    }

    void keepsDataFoldersApart()
    {
        const QJsonObject saved = loaded(clearAccount()).saveState();
        {
            const TemporaryData otherFolder;
            QCOMPARE(loaded(saved).accessToken(), "");
        }
        QCOMPARE(loaded(saved).accessToken(), "game-secret");
    }

    void forgetsTokensThatAreGone()
    {
        AccountData account = loaded(clearAccount());
        account.saveState();
        account.gameServicesToken = {};
        QVERIFY(!account.saveState().contains("ygg"));
        QCOMPARE(m_store->m_items.size(), 2);

        account = loaded(account.saveState());
        account.internalId = "id";
        account.reset(); // without reading the tokens
        QCOMPARE(account.internalId, "id");
        account.saveState();
        QVERIFY(m_store->m_items.isEmpty());
    }

    void keepsTokensOfAnAccountWithoutProfile()
    {
        QJsonObject object = clearAccount();
        object.remove("profile");
        const QJsonObject saved = loaded(object).saveState();

        AccountData account = loaded(saved);
        QCOMPARE(account.saveState(), saved);
        account.profile.id = playerId;
        QVERIFY(account.readSecrets());
        m_store->m_unavailable = true;
        QCOMPARE(loaded(account.saveState()).secretsId(), account.secretsId());
        m_store->m_unavailable = false;
        const QJsonObject withProfile = account.saveState();
        QCOMPARE(withProfile.keys(), QStringList({"msa", "msa-client-id", "profile", "type", "utoken", "ygg"}));
        QCOMPARE(loaded(saved).accessToken(), "game-secret"); // the old secrets stay until the file has been written
        QVERIFY(AccountSecrets::remove(account.takeOldSecretsIds().value(0)));
        QCOMPARE(m_store->m_items.size(), 3);
        for (const auto& key : m_store->m_items.keys())
            QVERIFY2(key.contains(playerId), qPrintable(key));

        account = loaded(withProfile);
        QCOMPARE(account.accessToken(), "game-secret");
        account.markSecretsForRemoval();
        QCOMPARE(account.takeOldSecretsIds(), QStringList(playerId));
        QVERIFY(AccountSecrets::remove(playerId));
        QVERIFY(m_store->m_items.isEmpty());
    }

    void playsOfflineWithoutAKeyStore()
    {
        AccountData account = loaded({{"type", "Offline"}, {"ygg", QJsonObject{{"token", "offline"}}}});
        QCOMPARE(account.accessToken(), "0");
        account.gameServicesToken.extra["clientToken"] = "c";
        const QJsonObject saved = account.saveState();
        QCOMPARE(saved, (QJsonObject{{"type", "Offline"},
                                     {"ygg", QJsonObject{{"extra", QJsonObject{{"clientToken", "c"}}}}}}));
        QCOMPARE(loaded(saved).accessToken(), "0");
        QCOMPARE(m_store->m_calls, 0);
    }

private:
    TestServices m_services;
    std::optional<CountingSecretStore> m_store; ///< a new one for each test
};

QTEST_GUILESS_MAIN(tst_AccountData)
#include "tst_AccountData.moc"
