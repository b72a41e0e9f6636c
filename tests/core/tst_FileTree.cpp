// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileCopy.h"
#include "core/FileSystem.h"
#include "core/FileTree.h"

#include "kit/FileListing.h"
#include "kit/FullDisk.h"

#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>

#include <atomic>
#include <thread>

#include <fstream>

#include <sched.h>
#include <sys/mount.h>

namespace {

// Collects the first argument of each recorded signal. The list is sorted because the order in
// which a folder's entries are visited is not fixed.
QStringList firstArguments(const QSignalSpy& spy)
{
    QStringList list;
    for (const QVariantList& arguments : spy)
        list << arguments.first().toString();
    list.sort();
    return list;
}

} // namespace

// Runs the tree operations from m_from to m_to inside a temporary folder that is new for each
// test. The checks count on makeFiles storing a file's relative name as its content, so contentOf
// tells which file a copy came from. Tests that need a different content in source and target
// shorten or rewrite one of them. Several tests use the abort callback or a signal as a hook to
// change the source in the middle of an operation.
class tst_FileTree : public QObject
{
    Q_OBJECT

    std::unique_ptr<QTemporaryDir> m_folder;
    // Source and target as absolute paths. After init neither folder exists, so a test has to make
    // what it needs, and a missing m_to can serve as proof that nothing was written.
    QString m_from;
    QString m_to;

private slots:
    void init()
    {
        m_folder = std::make_unique<QTemporaryDir>();
        m_from = m_folder->filePath("from");
        m_to = m_folder->filePath("to");
    }

    void keepsOnlyLinksThatStayInTheFolder()
    {
        makeFiles(m_from, {"a/file", "b/"});
        makeFiles(m_to, {"file"});
        // Targets count from the folder that holds the link. From b, ../../from/a/file leaves the
        // tree and comes back, so b/round stays. From a, ../../to ends beside the tree, so a/out
        // goes. Whether the target exists does not matter: b/gone stays, a/later goes. An absolute
        // target is removed even if it points inside, as b/here shows.
        const std::pair<QString, QString> links[] = {
            {"a/near", "file"},       {"b/far", "../a/file"}, {"b/folder", "../a"},  {"b/gone", "nothing"},
            {"a/out", "../../to"},    {"a/later", "../../x"}, {"out", "../to/file"}, {"b/round", "../../from/a/file"},
            {"b/here", m_from + "/a"}};
        for (const auto& [name, target] : links)
            std::filesystem::create_symlink(target.toStdString(), (m_from + '/' + name).toStdString());
        FS::removeLinksToOutside(m_from);
        QCOMPARE(listingOf(m_from),
                 QStringList({"a/", "a/file", "a/near -> file", "b/", "b/far -> ../a/file", "b/folder -> ../a",
                              "b/gone -> nothing", "b/round -> ../../from/a/file"}));
        // Removing a link must leave the file it points to alone.
        QVERIFY(QFile::exists(m_to + "/file"));
    }

    void copiesFilesWithTheirPermissions()
    {
        makeFiles(m_from, {"run.sh", ".hidden", "sub/deep/file", "empty/"});
        const auto permissions = QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner | QFile::ExeOther;
        QFile::setPermissions(m_from + "/run.sh", permissions);
        QFile::link("run.sh", m_from + "/link");
        QFile::link("sub", m_from + "/folderlink");
        QFile::link("gone", m_from + "/broken");

        QVERIFY(FS::copy(m_from, m_to)());
        // By default a link to a file becomes a real file with the target's content. The linked
        // folder, the broken link and the empty folder are left out without making the copy fail.
        QCOMPARE(listingOf(m_to), QStringList({".hidden", "link", "run.sh", "sub/", "sub/deep/", "sub/deep/file"}));
        QCOMPARE(contentOf(m_to + "/link"), "run.sh");
        QCOMPARE(QFile::permissions(m_to + "/run.sh") & ~QFile::Permissions(0x0f00), permissions);

        const QString linked = m_folder->filePath("linked");
        // The arguments are the offset and the dry run flag. With following switched off, the link
        // itself is made again in the target.
        QVERIFY(FS::copy(m_from, linked).setFollowSymlinks(false)("", false));
        QVERIFY(listingOf(linked).contains("link -> run.sh"));
    }

    void choosesByFilter_data()
    {
        QTest::addColumn<Filter>("filter");
        QTest::addColumn<bool>("whitelist");
        QTest::addColumn<QString>("offset");
        QTest::addColumn<QStringList>("taken");

        // The slash at the end matters: savesX does not match and is therefore taken in "all but"
        // and left out in "only".
        const Filter saves = Filters::startsWith("saves/");
        QTest::newRow("none") << Filter() << true << "" << QStringList{"a", "saves/w/level", "savesX"};
        QTest::newRow("all but") << saves << false << "" << QStringList{"a", "savesX"};
        QTest::newRow("only") << saves << true << "" << QStringList{"saves/w/level"};
        // With an offset, the reported paths count from there, so saves/w/level is reported as
        // w/level.
        QTest::newRow("below the offset") << Filter() << false << "saves" << QStringList{"w/level"};
        // The offset can name a single file. Nothing is left of its path then, so the filter sees
        // an empty string and the signal carries one.
        QTest::newRow("one file") << Filters::equals("") << true << "a" << QStringList{""};
        QTest::newRow("one file left out") << Filters::equals("") << false << "a" << QStringList{};
    }
    void choosesByFilter()
    {
        QFETCH(Filter, filter);
        QFETCH(bool, whitelist);
        QFETCH(QString, offset);
        QFETCH(QStringList, taken);
        makeFiles(m_from, {"a", "savesX", "saves/w/level"});

        FS::copy copy(m_from, m_to);
        copy.setFilter(filter).setWhitelistMode(whitelist);
        // The dry run has to come first, while the target does not exist. Both passes must report
        // the same count and the same files, but only the real one may make m_to, and just if
        // something is taken.
        for (const bool dryRun : {true, false}) {
            QSignalSpy copied(&copy, &FS::copy::fileCopied);
            QVERIFY(copy(offset, dryRun));
            QCOMPARE(copy.copiedCount(), taken.size());
            QCOMPARE(firstArguments(copied), taken);
            QCOMPARE(QFileInfo::exists(m_to), !dryRun && !taken.isEmpty());
        }
        // cleanPath removes the surplus slashes: for offset "a" and an empty path, the text to/a/
        // becomes to/a.
        for (const QString& path : taken)
            QVERIFY(QFileInfo(QDir::cleanPath(m_to + '/' + offset + '/' + path)).isFile());
    }

    void goesOnAfterAFileThatFails()
    {
        makeFiles(m_from, {"a", "b", "c"});
        makeFiles(m_to, {"b"});
        // Empties the source file, while the one in the target still contains "b". The content
        // later tells whether it was overwritten.
        QFile(m_from + "/b").resize(0);
        FS::copy copy(m_from, m_to);
        QSignalSpy failed(&copy, &FS::copy::copyFailed);
        // Has to be announced before the call. The test also fails if the message does not come.
        QTest::ignoreMessage(QtWarningMsg, "Failed to copy files: File exists");
        QVERIFY(!copy());
        QCOMPARE(firstArguments(failed), QStringList{"b"});
        // "b" fails because it exists, and "a" and "c" are copied all the same. The result is
        // false although most of the work was done.
        QCOMPARE(copy.copiedCount(), 2);
        QCOMPARE(contentOf(m_to + "/b"), "b");

        QVERIFY(copy.setOverwrite(true)());
        QCOMPARE(contentOf(m_to + "/b"), "");

        // Not even root can follow this link.
        QVERIFY(QFile::link(QString(300, 'x'), m_from + "/unreachable"));
        // A broken link is merely left out of a copy, but a target that cannot even be looked up
        // is an error.
        QTest::ignoreMessage(QtWarningMsg, "Failed to copy files: File name too long");
        QVERIFY(!copy());

        FS::copy missing(m_from + "/none", m_to + "/none");
        // A dry run does not notice that the source is missing and counts it as one file. The real
        // run fails, and its count starts again from zero.
        QVERIFY(missing(true));
        QCOMPARE(missing.copiedCount(), 1);
        QVERIFY(!missing());
        QCOMPARE(missing.copiedCount(), 0);
    }

    void replacesAFileWithoutWritingThroughItsLinks()
    {
        makeFiles(m_from, {"symbolic", "hard"});
        const QString other = m_folder->filePath("other");
        makeFiles(other, {"original"});
        QDir().mkpath(m_to);
        // Both names in the target lead to the same original, one by a symbolic and one by a hard
        // link. Opening them for writing would change the original, so the copy must put new files
        // in their place.
        QVERIFY(QFile::link(other + "/original", m_to + "/symbolic"));
        std::filesystem::create_hard_link((other + "/original").toStdString(), (m_to + "/hard").toStdString());

        QVERIFY(FS::copy(m_from, m_to).setOverwrite(true)());
        // An entry without an arrow is a real file, so the symbolic link is gone.
        QCOMPARE(listingOf(m_to), QStringList({"hard", "symbolic"}));
        QCOMPARE(contentOf(m_to + "/hard"), "hard");
        QCOMPARE(contentOf(other + "/original"), "original");
    }

    void leavesNoHalfFileOnAFullDisk()
    {
        makeFiles(m_from, {"new file", "old file"});
        makeFiles(m_to, {"old file"});
        QFile changed(m_from + "/old file");
        QVERIFY(changed.open(QIODevice::WriteOnly) && changed.write("changed") > 0);
        changed.close();
        {
            // Starts after the source has been prepared, since those writes would fail as well.
            const FullDisk full;
            QVERIFY(!FS::copy(m_from, m_to).setOverwrite(true)());
        }
        // The file that is new must not appear, not even in part, and the existing one must keep
        // its old content despite overwriting.
        QCOMPARE(listingOf(m_to), QStringList{"old file"});
        QCOMPARE(contentOf(m_to + "/old file"), "old file");
    }

    void tellsThatADiskIsTooFullForFolders()
    {
        // Gives the process its own view of the mounted disks and stops changes from spreading out
        // of it. This takes special rights, hence the skip. The process keeps this view for the
        // tests that follow.
        if (::unshare(CLONE_NEWNS) != 0 || ::mount("none", "/", nullptr, MS_REC | MS_PRIVATE, nullptr) != 0)
            QSKIP("This user may not mount disks");
        makeFiles(m_from, {"folder/file"});
        QDir().mkdir(m_to);
        // The root folder of the new disk uses up its single inode, so making the first folder in
        // it fails for lack of space.
        QCOMPARE(::mount("none", qUtf8Printable(m_to), "tmpfs", 0, "nr_inodes=1"), 0);
        FS::copy copy(m_from, m_to);
        QVERIFY(!copy());
        QCOMPARE(copy.osError(), std::errc::no_space_on_device);
        // Takes the disk away again, even if it is still in use, so that the temporary folder can
        // be deleted.
        QCOMPARE(::umount2(qUtf8Printable(m_to), MNT_DETACH), 0);
    }

    void keepsNamesThatAreNoText_data()
    {
        using Operation = std::function<bool(const QString& from, const QString& to)>;
        QTest::addColumn<Operation>("operation");
        QTest::newRow("copy") << Operation([](auto from, auto to) {
            // Matches a name of at least one character. The files are therefore copied only if
            // their names, once turned into text, still work with a regular expression.
            const Filter all = Filters::regexp(QRegularExpression("."));
            return FS::copy(from, to).setFilter(all).setWhitelistMode(true)();
        });
        QTest::newRow("links") << Operation([](auto from, auto to) { return FS::create_link(from, to)(); });
        // This function takes the target first, unlike the others here.
        QTest::newRow("override") << Operation([](auto from, auto to) { return FS::overrideFolder(to, from); });
        QTest::newRow("move") << Operation([](auto from, auto to) { return FS::moveByCopy(from, to); });
    }
    void keepsNamesThatAreNoText()
    {
        QFETCH(std::function<bool(const QString& from, const QString& to)>, operation);
        const std::filesystem::path from = m_from.toStdString();
        const std::filesystem::path to = m_to.toStdString();
        // Bytes that are not valid UTF-8, alone and mixed with valid characters, in the name of a
        // folder as well as of a file, and a sequence that breaks off in the middle.
        const std::string names[] = {"W\xf6rld \xff/\xc3\xb6 \xe4", "\xf0\x9f\x82\x80 \xf0\x9f",
                                     "\xf4\x8f\xbf\xa9"}; // the last is valid, and stands for a byte
        for (const std::string& name : names) {
            std::filesystem::create_directories((from / name).parent_path());
            // The standard library passes the bytes of the name to the system unchanged, so the
            // test does not depend on the conversion that it checks. The file contains its own
            // name for the comparison below.
            std::ofstream(from / name) << name;
        }

        QVERIFY(operation(m_from, m_to));
        for (const std::string& name : names) {
            std::string content;
            std::getline(std::ifstream(to / name), content);
            QCOMPARE(content, name);
        }
        FS::deletePath(m_folder->path()); // Qt cannot delete files with such names
    }

    /// Archives and services may name files with the characters that stand for single bytes.
    void hidesNoSlashInAName()
    {
        // The first name would turn into ../a if its special character became the byte 2F, a
        // slash, and would then lead out of the folder. The second ends with half of a surrogate
        // pair. Each has to remain a single name without a parent.
        for (const QString& name :
             {QString("..") + QString::fromUcs4(U"\U0010FF2F") + "a", "a" + QString(QChar(0xDBFF))})
            QVERIFY(!FS::toFilesystemPath(name).has_parent_path());
    }

    void entersLinkedFoldersOnRequest()
    {
        makeFiles(m_from, {"own"});
        makeFiles(m_folder->filePath("elsewhere"), {"mods/a", "mods/b"});
        QFile::link(m_folder->filePath("elsewhere"), m_from + "/linked");
        // Leads from elsewhere back to the temporary folder, which contains m_from and so the link
        // again. Following it would never end, so it has to be missing from the result.
        QFile::link("..", m_folder->filePath("elsewhere/up"));
        const QStringList expected = {"linked/", "linked/mods/", "linked/mods/b", "own"};
        // The filter sees the path through the link, not the real place of the file.
        const Filter a = Filters::equals("linked/mods/a");

        FS::copy copy(m_from, m_to);
        copy.setLinkedFolderHandling(FS::LinkedFolders::Enter).setFilter(a);
        QVERIFY(copy());
        QCOMPARE(listingOf(m_to), expected);

        FS::create_link link(m_from, m_folder->filePath("links"));
        link.setLinkedFolderHandling(FS::LinkedFolders::Enter).setFilter(a).setUseHardLinks(true);
        QVERIFY(link());
        QCOMPARE(listingOf(m_folder->filePath("links")), expected);
    }

    void stopsWhenAReceiverAsksForIt()
    {
        makeFiles(m_from, {"a", "b", "c"});
        FS::copy copy(m_from, m_to);
        // The signal is sent from within the running copy and calls stop directly. The copy ends
        // after its first file and returns false, although no file failed; what was already copied
        // stays.
        connect(&copy, &FS::copy::fileCopied, &copy, &FS::copy::stop);
        QVERIFY(!copy());
        QCOMPARE(listingOf(m_to).size(), 1);

        FS::create_link link(m_from, m_folder->filePath("links"));
        connect(&link, &FS::create_link::fileLinked, &link, &FS::create_link::stop);
        QVERIFY(!link());
        QCOMPARE(listingOf(m_folder->filePath("links")).size(), 1);
    }

    void stopsWhileItLists()
    {
        makeFiles(m_from, {"a", "b", "c", "d"});
        int questions = 0;
        // Asked once before each entry. The third question is answered with yes, so two files are
        // in the list.
        const auto isAborted = [&questions] { return ++questions == 3; };
        QCOMPARE(FS::listTree(m_from, FS::LinkedFolders::Skip, isAborted).files.size(), 2);
    }

    void leavesOutWhatHasVanished_data()
    {
        QTest::addColumn<bool>("links");
        QTest::addColumn<bool>("hardLinks");
        QTest::newRow("copies") << false << false;
        QTest::newRow("links") << true << false;
        QTest::newRow("hard links") << true << true;
    }
    void leavesOutWhatHasVanished()
    {
        QFETCH(bool, links);
        QFETCH(bool, hardLinks);
        const QString away = m_folder->filePath("away");
        bool returns = false;
        int questions = 0;
        // Removes all files but the first one, as a game may do while it saves.
        const auto vanish = [&](const QString& kept) {
            if (QFileInfo::exists(away))
                return;
            questions = 0;
            QDir().mkdir(away);
            for (const QString& name : QDir(m_from).entryList(QDir::AllEntries | QDir::NoDotAndDotDot)) {
                if (QFileInfo(kept).fileName() != name)
                    QVERIFY(QFile::rename(m_from + '/' + name, away + '/' + name));
            }
        };
        // Serves as the abort callback but never aborts. It is a hook that runs between the steps;
        // it counts the questions since the files vanished and, if asked to, brings them back at
        // the third.
        const auto comeBack = [&] {
            if (returns && ++questions == 3) { // every removed file was missed once
                for (const QString& name : QDir(away).entryList(QDir::AllEntries | QDir::NoDotAndDotDot))
                    QFile::rename(away + '/' + name, m_from + '/' + name);
            }
            return false;
        };
        // Starts from a fresh source and without the folder away, as vanish would otherwise do
        // nothing in the second run.
        const auto run = [&](bool filesMayVanish) {
            FS::deletePath(m_from);
            FS::deletePath(m_to);
            FS::deletePath(away);
            makeFiles(m_from, {"a", "b", "c/d"});
            const auto runOne = [&](auto&& operation, auto fileDone) {
                connect(&operation, fileDone, this, vanish);
                operation.setFilesMayVanish(filesMayVanish).setAbort(comeBack);
                return operation();
            };
            return links
                       ? runOne(FS::create_link(m_from, m_to).setUseHardLinks(hardLinks), &FS::create_link::fileLinked)
                       : runOne(FS::copy(m_from, m_to), &FS::copy::fileCopied);
        };

        QVERIFY(run(true));
        // Folders end with a slash in the listing, so the filter leaves the files. One was
        // finished before the rest vanished.
        QCOMPARE(listingOf(m_to).filter(QRegularExpression("[^/]$")).size(), 1);
        QVERIFY(links && !hardLinks ? run(false) : !run(false)); // a symbolic link may have no target
        returns = true;
        QVERIFY(run(true));
        // A file that was missed once is tried again, so all three arrive if they come back in
        // time.
        QCOMPARE(listingOf(m_to).filter(QRegularExpression("[^/]$")).size(), 3);
    }

    /// The folder is missing while its files are listed, and in the second case still when they are copied.
    void copiesAFolderThatIsMadeAgain_data()
    {
        QTest::addColumn<bool>("links");
        QTest::addColumn<int>("missedQuestions");
        QTest::newRow("copy") << false << 1;
        QTest::newRow("copy, late") << false << 2;
        QTest::newRow("hard links") << true << 1;
    }
    void copiesAFolderThatIsMadeAgain()
    {
        QFETCH(bool, links);
        QFETCH(int, missedQuestions);
        makeFiles(m_from, {"folder/file"});
        int questions = 0;
        // The first question deletes the folder, and question 1 or 2 makes it again with an
        // additional file. As folder/new/file must arrive too, it is not enough to repeat the
        // names known before; the folder has to be listed again.
        const auto isAborted = [&] { // called before each entry is listed or copied
            if (questions == 0)
                FS::deletePath(m_from + "/folder");
            else if (questions == missedQuestions)
                makeFiles(m_from, {"folder/file", "folder/new/file"});
            ++questions;
            return false;
        };
        const auto run = [&](auto&& operation) { return operation.setFilesMayVanish(true).setAbort(isAborted)(); };
        QVERIFY(links ? run(FS::create_link(m_from, m_to).setUseHardLinks(true)) : run(FS::copy(m_from, m_to)));
        QCOMPARE(listingOf(m_to), QStringList({"folder/", "folder/file", "folder/new/", "folder/new/file"}));
    }

    /// While a game saves, a file may be missing at one moment and exist again at the next.
    void bearsThatAFileIsReplacedAllTheTime()
    {
        makeFiles(m_from, {"a", "b", "c/d"});
        std::atomic_bool stop = false;
        // Plays a game that replaces its file: b disappears for a moment and returns, as fast as
        // the thread can go, until stop is set.
        std::thread game([&] {
            while (!stop) {
                ::rename((m_from + "/b").toUtf8(), (m_from + "/b_old").toUtf8());
                ::rename((m_from + "/b_old").toUtf8(), (m_from + "/b").toUtf8());
            }
        });
        int failed = 0;
        for (int i = 0; i < 500; ++i) {
            // Without overwriting, a file left from the previous round would make the copy fail.
            FS::deletePath(m_to);
            FS::copy copy(m_from, m_to);
            failed += !copy.setFilesMayVanish(true)();
        }
        // The thread has to be ended before the comparison. A failed QCOMPARE returns at once, and
        // destroying a thread that was not joined ends the whole process.
        stop = true;
        game.join();
        QCOMPARE(failed, 0);
    }

    void failsWhenItsSourceVanishes()
    {
        makeFiles(m_from, {"a", "b", "c"});
        FS::copy copy(m_from, m_to);
        connect(&copy, &FS::copy::fileCopied, this, [this] { FS::deletePath(m_from); });
        // Single files may vanish, but the loss of the whole source is still a failure. The second
        // call starts without any source and has to fail as well.
        QVERIFY(!copy.setFilesMayVanish(true)());
        QVERIFY(!copy());
    }

    void stopsWithinALargeFile()
    {
        makeFiles(m_from, {"file"});
        // Large enough that the copy has to ask in between whether it should go on.
        QVERIFY(QFile::resize(m_from + "/file", 100'000'000));
        makeFiles(m_to, {"file"});
        int questions = 0;
        const FS::CopyOptions options{.overwrite = true, .isAborted = [&questions] { return ++questions == 2; }};
        QCOMPARE(FS::copyFile(m_from + "/file", m_to + "/file", options), std::errc::operation_canceled);
        // After the yes at the second question it must not ask, or copy, any further. The old
        // target remains and no temporary file lies beside it.
        QCOMPARE(questions, 2);
        QCOMPARE(listingOf(m_to), QStringList("file"));
        QCOMPARE(contentOf(m_to + "/file"), "file");
    }

    void copiesIntoTheSource()
    {
        makeFiles(m_from, {"a", "b/c"});
        // The target lies inside the tree that is being read. The result must not contain b/copy
        // itself, or the copy would feed on its own output.
        QVERIFY(FS::copy(m_from, m_from + "/b/copy")());
        QCOMPARE(listingOf(m_from + "/b/copy"), QStringList({"a", "b/", "b/c"}));
    }

    void laysOverridesOverAFolder_data()
    {
        QTest::addColumn<bool>("useHardLinks");
        QTest::newRow("as copies") << false;
        QTest::newRow("as hard links") << true;
    }
    void laysOverridesOverAFolder()
    {
        QFETCH(bool, useHardLinks);
        makeFiles(m_from, {"config/x", "new/y", "empty/"});
        makeFiles(m_folder->filePath("elsewhere"), {"z"});
        QFile::link(m_folder->filePath("elsewhere"), m_from + "/linked");
        // A link inside the linked folder. In the result both linked/file and linked/z are real
        // files, as links are followed here.
        QFile::link("z", m_folder->filePath("elsewhere/file"));
        // Points back to m_from. Following it would repeat the tree without end, so it is left
        // out.
        QFile::link("..", m_from + "/config/up");
        makeFiles(m_to, {"config/x", "config/kept"});
        // Emptied, so that the content shows whether the override replaced it, while config/kept
        // must survive.
        QFile(m_to + "/config/x").resize(0);

        for (int run = 0; run < 2; ++run) { // the second run finds the files of the first
            QVERIFY(FS::overrideFolder(m_to, m_from, useHardLinks));
            QCOMPARE(listingOf(m_to), QStringList({"config/", "config/kept", "config/x", "empty/", "linked/",
                                                   "linked/file", "linked/z", "new/", "new/y"}));
            QCOMPARE(contentOf(m_to + "/config/x"), "config/x");
        }
        // One name in the source and one in the target make two. The second run must not change
        // that. It has to be checked before the next call, which makes further hard links to the
        // same file.
        QCOMPARE(FS::hardLinkCount(m_to + "/config/x"), useHardLinks ? 2 : 1);
        QVERIFY(FS::overrideFolder(m_folder->filePath("not/there/yet"), m_from, useHardLinks));
        // Where hard links are impossible, the files have to be copied instead and the call still
        // succeeds. The check is left out if this folder cannot be made.
        const QTemporaryDir device("/dev/shm/tst_FileTree-XXXXXX"); // another disk, which hard links cannot reach
        if (device.isValid()) {
            QVERIFY(FS::overrideFolder(device.path(), m_from, useHardLinks));
            QCOMPARE(contentOf(device.filePath("config/x")), "config/x");
        }

        const QString missing = m_folder->filePath("missing");
        // Both messages have to be announced in the order in which they are logged, before the
        // call that causes them.
        QTest::ignoreMessage(QtCriticalMsg, qUtf8Printable("Failed to apply override from " + missing + " to " + m_to));
        QTest::ignoreMessage(QtCriticalMsg, "Reason: No such file or directory");
        QVERIFY(!FS::overrideFolder(m_to, missing));
    }
};

QTEST_GUILESS_MAIN(tst_FileTree)
#include "tst_FileTree.moc"
