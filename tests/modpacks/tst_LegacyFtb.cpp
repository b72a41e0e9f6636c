// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileSystem.h"
#include "kit/FileListing.h"
#include "kit/LogCapture.h"
#include "kit/TestArchive.h"
#include "modpacks/LegacyFtbPackFetchTask.h"
#include "modpacks/LegacyFtbPackInstallTask.h"
#include "modpacks/LegacyFtbPrivatePackManager.h"
#include "modpacks/PackInstallation.h"

#include <QTest>

using namespace LegacyFTB;

/// Tests the lists of packs, the codes of private packs, and the installation.
class tst_LegacyFtb : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        m_launcher = std::make_unique<PackInstallation>();
        // Both lists are valid but empty at first. A test that calls offerList() again for the
        // same name replaces the answer.
        offerList("modpacks", "<modpacks/>");
        offerList("thirdparty", "<modpacks/>");
    }
    void cleanup() { m_launcher.reset(); }

    void listsPacks()
    {
        // The packs sit at different depths and the prefix x is never declared, so neither the
        // structure nor the namespaces may matter to the reader.
        offerList("modpacks", R"(<x:a><b><modpack name="A" author="N" version="1.1" oldVersions="1.0;;1.1;" dir="a"
                                 url="A.zip" mcVersion="1.6.4" mods="x;y" logo="a.png" description="D"/></b>
                                 <modpack name="B" version="2"/><modpack name="C" oldVersions=""/></x:a>)");
        offerList("thirdparty", R"(<?xml version="1.0"?><packs><modpack name="D" oldVersions="3"/></packs>)");
        const LogCapture log;
        PackFetchTask task(network());
        QList<Modpack> packs;
        connect(&task, &PackFetchTask::finished, this,
                [&packs](const QList<Modpack>& publicPacks, const QList<Modpack>& thirdPartyPacks) {
                    // Public packs come first, so the indices 0 to 2 below belong to them and 3 to
                    // the third-party list.
                    packs = publicPacks + thirdPartyPacks;
                });
        task.fetch();
        QTRY_COMPARE(packs.size(), 4);

        // Puts the name, the old versions, the two flags and the number of the type into one line,
        // so that a mismatch shows all of them.
        const auto summary = [](const Modpack& pack) {
            return pack.name + ' ' + pack.oldVersions.join('|') + ' ' + (pack.hadEmptyVersions ? "mended " : "") +
                   (pack.broken ? "broken " : "") + QString::number(int(pack.type));
        };
        // "1.0;;1.1;" splits into 1.0, an empty text, 1.1 and another empty text; the empty ones
        // are dropped and the pack is marked.
        QCOMPARE(summary(packs[0]), "A 1.0|1.1 mended 0");
        // Without old versions, the current version 2 is the only one on offer.
        QCOMPARE(summary(packs[1]), "B 2 mended 0");
        // There is no current version to fall back on either, so nothing can be installed and the
        // pack is broken. The two spaces surround the empty list.
        QCOMPARE(summary(packs[2]), "C  mended broken 0");
        QCOMPARE(summary(packs[3]), "D 3 1");
        const Modpack& a = packs[0];
        // The url attribute ends up in zipName, and version in currentVersion.
        QCOMPARE(QStringList({a.author, a.currentVersion, a.dir, a.zipName, a.mcVersion, a.mods, a.logo, a.description})
                     .join(' '),
                 "N 1.1 a A.zip 1.6.4 x;y a.png D");
        // Three packs were mended but four warnings are expected, which fits one for each empty
        // entry: two for A, one each for B and C.
        QCOMPARE(log.texts(QtWarningMsg).filter("Removed some empty versions from").size(), 4);
    }

    void saysWhichListIsMissing_data()
    {
        QTest::addColumn<QByteArray>("publicList");
        QTest::addColumn<QByteArray>("thirdPartyList");
        QTest::addColumn<QString>("reason");
        QTest::addColumn<QString>("logged");
        // The text ends inside the element a, after 3 + 19 = 22 characters, which is the column in
        // the message. The other list is fine and must not be named.
        QTest::newRow("cut off") << QByteArray("<a><modpack name='A'/>") << QByteArray("<a/>")
                                 << "Failed to download some pack lists: Public Packs"
                                 << "Failed to fetch modpack data: Premature end of document. 1:22!";
        // An empty answer is no valid list. Both are named then, the second after a line break and
        // a hyphen.
        QTest::newRow("empty") << QByteArray() << QByteArray()
                               << "Failed to download some pack lists: Public Packs\n- Third Party Packs"
                               << "Failed to fetch modpack data: ";
        // An empty reason is not compared; this row checks only the log.
        QTest::newRow("gone") << QByteArray("<a/>") << QByteArray("404") << ""
                              << "Fetching FTBPacks failed:";
    }
    void saysWhichListIsMissing()
    {
        QFETCH(const QByteArray, publicList);
        QFETCH(const QByteArray, thirdPartyList);
        QFETCH(const QString, reason);
        QFETCH(const QString, logged);
        offerList("modpacks", publicList);
        // The text "404" is no list here but asks for an answer with that status.
        if (thirdPartyList == "404")
            server().on("/FTB2/static/thirdparty.xml", Answer(404));
        else
            offerList("thirdparty", thirdPartyList);
        // Has to exist before the fetch, or the warnings would be missed.
        const LogCapture log;
        PackFetchTask task(network());
        QSignalSpy finished(&task, &PackFetchTask::finished);
        QSignalSpy failed(&task, &PackFetchTask::failed);
        task.fetch();
        QTRY_COMPARE(failed.size(), 1);
        if (!reason.isEmpty())
            QCOMPARE(failed[0][0].toString(), reason);
        QVERIFY2(log.contains(logged), qPrintable(log.texts(QtWarningMsg).join('\n')));
        // One bad list is enough to withhold the result, even if the other was read.
        QVERIFY(finished.isEmpty());
    }

    void findsPrivatePacks()
    {
        offerList("two", "<a><modpack name='A' version='1'/><modpack name='B' version='1'/></a>");
        offerList("unreadable", "<a>");
        auto task = std::make_unique<PackFetchTask>(network());
        QStringList answers;
        // Each answer becomes one entry, the code followed by its packs. The packs carry the code
        // as well, so that a later installation can tell where they came from.
        connect(task.get(), &PackFetchTask::privateFileDownloadFinished, this,
                [&](const QList<Modpack>& packs, const QString& code) {
                    answers += code + ':';
                    for (const Modpack& pack : packs)
                        answers.last() += ' ' + pack.name + '/' + pack.packCode;
                });
        connect(task.get(), &PackFetchTask::privateFileDownloadFailed, this,
                [&](const QString&, const QString& code) { answers += code + " failed"; });
        // The last two contain characters that would change the address: two dots that leave the
        // folder, and a question mark that starts a query. Each code gets its own answer, and a
        // bad one does not stop the others.
        task->fetchPrivate({"two", "unreadable", "../modpacks", "wr?ong"});
        QTRY_COMPARE(answers.size(), 4);
        // The answers may arrive in any order.
        answers.sort();
        QCOMPARE(answers,
                 QStringList({"../modpacks failed", "two: A/two B/two", "unreadable failed", "wr?ong failed"}));

        server().holdBack("/FTB2/static/two.xml");
        task->fetchPrivate({"two"});
        // The first request came from the fetch above, the second is the one held back. Waiting
        // for it makes sure that the task is destroyed while its download is under way.
        QTRY_COMPARE(server().hits("/FTB2/static/two.xml"), 2);
        task.reset();
        server().release();
        // Gives the late answer time to arrive; it must neither reach the lambdas nor touch the
        // destroyed task.
        QTest::qWait(10);
        QCOMPARE(answers.size(), 4);
    }

    void remembersCodes()
    {
        const QString file = "private_packs.txt";
        {
            // Loading without a file is fine, and as nothing changes, the destructor writes none.
            PrivatePackManager codes;
            codes.load();
        }
        QVERIFY(!QFile::exists(file));
        {
            // Nothing saves explicitly: the file is written when the manager goes out of scope.
            // The second "a" has no effect, so one line remains.
            PrivatePackManager codes;
            codes.add("a");
            codes.add("b");
            codes.add("a");
            codes.remove("b");
        }
        QCOMPARE(contentOf(file), "a");
        // Split at the line feeds, this is "a\r", an empty line and "b" twice. The empty line and
        // the duplicate are dropped, while the carriage return stays part of its code.
        FS::write(file, "a\r\n\nb\nb");
        PrivatePackManager codes;
        codes.load();
        QStringList read = codes.packCodes();
        read.sort();
        QCOMPARE(read, QStringList({"a\r", "b"}));
    }

    void installsPacks_data()
    {
        QTest::addColumn<PackType>("type");
        QTest::addColumn<QByteArray>("address");
        QTest::addColumn<QList<ArchivedEntry>>("archive");
        QTest::addColumn<QString>("components");
        QTest::addColumn<QString>("reason");
        // The mode gives the owner no rights at all, so the extraction has to add them; the end of
        // installsPacks() checks this.
        const ArchivedEntry mod{.name = "minecraft/mods/a.jar", .data = "a", .mode = AE_IFREG | 0040};
        // The second library tells the Forge version: 1.20.1-1-mc1201 without the game's version
        // in front and the suffix behind is 1. The first is no Forge, and the third comes too late
        // to count.
        const ArchivedEntry forge{
            "minecraft/pack.json",
            R"({"libraries": [{"name": "a:b:1"}, {"name": "net.minecraftforge:forge:1.20.1-1-mc1201"},
                              {"name": "net.minecraftforge:forge:1.20.1-2"}]})"};
        const ArchivedEntry jarMod{"instMods/b.zip", "b"};
        // A link out of the game folder, which must not arrive in the instance as a link.
        const ArchivedEntry link{"minecraft/config", {}, "../instMods"};
        // Lies among the jar mods without being one, so the row "both" still expects a single
        // custom.jarmod.
        const ArchivedEntry junk{"instMods/.DS_Store", "no archive"};
        // The dot in version 1.0 becomes an underscore, and the name My #1.zip is percent-encoded;
        // a bare # would cut off the rest of the address. Third-party packs share this folder,
        // private ones have their own.
        const QByteArray inPublic = "/FTB2/modpacks/a/1_0/My%20%231.zip";
        const QByteArray inPrivate = "/FTB2/privatepacks/a/1_0/My%20%231.zip";
        QTest::newRow("Forge") << PackType::ThirdParty << inPublic << QList<ArchivedEntry>{mod, forge}
                               << "net.minecraft 1.20.1 important, net.minecraftforge 1"
                               << "";
        QTest::newRow("jar mod") << PackType::Private << inPrivate << QList<ArchivedEntry>{jarMod}
                                 << "net.minecraft 1.20.1 important, custom.jarmod "
                                 << "";
        QTest::newRow("both") << PackType::Public << inPublic << QList<ArchivedEntry>{mod, forge, jarMod, junk, link}
                              << "net.minecraft 1.20.1 important, net.minecraftforge 1, custom.jarmod "
                              << "";
        // Mods alone are not enough: without a readable pack.json or a jar mod, the task does not
        // know what to install. Empty components mean that a failure is expected.
        QTest::newRow("neither") << PackType::Public << inPublic
                                 << QList<ArchivedEntry>{mod, {"minecraft/pack.json", "no JSON"}} << ""
                                 << "No installation method found!";
        QTest::newRow("leads out") << PackType::Public << inPublic << QList<ArchivedEntry>{jarMod, {"../../a", "a"}}
                                   << ""
                                   << "Failed to extract modpack\n";
        // The archive is offered at the private address but asked for at the public one. The empty
        // reason accepts any message, though there has to be one.
        QTest::newRow("gone") << PackType::Public << inPrivate << QList<ArchivedEntry>{jarMod} << ""
                              << "";
    }
    void installsPacks()
    {
        QFETCH(const PackType, type);
        QFETCH(const QByteArray, address);
        QFETCH(const QList<ArchivedEntry>, archive);
        QFETCH(const QString, components);
        QFETCH(const QString, reason);
        server().on(address, Answer(archiveOf(archive)).with("ETag", "\"1\""));

        const QString failure = install(type);
        // Only the beginning is compared, since details may follow the expected text.
        QCOMPARE(failure.left(reason.size()), reason);
        QCOMPARE(failure.isEmpty(), !components.isEmpty());
        const MinecraftInstance* const instance = m_launcher->installed("Old 1.0");
        QCOMPARE(bool(instance), !components.isEmpty());
        if (!instance)
            return;
        QCOMPARE(componentsOf(*instance), components);
        QCOMPARE(instance->iconKey(), "ftb_logo");
        QVERIFY(!QFile::exists(instance->instanceRoot() + "/unzip"));
        // The file is needed only to find the Forge version and does not belong to the finished
        // game folder.
        QVERIFY(!QFile::exists(instance->gameRoot() + "/pack.json"));
        QVERIFY(!QFileInfo(instance->gameRoot() + "/config").isSymLink());
        const QFileInfo mod(instance->gameRoot() + "/mods/a.jar");
        // Rows without the mod have nothing to check here.
        QVERIFY(!mod.exists() || mod.permission(QFile::ReadOwner | QFile::WriteOwner));
        QVERIFY(QFile::exists("libraries/x/game/1/game-1.jar")); // it can be played offline
    }

    void staysInItsPlace()
    {
        // Each of these would lead out of the packs' folder or name no folder in it.
        for (const char* dir : {"..", "/a", ""})
            QVERIFY2(install(PackType::Public, dir).contains("no valid place"), dir);
        // The folder is checked before anything is downloaded.
        QVERIFY(server().requests().isEmpty());
    }

private:
    HttpServer& server() { return m_launcher->server(); }
    QNetworkAccessManager* network() { return m_launcher->services().network(); }
    void offerList(const QByteArray& name, const QByteArray& text)
    {
        // The code of a private pack is looked up in the same place, so offerList("two", ...) also
        // answers the code "two".
        server().on("/FTB2/static/" + name + ".xml", Answer(text));
    }

    QString install(PackType type, const QString& dir = "a")
    {
        Modpack pack;
        pack.name = "Old";
        pack.mcVersion = "1.20.1";
        pack.dir = dir;
        // The space and the # are there to test the encoding of the address.
        pack.zipName = "My #1.zip";
        pack.type = type;
        auto* const task = new PackInstallTask(network(), pack, "1.0");
        task->setName(InstanceName("Old", "1.0"));
        task->setIconKey("default");
        return m_launcher->install(task);
    }

    std::unique_ptr<PackInstallation> m_launcher;
};

QTEST_GUILESS_MAIN(tst_LegacyFtb)
#include "tst_LegacyFtb.moc"
