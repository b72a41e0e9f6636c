// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileSystem.h"
#include "kit/FtbAppFolder.h"
#include "kit/TestPicture.h"
#include "modpacks/FtbAppPackInstallTask.h"
#include "modpacks/PackInstallation.h"

#include <QTest>

using namespace FTBImportAPP;

// Tests how a folder of the FTB app is recognised, read and installed as an instance. Before each
// test, init() sets up a launcher, a worlds folder and an app folder whose saves lead to those
// worlds; describe() then writes the app's description of the instance into it. The tests give
// that folder to parseDirectory() or readPicture(), or go on to a PackInstallTask built from the
// parsed result. An empty path in that result means that the folder was not taken for an instance.
class tst_FtbAppImport : public QObject
{
    Q_OBJECT

    std::unique_ptr<PackInstallation> m_launcher;

    static void describe(const QJsonObject& members) { FS::write("app/instance.json", ftbAppInstance(members)); }

private slots:
    void init()
    {
        m_launcher = std::make_unique<PackInstallation>();
        makeFiles("worlds", {"World/level.dat"});
        makeFiles("app", {"mods/a.jar"});
        // The link's target is resolved from the folder that holds the link, so ../worlds means
        // the folder beside app.
        QFile::link("../worlds", "app/saves"); // as players with several launchers do
    }

    void cleanup() { m_launcher.reset(); }

    void tellsTheLoader_data()
    {
        QTest::addColumn<QString>("modLoader");
        QTest::addColumn<QString>("loader");
        QTest::newRow("trimmed") << "Forge-47.2.0 "
                                 << "net.minecraftforge 47.2.0";
        QTest::newRow("with the game's version") << "neoforge-1.20.1-47.1.84"
                                                 << "net.neoforged 47.1.84";
        // The suffix belongs to the version here, so cutting at the last hyphen would be wrong;
        // the next row shows that text after a Fabric version is dropped.
        QTest::newRow("beta") << "neoforge-20.4.80-beta"
                              << "net.neoforged 20.4.80-beta";
        QTest::newRow("more behind the version") << "fabric-0.15.0-1.20.1"
                                                 << "net.fabricmc.fabric-loader 0.15.0";
        // None of these yields a loader with a version, so the targets in version.json decide. The
        // quilt one is expected, neither "Forge" with its capital letter before it nor fabric
        // after it.
        for (const char* elsewhere : {"", "forge", "liteloader-1.0", "forge -47.2.0"})
            QTest::newRow(elsewhere) << elsewhere << "org.quiltmc.quilt-loader 0.20";
    }
    void tellsTheLoader()
    {
        QFETCH(QString, modLoader);
        describe({{"modLoader", modLoader}});
        // Written for each row, so the rows with a usable modLoader also prove that it takes
        // precedence over the targets.
        FS::write("app/version.json", R"({"targets": [{"name": "Forge", "version": "1"},
            {"name": "quilt", "version": "0.20"}, {"name": "fabric", "version": "2"}]})");
        const Modpack pack = parseDirectory("app");
        QVERIFY(pack.loader);
        QTEST(pack.loader->uid + (' ' + pack.loaderVersion), "loader");
    }

    void ignoresOtherFolders()
    {
        QCOMPARE(parseDirectory("app").path, "");
        // A play time that is text makes the whole description unusable, not just the time.
        describe({{"totalPlayTime", "long"}});
        QCOMPARE(parseDirectory("app").path, "");
        describe({});
        QCOMPARE(parseDirectory("app").path, "app");
        // The java target has no version. The forge target behind it has one, but must not become
        // the loader.
        FS::write("app/.ftbapp/version.json", R"({"targets": [{"name": "java"}, {"name": "forge", "version": "1"}]})");
        QVERIFY(!parseDirectory("app").loader);
    }

    void findsThePicture()
    {
        QCOMPARE(readPicture("app"), "");
        // One byte precedes the picture in this file. With '\4' nothing is returned, while '\1'
        // below gives the picture without that byte.
        for (const QByteArray& broken : {QByteArray(), '\4' + testPicture(9, 9)}) {
            FS::write("app/.ftbapp/logo", broken);
            QCOMPARE(readPicture("app"), "");
        }
        FS::write("app/.ftbapp/logo", '\1' + testPicture(9, 9, "jpg"));
        QCOMPARE(readPicture("app"), testPicture(9, 9, "jpg"));
        // The logo is still there, so the 5 by 5 picture shows that folder.jpg is preferred.
        FS::write("app/folder.jpg", testPicture(5, 5, "jpg"));
        QCOMPARE(readPicture("app"), testPicture(5, 5, "jpg"));
    }

    void installs_data()
    {
        QTest::addColumn<QString>("icon");
        QTest::addColumn<QString>("wantedIcon");
        // The key "default" counts as no choice and gives way to the FTB icon; a key that was
        // chosen is kept.
        QTest::newRow("") << "default"
                          << "ftb_logo";
        QTest::newRow("icon chosen") << "creeper"
                                     << "creeper";
    }
    void installs()
    {
        QFETCH(QString, icon);
        // The play time is divided by 1000 and the remainder dropped: 4,000,000,999 becomes
        // 4,000,000. The number is too large for a 32-bit int, so it must not be narrowed before
        // the division.
        describe({{"modLoader", "forge-1"}, {"totalPlayTime", 4'000'000'999.0}, {"jvmArgs", "-Xss2M"}});
        auto* const task = new PackInstallTask(parseDirectory("app"));
        task->setName(InstanceName("Lamps", {}));
        task->setIconKey(icon);
        // install() returns the reason for a failure, so an empty text means success.
        QCOMPARE(m_launcher->install(task), "");

        MinecraftInstance* const instance = m_launcher->installed("Lamps");
        QVERIFY(instance);
        QTEST(instance->iconKey(), "wantedIcon");
        QCOMPARE(instance->totalTimePlayed(), 4'000'000);
        QCOMPARE(instance->settings()->get("JvmArgs"), "-Xss2M");
        QVERIFY(instance->settings()->get("OverrideJavaArgs").toBool());
        QVERIFY(!instance->isManagedPack());
        QCOMPARE(componentsOf(*instance), "net.minecraft 1.20.1 important, net.minecraftforge 1 important");
        QVERIFY(QFile::exists("libraries/x/game/1/game-1.jar")); // so the game starts offline
        QVERIFY(listingOf(instance->gameRoot()).contains("saves/World/level.dat"));
        // The worlds were copied through the link, and the source must still have them afterwards.
        QVERIFY(QFile::exists("app/saves/World/level.dat"));
    }

    void failsWithoutItsFiles()
    {
        describe({});
        auto* const task = new PackInstallTask(parseDirectory("app"));
        // Deleted only after parsing, so that the task starts with a valid description and fails
        // while copying.
        FS::deletePath("app");
        QCOMPARE(m_launcher->install(task), "Instance folder copy failed.\nNo such file or directory");
    }
};

QTEST_MAIN(tst_FtbAppImport)
#include "tst_FtbAppImport.moc"
