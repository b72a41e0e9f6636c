// SPDX-License-Identifier: GPL-3.0-or-later
#include "java/JavaInstallTasks.h"

#include "core/SettingsObject.h"
#include "java/JavaUtils.h"
#include "kit/FileListing.h"
#include "kit/FullDisk.h"
#include "kit/HttpServer.h"
#include "kit/LogCapture.h"
#include "kit/TestArchive.h"
#include "kit/TestServices.h"
#include "meta/JavaMetadata.h"
#include "net/HttpMetaCache.h"

#include <QCryptographicHash>
#include <QJsonDocument>
#include <QJsonObject>
#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>
#include <QThreadPool>

// Installs Java runtimes from a local HTTP server into a temporary folder and compares what lies
// on the disk afterwards. init() gives each test a new folder, download cache and server. The
// helpers put an archive or a manifest on that server, run the task to its end and return the
// reason of its failure, where an empty text means success. Tests of InstallTask also wait for the
// global thread pool before they list folders, since work may still go on there after the task has
// finished.
class tst_JavaInstallTasks : public QObject
{
    Q_OBJECT

private slots:
    void init();

    void archive_data();
    void archive();
    void archiveDigest_data();
    void archiveDigest();
    void brokenArchives_data();
    void brokenArchives();

    void manifest();
    void manifestLeadsOut_data();
    void manifestLeadsOut();
    void manifestFails();

    void abortsDownload_data();
    void abortsDownload();

    void replacesRuntime_data();
    void replacesRuntime();
    void keepsRuntime_data();
    void keepsRuntime();
    void mixesWithNoOther();
    void tidiesUpAfterKill();
    void needsFolder();

    void findsHome_data();
    void findsHome();
    void findsNoHome();

private:
    QByteArray archiveOf(const QList<ArchivedEntry>& entries);
    /// Runs the task. Returns the reason of its failure, or an empty text.
    static QString outcomeOf(Task& task);
    QString installArchive(const QByteArray& archive, const QString& checksumType = {}, const QString& hash = {});
    QString installManifest(const QJsonObject& files);
    Java::Metadata offer(const QList<ArchivedEntry>& entries);
    // The parent of m_target. Staging folders are made in here too, so listing it shows whether
    // any were left behind.
    QString runtimes() const { return m_folder->filePath("runtimes"); }

    TestServices m_app;
    // Declared before m_cache and so destroyed after it: the cache still writes its file into this
    // folder when it goes.
    std::unique_ptr<QTemporaryDir> m_folder;
    std::unique_ptr<HttpMetaCache> m_cache;
    std::unique_ptr<HttpServer> m_server;
    // init() only sets the path. The folder itself comes from the task under test or from
    // makeFiles().
    QString m_target;
};

void tst_JavaInstallTasks::init()
{
    m_cache.reset(); // saves itself into the old folder
    m_folder = std::make_unique<QTemporaryDir>();
    m_cache = std::make_unique<HttpMetaCache>(m_folder->filePath("metacache"));
    m_cache->addBase("java", m_folder->filePath("cache"));
    // The services hold a plain pointer, which the reset above left dangling, so it has to be
    // renewed for each test.
    m_app.m_metacache = m_cache.get();
    m_server = std::make_unique<HttpServer>();
    m_target = m_folder->filePath("runtimes/jdk");
}

// Goes through a file, which lies beside the runtimes folder and so does not appear in the
// listings. Needs init() to have run.
QByteArray tst_JavaInstallTasks::archiveOf(const QList<ArchivedEntry>& entries)
{
    const QString path = m_folder->filePath("source.tar.gz");
    writeArchive(path, entries);
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

QString tst_JavaInstallTasks::outcomeOf(Task& task)
{
    QSignalSpy finished(&task, &Task::finished);
    task.start();
    // A task may finish within start(). Waiting then would only run into the timeout.
    if (!task.isFinished() && !finished.wait())
        return "has not ended";
    return task.wasSuccessful() ? QString() : task.failReason();
}

QString tst_JavaInstallTasks::installArchive(const QByteArray& archive, const QString& checksumType,
                                             const QString& hash)
{
    m_server->on("/jdk.tar.gz", Answer(archive));
    Java::ArchiveDownloadTask task(m_server->url("/jdk.tar.gz"), m_target, checksumType, hash);
    return outcomeOf(task);
}

// Passes no checksum for the manifest itself. The files that it lists may bring their own.
QString tst_JavaInstallTasks::installManifest(const QJsonObject& files)
{
    m_server->on("/manifest.json", Answer(QJsonDocument(QJsonObject{{"files", files}}).toJson()));
    Java::ManifestDownloadTask task(m_server->url("/manifest.json"), m_target, {}, {});
    return outcomeOf(task);
}

/// Puts an archive with these entries on the server.
Java::Metadata tst_JavaInstallTasks::offer(const QList<ArchivedEntry>& entries)
{
    const QByteArray archive = archiveOf(entries);
    m_server->on("/jdk.tar.gz", Answer(archive));
    Java::Metadata runtime;
    runtime.url = m_server->url("/jdk.tar.gz").toString();
    runtime.downloadType = Java::DownloadType::Archive;
    runtime.checksumType = "sha1";
    // Must be the digest of the very bytes that are served, so the archive is built once and used
    // for both.
    runtime.checksumHash = QCryptographicHash::hash(archive, QCryptographicHash::Sha1).toHex();
    return runtime;
}

void tst_JavaInstallTasks::archive_data()
{
    QTest::addColumn<QList<ArchivedEntry>>("entries");
    QTest::addColumn<QStringList>("installed");

    // The single folder at the top is stripped: jdk/bin/java is installed as bin/java. In listings
    // a folder ends in a slash.
    QTest::newRow("one folder at the top") << QList<ArchivedEntry>{{"jdk/"}, {"jdk/bin/java", "x"}, {"jdk/lib/a", "x"}}
                                           << QStringList{"bin/", "bin/java", "lib/", "lib/a"};
    QTest::newRow("names begin with a dot")
        << QList<ArchivedEntry>{{"./"}, {"./jdk/"}, {"./jdk/bin/java", "x"}} << QStringList{"bin/", "bin/java"};
    // "jdk2" begins with the text "jdk" but is a different folder. Only the first folder is
    // installed, and nothing of its neighbour may get in.
    QTest::newRow("a neighbour of a similar name")
        << QList<ArchivedEntry>{{"jdk/bin/java", "x"}, {"jdk2/bin/java", "x"}} << QStringList{"bin/", "bin/java"};
}

void tst_JavaInstallTasks::archive()
{
    QFETCH(QList<ArchivedEntry>, entries);
    QFETCH(QStringList, installed);

    QCOMPARE(installArchive(archiveOf(entries)), QString());
    QCOMPARE(listingOf(m_target), installed);
}

void tst_JavaInstallTasks::archiveDigest_data()
{
    QTest::addColumn<QString>("type");
    QTest::addColumn<QCryptographicHash::Algorithm>("algorithm");
    QTest::addColumn<bool>("warns");

    QTest::newRow("SHA-256") << "sha256" << QCryptographicHash::Sha256 << false;
    // The type is compared exactly, so the upper-case name is not taken for SHA-256 and the digest
    // has to be a SHA-1.
    QTest::newRow("another type is SHA-1") << "SHA256" << QCryptographicHash::Sha1 << false;
    // MD5 is an arbitrary choice here, since without a type the digest is not compared.
    QTest::newRow("no type: unchecked") << "" << QCryptographicHash::Md5 << true;
}

void tst_JavaInstallTasks::archiveDigest()
{
    QFETCH(QString, type);
    QFETCH(QCryptographicHash::Algorithm, algorithm);
    QFETCH(bool, warns);

    const LogCapture log;
    const QByteArray archive = archiveOf({{"jdk/bin/java", "x"}});
    const QString right = QCryptographicHash::hash(archive, algorithm).toHex();
    QCOMPARE(installArchive(archive, type, right), QString());
    QCOMPARE(log.contains("has no checksum"), warns);
    // The second installation goes over the first. With a checksum its archive comes from the
    // cache, so the server counts one request; without one it counts two.
    QCOMPARE(installArchive(archive, type, right), QString());
    QCOMPARE(m_server->hits("/jdk.tar.gz"), warns ? 2 : 1); // an unchecked copy may be out of date

    const QString wrong = QCryptographicHash::hash("other", algorithm).toHex();
    // A wrong digest fails the installation only where it is checked, which is in the rows that do
    // not warn.
    QCOMPARE(installArchive(archive, type, wrong).isEmpty(), warns);
}

void tst_JavaInstallTasks::brokenArchives_data()
{
    QTest::addColumn<QByteArray>("archive");
    QTest::addColumn<QString>("reason");

    // Qt Test calls a data function before init(), when there is no folder yet for archiveOf() to
    // write to. The rows keep copies of the bytes, so the init() that follows does them no harm.
    init();
    QTest::newRow("no archive") << QByteArray("<html>") << "Unable to open supplied zip file.";
    // An archive that can be opened but holds only folders is refused as well.
    QTest::newRow("no files") << archiveOf({{"jdk/"}}) << "No files were found in the supplied zip file.";
}

void tst_JavaInstallTasks::brokenArchives()
{
    QFETCH(QByteArray, archive);
    QFETCH(QString, reason);

    QCOMPARE(installArchive(archive), reason);
}

void tst_JavaInstallTasks::manifest()
{
    // Serves the content at this path and returns the matching download entry, with its address
    // and SHA-1.
    const auto file = [this](const QByteArray& path, const QByteArray& content) {
        m_server->on(path, Answer(content));
        const QString sha1 = QCryptographicHash::hash(content, QCryptographicHash::Sha1).toHex();
        return QJsonObject{{"url", m_server->url(path).toString()}, {"sha1", sha1}};
    };
    const QJsonObject java = file("/java", "program");
    const QJsonObject release = file("/release", "text");
    // The first request is turned away with 429 and a wait of 0 seconds. The installation succeeds
    // only if it asks again.
    m_server->answers("/release", {Answer(429).with("Retry-After", "0"), Answer("text")}); // one of many requests

    QCOMPARE(installManifest({
                 {"bin", QJsonObject{{"type", "directory"}}},
                 {"bin/java",
                  QJsonObject{{"type", "file"}, {"executable", true}, {"downloads", QJsonObject{{"raw", java}}}}},
                 {"bin/javaw", QJsonObject{{"type", "link"}, {"target", "java"}}},
                 {"bin/sh", QJsonObject{{"type", "link"}, {"target", "/bin/sh"}}},
                 {"lib/x", QJsonObject{{"type", "link"}, {"target", "../bin/java"}}}, // the folder does not exist yet
                 {"packed", QJsonObject{{"type", "file"}, {"downloads", QJsonObject{{"lzma", release}}}}},
                 {"release", QJsonObject{{"type", "file"}, {"downloads", QJsonObject{{"raw", release}}}}},
             }),
             QString());

    // Three entries are left out without failing the installation: bin/sh, whose target is
    // absolute, lib/x, whose folder is missing, and packed, which has no raw download.
    QCOMPARE(listingOf(m_target), QStringList({"bin/", "bin/java", "bin/javaw -> java", "release"}));
    QCOMPARE(contentOf(m_target + "/bin/javaw"), "program");
    const auto mayRun = [this](const QString& name) {
        // Asks for the right of other users, not just the owner, to run the file.
        return QFile::permissions(m_target + name).testFlag(QFileDevice::ExeOther);
    };
    QVERIFY(mayRun("/bin/java"));
    QVERIFY(!mayRun("/release"));
}

void tst_JavaInstallTasks::manifestLeadsOut_data()
{
    QTest::addColumn<QString>("name");
    QTest::addColumn<QString>("type");
    QTest::addColumn<bool>("fails");

    // From runtimes/jdk, two steps up lead to the temporary folder, where the last check of the
    // test looks for "evil".
    QTest::newRow("by its name") << "../../evil"
                                 << "directory" << true;
    QTest::newRow("folder behind links") << "out/evil"
                                         << "directory" << false;
    // A QJsonObject sorts its keys, and "." comes before "0" and letters. This entry is thus read
    // before the links, while "out/evil" is read after them.
    QTest::newRow("file before links") << ".//out/evil"
                                       << "file" << false;
    QTest::newRow("link behind links") << "out/evil"
                                       << "link" << true;
    // Repeats the key of the first entry and replaces it with another folder, so only the links
    // remain to be tested.
    QTest::newRow("nothing but links") << "0"
                                       << "directory" << false;
}

void tst_JavaInstallTasks::manifestLeadsOut()
{
    QFETCH(QString, name);
    QFETCH(QString, type);
    QFETCH(bool, fails);

    m_server->on("/evil", Answer("evil"));
    const QJsonObject raw{{"url", m_server->url("/evil").toString()}};
    const QJsonObject folder{{"type", "directory"}};
    const auto link = [](const QString& target) { return QJsonObject{{"type", "link"}, {"target", target}}; };
    // By text, a/b/c/up/../../.. is a. On the disk, up leads to the folder 0, and three steps up
    // from there pass m_target and runtimes and end in the temporary folder. Something written to
    // out/evil would then land outside the target.
    const QString reason = installManifest({
        // By their text alone, both links stay inside the folder.
        {"0", folder},
        {"a/b/c", folder},
        {"a/b/c/up", link("../../../0")},
        {"out", link("a/b/c/up/../../..")},
        {name, QJsonObject{{"type", type}, {"target", "0"}, {"downloads", QJsonObject{{"raw", raw}}}}},
    });
    // A failure has to name the entry that caused it, at the end of the reason.
    QVERIFY2(fails ? reason.endsWith(name) : reason.isEmpty(), qPrintable(reason));
    const QFileInfo out(m_target + "/out");
    // The link may be missing, but if it exists it must resolve to a place inside the target.
    QVERIFY(!out.exists() || out.canonicalFilePath().startsWith(m_target));
    // QDir::System also lists links whose target does not exist, so an "evil" that is a broken
    // link would be noticed.
    QVERIFY(!QDir(m_folder->path()).entryList(QDir::AllEntries | QDir::System).contains("evil"));
}

void tst_JavaInstallTasks::manifestFails()
{
    m_server->on("/java", Answer("damaged"));
    // The download itself succeeds, but its content cannot match this digest. The file must then
    // not appear under its final name.
    const QJsonObject java{{"url", m_server->url("/java").toString()}, {"sha1", QString(40, 'a')}};
    const QJsonObject file{{"type", "file"}, {"downloads", QJsonObject{{"raw", java}}}};
    QVERIFY(!installManifest({{"bin/java", file}}).isEmpty());
    QVERIFY(!QFileInfo::exists(m_target + "/bin/java"));

    m_server->on("/text", Answer("no JSON"));
    Java::ManifestDownloadTask task(m_server->url("/text"), m_target, {}, {});
    // The text is that of Qt's JSON parser, passed on as the reason.
    QCOMPARE(outcomeOf(task), "illegal value");
}

void tst_JavaInstallTasks::abortsDownload_data()
{
    QTest::addColumn<QByteArray>("slowPath");
    QTest::newRow("of the manifest") << QByteArray("/manifest.json");
    QTest::newRow("of its files") << QByteArray("/java");
}

void tst_JavaInstallTasks::abortsDownload()
{
    QFETCH(QByteArray, slowPath);

    const QJsonObject java{{"raw", QJsonObject{{"url", m_server->url("/java").toString()}}}};
    const QJsonObject files{{"java", QJsonObject{{"type", "file"}, {"downloads", java}}}};
    m_server->on("/manifest.json", Answer(QJsonDocument(QJsonObject{{"files", files}}).toJson()));
    // In the first row this takes the place of the manifest's answer. In the second the manifest
    // arrives and its file never does.
    m_server->on(slowPath, Answer::never());
    Java::ManifestDownloadTask task(m_server->url("/manifest.json"), m_target, {}, {});
    QSignalSpy finished(&task, &Task::finished);
    task.start();
    // Waits until the request has reached the server, so that abort() meets a download under way.
    QTRY_COMPARE(m_server->hits(slowPath), 1);
    QVERIFY(task.abort());
    QVERIFY(task.wasAborted());
    // No event loop runs after abort(), so the task has to finish within that call, and only once.
    QCOMPARE(finished.count(), 1);
}

void tst_JavaInstallTasks::replacesRuntime_data()
{
    // Relative to the runtimes folder, where the link lies: "../elsewhere" is the folder that the
    // test fills, while "gone" does not exist.
    QTest::addColumn<QString>("linkTarget");
    QTest::newRow("a folder") << "";
    QTest::newRow("a link to a Java elsewhere") << "../elsewhere";
    QTest::newRow("a link to nothing") << "gone";
}

void tst_JavaInstallTasks::replacesRuntime()
{
    QFETCH(QString, linkTarget);

    const QString elsewhere = m_folder->filePath("elsewhere");
    makeFiles(linkTarget.isEmpty() ? m_target : elsewhere, {"bin/java", "lib/a"});
    if (!linkTarget.isEmpty())
        QVERIFY(QDir().mkpath(runtimes()) && QFile::link(linkTarget, m_target));
    // Stands for a running game that keeps a file of the old runtime open. The file must stay
    // readable after the replacement, as the read further down checks.
    QFile inGame(m_target + "/lib/a");
    QCOMPARE(inGame.open(QIODevice::ReadOnly), linkTarget != "gone");

    Java::InstallTask install(offer({{"jdk/bin/java", "new"}}), m_target);
    QCOMPARE(outcomeOf(install), QString());
    QThreadPool::globalInstance()->waitForDone();
    // The target is now a real folder, as a link would be listed with an arrow and its target. No
    // staging folder is left beside it.
    QCOMPARE(listingOf(runtimes()), QStringList({"jdk/", "jdk/bin/", "jdk/bin/java"}));
    QCOMPARE(contentOf(m_target + "/bin/java"), "new");
    if (inGame.isOpen())
        QCOMPARE(inGame.readAll(), "lib/a");
    // Only the link is replaced; the Java that it led to keeps its files. In the first row there
    // is no such folder, so the content is empty.
    QCOMPARE(contentOf(elsewhere + "/lib/a"), linkTarget.isEmpty() ? "" : "lib/a");
}

void tst_JavaInstallTasks::keepsRuntime_data()
{
    // The status text of the step at which the test intervenes. It has to match what the task
    // reports, or hasCome stays false and the test fails.
    QTest::addColumn<QString>("moment");
    QTest::addColumn<bool>("isDiskFull");
    QTest::newRow("aborted before the download") << "Downloading Java" << false;
    QTest::newRow("aborted between download and extraction") << "Extracting Java" << false;
    QTest::newRow("aborted while it extracts") << "Extracting files..." << false;
    QTest::newRow("the disk is full") << "Extracting Java" << true;
}

/// A failed installation leaves the old runtime in place.
void tst_JavaInstallTasks::keepsRuntime()
{
    QFETCH(QString, moment);
    QFETCH(bool, isDiskFull);

    makeFiles(m_target, {"bin/java"});
    // The same entry 5,000 times makes the extraction long enough to be aborted midway.
    Java::InstallTask install(offer(QList<ArchivedEntry>(5'000, {"jdk/bin/java", "the new program"})), m_target);
    std::optional<FullDisk> disk;
    bool hasCome = false;
    connect(&install, &Task::stepProgress, &install, [&](const TaskStepProgress& step) {
        // The same status may be reported repeatedly. exchange() lets only the first match
        // through, so abort() is called, or the disk filled, just once.
        if (step.status != moment || std::exchange(hasCome, true))
            return;
        if (isDiskFull)
            disk.emplace();
        else
            QVERIFY(install.abort());
    });
    QSignalSpy finished(&install, &Task::finished);
    install.start();
    QTRY_VERIFY(install.isFinished());
    // Ends the shortage before the folders are compared and before the next row needs the disk.
    disk.reset();
    QVERIFY(hasCome && !install.wasSuccessful());
    // A full disk is a failure, not an abort.
    QCOMPARE(install.wasAborted(), !isDiskFull);
    QThreadPool::globalInstance()->waitForDone();
    QCOMPARE(listingOf(runtimes()), QStringList({"jdk/", "jdk/bin/", "jdk/bin/java"})); // and no remains beside it
    // makeFiles() writes each file's own path into it, so "bin/java" is the content of the old
    // program.
    QCOMPARE(contentOf(m_target + "/bin/java"), "bin/java");
    QCOMPARE(finished.count(), 1);
}

void tst_JavaInstallTasks::mixesWithNoOther()
{
    makeFiles(m_target, {"bin/java"});
    // Holds the lock of the runtimes folder as another launcher would during its installation. The
    // task then fails when it should swap the folders, and the old runtime stays.
    const StagingLock launcherThatInstalls(runtimes());
    Java::InstallTask install(offer({{"jdk/bin/java", "new"}}), m_target);
    QCOMPARE(outcomeOf(install), "Could not replace the folder " + m_target);
    QCOMPARE(contentOf(m_target + "/bin/java"), "bin/java");
}

void tst_JavaInstallTasks::tidiesUpAfterKill()
{
    // What killed installations leave: "new" holds an unfinished runtime, "replaced" an old one
    // that had been moved aside. Here jre exists only in the staging folder of b, so it has to be
    // rescued from there.
    makeFiles(runtimes(), {".install-a/new/bin/java", ".install-b/new/bin/java", ".install-b/replaced/jre/bin/java",
                           ".install-c.old/replaced/other/bin/java", ".install-d/new/bin/java"});
    // Marks the fourth staging folder as in use by a launcher that is still running.
    const StagingLock otherLauncher(runtimes() + "/.install-d");
    m_app.settings()->set("JavaDir", runtimes());
    // Before anything is tidied up, the search must not offer a runtime that lies in a staging
    // folder.
    for (const QString& java : getKorvelJavaBundle())
        QVERIFY2(!QFileInfo::exists(java), qPrintable(java));

    Java::InstallTask install(offer({{"jdk/bin/java"}}), m_target);
    QCOMPARE(outcomeOf(install), QString());
    QThreadPool::globalInstance()->waitForDone();
    // The folders a, b and c.old are gone, while the locked d is untouched. The jre is back in its
    // place, but the runtime "other" in c.old is not restored.
    QCOMPARE(QDir(runtimes()).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot),
             QStringList({".install-d", "jdk", "jre"}));
    QCOMPARE(contentOf(runtimes() + "/jre/bin/java"), ".install-b/replaced/jre/bin/java");
}

void tst_JavaInstallTasks::needsFolder()
{
    makeFiles(m_folder->path(), {"runtimes"}); // a file in place of the folder
    Java::InstallTask install(offer({{"jdk/bin/java"}}), m_target);
    const QString reason = outcomeOf(install);
    // Only the first line is compared; the details that follow it are left open.
    QVERIFY2(reason.startsWith("Could not create staging folder\n"), qPrintable(reason));
    // The staging folder is made before the download, so nothing is fetched in vain.
    QCOMPARE(m_server->hits("/jdk.tar.gz"), 0);
}

void tst_JavaInstallTasks::findsHome_data()
{
    QTest::addColumn<QStringList>("files");
    QTest::addColumn<QString>("java");

    QTest::newRow("at the top") << QStringList{"bin/java"} << "bin/java";
    QTest::newRow("in the bundle") << QStringList{"Contents/Home/bin/java", "Contents/Home/lib/a"}
                                   << "Contents/Home/bin/java";
    // The bundle may lie one folder below the target. findsNoHome() shows that two are too deep.
    QTest::newRow("a folder deeper") << QStringList{"jdk/Contents/Home/bin/java", "jdk/Contents/Home/lib/a"}
                                     << "jdk/Contents/Home/bin/java";
}

void tst_JavaInstallTasks::findsHome()
{
    QFETCH(QStringList, files);
    QFETCH(QString, java);

    makeFiles(m_target, files);
    Java::SymlinkTask task(m_target);
    QCOMPARE(outcomeOf(task), QString());
    const QString moved = m_folder->filePath("moved"); // players may move their data
    // After the move, a link with an absolute target would lead nowhere. Only relative links pass
    // the next check.
    QVERIFY(QDir().rename(m_target, moved));
    QCOMPARE(QFileInfo(moved + "/bin/java").canonicalFilePath(), moved + '/' + java);
    // In a bundle, lib has to be reachable from the top as well, not just bin. The first row has
    // no such file.
    QCOMPARE(QFileInfo::exists(moved + "/lib/a"), files.size() > 1);
}

void tst_JavaInstallTasks::findsNoHome()
{
    makeFiles(m_target, {"a/b/Contents/Home/bin/java"});
    Java::SymlinkTask task(m_target);
    QCOMPARE(outcomeOf(task), "Failed to find Java binary path");
}

QTEST_GUILESS_MAIN(tst_JavaInstallTasks)
#include "tst_JavaInstallTasks.moc"
