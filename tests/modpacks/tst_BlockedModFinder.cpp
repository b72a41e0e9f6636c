// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/BlockedModFinder.h"

#include "core/FileSystem.h"
#include "kit/FileListing.h"
#include "kit/HeldFile.h"
#include "kit/TemporaryData.h"
#include "kit/TestServices.h"
#include "modplatform/Hashing.h"

#include <QTest>

namespace {

QString sha1(const QByteArray& content)
{
    return Hashing::hash(content, Hashing::Algorithm::Sha1);
}

/// Makes the file look like an old one.
void makeOld(const QString& path)
{
    // setFileTime() needs an open file. ReadWrite keeps the content, which WriteOnly would cut
    // off. A failed QVERIFY leaves only this helper: the test is marked as failed but runs on.
    QFile file(path);
    QVERIFY(file.open(QIODevice::ReadWrite));
    QVERIFY(file.setFileTime(QDateTime::currentDateTime().addDays(-1), QFileDevice::FileModificationTime));
}

void writeOldFile(const QString& path, const QByteArray& content)
{
    // Writing sets the time of the file to now, so the ageing has to come second.
    FS::write(path, content);
    makeOld(path);
}

} // namespace

// Each test fills m_mods and passes it to a finder, which writes its matches into this same list
// while the event loop runs. The tests read them back through found(), mostly with the QTRY
// macros, which keep the loop running until the condition holds or the time is up. The finders are
// local to the tests, so they are gone before init() clears the list for the next one.
class tst_BlockedModFinder : public QObject
{
    Q_OBJECT

    using Files = QMap<QString, QByteArray>;

    // Optional, so that init() can replace them for each test: emplace() destroys the former
    // object before it makes the new one.
    std::optional<TemporaryData> m_data;
    std::optional<TestServices> m_services;
    QList<BlockedMod> m_mods;

    QString download(const QString& name) const { return m_data->path("downloads/" + name); }

    /// The names of the found files, in the order of the mods.
    QStringList found() const
    {
        QStringList names;
        // A mod without a match adds an empty name, so the position in the result stays that of
        // the mod.
        for (const BlockedMod& mod : m_mods)
            names.append(mod.matched ? QFileInfo(mod.localPath).fileName() : QString());
        return names;
    }

    static QList<BlockedMod> lastMods()
    {
        // Each of these files has its own name as its content, which is what waitForAll() writes.
        return {{.name = "last1.jar", .hash = sha1("last1.jar")}, {.name = "last2.jar", .hash = sha1("last2.jar")}};
    }
    /// Waits until all files have been checked: each scan hashes its files together, and the last mods need two scans.
    void waitForAll()
    {
        // An empty name in found() would also be there before the finder has done anything. Only
        // after this wait does it mean that a file was looked at and refused, so tests that expect
        // a missing match call this first.
        for (const QString last : {"last1.jar", "last2.jar"}) {
            writeOldFile(download(last), last.toUtf8());
            QTRY_VERIFY(found().contains(last));
        }
    }

private slots:
    void init()
    {
        m_data.emplace();
        m_services.emplace();
        makeFiles(m_data->path(), {"downloads/", "mods/"});
        // The folders are set before a test makes its finder, so the search stays within the
        // temporary data.
        m_services->settings()->set("DownloadsDir", m_data->path("downloads"));
        m_services->settings()->set("CentralModsDir", m_data->path("mods"));
        m_mods.clear();
    }

    void findsFilesByHashAndName_data()
    {
        QTest::addColumn<QList<BlockedMod>>("mods");
        QTest::addColumn<Files>("files");
        QTest::addColumn<QStringList>("found");

        const auto mod = [](const QString& name, const QString& hash) {
            return BlockedMod{.name = name, .hash = hash};
        };
        using Mods = QList<BlockedMod>;
        // The digest is compared without regard to case. b.jar has the right name but another
        // content, so it does not count.
        QTest::newRow("the hash decides") << Mods{mod("a.jar", sha1("A").toUpper()), mod("b.jar", sha1("B"))}
                                          << Files{{"a.jar", "A"}, {"b.jar", "old"}} << QStringList{"a.jar", ""};
        // Names may differ in case and separators or have a number added. Where two files fit the
        // name "b+c.jar", the digest picks the one with the content "B".
        QTest::newRow("changed names")
            << Mods{mod("jei 1.20.1 forge.jar", sha1("A")), mod("b+c.jar", sha1("B")), mod("d.jar", sha1("D"))}
            << Files{{"JEI-1.20.1_forge.jar", "A"}, {"b.c.jar", "old"}, {"b.c (1).jar", "B"}, {"d-1.jar", "D"}}
            << QStringList{"JEI-1.20.1_forge.jar", "b.c (1).jar", "d-1.jar"};
        // The right content is not enough: the name has to belong to a wanted mod. In the next row
        // it belongs to the other mod, and there the digest decides which mod gets the file.
        QTest::newRow("another name") << Mods{mod("a.jar", sha1("A"))} << Files{{"b.jar", "A"}} << QStringList{""};
        QTest::newRow("swapped names") << Mods{mod("a.jar", sha1("A")), mod("b.jar", sha1("B"))}
                                       << Files{{"a.jar", "B"}, {"b.jar", "A"}} << QStringList{"b.jar", "a.jar"};
        // With no digest to confirm a match, the name may differ only in case: "c_d.jar" is not
        // taken for "c-d.jar". An empty file is refused too.
        QTest::newRow("without a hash") << Mods{mod("a-b.jar", {}), mod("c-d.jar", {}), mod("e.jar", {})}
                                        << Files{{"A-B.JAR", "A"}, {"c_d.jar", "C"}, {"e.jar", ""}}
                                        << QStringList{"A-B.JAR", "", ""};
        // Both mods want the same content, but one file serves one mod. The first in the list gets
        // it, although the name is that of the second.
        QTest::newRow("one file for two mods") << Mods{mod("a.jar", sha1("A")), mod("b.jar", sha1("A"))}
                                               << Files{{"b.jar", "A"}} << QStringList{"b.jar", ""};
    }
    void findsFilesByHashAndName()
    {
        QFETCH(QList<BlockedMod>, mods);
        QFETCH(Files, files);
        QFETCH(QStringList, found);
        for (auto file = files.begin(); file != files.end(); ++file)
            writeOldFile(download(file.key()), *file);
        m_mods = mods + lastMods();
        BlockedModFinder finder(m_mods, "sha1");
        finder.start();
        waitForAll();
        // The local `found` hides the method, hence `this->`. The mods from lastMods() stand at
        // the end of the list and are cut off here.
        QCOMPARE(this->found().first(found.size()), found);
    }

    void followsDownloads()
    {
        // b.jar has no digest, so its name alone decides, and the empty file created first must
        // not be taken for the finished one.
        m_mods = QList<BlockedMod>{{.name = "a.jar", .hash = sha1("whole")}, {.name = "b.jar"}} + lastMods();
        BlockedModFinder finder(m_mods, "sha1");
        finder.start();

        // One browser writes into the final file. Another first creates an empty file, and replaces it in the end.
        QFile file(download("a.jar"));
        // Unbuffered, so that the finder meets the incomplete "who" on disk. Otherwise the text
        // could stay in memory until close().
        QVERIFY(file.open(QIODevice::WriteOnly | QIODevice::Unbuffered));
        file.write("who");
        FS::write(download("b.jar"), {});
        waitForAll();
        QCOMPARE(found().first(2), QStringList({"", ""}));
        file.write("le");
        file.close();
        writeOldFile(download("b.part"), "content");
        // std::filesystem::rename() replaces an existing file, as the browser does.
        // QFile::rename() would refuse, because the empty b.jar is still there.
        std::filesystem::rename(download("b.part").toStdString(), download("b.jar").toStdString());
        QTRY_COMPARE(found().first(2), QStringList({"a.jar", "b.jar"}));

        // The player downloads the first file again, over the old one.
        FS::write(download("a.jar"), "who");
        // A match is withdrawn as soon as the content no longer fits, and the match of the other
        // mod is left alone.
        QTRY_COMPARE(found().first(2), QStringList({"", "b.jar"}));
        FS::write(download("a.jar"), "whole");
        QTRY_COMPARE(found().first(2), QStringList({"a.jar", "b.jar"}));

        QVERIFY(QFile::rename(download("a.jar"), download("a (1).jar")));
        QTRY_COMPARE(found().first(2), QStringList({"a (1).jar", "b.jar"}));
        QVERIFY(QFile::remove(download("a (1).jar")));
        QTRY_COMPARE(found().first(2), QStringList({"", "b.jar"}));
        QVERIFY(m_mods.first().localPath.isEmpty());
    }

    void followsChangesDuringTheHashing()
    {
        m_mods = {{.name = "a.jar", .hash = sha1("A")}, {.name = "b.jar", .hash = sha1("B")}};
        writeOldFile(download("a.jar"), "A");
        BlockedModFinder finder(m_mods, "sha1");
        finder.start();
        QTRY_COMPARE(found(), QStringList({"a.jar", ""}));

        writeOldFile(m_data->path("b.jar"), "B");
        // The file is held before it enters the downloads folder, so its hashing cannot finish
        // early. isAwaited() tells that the finder has begun with it. The renames below then hit
        // one file in the middle of its hashing and one that is already matched.
        std::optional<HeldFile> hashed(m_data->path("b.jar"));
        QVERIFY(QFile::rename(m_data->path("b.jar"), download("b.jar")));
        QTRY_VERIFY(hashed->isAwaited());
        QVERIFY(QFile::rename(download("b.jar"), download("b (1).jar")));
        QVERIFY(QFile::rename(download("a.jar"), download("a (1).jar")));
        QTRY_COMPARE(found(), QStringList({"", ""})); // the finder has noticed the new names
        hashed.reset();
        // The digest that was begun under the old name must lead to a match under the new one.
        QTRY_COMPARE(found(), QStringList({"a (1).jar", "b (1).jar"}));
    }

    void looksWhereThePlayerSays()
    {
        const QStringList files = {"downloads/sub/a.jar", "mods/sub/b.jar", "added/c.jar", "added/sub/d.jar", "e/any"};
        makeFiles(m_data->path(), files);
        // The link leads back to its own parent folder, so a search that followed it would go
        // round in circles. The folder list below accordingly has mods/sub but nothing beneath it.
        QVERIFY(QFile::link(m_data->path("mods"), m_data->path("mods/sub/circle")));
        for (const QString& file : files)
            m_mods.append({.name = QFileInfo(file).baseName() + ".jar", .hash = sha1(file.toUtf8())});
        BlockedModFinder finder(m_mods, "sha1");
        finder.start();
        finder.watchPath(m_data->path("added"));
        finder.addFile(m_data->path("e/any"));
        // Subfolders are searched in the mods folder, but not in the downloads or in an added
        // folder, so a.jar and d.jar stay missing. A file added by hand counts although its name
        // lacks the ".jar".
        QTRY_COMPARE(found(), QStringList({"", "b.jar", "c.jar", "", "any"}));
        QStringList folders;
        for (const char* folder : {"added", "downloads", "e", "mods", "mods/sub"})
            folders.append(m_data->path(folder));
        QCOMPARE(finder.watchedFolders(), folders);

        // Both finders write into m_mods, so the first has to stop before the second starts. The
        // second is not told of "added" and "e", yet the matches from there must remain.
        finder.stop();
        m_services->settings()->set("DownloadsDirWatchRecursive", true);
        BlockedModFinder everywhere(m_mods, "sha1");
        everywhere.start();
        QTRY_COMPARE(found(), QStringList({"a.jar", "b.jar", "c.jar", "", "any"}));
    }

    void tellsWhatMayBeMovedAway()
    {
        m_services->settings()->set("MoveModsFromDownloadsDir", true);
        // The name of the second folder begins with that of the downloads folder. A plain
        // comparison of the beginnings of the paths would take b.jar for a download and allow it
        // to be moved.
        makeFiles(m_data->path(), {"downloads/a.jar", "downloads-old/b.jar"});
        m_mods = {{.name = "a.jar", .hash = sha1("downloads/a.jar")},
                  {.name = "b.jar", .hash = sha1("downloads-old/b.jar")}};
        BlockedModFinder finder(m_mods, "sha1");
        finder.start();
        finder.watchPath(m_data->path("downloads-old"));
        QTRY_COMPARE(found(), QStringList({"a.jar", "b.jar"}));
        QVERIFY(m_mods[0].moveFromDownloads);
        QVERIFY(!m_mods[1].moveFromDownloads);
    }

    void managesWithoutADownloadsFolder()
    {
        m_services->settings()->set("DownloadsDir", "");
        m_services->settings()->set("MoveModsFromDownloadsDir", true);
        makeFiles(m_data->path(), {"mods/a.jar"});
        m_mods = {{.name = "a.jar", .hash = sha1("mods/a.jar")}};
        BlockedModFinder finder(m_mods, "sha1");
        finder.start();
        QTRY_VERIFY(m_mods[0].matched);
        // With no downloads folder set, nothing lies inside it, even though the setting for moving
        // is on.
        QVERIFY(!m_mods[0].moveFromDownloads);
    }
};

QTEST_GUILESS_MAIN(tst_BlockedModFinder)
#include "tst_BlockedModFinder.moc"
