// SPDX-License-Identifier: GPL-3.0-or-later
#include "formats/ArchiveOperations.h"

#include "core/FileSystem.h"
#include "formats/ArchiveReader.h"
#include "kit/FileListing.h"
#include "kit/LogCapture.h"
#include "kit/OrdinaryUser.h"
#include "kit/TemporaryData.h"
#include "kit/TestArchive.h"

#include <QTest>

#include <thread>

#include <sys/stat.h>

using BWRZip::JarMod;

// Checks unpacking whole archives or single files, building a jar from a game and its mods, and
// listing folders recursively. Each test builds its input with the kit helpers in a fresh
// temporary folder, to which relative paths refer, then compares results, logged messages and what
// is on disk. Much of it concerns failure: a failed operation must return false or no list, leave
// no partial output and not touch what was there before.
class tst_ArchiveOperations : public QObject
{
    Q_OBJECT

    std::optional<TemporaryData> m_data;

    /// Each entry as "name=content".
    static QStringList entriesOf(const QString& archive)
    {
        QStringList entries;
        // Returning true asks for the next entry, so the list shows the entries in the order in
        // which they are stored.
        BWRZip::ArchiveReader(archive).parse([&entries](BWRZip::ArchiveReader::File* file) {
            entries << file->filename() + '=' + QString::fromUtf8(file->readAll());
            return true;
        });
        return entries;
    }

    static QStringList pathsIn(const QString& folder, const QList<QFileInfo>& files)
    {
        QStringList paths;
        // The absolute path is not resolved through links, so a file reached by way of a link is
        // still listed under the link's name.
        for (const QFileInfo& file : files)
            paths << QDir(folder).relativeFilePath(file.absoluteFilePath());
        return paths;
    }

private slots:
    // QTest calls this before each test function and each data row. Replacing the object destroys
    // the old one first, so no files carry over.
    void init() { m_data.emplace(); }

    void extractsBelowAPrefix_data()
    {
        QTest::addColumn<QString>("prefix");
        QTest::addColumn<QStringList>("written"); // paths below the target
        // The prefix is cut off and the rest is put below the target: "overrides/config/a.txt"
        // becomes "/config/a.txt", and the folder entry itself leaves just "/".
        QTest::newRow("folder") << "overrides/" << QStringList{"/", "/config/a.txt", "/hard"};
        // The prefix is compared as plain text, not as a path. Without the slash it also matches
        // "overrides2/x", of which "2/x" is left.
        QTest::newRow("part of a name") << "overrides" << QStringList{"/", "/config/a.txt", "/hard", "/2/x"};
        QTest::newRow("invalid characters") << "My World!/" << QStringList{"/what-/b-c"};
        QTest::newRow("nothing") << "none" << QStringList{};
    }
    void extractsBelowAPrefix()
    {
        QFETCH(QString, prefix);
        QFETCH(QStringList, written);
        writeArchive("a.tar", {{"overrides/"},
                               {"overrides/config/a.txt", "a"},
                               {"overrides/hard", "", "", "overrides/config/a.txt"},
                               {"overrides2/x"},
                               {"My World!/what?/b:c"}});
        const QString target = m_data->path("new/target");
        const auto paths = BWRZip::extractDir("a.tar", prefix, target);
        QVERIFY(paths);
        // The pattern matches the empty place at the start of each string, so the replacement puts
        // the target in front of each expected path.
        QCOMPARE(*paths, written.replaceInStrings(QRegularExpression("^"), target));
        for (const QString& path : *paths)
            QVERIFY2(QFileInfo::exists(path), qUtf8Printable(path));
        if (written.contains("/hard"))
            QCOMPARE(contentOf(target + "/hard"), "a");
    }

    // The destination chosen by the caller may itself lie behind a link. The returned path keeps
    // the link's name, while the files arrive in the real folder.
    void extractsWhereALinkLeads()
    {
        makeFiles(".", {"real/"});
        QVERIFY(QFile::link("real", "link"));
        writeArchive("a.zip", {{"folder/file", "content"}});
        const QString target = m_data->path("link/target");
        QCOMPARE(BWRZip::extractDir("a.zip", target), QStringList{target + "/folder/file"});
        QVERIFY(BWRZip::extractFile("a.zip", "folder/file", "link/other/single"));
        QCOMPARE(contentOf("real/target/folder/file"), "content");
        QCOMPARE(contentOf("real/other/single"), "content");
    }

    void writesThroughNoLink()
    {
        // The helper fills each file with its own path, so "outside/file" must still contain
        // exactly that text at the end. A name that ends with a slash becomes a folder.
        makeFiles(".", {"outside/file", "target/folder/"});
        QVERIFY(QFile::link(m_data->path("outside"), "target/linked"));
        QVERIFY(QFile::link(m_data->path("outside/file"), "target/folder/file"));
        writeArchive("replaced.zip", {{"folder/first"}, {"folder/file", "new"}});
        writeArchive("refused.zip", {{"folder/first"}, {"linked/file", "new"}});
        // A link in the place of the file itself is replaced by a new file. A link in the place of
        // a parent folder, as in the second archive, makes the extraction fail instead.
        QVERIFY(BWRZip::extractDir("replaced.zip", "target"));
        QCOMPARE(contentOf("target/folder/file"), "new");
        QVERIFY(!BWRZip::extractDir("refused.zip", "target"));
        QCOMPARE(contentOf("outside/file"), "outside/file");
    }

    void takesBackAFailedExtraction_data()
    {
        QTest::addColumn<ArchivedEntry>("last");
        QTest::addColumn<QString>("message");
        const auto row = [](const char* name, const ArchivedEntry& last, const char* message) {
            QTest::newRow(name) << last << message;
        };
        // From "target/x" the two steps up lead to the folder that holds the target, so the file
        // would land in "y" beside it.
        row("outside", {"x/../../y/outside"},
            "Extracting \"outside\" was cancelled, because it was effectively outside");
        row("link", {"link", "", "../outside"}, "Failed to extract file \"link\" to ");
        row("wrong checksum", {"damaged", "content"}, "Failed to extract file \"damaged\" to ");
        // The byte 0xff never occurs in UTF-8, so the damaged name cannot be decoded. This fails
        // while moving to the entry, not while writing it.
        row("damaged header", {"last\xc3\xa9"}, "Failed to enumerate files in archive");
    }
    void takesBackAFailedExtraction()
    {
        QFETCH(ArchivedEntry, last);
        QFETCH(QString, message);
        // A good entry comes first, so something is already written when the last one fails and
        // has to be taken back.
        writeArchive("a.zip", {{"folder/first"}, last});
        // The row carries only the entry, so its data or name decides which damage is done. The
        // replacement has the same length, which keeps all offsets in the archive valid.
        if (last.data == "content")
            damage("a.zip", "content", "CONTENT");
        if (last.name == "last\xc3\xa9")
            damage("a.zip", last.name, "last\xff\xff");
        LogCapture log;
        QVERIFY(!BWRZip::extractDir("a.zip", "target"));
        QVERIFY(log.contains(message));
        QCOMPARE(filesOf("."), QStringList{"a.zip"}); // only files are removed again
    }

    void takesNothingFromAnEmptyArchive()
    {
        // A zip without entries consists of nothing but its end record of 22 bytes. The file
        // contains its own name, which is 22 characters long, so it has that size without being a
        // zip.
        makeFiles(".", {"exactly 22 bytes long!"});
        writeArchive("folders.zip", {{"folder/"}});
        QCOMPARE(BWRZip::extractDir("exactly 22 bytes long!", "target"), QStringList());
        QVERIFY(BWRZip::extractFile("exactly 22 bytes long!", "any", "target"));
        // An archive with only a folder entry also gives an empty list instead of a failure, and
        // the target is not created.
        QCOMPARE(BWRZip::extractDir("folders.zip", "target"), QStringList());
        QVERIFY(!QFileInfo::exists("target"));
    }

    void extractsOneFile()
    {
        makeFiles(".", {"accounts.json", "out/neighbour"});
        writeArchive(
            "a.tar",
            {{"folder/file", "content"}, {"climbing", "", "../accounts.json"}, {"hard", "", "", "accounts.json"}});
        QVERIFY(BWRZip::extractFile("a.tar", "folder/file", "out/new"));
        QCOMPARE(contentOf("out/new"), "content");
        // The name must match in case, and neither kind of link is accepted as a file. The final
        // listing shows that refused entries leave no "other" behind and that the neighbour
        // survives.
        for (const char* name : {"folder/FILE", "climbing", "hard"})
            QVERIFY2(!BWRZip::extractFile("a.tar", name, "out/other"), name);
        QCOMPARE(listingOf("out"), QStringList({"neighbour", "new"}));
    }

    void threadsLeaveTheUmaskAlone()
    {
        // The umask belongs to the whole process, and the system call can read it only by setting
        // it. Two threads that each change and restore it could overlap and leave a wrong value,
        // so both extract many times at once.
        const mode_t before = ::umask(022);
        writeArchive("a.zip", {{"file"}});
        const auto extract = [](const QString& target) {
            for (int time = 0; time < 5'000; ++time)
                BWRZip::extractFile("a.zip", "file", target);
        };
        std::thread other(extract, "first");
        extract("second");
        other.join();
        // The call puts the old umask back and returns the one in force until now, so it is both
        // the check and the cleanup.
        QCOMPARE(::umask(before), 022u);
    }

    void buildsAJarWithMods()
    {
        // Later mods win over earlier ones and all win over the game: "a" is in three archives and
        // comes from the second, "b" from the first, and "c" from the game because the mod holding
        // it is disabled.
        writeArchive("game.jar", {{"META-INF/MOJANG.SF"}, {"a", "game"}, {"b", "game"}, {"c", "game"}});
        writeArchive("first.zip", {{"a", "first"}, {"b", "first"}});
        writeArchive("second.zip", {{"a", "second"}});
        writeArchive("disabled.zip", {{"c", "disabled"}});
        makeFiles(".", {"single", "folder/sub/x", "folder/.DS_Store"});
        QVERIFY(BWRZip::createModdedJar("game.jar", "modded.jar",
                                        {{QFileInfo("first.zip"), JarMod::Kind::ZipFile},
                                         {QFileInfo("second.zip"), JarMod::Kind::ZipFile},
                                         {QFileInfo("disabled.zip"), JarMod::Kind::ZipFile, false},
                                         {QFileInfo("single"), JarMod::Kind::SingleFile},
                                         {QFileInfo("folder"), JarMod::Kind::Folder}}));
        // The order shows that mods are added from last to first and the game at the end, so a
        // name already present is skipped. The signature file and ".DS_Store" are left out, and a
        // folder's files keep the folder's name in front.
        QCOMPARE(entriesOf("modded.jar"),
                 QStringList({"folder/sub/x=folder/sub/x", "single=single", "a=second", "b=first", "c=game"}));
    }

    void leavesNoHalfJar_data()
    {
        QTest::addColumn<QString>("mod");
        QTest::addColumn<JarMod::Kind>("kind");
        QTest::addColumn<QString>("message");
        QTest::newRow("unknown kind") << "mod.litemod" << JarMod::Kind::Other
                                      << "Failed to add unknown mod type \"mod.litemod\" to the jar.";
        QTest::newRow("missing") << "gone" << JarMod::Kind::SingleFile << "Failed to add \"gone\" to the jar.";
        QTest::newRow("damaged") << "damaged.zip" << JarMod::Kind::ZipFile
                                 << "Failed to add \"damaged.zip\" to the jar.";
        // This mod can be added, so the failure comes from the game's own archive.
        QTest::newRow("damaged game") << "mod.litemod" << JarMod::Kind::SingleFile
                                      << "Failed to insert minecraft.jar contents.";
    }
    void leavesNoHalfJar()
    {
        QFETCH(QString, mod);
        QFETCH(JarMod::Kind, kind);
        QFETCH(QString, message);
        makeFiles(".", {"mod.litemod"});
        writeArchive("damaged.zip", {{"first"}, {"last\xc3\xa9"}});
        damage("damaged.zip", "last\xc3\xa9", "last\xff\xff");
        LogCapture log;
        // The game is the damaged archive in each row, yet the first three rows report the mod,
        // because mods are added before the game's contents are read.
        QVERIFY(!BWRZip::createModdedJar("damaged.zip", "modded.jar", {{QFileInfo(mod), kind}}));
        QVERIFY(log.contains(message));
        QVERIFY(!QFile::exists("modded.jar"));
    }

    void keepsAFolderInTheJarsPlace()
    {
        makeFiles(".", {"modded.jar/file"});
        LogCapture log;
        // No "game.jar" exists here, but the message shows that opening the output fails first.
        // Cleaning up after that must not remove the folder.
        QVERIFY(!BWRZip::createModdedJar("game.jar", "modded.jar", {}));
        QVERIFY(log.contains("Failed to open the minecraft.jar for modding"));
        QVERIFY(QFile::exists("modded.jar/file"));
    }

    void listsFilesOfFoldersFirst()
    {
        makeFiles("root", {"B", "a", ".DS_Store", ".hidden/file", "folder/x", "folder/left out"});
        // Each of these links leads back into the tree, so following them would never end.
        QVERIFY(QFile::link("..", "root/folder/up") && QFile::link("../folder", "root/folder/self"));
        // This link leads to a sibling, not to a folder that contains it, so it is followed and
        // "x" is listed a second time below "linked".
        QVERIFY(QFile::link("folder", "root/linked"));

        QList<QFileInfo> files;
        const auto exclude = [](const QFileInfo& file) { return file.fileName() == "left out"; };
        QVERIFY(BWRZip::collectFileListRecursively("root", {}, &files, exclude));
        // Files of subfolders come before the folder's own files, and names are sorted without
        // regard to case, which puts "a" before "B". The excluded name is missing below "linked"
        // as well.
        QCOMPARE(pathsIn("root", files), QStringList({".hidden/file", "folder/x", "linked/x", ".DS_Store", "a", "B"}));

        files.clear();
        // The second argument sets where the listing starts; an empty one means the root. Without
        // a filter, "left out" now appears.
        QVERIFY(BWRZip::collectFileListRecursively("root", "root/folder", &files));
        QCOMPARE(pathsIn("root", files), QStringList({"folder/left out", "folder/x"}));
        QVERIFY(!BWRZip::collectFileListRecursively("missing", {}, &files));
        QVERIFY(!BWRZip::collectFileListRecursively("root", "missing", &files));

        // The superuser can list a folder whatever its permissions are, so the check below has a
        // meaning only for an ordinary user.
        const OrdinaryUser user;
        const QTemporaryDir home;
        makeFiles(home.path(), {"locked/world"});
        QVERIFY(QFile::setPermissions(home.filePath("locked"), QFile::WriteOwner));
        QVERIFY(!BWRZip::collectFileListRecursively(home.path(), {}, &files)); // not all files can be listed
        FS::deletePath(home.path());                                           // Qt cannot delete this folder
    }
};

QTEST_GUILESS_MAIN(tst_ArchiveOperations)
#include "tst_ArchiveOperations.moc"
