// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileSystem.h"
#include "core/Json.h"
#include "instances/InstanceList.h"
#include "kit/FileListing.h"
#include "kit/TestGame.h"
#include "kit/TestPicture.h"
#include "modpacks/FtbAppPackInstallTask.h"
#include "tasks/RunToEnd.h"

#include <QTest>

using namespace FTBImportAPP;

class tst_FtbAppImport : public QObject
{
    Q_OBJECT

    std::unique_ptr<TestGame> m_game;

    static void describe(const QJsonObject& members)
    {
        QJsonObject instance{{"uuid", "u"},      {"id", 7},         {"versionId", 70},       {"name", "Lamps"},
                             {"version", "1.1"}, {"modLoader", ""}, {"mcVersion", "1.20.1"}, {"totalPlayTime", 0}};
        for (auto it = members.begin(); it != members.end(); ++it)
            instance[it.key()] = it.value();
        FS::write("app/instance.json", Json::toText(instance));
    }

private slots:
    void init()
    {
        m_game = std::make_unique<TestGame>();
        makeFiles("worlds", {"World/level.dat"});
        makeFiles("app", {"mods/a.jar"});
        QFile::link("../worlds", "app/saves"); // as players who have several launchers do
    }

    void cleanup() { m_game.reset(); }

    void tellsTheLoader_data()
    {
        QTest::addColumn<QString>("modLoader");
        QTest::addColumn<QString>("loader");
        QTest::newRow("trimmed") << "Forge-47.2.0 "
                                 << "net.minecraftforge 47.2.0";
        QTest::newRow("with the game's version") << "neoforge-1.20.1-47.1.84"
                                                 << "net.neoforged 47.1.84";
        QTest::newRow("beta") << "neoforge-20.4.80-beta"
                              << "net.neoforged 20.4.80-beta";
        QTest::newRow("more behind the version") << "fabric-0.15.0-1.20.1"
                                                 << "net.fabricmc.fabric-loader 0.15.0";
        for (const char* elsewhere : {"", "forge", "liteloader-1.0", "forge -47.2.0"})
            QTest::newRow(elsewhere) << elsewhere << "org.quiltmc.quilt-loader 0.20";
    }
    void tellsTheLoader()
    {
        QFETCH(QString, modLoader);
        describe({{"modLoader", modLoader}});
        FS::write("app/version.json", R"({"targets": [{"name": "Forge", "version": "1"},
            {"name": "quilt", "version": "0.20"}, {"name": "fabric", "version": "2"}]})");
        const Modpack pack = parseDirectory("app");
        QVERIFY(pack.loader);
        QTEST(pack.loader->uid + (' ' + pack.loaderVersion), "loader");
    }

    void ignoresOtherFolders()
    {
        QCOMPARE(parseDirectory("app").path, "");
        describe({{"totalPlayTime", "long"}});
        QCOMPARE(parseDirectory("app").path, "");
        describe({});
        QCOMPARE(parseDirectory("app").path, "app");
        FS::write("app/.ftbapp/version.json", R"({"targets": [{"name": "java"}, {"name": "forge", "version": "1"}]})");
        QVERIFY(!parseDirectory("app").loader);
    }

    void findsThePicture()
    {
        describe({});
        QVERIFY(parseDirectory("app").icon.isNull());
        for (const QByteArray& broken : {QByteArray(), QByteArray(1, 0), '\4' + testPicture(9, 9)}) {
            FS::write("app/.ftbapp/logo", broken);
            QVERIFY(parseDirectory("app").icon.isNull());
        }
        FS::write("app/.ftbapp/logo", '\1' + testPicture(9, 9, "jpg"));
        QCOMPARE(parseDirectory("app").icon.actualSize({99, 99}), QSize(9, 9));
        FS::write("app/folder.jpg", testPicture(5, 5, "jpg"));
        QCOMPARE(parseDirectory("app").icon.actualSize({99, 99}), QSize(5, 5));
        FS::write("app/folder.jpg", "no picture");
        QVERIFY(parseDirectory("app").icon.isNull());
    }

    void installs_data()
    {
        QTest::addColumn<QString>("icon");
        QTest::addColumn<QString>("wantedIcon");
        QTest::newRow("") << "default"
                          << "ftb_logo";
        QTest::newRow("icon chosen") << "creeper"
                                     << "creeper";
    }
    void installs()
    {
        QFETCH(QString, icon);
        describe({{"modLoader", "forge-47.2.0"}, {"totalPlayTime", 4'000'000'999.0}, {"jvmArgs", "-Xss2M"}});
        InstanceList list(m_game->services().settings(), "instances", nullptr, &TestGame::makeInstance);
        list.loadList();
        auto task = std::make_unique<PackInstallTask>(parseDirectory("app"));
        task->setName(InstanceName("Lamps", {}));
        task->setIconKey(icon);
        // There are no files of the game to have here.
        connect(task.get(), &Task::abortButtonTextChanged, task.get(), &Task::abort, Qt::QueuedConnection);
        const auto staging = list.wrapInstanceTask(std::move(task));
        runToEnd(*staging);
        QVERIFY2(staging->wasSuccessful(), qPrintable(staging->failReason()));

        auto* instance = qobject_cast<MinecraftInstance*>(list.getInstanceById("Lamps"));
        QVERIFY(instance);
        QTEST(instance->iconKey(), "wantedIcon");
        QCOMPARE(instance->totalTimePlayed(), 4'000'000);
        QCOMPARE(instance->settings()->get("JvmArgs"), "-Xss2M");
        QVERIFY(instance->settings()->get("OverrideJavaArgs").toBool());
        QVERIFY(!instance->isManagedPack());
        instance->getPackProfile()->reload(Net::Mode::Offline);
        QCOMPARE(instance->getPackProfile()->getComponentVersion("net.minecraft"), "1.20.1");
        QCOMPARE(instance->getPackProfile()->getComponentVersion("net.minecraftforge"), "47.2.0");
        QVERIFY(listingOf(instance->gameRoot()).contains("saves/World/level.dat"));
        QVERIFY(QFile::exists("app/saves/World/level.dat"));
    }

    void failsWithoutItsFiles()
    {
        describe({});
        PackInstallTask task(parseDirectory("app"));
        task.setStagingFolder(m_game->path("staging"));
        task.setGlobalSettings(m_game->services().settings());
        FS::deletePath("app");
        runToEnd(task);
        QCOMPARE(task.failReason(), "Instance folder copy failed.\nNo such file or directory");
    }
};

QTEST_MAIN(tst_FtbAppImport)
#include "tst_FtbAppImport.moc"
