// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileSystem.h"
#include "kit/FullDisk.h"
#include "kit/TemporaryData.h"
#include "kit/TestServices.h"

#include <QTest>

// Checks the FS functions, PSaveFile and the messages of their failures against real files. Before
// each test a new TemporaryData is made, and it is destroyed after the test. The tests name files
// by relative paths and compare results with absolute ones from m_data, so they depend on that
// folder being the working directory. Expected failures pass through messageOf, which turns an
// exception into text that can be compared.
class tst_FileSystem : public QObject
{
    Q_OBJECT

    std::unique_ptr<TemporaryData> m_data;

    void touch(const QString& path) const { FS::write(path, ""); }

    // Gives the text of the FileSystemException that the call throws, or an empty string if it
    // returns normally. A comparison with a non-empty message therefore also fails when nothing
    // was thrown. Exceptions of other types are not caught here.
    static QString messageOf(const std::function<void()>& call)
    {
        try {
            call();
        } catch (const FS::FileSystemException& e) {
            return QString::fromUtf8(e.what());
        }
        return {};
    }

private slots:
    void init() { m_data = std::make_unique<TemporaryData>(); }
    // Without this reset, the assignment in init would build the new object first and destroy the
    // old one afterwards, and that destructor would change the working directory under the new
    // test.
    void cleanup() { m_data.reset(); }

    void writesAndReadsWholeFiles()
    {
        // Neither new nor new/folder exists yet, so the write has to make them. The second write
        // must replace "text", not append to it.
        FS::write("new/folder/file", "text");
        FS::write("new/folder/file", "other");
        QCOMPARE(FS::read("new/folder/file"), "other");
        touch("empty");
        QCOMPARE(FS::read("empty"), "");
        // A save that goes through a temporary file must not leave it behind next to the real one.
        QVERIFY(QDir("new/folder").entryList(QDir::Files) == QStringList("file"));
    }

    void saysWhatWentWrong()
    {
        touch("file");
        QDir().mkdir("folder");
        QCOMPARE(messageOf([] { FS::read("missing"); }),
                 "Unable to open missing for reading: No such file or directory");
        // One byte above the limit. Resizing gets there without holding that much content in
        // memory.
        QVERIFY(QFile::resize("file", FS::maxReadSize + 1));
        QCOMPARE(messageOf([] { FS::read("file"); }), "file is too large");
        // A regular file stands where the parent folder should be. The message carries both the
        // path as given and its absolute form.
        QCOMPARE(messageOf([] { FS::write("file/below", "x"); }),
                 "Unable to create folder file (" + m_data->path("file") + ")");
        // Just the beginning is compared; the reason behind the colon is left open.
        QVERIFY(messageOf([] { FS::write("folder", "x"); }).startsWith("Couldn't open folder for writing: "));
    }

    void keepsTheOldFileOnAFullDisk_data()
    {
        // The size decides where the failure shows up: 100 bytes are accepted by the write and
        // fail at the commit, while 100'000 bytes already fail during the write. The two cases
        // have different messages.
        QTest::addColumn<int>("size");
        QTest::addColumn<QString>("message");
        QTest::newRow("noticed at the end") << 100 << "Error while committing data to file: ";
        QTest::newRow("noticed while writing") << 100'000 << "Error writing data to file: ";
    }

    void keepsTheOldFileOnAFullDisk()
    {
        QFETCH(int, size);
        QFETCH(QString, message);
        // Must come before the FullDisk exists, as this write has to succeed.
        FS::write("file", "old content");
        const QString failure = messageOf([size] {
            // Lives inside the lambda, so the exception that leaves the lambda also ends the full
            // disk before the checks below.
            const FullDisk full;
            FS::write("file", QByteArray(size, 'x'));
        });
        QCOMPARE(failure, message + "File too large");
        QCOMPARE(FS::read("file"), "old content");
        // The failed save has to remove its temporary file as well as keep the old content.
        QCOMPARE(QDir().entryList(QDir::Files), QStringList("file"));
    }

    void savesWithoutWaitingForTheDisk()
    {
        // True if opening, writing the whole content and committing succeed; the first failure
        // skips the rest. The file object ends with the call, so what an unfinished save leaves
        // behind can be checked right afterwards.
        const auto save = [](const QByteArray& content) {
            PSaveFile file("file");
            return file.open(QIODevice::WriteOnly) && file.write(content) == content.size() && file.commitWithoutSync();
        };
        // The first round creates the file, the second replaces an existing one.
        for (const char* content : {"new", "newer"}) {
            QVERIFY(save(content));
            QCOMPARE(FS::read("file"), content);
        }
        {
            const FullDisk full;
            QVERIFY(!save("too long"));
        }
        QCOMPARE(FS::read("file"), "newer");
        // Repeats the failure without an old file: then nothing may remain at all, neither a
        // partial file nor a temporary one.
        QVERIFY(QFile::remove("file"));
        {
            const FullDisk full;
            QVERIFY(!save("too long"));
        }
        QCOMPARE(QDir().entryList(QDir::Files), QStringList());
    }

    void registersFilesThatAreBeingSaved()
    {
        TestServices services;
        {
            const PSaveFile first("file");
            {
                // Two saves of the same path overlap. The end of the second must not cancel the
                // registration that the first still needs, so a plain set of paths would not do.
                const PSaveFile second("file");
            }
            // The recognised name is that of the temporary file, here the path with a dot and six
            // letters, and not the path that is being saved.
            QVERIFY(services.checkQSavePath(m_data->path("file.abcdef")));
            QVERIFY(!services.checkQSavePath(m_data->path("file")));
        }
        QVERIFY(!services.checkQSavePath(m_data->path("file.abcdef")));
    }

    void updatesTimestamps()
    {
        touch("file");
        QFile file("file");
        QVERIFY(file.open(QIODevice::ReadWrite));
        // Moves the time back to 1970, since a file touched a moment ago would pass the check
        // below even if updateTimestamp did nothing.
        file.setFileTime(QDateTime::fromSecsSinceEpoch(1000), QFileDevice::FileModificationTime);
        QVERIFY(FS::updateTimestamp("file"));
        QVERIFY(QFileInfo("file").lastModified().secsTo(QDateTime::currentDateTime()) < 60);
        // A missing file is reported as a failure and must not be created on the way.
        QVERIFY(!FS::updateTimestamp("missing"));
        QVERIFY(!QFile::exists("missing"));
    }

    void makesFolders()
    {
        // Makes the folders above the last part of the path and leaves that part alone, whereas
        // ensureFolderPathExists makes the last part too.
        QVERIFY(FS::ensureFilePathExists("a/b/file"));
        QVERIFY(QFileInfo("a/b").isDir());
        QVERIFY(!QFile::exists("a/b/file"));
        QVERIFY(FS::ensureFolderPathExists(QString("c/d")));
        QVERIFY(QFileInfo("c/d").isDir());
        touch("file");
        // An existing regular file also yields true, so the result alone does not tell that the
        // path is a folder.
        QVERIFY(FS::ensureFolderPathExists(QString("file")));
        QVERIFY(!FS::ensureFolderPathExists(QString("file/below")));
    }

    void joinsPaths()
    {
        // If one side is empty, the other comes back as it is, even with its "..". With two real
        // parts the result is cleaned: x and a/../b give x/b. A leading slash in a later part does
        // not restart the path, so /a/ and /b give /a/b.
        QCOMPARE(FS::PathCombine("", "a/../b"), "a/../b");
        QCOMPARE(FS::PathCombine("a/../b", ""), "a/../b");
        QCOMPARE(FS::PathCombine("x", "a/../b"), "x/b");
        QCOMPARE(FS::PathCombine("/a/", "/b"), "/a/b");
        QCOMPARE(FS::PathCombine("a", "b", "../c", "d"), "a/c/d");
    }

    void knowsWhatLiesInside_data()
    {
        QTest::addColumn<QString>("path");
        QTest::addColumn<bool>("inside");
        // The path doubles as the name of the row, so a failure shows which path it was.
        const auto row = [](const QString& path, bool inside) { QTest::newRow(qPrintable(path)) << path << inside; };
        row("file", true);
        row("a/../b", true);
        // Two dots at the start of a longer name do not lead upwards.
        row("..file", true);
        row("/data/game/file", true);
        row("..\\file", true); // an ordinary character on Linux
        row("", false);
        row(".", false);
        row("a/..", false);
        row("..", false);
        // Goes down one level and up two: /data/game/a/../../file is /data/file.
        row("a/../../file", false);
        row("../game2/file", false);
        row("/data/game", false);
        // Shares its first characters with /data/game but is a sibling, so comparing the text
        // without the separator would be wrong.
        row("/data/game2/file", false);
        row("/data/game/../file", false);
        row("/etc/passwd", false);
        // Functions that take C strings would stop at the null character and see just "cut", a
        // different path from the one that was checked.
        row(QString("cut") + QChar::Null + "off", false);
    }

    void knowsWhatLiesInside()
    {
        QFETCH(QString, path);
        QFETCH(bool, inside);
        QCOMPARE(FS::isInside("/data/game", path), inside);
        // The same folder in another spelling, with ".." and a slash at the end, has to give the
        // same answers.
        QCOMPARE(FS::isInside("/data/x/../game/", path), inside);
    }

    void takesRelativeAndRootFolders()
    {
        QVERIFY(FS::isInside(".", "file"));
        // A relative folder is resolved against the working directory before it is compared with
        // the absolute path.
        QVERIFY(FS::isInside("mods", m_data->path("mods/x.jar")));
        QVERIFY(!FS::isInside("mods", "../file"));
        QVERIFY(FS::isInside("/", "/etc"));
        // A folder does not lie inside itself, and the root is no exception.
        QVERIFY(!FS::isInside("/", "/"));
    }

    void resolvesExecutables()
    {
        touch("program");
        // The file exists but has no permission to run, which counts as not found.
        QCOMPARE(FS::ResolveExecutable("./program"), "");
        QFile::setPermissions("program", QFile::ReadOwner | QFile::ExeOwner);
        QCOMPARE(FS::ResolveExecutable("./program"), m_data->path("program"));
        // A name without a slash is looked up in the search path, as for sh below, and not in the
        // working directory.
        QCOMPARE(FS::ResolveExecutable("program"), "");
        QCOMPARE(FS::ResolveExecutable("./"), "");
        QVERIFY(FS::ResolveExecutable("sh").endsWith("/sh"));
        QCOMPARE(FS::ResolveExecutable(""), "");
    }

    void normalizesPaths()
    {
        QDir().mkpath("a/b");
        // From here a/b is the working directory. Paths whose absolute form begins with the text
        // of that folder are expected as relative ones, and that includes a/bc/d, which becomes
        // ../bc/d. The last path resolves to a/x, does not begin that way and is expected to be
        // absolute.
        QDir::setCurrent("a/b");
        QCOMPARE(FS::NormalizePath(m_data->path("a/b/c")), "c");
        QCOMPARE(FS::NormalizePath(m_data->path("a/bc/d")), "../bc/d");
        QCOMPARE(FS::NormalizePath("../x"), m_data->path("a/x"));
    }

    void cleansNames()
    {
        // The path version keeps the slash as a separator; the file name version replaces it too.
        QCOMPARE(FS::RemoveInvalidPathChars("a:b/c!"), "a-b/c-");
        QCOMPARE(FS::RemoveInvalidFilenameChars("a:b/c!"), "a-b-c-");
        // Twelve characters, each replaced by one dash; none are merged or dropped.
        QCOMPARE(FS::RemoveInvalidFilenameChars("<>:\"|?*\r\n!\\/"), QString(12, '-'));
        // The space and ü stay. The tab and the zero width space give one underscore each, and the
        // emoji gives two because it takes two UTF-16 units.
        QCOMPARE(FS::RemoveInvalidFilenameChars("\t ü\u200b😀", '_'), "_ ü___");
    }

    void namesFilesAfterAnyText()
    {
        QCOMPARE(FS::FileNameFromString("A/B: 1.20", ".zip"), "A-B- 1.20.zip");
        QCOMPARE(FS::FileNameFromString(".minecraft", ".zip"), "-minecraft.zip"); // not hidden
        QCOMPARE(FS::FileNameFromString("", ".zip"), "-.zip");
        // 300 characters of three bytes each make 900 bytes, more than the 255 that common Linux
        // file systems allow for a name. The cut must fall between characters and keep the
        // extension.
        const QString longest = FS::FileNameFromString(QString(300, u'語'), ".zip");
        QVERIFY(longest.endsWith("語.zip"));
        QDir().mkdir("names");
        FS::write("names/" + longest, "1"); // through a temporary file with a longer name
    }

    void findsFreeFolderNames()
    {
        QCOMPARE(FS::DirNameFromString("Pack: One", "p"), "Pack- One");
        QDir().mkpath("p/Pack- One");
        touch("p/Pack- One(1)");
        // The target does not exist, so a check that follows links would call this name free. With
        // the folder and the file (1) also taken, (3) is the first free name.
        QVERIFY(QFile::link("missing", "p/Pack- One(2)"));
        QCOMPARE(FS::DirNameFromString("Pack: One", "p"), "Pack- One(3)");
        // This entry exists in every folder, so it gets a number even where the parent folder has
        // not been made yet.
        QCOMPARE(FS::DirNameFromString("..", "p"), "..(1)");
        QCOMPARE(FS::DirNameFromString("..", "new/instance/saves"), "..(1)");
        QVERIFY(QDir().mkpath("p/" + FS::DirNameFromString(QString(300, u'語'), "p")));

        QDir().mkpath("full/x");
        // Takes the numbers 1 to 8999, each with an empty file, which leaves 9000 as the last one
        // that is tried. Once that is taken too, the result is an empty name, which callers have
        // to check for.
        for (int n = 1; n < 9000; ++n)
            QFile("full/x(" + QString::number(n) + ')').open(QIODevice::WriteOnly);
        QCOMPARE(FS::DirNameFromString("x", "full"), "x(9000)");
        touch("full/x(9000)");
        QCOMPARE(FS::DirNameFromString("x", "full"), "");
    }

    void knowsPathsThatJavaCannotRead()
    {
        // Java separates an archive from the entry inside it with an exclamation mark, so one in a
        // folder name is a problem, while a space is not.
        QVERIFY(FS::checkProblemticPathJava(QDir("/Users/me/My!Games")));
        QVERIFY(!FS::checkProblemticPathJava(QDir("/Users/me/My Games")));
    }

    void stopsRemovingAtTheFirstFailure()
    {
        touch("a");
        touch("b");
        // The files are removed in the given order. The first is missing, so "a" must not be
        // touched any more.
        QVERIFY(!FS::removeFiles({"missing", "a"}));
        QVERIFY(QFile::exists("a"));
        QVERIFY(FS::removeFiles({"a", "b"}));
        QVERIFY(QDir().isEmpty());
    }
};

QTEST_GUILESS_MAIN(tst_FileSystem)
#include "tst_FileSystem.moc"
