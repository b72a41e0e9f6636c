// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/GZip.h"
#include "net/Download.h"
#include "net/Sinks.h"

#include "RequestRunner.h"
#include "kit/FullDisk.h"

#include <QPromise>
#include <QTemporaryDir>
#include <QTest>

#include <atomic>
#include <thread>

#include <fcntl.h>

using namespace Net;

namespace {

/// The SHA-1 of "new".
const QString digestOfNew = "c2a6b03f190dfb2b4aa91f8af8d477a9bc3401dc";

// Returns "no file" if the file cannot be opened, which keeps a missing file apart from an empty
// one.
QByteArray contentOf(const QString& path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray("no file");
}

/// Fails at one step; at none if `step` is empty.
struct Doubter : Validator
{
    explicit Doubter(QString step) : m_step(std::move(step)) {}
    // This step comes before the request is sent, the other two while its answer is handled.
    bool init(QNetworkRequest&) override { return m_step != "init"; }
    bool write(QByteArray&) override { return m_step != "write"; }
    bool abort() override { return false; }
    bool validate(QNetworkReply&) override { return m_step != "validate"; }

    const QString m_step;
};

/// Lets the test decide when the file counts as written to the disk.
struct SyncingSink : FileSink
{
    SyncingSink(const QString& path, QFuture<void> diskSync) : FileSink(path), m_diskSync(std::move(diskSync)) {}
    // Still lets the base class do its work but drops its future. Whoever waits for the disk waits
    // for the future of the test instead, and goes on only when the test finishes its promise.
    QFuture<void> startDiskSync() override
    {
        FileSink::startDiskSync();
        return m_diskSync;
    }
    const QFuture<void> m_diskSync;
};

// A download with a sink chosen by the test, which it owns from then on. This allows sinks other
// than those of the factory functions.
struct To : Download
{
    To(const QUrl& url, std::unique_ptr<Sink> sink)
    {
        m_url = url;
        m_sink = std::move(sink);
    }
};

// Set while the program starts, hence on the main thread, which later runs the tests and their
// event loop.
const auto windowThread = std::this_thread::get_id();
// Atomic because syncs are counted on the threads that perform them.
std::atomic<int> syncsElsewhere;
std::atomic<int> faultySyncs; ///< those that block the window, or whose file other programs would inherit

} // namespace

/// Replaces the system's function, also for Qt.
extern "C" int fdatasync(int file)
{
    const bool isHere = std::this_thread::get_id() == windowThread;
    // A sync is counted once, in one of the two counters. On another thread and with the
    // close-on-exec flag set it raises `syncsElsewhere`; on the main thread, or without the flag,
    // it raises `faultySyncs`.
    ++(isHere || !(::fcntl(file, F_GETFD) & FD_CLOEXEC) ? faultySyncs : syncsElsewhere);
    // Reports success without syncing anything, so the tests do not depend on the speed of a disk.
    return 0;
}

// Runs downloads into files, into memory and into nothing, and checks the outcome, the reason of a
// failure and what is left in the folder. The tests share one temporary folder but use their own
// names in it, and most have a server of their own.
class tst_Sinks : public QObject
{
    Q_OBJECT

    QTemporaryDir m_folder;
    RequestRunner m_runner;

private slots:
    void replacesFilesOnlyByWholeAnswers_data()
    {
        QTest::addColumn<Answer>("answer");
        QTest::addColumn<QString>("digest");
        QTest::addColumn<QByteArray>("content");
        QTest::addColumn<bool>("succeeds");
        QTest::newRow("whole") << Answer("new") << QString() << QByteArray("new") << true;
        // An empty body is a whole answer too: the old content has to go.
        QTest::newRow("empty") << Answer(200) << QString() << QByteArray() << true;
        QTest::newRow("empty, by a proxy") << Answer(203) << QString() << QByteArray() << true;
        QTest::newRow("unchanged, which nobody asked") << Answer(304) << QString() << QByteArray("old") << false;
        QTest::newRow("no content") << Answer(204) << QString() << QByteArray("old") << false;
        // An empty body does not count as a file here, unlike with status 200 or 203.
        QTest::newRow("created, without a body") << Answer(201) << QString() << QByteArray("old") << false;
        QTest::newRow("a part that nobody asked for") << Answer(206, "ne") << QString() << QByteArray("old") << false;
        QTest::newRow("moved to nowhere") << Answer(302, "moved") << QString() << QByteArray("old") << false;
        QTest::newRow("right digest") << Answer("new") << digestOfNew << QByteArray("new") << true;
        QTest::newRow("in upper case") << Answer("new") << digestOfNew.toUpper() << QByteArray("new") << true;
        // The answer is as long as the right one, so only the digest can tell them apart.
        QTest::newRow("wrong digest") << Answer("bad") << digestOfNew << QByteArray("old") << false;
        // A digest that cannot be read must fail the download. Only an empty one means that
        // nothing is compared.
        QTest::newRow("unreadable digest") << Answer("new") << QString("n/y") << QByteArray("old") << false;
        QTest::newRow("refused") << Answer(404, "no") << QString() << QByteArray("old") << false;
        // Two of three announced bytes arrive before the connection closes.
        QTest::newRow("cut off") << Answer("ne").announcing(3).thenClose() << QString() << QByteArray("old") << false;

        QByteArray packed;
        GZip::zip("new", packed);
        const Answer zipped = Answer(packed).with("Content-Encoding", "gzip");
        // Gzip allows several members in a row, and their contents are joined: "new" twice gives
        // "newnew".
        const Answer twice = Answer(packed + packed).with("Content-Encoding", "gzip");
        // Zero bytes behind the last member are padding and must be neither an error nor content.
        const Answer padded = Answer(packed + QByteArray(9, 0)).with("Content-Encoding", "gzip");
        const Answer nothing = Answer(200).with("Content-Encoding", "gzip");
        // The trailer of a gzip member has 8 bytes, so cutting 9 also removes the last byte of the
        // packed data.
        const Answer half = Answer(packed.chopped(9)).with("Content-Encoding", "gzip");
        // Here the type says that the file itself is an archive, so it has to be stored still
        // packed. The copy leaves `zipped` without this label for its own row.
        const Answer archive = Answer(zipped).with("Content-Type", "application/gzip");
        // The digest is that of "new", so the checksum must cover the unpacked bytes and not the
        // transferred ones.
        QTest::newRow("packed unasked") << zipped << digestOfNew << QByteArray("new") << true;
        QTest::newRow("packed in two pieces") << twice << QString() << QByteArray("newnew") << true;
        QTest::newRow("padded behind the end") << padded << digestOfNew << QByteArray("new") << true;
        QTest::newRow("empty, but called packed") << nothing << QString() << QByteArray() << true;
        QTest::newRow("cut off while packed") << half << QString() << QByteArray("old") << false;
        QTest::newRow("packed file with a doubtful label") << archive << QString() << packed << true;
    }

    void replacesFilesOnlyByWholeAnswers()
    {
        QFETCH(Answer, answer);
        QFETCH(QString, digest);
        HttpServer server;
        server.on("/a", answer);
        server.on("/", Answer(302, "moved").with("Location", "/a")); // this text is not part of the file
        const QString path = m_folder.filePath("sub/file");
        FS::write(path, "old");

        const auto request = Download::makeFile(server.url("/"), path);
        // With an empty digest the validator accepts any content, as the rows without one need.
        request->addValidator(new ChecksumValidator(QCryptographicHash::Sha1, digest));
        m_runner.run(*request);
        QTEST(request->wasSuccessful(), "succeeds");
        QTEST(contentOf(path), "content");
        QCOMPARE(QDir(m_folder.filePath("sub")).entryList(QDir::Files), QStringList("file")); // no partial file remains
    }

    void checksAFileBeforeItReplacesAnother()
    {
        HttpServer server;
        const QString path = m_folder.filePath("checked");
        // The check must run whether or not the download waits for the disk.
        for (const auto option : {NetRequest::Option(0), NetRequest::SkipSync}) {
            for (const QByteArray content : {"good", "bad", ""}) {
                server.on("/a", Answer(content));
                FS::write(path, "old");
                const auto request = Download::makeFile(server.url("/a"), path, option);
                // Gets the path of the new file while the target still holds "old". Reading the
                // target here would make even the good answer fail.
                request->setFileCheck([](const QString& newFile) { return contentOf(newFile) == "good"; });
                m_runner.run(*request);
                // The empty answer must reach the check as well and be refused by it, although it
                // would do for a download without a check.
                QCOMPARE(request->failReason(), content == "good" ? "" : validationError);
                QCOMPARE(contentOf(path), content == "good" ? "good" : "old");
            }
        }
    }

    void leavesNothingWhenItEndsBeforeTheDiskHasTheFile_data()
    {
        QTest::addColumn<QString>("end");
        for (const char* end : {"abort", "request goes", "network goes"})
            QTest::newRow(end) << end;
    }

    void leavesNothingWhenItEndsBeforeTheDiskHasTheFile()
    {
        QFETCH(QString, end);
        HttpServer server;
        server.on("/a", Answer("new"));
        const QString folder = m_folder.filePath("early end");
        QPromise<void> diskSync;
        // Started but not finished, so the request stays in the state of waiting for the disk
        // until the test ends that.
        diskSync.start();
        // Held by pointers so that a row can destroy the runner or the request before the other.
        // The promise is declared earlier and outlives both.
        auto network = std::make_unique<RequestRunner>();
        auto request =
            std::make_unique<To>(server.url("/a"), std::make_unique<SyncingSink>(folder + "/file", diskSync.future()));
        network->start(*request);
        QTRY_VERIFY(request->isSyncingToDisk());

        if (end == "abort")
            QVERIFY(request->abort() && request->wasAborted());
        else if (end == "request goes")
            request.reset();
        else
            network.reset();
        // Only now does the disk count as done. Whatever still listens to the future gets its
        // chance here and must not put the file in place for a request that has ended.
        diskSync.finish();
        QCoreApplication::processEvents();
        // Does nothing in the row where the request is already gone.
        request.reset();
        // Neither the target nor a partial file may remain.
        QVERIFY(QDir(folder).isEmpty());
    }

    void leavesWaitingForTheDiskToOthers()
    {
        HttpServer server;
        server.on("/a", Answer("new"));
        const QString path = m_folder.filePath("synced");
        const QString link = m_folder.filePath("link");
        // The counters are global, and downloads of other tests raise them too.
        faultySyncs = syncsElsewhere = 0;
        for (const int syncs : {1, 2}) { // a new file, and an old one
            QCOMPARE(m_runner.run(*Download::makeFile(server.url("/a"), path)).first(), "succeeded");
            // The counter adds up over the rounds: one sync for each download, so 1 and then 2.
            QCOMPARE(syncsElsewhere, syncs);
            QCOMPARE(faultySyncs, 0);
        }
        QVERIFY(QFile::link(path, link));
        server.on("/a", Answer("newer"));
        m_runner.run(*Download::makeFile(server.url("/a"), link));
        // Writing through the link must change the file behind it and keep the link. Renaming a
        // new file over the path would replace the link itself.
        QVERIFY(QFileInfo(link).isSymLink());
        QCOMPARE(contentOf(path), "newer");
    }

    void validatorsMayRefuse_data()
    {
        QTest::addColumn<QString>("step");
        QTest::addColumn<QString>("reasonInMemory");
        QTest::addColumn<QString>("reasonOfFile");
        const QString init = "Failed to initialize validators";
        const QString validate = "Failed to finalize validators";
        QTest::newRow("init") << "init" << init << init;
        // Only this step has two reasons: a file names its path as well, for which %1 stands.
        QTest::newRow("write") << "write"
                               << "Failed to write validators"
                               << "Failed writing into %1: Validators failed";
        QTest::newRow("validate") << "validate" << validate << validate;
    }

    void validatorsMayRefuse()
    {
        QFETCH(QString, step);
        // Only this reason is fetched, since its place marker has to be filled in; QTEST reads the
        // other from the table.
        QFETCH(QString, reasonOfFile);
        HttpServer server;
        server.on("/a", Answer("new"));
        const QString path = m_folder.filePath("refused");

        const auto inMemory = Download::makeByteArray(server.url("/a")).first;
        inMemory->addValidator(new Doubter(step));
        m_runner.run(*inMemory);
        QTEST(inMemory->failReason(), "reasonInMemory");

        const auto toFile = Download::makeFile(server.url("/a"), path);
        toFile->addValidator(new Doubter(step));
        m_runner.run(*toFile);
        QCOMPARE(toFile->failReason(), reasonOfFile.replace("%1", path));
        // Holds for each step, even for "validate", when the whole content has already arrived.
        QVERIFY(!QFile::exists(path));
    }

    void fetchesNoMoreThanCanBeWritten()
    {
        HttpServer server;
        // Sends 3 bytes but announces more than 32 bits can count. The rest does not follow, so
        // the request has to end by the refused write.
        server.on("/a", Answer("few").announcing(5'000'000'000));
        const auto request = Download::makeByteArray(server.url("/a")).first;
        request->addValidator(new Doubter("write"));
        // The whole list is compared, so the failure must be reported exactly once.
        QCOMPARE(m_runner.run(*request), QStringList({"failed: Failed to write validators", "finished"}));
    }

    void namesWhatTheFullDiskDoesNotTake_data()
    {
        QTest::addColumn<int>("size");
        // So few bytes can wait in a write buffer, which moves the error to the flush. The larger
        // size has to fail while writing.
        QTest::newRow("a few bytes") << 10;
        QTest::newRow("more than a buffer") << 100'000;
    }

    void namesWhatTheFullDiskDoesNotTake()
    {
        QFETCH(int, size);
        HttpServer server;
        server.on("/a", Answer(QByteArray(size, 'x')));
        const QString path = m_folder.filePath("too large");
        for (const auto option : {NetRequest::Option(0), NetRequest::SkipSync}) {
            const auto request = Download::makeFile(server.url("/a"), path, option);
            // Acts until the end of each round, so it also covers the clean-up after the failure.
            const FullDisk disk;
            m_runner.run(*request);
            // The text of the system depends on its language, so it is asked for instead of
            // spelled out.
            QVERIFY2(request->failReason().endsWith(path + ": " + qt_error_string(EFBIG)),
                     qPrintable(request->failReason()));
            QVERIFY(!QFile::exists(path));
        }
    }

    void saysWhyNothingCanBeWritten()
    {
        HttpServer server;
        server.on("/a", Answer("new"));
        FS::write(m_folder.filePath("file"), "old");
        QDir(m_folder.path()).mkdir("folder");

        // Its parent folder would have to be created below a plain file, which the system refuses
        // with ENOTDIR.
        const QString path = m_folder.filePath("file/sub/x");
        const auto belowAFile = Download::makeFile(server.url("/a"), path);
        m_runner.run(*belowAFile);
        QCOMPARE(belowAFile->failReason(), "Could not create folder for " + path + ": " + qt_error_string(ENOTDIR));

        const QString folder = m_folder.filePath("folder");
        const auto overAFolder = Download::makeFile(server.url("/a"), folder);
        m_runner.run(*overAFolder);
        QVERIFY(overAFolder->failReason().startsWith("Could not open " + folder + " for writing: "));
        // Both failures must be noticed before anything is requested.
        QCOMPARE(server.hits("/a"), 0);
    }

    void localFilesMakeUpForAFailure_data()
    {
        QTest::addColumn<QByteArray>("content"); ///< null: no file
        QTest::addColumn<bool>("succeeds");
        QTest::newRow("usable") << QByteArray("old") << true;
        // Empty but not null, so the file is created, unlike in the next row.
        QTest::newRow("empty") << QByteArray("") << false;
        QTest::newRow("missing") << QByteArray() << false;
    }

    void localFilesMakeUpForAFailure()
    {
        QFETCH(QByteArray, content);
        const QString path = m_folder.filePath("local");
        // The rows share this path, and the one without a file must not find that of an earlier
        // row.
        QFile::remove(path);
        if (!content.isNull())
            FS::write(path, content);

        const auto request = Download::makeFile(HttpServer::refusingUrl(), path, NetRequest::AcceptLocalFiles);
        m_runner.run(*request);
        QTEST(request->wasSuccessful(), "succeeds");
        // The failed request must neither change the local file nor leave a new one.
        QCOMPARE(contentOf(path), content.isNull() ? "no file" : content);
    }

    void discards()
    {
        HttpServer server;
        server.on("/a", Answer("nobody reads this"));
        To request(server.url("/a"), std::make_unique<DummySink>());
        m_runner.run(request);
        QVERIFY(request.wasSuccessful());

        server.on("/a", Answer(400, "nobody reads this"));
        // Runs the same request again; the failure must replace the success of the first run.
        m_runner.run(request);
        QVERIFY(!request.wasSuccessful());
    }
};

QTEST_GUILESS_MAIN(tst_Sinks)
#include "tst_Sinks.moc"
