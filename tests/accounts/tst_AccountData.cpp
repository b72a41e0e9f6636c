// SPDX-License-Identifier: GPL-3.0-or-later
#include "accounts/AccountData.h"

#include "kit/LogCapture.h"
#include "kit/MemorySecretStore.h"
#include "kit/TestServices.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QTest>

namespace {

const QString playerId = "0123456789abcdef0123456789abcdef";

/// Counts what would keep the window waiting.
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

/// As older versions wrote it.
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
        m_services = std::make_unique<TestServices>();
        m_store = std::make_unique<CountingSecretStore>();
        m_services->m_secrets = m_store.get();
    }

    void movesTokensOfOlderFilesToTheKeyStore()
    {
        AccountData account = loaded(clearAccount());
        const QJsonObject saved = account.saveState();

        QVERIFY2(!QJsonDocument(saved).toJson().contains("secret"), QJsonDocument(saved).toJson());
        QCOMPARE(saved["msa"].toObject(),
                 (QJsonObject{{"iat", 1700000000}, {"exp", 1700003600}, {"extra", QJsonObject{{"scope", "s"}}}}));
        QCOMPARE(saved["ygg"], QJsonObject());
        QVERIFY(!saved.contains("xrp-mc"));

        const AccountData again = loaded(saved);
        QCOMPARE(again.msaToken.token, "msa-secret");
        QCOMPARE(again.msaToken.refreshToken, "refresh-secret");
        QCOMPARE(again.msaToken.validity, Validity::Assumed);
        QCOMPARE(again.xboxUserToken.extra["uhs"], "hash");
        QCOMPARE(again.xboxSecurityToken.validity, Validity::None);
        QCOMPARE(again.accessToken(), "game-secret");
    }

private:
    std::unique_ptr<TestServices> m_services;
    std::unique_ptr<CountingSecretStore> m_store;
};

QTEST_GUILESS_MAIN(tst_AccountData)
#include "tst_AccountData.moc"
