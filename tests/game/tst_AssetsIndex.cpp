// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileSystem.h"
#include "core/SettingsObject.h"
#include "game/AssetsIndex.h"
#include "kit/FileListing.h"
#include "kit/HttpServer.h"
#include "kit/LogCapture.h"
#include "kit/TemporaryData.h"
#include "kit/TestServices.h"
#include "tasks/RunToEnd.h"

#include <QTest>

// Checks how the index of a game's assets is read, how missing objects are found and downloaded,
// and how objects are copied to the folder where old versions of the game expect them. The tests
// write an index and a few small objects below "assets", run the functions of AssetsUtils or
// AssetsIndex on them, and compare the files and the log afterwards. Each test starts with a new
// TemporaryData, so files have to be written before the call that needs them. Paths that would
// lead out of the folders turn up both as hashes and as names.
class tst_AssetsIndex : public QObject
{
    Q_OBJECT

    std::unique_ptr<TemporaryData> m_data;

    /// Writes JSON given with single quotes, which read better here.
    static void writeIndex(QByteArray json) { FS::write("assets/indexes/1.json", json.replace('\'', '"')); }

    // The result of loading is ignored, so this suits only an index that is expected to be
    // readable.
    static AssetsIndex readIndex(const QByteArray& json)
    {
        writeIndex(json);
        AssetsIndex index;
        AssetsUtils::loadAssetsIndexJson("1", "assets/indexes/1.json", index);
        return index;
    }

private slots:
    void init() { m_data = std::make_unique<TemporaryData>(); }
    void cleanup() { m_data.reset(); }

    void readsObjects()
    {
        const AssetsIndex index =
            readIndex("{'virtual': 1, 'map_to_resources': true, 'objects': { "
                      "'b/text': {'hash': 'abcdef', 'size': 7, 'more': 1}, 'numbers': {'hash': 123, 'size': '42'}, "
                      "'bare': {}, 'odd': 5, 'words': {'size': 'many'}}}");
        QCOMPARE(index.id, "1");
        // The number 1 is not taken for true; only a real boolean sets such a flag.
        QVERIFY(!index.isVirtual);
        QVERIFY(index.mapToResources);
        QCOMPARE(index.objects.keys(), QStringList({"b/text", "bare", "numbers", "odd", "words"}));
        // The folder is named after the first two characters of the hash.
        QCOMPARE(index.objects["b/text"].getLocalPath(), "assets/objects/ab/abcdef");
        QCOMPARE(index.objects["b/text"].size, 7);
        // Numbers and texts are converted both ways: the hash 123 becomes a text and the size '42'
        // a number.
        QCOMPARE(index.objects["numbers"].hash, "123");
        QCOMPARE(index.objects["numbers"].size, 42);
        QCOMPARE(index.objects["odd"].hash, "");
        // Without a size the value is -1, which leaves the size open, whereas a text that is no
        // number gives 0. An entry that is no object at all is kept, with an empty hash.
        QCOMPARE(index.objects["odd"].size, -1);
        QCOMPARE(index.objects["words"].size, 0);
    }

    void refusesWhatIsNoIndex()
    {
        AssetsIndex index;
        QVERIFY(!AssetsUtils::loadAssetsIndexJson("1", "missing.json", index));
        // A file that can't be opened leaves the index untouched. One that opens but has the wrong
        // content has already set the ID, although loading fails, so callers must look at the
        // result and not at the ID.
        QCOMPARE(index.id, "");
        for (const char* text : {"[]", "{", ""}) {
            writeIndex(text);
            QVERIFY2(!AssetsUtils::loadAssetsIndexJson("1", "assets/indexes/1.json", index), text);
            QCOMPARE(index.id, "1");
        }
    }

    void fetchesOnlyWhatIsMissing()
    {
        TestServices services;
        HttpServer server;
        services.settings()->set("ResourceURLOverride", server.url("/objects/").toString());
        server.on("/objects/f7/f7ff9e8b7bb2e09b70935a5d785e0cc5d9d0abf0", Answer("Hello"));
        const AssetsIndex index = readIndex(
            "{'objects': { "
            "'missing': {'hash': 'f7ff9e8b7bb2e09b70935a5d785e0cc5d9d0abf0', 'size': 5}, "
            "'here': {'hash': 'aa', 'size': 5}, 'of any size': {'hash': 'bb'}, "
            "'evil': {'hash': '../../evil', 'size': 5}, 'dots': {'hash': '..x', 'size': 5}, 'none': {'size': 5}}}");
        FS::write("assets/objects/aa/aa", "12345"); // of another content, but only the size is checked
        FS::write("assets/objects/bb/bb", "1");

        const LogCapture log;
        // Looks at the files again at each call, so the same index gives another job once the
        // files have changed.
        const auto jobForMissing = [&index] { return index.getDownloadJob(index.findMissing().results()); };
        const NetJob::Ptr job = jobForMissing();
        // Only 'missing' is left of the six objects: 'here' has the right size, 'of any size'
        // exists and names no size, and the last three have no usable hash.
        QCOMPARE(job->size(), 1);
        // There is one warning in all, although three hashes are unusable.
        QCOMPARE(log.texts(QtWarningMsg).size(), 1);
        runToEnd(*job);
        QVERIFY(job->wasSuccessful());
        QCOMPARE(FS::read("assets/objects/f7/f7ff9e8b7bb2e09b70935a5d785e0cc5d9d0abf0"), "Hello");
        // There is no job at all, rather than an empty one, when nothing is missing.
        QVERIFY(!jobForMissing());

        // Now 'here' has four bytes instead of five. The other file is empty, which counts as
        // missing even where the index gives no size.
        FS::write("assets/objects/aa/aa", "1234");
        FS::write("assets/objects/bb/bb", "");
        QCOMPARE(jobForMissing()->size(), 2);
    }

    void choosesTheFolderForTheGame_data()
    {
        QTest::addColumn<QByteArray>("index");
        QTest::addColumn<QString>("folder");
        QTest::newRow("objects") << QByteArray("{}") << "assets/virtual/1";
        QTest::newRow("virtual") << QByteArray("{'virtual': true}") << "assets/virtual/1";
        QTest::newRow("resources") << QByteArray("{'map_to_resources': true}") << "resources";
        // When both flags are set, the virtual folder wins.
        QTest::newRow("both") << QByteArray("{'virtual': true, 'map_to_resources': true}") << "assets/virtual/1";
        // An index that can't be read leads to the same folder as one without flags.
        QTest::newRow("damaged") << QByteArray("{") << "assets/virtual/1";
    }

    void choosesTheFolderForTheGame()
    {
        QFETCH(QByteArray, index);
        QFETCH(QString, folder);
        writeIndex(index);
        QCOMPARE(AssetsUtils::getAssetsDir("1", "resources").path(), folder);
        // The second call may be answered from memory and must give the same folder.
        QCOMPARE(AssetsUtils::getAssetsDir("1", "resources").path(), folder);
        // Cached information about the index must not outlive the file.
        writeIndex("{'map_to_resources':  true}");
        // The additional space makes this text differ even from the one in the row "resources".
        QCOMPARE(AssetsUtils::getAssetsDir("1", "resources").path(), "resources");
        QVERIFY(QFile::remove("assets/indexes/1.json"));
        QCOMPARE(AssetsUtils::getAssetsDir("1", "resources").path(), "assets/virtual/1");
    }

    void usesNoIdThatIsAPath()
    {
        writeIndex("{'virtual': true, 'objects': {'a': {'hash': 'aa'}}}");
        // Puts a valid index exactly where the ID "../x" would lead from the folder of the
        // indexes. With the object in place too, only the check of the ID prevents the copying.
        QVERIFY(QFile::rename("assets/indexes/1.json", "assets/x.json"));
        FS::write("assets/objects/aa/aa", "text");
        QCOMPARE(AssetsUtils::getAssetsDir("../x", "resources").path(), "assets/virtual");
        QVERIFY(!AssetsUtils::reconstructAssets("../x", "resources"));
        QVERIFY(!QFile::exists("assets/virtual") && !QFile::exists("assets/x"));
    }

    void laysOutTheFilesOfOldVersions_data()
    {
        QTest::addColumn<QByteArray>("kind");
        QTest::addColumn<QString>("target");
        QTest::newRow("virtual") << QByteArray("virtual") << "assets/virtual/1";
        QTest::newRow("resources") << QByteArray("map_to_resources") << "resources";
    }

    void laysOutTheFilesOfOldVersions()
    {
        QFETCH(QByteArray, kind);
        QFETCH(QString, target);
        FS::write("assets/objects/aa/aa", "sound");
        FS::write("assets/objects/b/b", "text");
        // The index gives this name to the object "sound", but the content is different, so it
        // counts as changed by the player and must survive.
        FS::write(target + "/changed", "mine");
        FS::write(target + "/other", "mine too");
        // Unlike "mine", these bytes are the beginning of "sound", so the file is completed.
        FS::write(target + "/cut", "sou"); // as if the launcher had been killed while copying
        writeIndex(
            "{'" + kind +
            "': true, 'objects': { "
            "'a/sound': {'hash': 'aa'}, 'a/same': {'hash': 'aa'}, 'text': {'hash': 'b'}, 'changed': {'hash': 'aa'}, "
            "'cut': {'hash': 'aa'}, "
            "'gone': {'hash': 'cc'}, '../evil': {'hash': 'aa'}, '/evil': {'hash': 'aa'}, "
            "'hash': {'hash': '../../assets/objects/aa/aa'}}}");

        const LogCapture log;
        // Succeeds although the object of 'gone' does not exist and three entries have unusable
        // paths; the listing below shows that these are skipped.
        QVERIFY(AssetsUtils::reconstructAssets("1", "resources"));
        QCOMPARE(listingOf(target), QStringList({"a/", "a/same", "a/sound", "changed", "cut", "other", "text"}));
        QCOMPARE(FS::read(target + "/cut"), "sound");
        QCOMPARE(FS::read(target + "/a/sound"), "sound");
        QCOMPARE(FS::read(target + "/changed"), "mine");
        QCOMPARE(log.texts(QtWarningMsg).size(), 1);
        // A file the index does not know is reported in the virtual folder only, and even there it
        // is left in place.
        QCOMPARE(log.contains("Would remove \"" + target + "/other\""), kind == "virtual");
        QVERIFY(!log.contains("Would remove \"" + target + "/changed\""));

        const auto copies = [&log] { return log.texts(QtDebugMsg).filter(" Copying").size(); };
        // The four copies are "a/sound", "a/same", "text" and "cut".
        QCOMPARE(copies(), 4);
        QVERIFY(AssetsUtils::reconstructAssets("1", "resources"));
        // The log goes on from the first run, so an unchanged count means that nothing was copied
        // again.
        QCOMPARE(copies(), 4);
    }

    void leavesNewVersionsToTheObjects()
    {
        writeIndex("{'objects': {'a': {'hash': 'aa'}}}");
        FS::write("assets/objects/aa/aa", "text");
        // With neither flag set there is nothing to lay out, which is a success. An index that
        // does not exist is a failure, as the last check shows.
        QVERIFY(AssetsUtils::reconstructAssets("1", "resources"));
        QVERIFY(!QFile::exists("assets/virtual"));
        QVERIFY(!QFile::exists("resources"));
        QVERIFY(!AssetsUtils::reconstructAssets("2", "resources"));
    }
};

QTEST_GUILESS_MAIN(tst_AssetsIndex)
#include "tst_AssetsIndex.moc"
