// SPDX-License-Identifier: GPL-3.0-or-later
#include "accounts/AccountList.h"
#include "core/FileSystem.h"
#include "core/Json.h"
#include "core/UnsavedFiles.h"
#include "kit/FullDisk.h"
#include "kit/MemorySecretStore.h"
#include "kit/OrdinaryUser.h"
#include "kit/SignInServer.h"
#include "kit/TemporaryData.h"

#include <QAbstractItemModelTester>
#include <QBuffer>
#include <QSignalSpy>
#include <QTest>

namespace {

const QString path = "accounts.json";

MinecraftAccount::Ptr signedIn(const QString& name, const QString& profileId)
{
    auto account = MinecraftAccount::createBlankMSA();
    AccountData& data = *account->accountData();
    data.msaClientId = AppServices::instance()->getMSAClientID();
    data.msaToken.refreshToken = name + "-secret";
    data.profile.id = profileId;
    data.profile.name = name;
    data.validity = Validity::Assumed;
    return account;
}

QJsonObject savedRoot()
{
    return Json::requireObject(Json::requireDocument(path));
}

QStringList savedActive()
{
    QStringList names;
    const QJsonArray accounts = savedRoot()["accounts"].toArray();
    for (const QJsonValue account : accounts) {
        if (account["active"].toBool())
            names.append(account["profile"]["name"].toString());
    }
    return names;
}

} // namespace

class tst_AccountList : public QObject
{
    Q_OBJECT

    struct Launcher
    {
        Launcher()
        {
            services.m_secrets = &secrets;
            list.setListFilePath(path, true);
        }

        MinecraftAccount::Ptr addOffline(const QString& name)
        {
            list.addAccount(MinecraftAccount::createOffline(name));
            return list.at(list.count() - 1);
        }
        QTimer* timer(const char* name) const { return list.findChild<QTimer*>(name); }

        TemporaryData folder;
        MemorySecretStore secrets;
        TestServices services;
        AccountList list;
        QAbstractItemModelTester tester{&list};
    };

private slots:
    void keepsAccountsInItsFile()
    {
        Launcher launcher;
        const auto steve = launcher.addOffline("Steve");
        launcher.addOffline("Alex");
        launcher.list.addAccount(signedIn("", ""));
        launcher.list.addAccount(signedIn("", "")); // accounts without a profile never count as duplicates
        launcher.list.setDefaultAccount(steve);
        const QStringList names = launcher.list.profileNames();
        QCOMPARE(names.mid(0, 2), QStringList({"Steve", "Alex"}));
        QCOMPARE(names.size(), 4);
        QCOMPARE(savedRoot()["formatVersion"].toInt(), 3);
        QCOMPARE(savedActive(), QStringList("Steve"));
        QVERIFY(!(QFile::permissions(path) & QFile::ReadOther));

        AccountList loaded;
        loaded.setListFilePath(path);
        QVERIFY(loaded.loadList());
        QCOMPARE(loaded.profileNames(), names);
        QCOMPARE(loaded.defaultAccount(), loaded.getAccountByProfileName("Steve"));

        // Starts of the launcher and of games also emit changes, but must not rewrite the file.
        constexpr auto everyone = QFile::ReadOwner | QFile::WriteOwner | QFile::ReadOther;
        const QDateTime before = QFileInfo(path).lastModified();
        QVERIFY(loaded.saveList());
        steve->incrementUses();
        QCOMPARE(QFileInfo(path).lastModified(), before);
        QVERIFY(QFile::setPermissions(path, everyone));
        steve->decrementUses();
        QVERIFY(!(QFile::permissions(path) & QFile::ReadOther));
    }

    void loadsWhatItCan()
    {
        Launcher launcher;
        const auto account = [](const QString& name) {
            QJsonObject object = MinecraftAccount::createOffline(name)->saveToJson();
            object["active"] = true;
            return object;
        };
        const QJsonArray accounts{account("Steve"), QJsonObject(), "nothing", account("Alex"), account("Steve")};
        const QByteArray text = Json::toText({{"formatVersion", "3"}, {"accounts", accounts}});
        FS::write(path, text);
        QVERIFY(launcher.list.loadList());
        QCOMPARE(launcher.list.profileNames(), QStringList({"Steve", "Alex"}));
        QCOMPARE(launcher.list.defaultAccount(), launcher.list.at(1));
        {
            const FullDisk disk;
            QVERIFY(!launcher.list.saveList());
        }
        QCOMPARE(FS::read(path), text);
        QVERIFY(launcher.list.saveList());
        QCOMPARE(savedActive(), QStringList("Alex"));
        QCOMPARE(FS::read("accounts-old.json"), text); // a copy with the accounts that could not be read
    }

    void neverOverwritesWhatItCouldNotRead_data()
    {
        QTest::addColumn<QByteArray>("text");
        QTest::addColumn<bool>("isSetAsideAtOnce");

        QTest::newRow("cut off") << QByteArray("{\"formatVersion\": 3, \"acc") << false;
        QTest::newRow("no object") << QByteArray("[]") << false;
        QTest::newRow("no list") << QByteArray("{\"formatVersion\": 3, \"accounts\": {}}") << false;
        QTest::newRow("other format") << QByteArray("{\"formatVersion\": 2}") << true;
    }
    void neverOverwritesWhatItCouldNotRead()
    {
        QFETCH(QByteArray, text);
        QFETCH(bool, isSetAsideAtOnce);
        Launcher launcher;
        FS::write(path, text);
        FS::write("accounts-old.json", "even older");
        QVERIFY(!launcher.list.loadList());
        QCOMPARE(QFileInfo::exists(path), !isSetAsideAtOnce);

        launcher.addOffline("Steve");
        launcher.addOffline("Alex");
        QCOMPARE(savedRoot()["accounts"].toArray().size(), 2);
        QCOMPARE(FS::read("accounts-old.json"), "even older");
        QCOMPARE(FS::read("accounts-old-2.json"), text);
        QVERIFY(!QFileInfo::exists("accounts-old-3.json"));
    }

    void setsAFileAsideThatItMayNotRead()
    {
        const OrdinaryUser user;
        Launcher launcher;
        FS::write(path, "{}");
        QVERIFY(QFile::setPermissions(path, {}));
        QVERIFY(!launcher.list.loadList());
        launcher.addOffline("Steve");
        QCOMPARE(savedRoot()["accounts"].toArray().size(), 1);
        QVERIFY(QFileInfo::exists("accounts-old.json"));
    }

    void leavesAFolderInItsPlaceAlone()
    {
        Launcher launcher;
        QVERIFY(QDir().mkdir(path));
        QVERIFY(!launcher.list.loadList());
        QVERIFY(!launcher.list.saveList());
        QVERIFY(QFileInfo(path).isDir());
    }

    void replacesTheAccountOfTheSamePlayer()
    {
        Launcher launcher;
        AccountList& list = launcher.list;
        const auto old = signedIn("Steve", "1");
        list.addAccount(old);
        launcher.addOffline("Alex");
        list.setDefaultAccount(old);
        old->login();
        QVERIFY(list.isActive());

        QSignalSpy inserted(&list, &AccountList::rowsInserted);
        QSignalSpy defaultChanged(&list, &AccountList::defaultAccountChanged);
        QSignalSpy changed(&list, &AccountList::listChanged);
        const auto renewed = signedIn("Steve2", "1");
        list.addAccount(renewed);
        list.addAccount(renewed);
        QCOMPARE(list.profileNames(), QStringList({"Steve2", "Alex"}));
        QCOMPARE(list.defaultAccount(), renewed);
        QCOMPARE(savedActive(), QStringList("Steve2"));
        QCOMPARE(inserted.size() + defaultChanged.size(), 0);
        QVERIFY(!list.isActive());
        QVERIFY(launcher.secrets.m_items.values().join(' ').contains("Steve2-secret"));

        emit old->changed();
        QCOMPARE(changed.size(), 1);
    }

    void removesAnAccountWithItsSecrets()
    {
        Launcher launcher;
        AccountList& list = launcher.list;
        list.addAccount(signedIn("Steve", "1"));
        launcher.addOffline("Alex");
        list.setDefaultAccount(list.at(0));
        list.at(0)->login();
        QVERIFY(!launcher.secrets.m_items.isEmpty());

        QSignalSpy busy(&list, &AccountList::activityChanged);
        connect(&list, &AccountList::defaultAccountChanged, &list, [&list] { list.moveAccount(list.index(0), 1); });
        list.removeAccount(list.index(0));
        list.removeAccount(list.index(5));
        QCOMPARE(list.profileNames(), QStringList("Alex"));
        QVERIFY(!list.defaultAccount());
        QCOMPARE(busy, QList<QVariantList>({{false}}));
        QCOMPARE(savedRoot()["accounts"].toArray().size(), 1);
        QVERIFY(launcher.secrets.m_items.isEmpty());
    }

    void removesSecretsOnceTheKeyStoreIsOpen()
    {
        Launcher launcher;
        launcher.list.addAccount(signedIn("Steve", "1"));
        launcher.list.addAccount(signedIn("Alex", "2"));
        launcher.secrets.m_unavailable = true;
        launcher.list.removeAccount(launcher.list.index(0));
        launcher.list.removeAccount(launcher.list.index(0));
        launcher.list.addAccount(signedIn("Steve", "1"));
        QCOMPARE(launcher.secrets.m_items.size(), 2);

        AccountList afterStart;
        afterStart.setListFilePath(path, true);
        QVERIFY(afterStart.loadList());
        launcher.secrets.m_unavailable = false;
        afterStart.fillQueue();
        QCOMPARE(launcher.secrets.m_items.size(), 1);
        QVERIFY(launcher.secrets.m_items.values().first().contains("Steve-secret"));
        QCOMPARE(savedRoot().keys(), QStringList({"accounts", "formatVersion"}));
        QVERIFY(!QFileInfo::exists("accounts-old.json")); // written only if accounts could not be read
    }

    void keepsTheSecretsThatItsFileNames()
    {
        Launcher launcher;
        AccountList& list = launcher.list;
        const auto account = signedIn("", "");
        list.addAccount(account);
        account->accountData()->profile.id = "1";
        {
            const FullDisk disk;
            emit account->changed();
        }
        QCOMPARE(launcher.secrets.m_items.size(), 2);
        launcher.services.unsavedFiles()->retry();
        QCOMPARE(launcher.secrets.m_items.size(), 1);

        const auto twin = signedIn("", "");
        list.addAccount(twin);
        twin->accountData()->profile.id = "1";
        emit twin->changed();
        list.removeAccount(list.index(0));
        {
            const FullDisk disk;
            list.removeAccount(list.index(0));
            QCOMPARE(launcher.secrets.m_items.size(), 1);
        }
        launcher.services.unsavedFiles()->retry();
        QVERIFY(launcher.secrets.m_items.isEmpty());
    }

    void tellsOfWhatIsNotKept()
    {
        Launcher launcher;
        UnsavedFiles& unsaved = *launcher.services.unsavedFiles();
        const QSignalSpy warnings(&unsaved, &UnsavedFiles::keepFailing);
        launcher.secrets.m_unavailable = true;
        launcher.list.addAccount(signedIn("Steve", "1"));
        unsaved.retry();
        QCOMPARE(warnings, QList({QVariantList{QString()}}));
        {
            const FullDisk disk;
            launcher.addOffline("Alex");
            unsaved.retry();
        }
        QCOMPARE(warnings.value(1), QVariantList{path});
        unsaved.retry();
        QCOMPARE(savedRoot()["accounts"].toArray().size(), 2);
        launcher.secrets.m_unavailable = false;
        unsaved.retry();
        QCOMPARE(launcher.secrets.m_items.size(), 1);
    }

    void countsAnAccountThatIsSigningInAlready()
    {
        Launcher launcher;
        const auto account = signedIn("Steve", "1");
        const AuthFlow::Ptr flow = account->login();
        launcher.list.addAccount(account);
        QVERIFY(launcher.list.isActive());
        flow->abort();
        QVERIFY(!launcher.list.isActive());
    }

    void movesAccounts_data()
    {
        QTest::addColumn<int>("row");
        QTest::addColumn<int>("delta");
        QTest::addColumn<QString>("order");

        QTest::newRow("down") << 0 << 1 << "BAC";
        QTest::newRow("far down") << 0 << 2 << "BCA";
        QTest::newRow("up") << 2 << -1 << "ACB";
        QTest::newRow("beyond the start") << 0 << -1 << "ABC";
        QTest::newRow("beyond the end") << 2 << 1 << "ABC";
        QTest::newRow("nowhere") << 1 << 0 << "ABC";
    }
    void movesAccounts()
    {
        QFETCH(int, row);
        QFETCH(int, delta);
        Launcher launcher;
        for (const char* name : {"A", "B", "C"})
            launcher.addOffline(name);
        launcher.list.moveAccount(launcher.list.index(row), delta);
        QTEST(launcher.list.profileNames().join(""), "order");
    }

    void hasOneCheckedRow()
    {
        Launcher launcher;
        AccountList& list = launcher.list;
        launcher.addOffline("Steve");
        launcher.addOffline("Alex");
        const auto set = [&](int row, Qt::CheckState state) {
            QVERIFY(list.setData(list.index(row), state, Qt::CheckStateRole));
        };
        const auto checked = [&] {
            return QList(
                {list.index(0).data(Qt::CheckStateRole).toInt(), list.index(1).data(Qt::CheckStateRole).toInt()});
        };
        set(0, Qt::Checked);
        set(1, Qt::Checked);
        set(0, Qt::Unchecked);
        QCOMPARE(checked(), QList({0, 2}));
        list.setDefaultAccount(MinecraftAccount::createOffline("Stranger"));
        QCOMPARE(list.defaultAccount(), list.at(1));
        set(1, Qt::Unchecked);
        QCOMPARE(checked(), QList({0, 0}));
        QVERIFY(!list.defaultAccount());
    }

    /// Two accounts with the same name may belong to different players.
    void prefersTheSignedInOneOfAName()
    {
        Launcher launcher;
        AccountList& list = launcher.list;
        const auto offline = launcher.addOffline("Steve");
        QCOMPARE(list.getAccountByProfileName("Steve"), offline);
        const auto expired = signedIn("Steve", "1");
        expired->accountData()->accountState = AccountState::Expired;
        list.addAccount(expired);
        QCOMPARE(list.getAccountByProfileName("Steve"), expired);
        const auto good = signedIn("Steve", "2");
        list.addAccount(good);
        list.addAccount(signedIn("Steve", "3"));
        QCOMPARE(list.getAccountByProfileName("Steve"), good);
        QVERIFY(!list.getAccountByProfileName("steve"));
    }

    void describesAccounts()
    {
        Launcher launcher;
        AccountList& list = launcher.list;
        const auto steve = launcher.addOffline("Steve");
        QImage skin(64, 64, QImage::Format_ARGB32);
        skin.fill(Qt::green);
        QBuffer png(&steve->accountData()->profile.skin.data);
        QVERIFY(png.open(QIODevice::WriteOnly) && skin.save(&png, "PNG"));
        png.close();
        steve->accountData()->accountState = AccountState::Gone;

        QCOMPARE(list.index(0, AccountList::NameColumn).data(), "Steve");
        QCOMPARE(list.index(0, AccountList::TypeColumn).data(), "Offline");
        QCOMPARE(list.index(0, AccountList::StatusColumn).data(), "Gone");
        QCOMPARE(list.index(0, 2).data(AccountList::AccountPointerRole).value<MinecraftAccount::Ptr>(), steve);
        const auto face = list.index(0).data(Qt::DecorationRole).value<QPixmap>();
        QCOMPARE(face.size(), QSize(24, 24));
        QCOMPARE(face.toImage().pixelColor(12, 12), QColor(Qt::green));
    }

    void renewsOneAfterTheOther()
    {
        Launcher launcher;
        AccountList& list = launcher.list;
        for (const char* name : {"A", "B", "C", "D"})
            launcher.addOffline(name)->accountData()->validity = Validity::Assumed;
        list.at(1)->accountData()->validity = Validity::None;
        list.setDefaultAccount(list.at(3));
        const auto renewed = [&list] {
            QString names;
            for (int row = 0; row < list.count(); ++row) {
                if (list.at(row)->accountData()->validity == Validity::Certain)
                    names += list.at(row)->accountData()->profileName();
            }
            return names;
        };
        QTimer* next = launcher.timer("nextTimer");
        QTimer* fill = launcher.timer("fillTimer");

        list.fillQueue();
        QCOMPARE(renewed(), "D");
        QVERIFY(next->isActive() && !fill->isActive());
        QCOMPARE(next->interval(), 20'000);

        list.at(3)->accountData()->validity = Validity::Assumed; // as when the key store was locked
        list.fillQueue();
        QCOMPARE(renewed(), "D");

        list.removeAccount(list.index(0)); // this account is queued for renewal
        QMetaObject::invokeMethod(&list, "tryNext");
        QCOMPARE(renewed(), "CD");
        QVERIFY(!fill->isActive());
        QMetaObject::invokeMethod(&list, "tryNext");
        QVERIFY(fill->isActive());
        QCOMPARE(fill->interval(), 3'600'000);

        const auto b = list.at(0); // has nothing to renew
        b->incrementUses();
        list.requestRefresh(b->accountData()->internalId);
        QCOMPARE(renewed(), "CD");
        b->decrementUses();
        list.requestRefresh(b->accountData()->internalId);
        QCOMPARE(renewed(), "BCD");
    }

    void renewsTheChosenOneAtOnce()
    {
        Launcher launcher;
        SignInServer server(launcher.services);
        server.on(SignInServer::tokenPath, Answer::never());
        for (const char* name : {"A", "B", "C"})
            launcher.list.addAccount(signedIn(name, name));
        launcher.list.fillQueue();
        launcher.list.at(0)->currentTask()->abort();
        launcher.list.setDefaultAccount(launcher.list.at(2));
        QVERIFY(launcher.list.at(2)->isActive());
        launcher.list.at(2)->currentTask()->abort();
    }

    void triesAgainSoonWhenTheServicesWereAway()
    {
        Launcher launcher;
        SignInServer server(launcher.services);
        server.on(SignInServer::tokenPath, Answer(503));
        launcher.list.addAccount(signedIn("A", "A"));
        launcher.list.fillQueue();
        QTRY_COMPARE(launcher.list.at(0)->accountState(), AccountState::Offline);
        QMetaObject::invokeMethod(&launcher.list, "tryNext");
        QCOMPARE(launcher.timer("fillTimer")->interval(), 60'000);
    }

    /// However a renewal ends, the next one starts, and two never run at once.
    void goesOnWhenARenewalIsCutOff_data()
    {
        QTest::addColumn<std::function<void(AccountList&)>>("cut");

        const auto row = [](const char* name, std::function<void(AccountList&)> cut) { QTest::newRow(name) << cut; };
        row("aborted", [](AccountList& list) { list.at(0)->currentTask()->abort(); });
        row("replaced", [](AccountList& list) { list.at(0)->login(true)->abort(); });
        row("removed", [](AccountList& list) { list.removeAccount(list.index(0)); });
    }
    void goesOnWhenARenewalIsCutOff()
    {
        QFETCH(std::function<void(AccountList&)>, cut);
        Launcher launcher;
        SignInServer server(launcher.services);
        server.on(SignInServer::tokenPath, Answer::never());
        AccountList& list = launcher.list;
        for (const char* name : {"A", "B", "C"})
            list.addAccount(signedIn(name, name));
        const auto b = list.at(1);
        const auto c = list.at(2);
        QTimer* next = launcher.timer("nextTimer");

        list.fillQueue();
        QVERIFY(list.at(0)->isActive());
        list.requestRefresh(c->accountData()->internalId);
        QMetaObject::invokeMethod(&list, "tryNext");
        QVERIFY(!b->isActive() && !c->isActive());

        cut(list);
        QTRY_VERIFY(c->isActive()); // at once, as the player waits for it
        QMetaObject::invokeMethod(&list, "tryNext");
        QVERIFY(!b->isActive());

        c->currentTask()->abort();
        QVERIFY(next->isActive());
        QCoreApplication::processEvents();
        QVERIFY(!list.isActive());
        QMetaObject::invokeMethod(&list, "tryNext");
        QVERIFY(b->isActive());
        b->currentTask()->abort();
    }
};

QTEST_MAIN(tst_AccountList)
#include "tst_AccountList.moc"
