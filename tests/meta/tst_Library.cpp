// SPDX-License-Identifier: GPL-3.0-or-later
#include "meta/Library.h"

#include "core/BuildConfig.h"
#include "core/FileSystem.h"
#include "meta/OneSixVersionFormat.h"
#include "meta/RuntimeContext.h"
#include "net/Download.h"
#include "net/HttpMetaCache.h"
#include "net/NetJob.h"
#include "tasks/RunToEnd.h"

#include "kit/HttpServer.h"
#include "kit/JsonText.h"
#include "kit/TemporaryData.h"
#include "kit/TestArchive.h"
#include "kit/TestServices.h"

#include <QTest>

namespace {

// Checks which platforms a library applies to, which files and addresses it stands for, and when
// it is downloaded again. The tests build libraries from JSON members and query them for one of
// these three platforms; the download tests then run the requests against a local server. The
// folder, the cache and the server belong to the test object, so what one test stores is still
// there for the next one. Tests that need a fresh file therefore use a library name of their own.
const RuntimeContext armMac{"64", "aarch64", "osx"};
const RuntimeContext intelMac{"64", "x86_64", "osx"};
const RuntimeContext linuxPC{"64", "amd64", "linux"};

// A 'name' among the members comes later than the default one and replaces it. Problems found
// while reading are collected and dropped, so a library with a broken name can be tested too.
LibraryPtr library(const QByteArray& members)
{
    ProblemContainer problems;
    return OneSixVersionFormat::libraryFromJson(problems, jsonObject("{'name': 'a.b:c:1', " + members + "}"), "file");
}

/// The four lists of files, as paths relative to the working directory.
QList<QStringList> filesOf(const LibraryPtr& library, const RuntimeContext& context, const QString& localFolder = {})
{
    QList<QStringList> lists(4);
    // The lists are, in this order, the jars, the natives for one word size, and the 32-bit and
    // 64-bit natives of a library that has both.
    library->getApplicableFiles(context, lists[0], lists[1], lists[2], lists[3], localFolder);
    for (QStringList& list : lists) {
        for (QString& path : list)
            path = QDir::current().relativeFilePath(path);
    }
    return lists;
}

} // namespace

class tst_Library : public QObject
{
    Q_OBJECT

    TemporaryData m_data;
    TestServices m_services;
    HttpMetaCache m_cache;
    HttpServer m_server;

    // Builds the requests without running them and returns their addresses in order. Files that
    // are needed but cannot be downloaded end up in missing.
    QStringList downloadsOf(const LibraryPtr& library, const RuntimeContext& context, QStringList& missing)
    {
        QStringList urls;
        for (const auto& request : library->getDownloads(context, &m_cache, missing, "local"))
            urls.append(request->url().toString());
        return urls;
    }

    QString run(const Net::NetRequest::Ptr& request)
    {
        NetJob job("libraries", m_services.network(), 1);
        // Some downloads are meant to fail, and nobody is there to answer a question about it.
        job.setAskRetry(false);
        job.addNetAction(request);
        runToEnd(job);
        // The result is a text, so that download() can add "cached" as a third outcome and a
        // failed comparison shows which one it was.
        return job.wasSuccessful() ? "succeeded" : "failed";
    }

    /// Downloads the library from "/c.jar".
    QString download(const QByteArray& members)
    {
        QStringList missing;
        // The members come last, so they can replace the name or add a hint or a checksum.
        const LibraryPtr jar = library("'BWR-absoluteUrl': '" + m_server.url("/c.jar").toEncoded() + "', " + members);
        const auto requests = jar->getDownloads(linuxPC, &m_cache, missing, {});
        // No request means that the stored file is good enough. These libraries have a single
        // file, so the first request is the whole download.
        return requests.isEmpty() ? "cached" : run(requests.first());
    }

private slots:
    void initTestCase()
    {
        // The cache has to know this base before a test asks for downloads, as entries are looked
        // up by base and relative path. Qt Test calls initTestCase before the first test.
        m_cache.addBase("libraries", "libraries");
        m_services.m_metacache = &m_cache;
    }

    void knowsThePlatform()
    {
        QCOMPARE(armMac.platformClassifier(), "osx-arm64");
        QVERIFY(armMac.matchesPlatform("osx-arm64"));
        // A system name without an architecture stands for x86 only, so "osx" fits the Intel Mac
        // and not this one.
        QVERIFY(!armMac.matchesPlatform("osx"));
        QVERIFY(intelMac.matchesPlatform("osx"));
        QVERIFY(linuxPC.matchesPlatform("linux-x86_64"));
        QCOMPARE(RuntimeContext({"32", "i686", "linux"}).platformClassifier(), "linux-x86");
        QVERIFY(RuntimeContext({"32", "i386", "linux"}).matchesPlatform("linux"));
        // Architectures with several spellings are brought to one: aarch64 to arm64, amd64 to
        // x86_64, i686 to x86 and armhf to arm32. Others, such as riscv64, stay as they are.
        QCOMPARE(RuntimeContext({"32", "armhf", "linux"}).platformClassifier(), "linux-arm32");
        QCOMPARE(RuntimeContext({"64", "riscv64", "linux"}).platformClassifier(), "linux-riscv64");
    }

    void appliesToPlatforms_data()
    {
        QTest::addColumn<QByteArray>("members");
        QTest::addColumn<QString>("where"); // which of the three platforms above it is for

        const auto rules = [](const QByteArray& list) { return "'rules': [" + list + "]"; };
        const QByteArray allow = "{'action': 'allow'}";
        const QByteArray onLinux = "'os': {'name': 'linux'}";

        // An empty list of rules restricts nothing, whereas a list in which no rule decides, as in
        // "undecided" below, shuts out the three platforms.
        QTest::newRow("no rules") << rules("") << "arm intel linux";
        QTest::newRow("allowed on one") << rules("{'action': 'allow', " + onLinux + "}") << "linux";
        QTest::newRow("disallowed on one") << rules(allow + ", {'action': 'disallow', " + onLinux + "}") << "arm intel";
        // The rules run in order and the last match decides: Linux is refused first and then
        // allowed again by the rule for all systems.
        QTest::newRow("last rule wins") << rules("{'action': 'disallow', " + onLinux + "}, " + allow)
                                        << "arm intel linux";
        QTest::newRow("bare name is x86") << rules("{'action': 'allow', 'os': {'name': 'osx'}}") << "intel";
        QTest::newRow("undecided") << rules("{'action': 'maybe'}") << "";
        // A rule whose system has no name applies everywhere; the version alone does not limit it.
        QTest::newRow("system without name")
            << rules("{'action': 'allow', 'os': {'version': '10'}}") << "arm intel linux";
        // Native libraries apply where they have a classifier. The Arm Mac does not match 'osx',
        // and the amd64 PC does not match 'linux-arm64', which leaves the Intel Mac.
        QTest::newRow("natives") << QByteArray("'natives': {'osx': 'x', 'linux-arm64': 'y'}") << "intel";
        QTest::newRow("precise native") << QByteArray("'natives': {'osx-arm64': 'x'}") << "arm";
        // An empty classifier is still an entry for Linux, so the library applies there.
        QTest::newRow("empty native") << QByteArray("'natives': {'linux': ''}") << "linux";
        // Both conditions must hold: the natives permit the Intel Mac and Linux, and the rules
        // leave Linux.
        QTest::newRow("natives and rules")
            << "'natives': {'osx': 'x', 'linux': 'x'}, " + rules("{'action': 'allow', " + onLinux + "}") << "linux";
    }
    void appliesToPlatforms()
    {
        QFETCH(QByteArray, members);
        QFETCH(QString, where);
        QStringList active;
        for (const auto& [name, context] : {std::pair("arm", armMac), {"intel", intelMac}, {"linux", linuxPC}}) {
            if (library(members)->isActive(context))
                active.append(name);
        }
        // The names are joined in the order of the loop, so the expected texts have to list them
        // as arm, intel, linux.
        QCOMPARE(active.join(' '), where);
    }

    void findsLocalFiles()
    {
        using Lists = QList<QStringList>;
        // The question mark in the file name becomes a dash. The local folder is ignored, as the
        // library has no 'local' hint.
        QCOMPARE(filesOf(library("'BWR-filename': 'x?.jar'"), linuxPC, "local"),
                 Lists({{"libraries/a/b/c/1/x-.jar"}, {}, {}, {}}));
        QCOMPARE(filesOf(library("'natives': {'linux': 'n'}"), linuxPC),
                 Lists({{}, {"libraries/a/b/c/1/c-1-n.jar"}, {}, {}}));
        // Without a classifier for the platform there is still a path, with INVALID in place of
        // the classifier.
        QCOMPARE(filesOf(library("'natives': {'osx': 'n'}"), linuxPC),
                 Lists({{}, {"libraries/a/b/c/1/c-1-INVALID.jar"}, {}, {}}));
        // With ${arch} both word sizes are listed, although the context is a 64-bit one; the
        // choice is left to the caller.
        QCOMPARE(filesOf(library("'natives': {'linux': 'n${arch}'}"), linuxPC),
                 Lists({{}, {}, {"libraries/a/b/c/1/c-1-n32.jar"}, {"libraries/a/b/c/1/c-1-n64.jar"}}));
        // The hint needs a local folder to have an effect; without one, the path is the usual one
        // among the libraries.
        QCOMPARE(filesOf(library("'BWR-hint': 'local'"), linuxPC), Lists({{"libraries/a/b/c/1/c-1.jar"}, {}, {}, {}}));
    }

    void usesTheLocalFileThatItChecked()
    {
        const LibraryPtr jarMod = library("'BWR-hint': 'local', 'BWR-filename': 'Foo!.jar'");
        QStringList missing;
        // A local file has no address, so it is reported as missing instead of being requested.
        QCOMPARE(downloadsOf(jarMod, linuxPC, missing), QStringList());
        QCOMPARE(missing, QStringList("local/Foo!.jar"));

        missing.clear();
        // The file is written to the path that getApplicableFiles gives. If getDownloads looked
        // for another spelling of the name, it would still report the file as missing.
        FS::write(filesOf(jarMod, linuxPC, "local").first().first(), "jar");
        QCOMPARE(downloadsOf(jarMod, linuxPC, missing), QStringList());
        QCOMPARE(missing, QStringList());
    }

    void staysInsideTheFolders()
    {
        // Removing a jar mod deletes its file.
        for (const QByteArray name : {"..", "../..", ".", "../../../../../..", "x/"}) {
            // These names stand for a folder or lead out of the local one. They are replaced as a
            // whole by INVALID, so the path stays directly below "local".
            const LibraryPtr jarMod = library("'BWR-hint': 'local', 'BWR-filename': '" + name + "'");
            QCOMPARE(filesOf(jarMod, linuxPC, "local").first(), QStringList("local/INVALID"));
        }
        for (const QByteArray members : {"'BWR-filename': '../../../../../accounts.json'", "'name': 'a:../../..:1'",
                                         "'name': '/etc:b:1'", "'name': 'broken'"}) {
            // The absolute address would be enough to download something. The file name or the
            // library name gives no usable place to store it, though, so there is no request and
            // the library is reported by its name.
            const LibraryPtr hostile = library("'BWR-absoluteUrl': 'http://example.com/x', " + members);
            QStringList missing;
            QCOMPARE(downloadsOf(hostile, linuxPC, missing), QStringList());
            QCOMPARE(missing, QStringList(hostile->name.toString()));
        }
    }

    void findsAddresses_data()
    {
        QTest::addColumn<QByteArray>("members");
        QTest::addColumn<QStringList>("urls");

        // The object stays open here, so that a row can add its address and the closing brace.
        const QByteArray info = "'sha1': '00', 'size': 1, 'url': ";
        const QByteArray natives = "'natives': {'linux': 'n', 'osx': 'n${arch}'}";
        const QString path = "a/b/c/1/c-1";
        const QStringList none;

        // An empty address counts like none and leads to the default repository.
        QTest::newRow("default repository")
            << QByteArray("'url': ''") << QStringList(BuildConfig.libraryBaseURL + path + ".jar");
        // The slash between the repository and the path is added where it is missing, and not
        // doubled where it is there, as the next row shows.
        QTest::newRow("repository") << QByteArray("'url': 'http://x/y'") << QStringList("http://x/y/" + path + ".jar");
        QTest::newRow("repository/") << QByteArray("'url': 'http://x/'") << QStringList("http://x/" + path + ".jar");
        // The absolute address wins over the repository and is used as it is, without a path
        // behind it.
        QTest::newRow("absolute") << QByteArray("'url': 'http://x/', 'BWR-absoluteUrl': 'http://z/q'")
                                  << QStringList("http://z/q");
        QTest::newRow("native") << "'url': 'http://x/', " + natives << QStringList("http://x/" + path + "-n.jar");
        QTest::newRow("both word sizes") << QByteArray("'url': 'http://x/', 'natives': {'linux': '${arch}'}")
                                         << QStringList(
                                                {"http://x/" + path + "-32.jar", "http://x/" + path + "-64.jar"});

        QTest::newRow("artifact") << "'url': 'http://x/', 'downloads': {'artifact': {" + info + "'http://a/'}}"
                                  << QStringList("http://a/");
        // Once there is a 'downloads' object, it alone decides. An empty one means that there is
        // nothing to download, and the repository is not tried.
        QTest::newRow("no artifact") << QByteArray("'url': 'http://x/', 'downloads': {}") << none;
        QTest::newRow("classifier") << natives + ", 'downloads': {'artifact': {" + info +
                                           "'http://a/'}, 'classifiers': {'n': {" + info + "'http://n/'}}}"
                                    << QStringList("http://n/");
        // A native library does not fall back to the artifact, which would be the wrong file for
        // it.
        QTest::newRow("no such classifier")
            << natives + ", 'downloads': {'artifact': {" + info + "'http://a/'}}" << none;
        // The classifiers to look for are n32 and n64. The one without an entry is skipped and
        // does not count as missing.
        QTest::newRow("one word size of two") << "'natives': {'linux': 'n${arch}'}, 'downloads': {'classifiers': "
                                                 "{'n64': {" +
                                                     info + "'http://n64/'}}}"
                                              << QStringList("http://n64/");
        QTest::newRow("other platform") << QByteArray("'natives': {'osx': 'n'}, 'downloads': {}") << none;
    }
    void findsAddresses()
    {
        QFETCH(QByteArray, members);
        QFETCH(QStringList, urls);
        QStringList missing;
        QCOMPARE(downloadsOf(library(members), linuxPC, missing), urls);
        // Rows without an address must not report a missing file either.
        QCOMPARE(missing, QStringList());
    }

    void downloadsWhatTheCacheLacks()
    {
        const QByteArray jar = archiveOf({{"a", "b"}});
        m_server.on("/c.jar", Answer(jar));
        const auto withDigest = [&](const QByteArray& sha1) {
            // The stated size does not have to match: "text" has 4 bytes and is accepted below
            // with this 3.
            return "'downloads': {'artifact': {'size': 3, 'url': '" + m_server.url("/c.jar").toEncoded() +
                   "', 'sha1': '" + sha1 + "'}}";
        };
        const auto withDigestOf = [&](const QByteArray& content) {
            return withDigest(QCryptographicHash::hash(content, QCryptographicHash::Sha1).toHex());
        };

        QCOMPARE(download(withDigest("00")), "failed");
        // A download with the wrong checksum must leave nothing behind, or the next call would
        // find a file to use.
        QVERIFY(!QFile::exists("libraries/a/b/c/1/c-1.jar"));
        QCOMPARE(download(withDigestOf(jar)), "succeeded");
        QCOMPARE(FS::read("libraries/a/b/c/1/c-1.jar"), jar);
        // Without a checksum to compare, the stored file is enough. The empty address only fills
        // the place of the members.
        QCOMPARE(download("'url': ''"), "cached");
        // This hint causes a request although the same file is there already.
        QCOMPARE(download("'BWR-hint': 'always-stale'"), "succeeded");

        // By using the existing file, also when a network answers with a page of its own.
        for (const Answer& answer : {Answer(500), Answer("<html>")}) {
            m_server.on("/c.jar", answer);
            QCOMPARE(download("'BWR-hint': 'always-stale'"), "succeeded");
            QCOMPARE(FS::read("libraries/a/b/c/1/c-1.jar"), jar);
        }

        // With the right checksum, a file is good even if it is no archive.
        m_server.on("/c.jar", Answer("text"));
        // The new name gives this file a path of its own; under the default name, the archive from
        // above would be in the way.
        QCOMPARE(download("'name': 'x:text:1', " + withDigestOf("text")), "succeeded");
        QCOMPARE(download("'name': 'x:text:1', " + withDigestOf("text")), "cached");
    }

    void replacesPagesByArchives_data()
    {
        QTest::addColumn<QByteArray>("name");
        QTest::addColumn<QByteArray>("hint");
        QTest::addColumn<bool>("isChecked");
        // The column isChecked says whether the file has to be an archive, which follows from the
        // extension: jar and zip must be one, txt need not.
        QTest::newRow("jar") << QByteArray("x:jar:1") << QByteArray() << true;
        QTest::newRow("zip") << QByteArray("x:zip:1@zip") << QByteArray() << true;
        QTest::newRow("always stale") << QByteArray("x:stale:1") << QByteArray("always-stale") << true;
        QTest::newRow("no archive") << QByteArray("x:text:1@txt") << QByteArray() << false;
    }

    void replacesPagesByArchives()
    {
        QFETCH(QByteArray, name);
        QFETCH(QByteArray, hint);
        QFETCH(bool, isChecked);
        const QByteArray members = "'name': '" + name + "', 'BWR-hint': '" + hint + "'";
        // The cache entry further down needs the same relative path as the library, or the page
        // would be stored beside the file under test.
        const QString path = library(members)->storageSuffix(linuxPC);
        const QString file = "libraries/" + path;
        const QByteArray page = "<html>Please sign in</html>";
        // With these headers the cache has something to send in a conditional request later, which
        // the end of this test rules out.
        m_server.on("/c.jar", Answer(page).with("ETag", "\"1\"").with("Last-Modified", "yesterday"));
        QCOMPARE(download(members), isChecked ? "failed" : "succeeded");
        QCOMPARE(QFile::exists(file), !isChecked);

        // Earlier versions have stored such pages.
        const auto unchecked = Net::Download::makeCached(
            m_server.url("/c.jar"), m_cache.resolveEntry("libraries", path), Net::NetRequest::MakeEternal);
        // This request has no check for archives, so the page is stored as a valid entry that does
        // not expire.
        QCOMPARE(run(unchecked), "succeeded");
        // The entry alone must not make the library count as cached: the stored page is found to
        // be no archive and is requested again. As the server still sends the page, this fails,
        // and unlike a good jar the old file does not turn the failure into a success.
        QCOMPARE(download(members), isChecked ? "failed" : "cached");
        QCOMPARE(FS::read(file), page);

        // An archive without entries is still an archive, so the check must not ask for content.
        const QByteArray emptyArchive = archiveOf({});
        m_server.on("/c.jar", Answer(emptyArchive));
        QCOMPARE(download(members), isChecked ? "succeeded" : "cached");
        QCOMPARE(FS::read(file), isChecked ? emptyArchive : page);
        // A conditional request could be answered with "not modified", and the page would then
        // stay for good. The file has to be requested as if there were none.
        QCOMPARE(m_server.lastRequest("/c.jar").header("If-None-Match"), "");
        QCOMPARE(m_server.lastRequest("/c.jar").header("If-Modified-Since"), "");
        // With 'always-stale' there would be a request again, so this holds only for the rows
        // without a hint.
        if (hint.isEmpty())
            QCOMPARE(download(members), "cached");
    }
};

QTEST_GUILESS_MAIN(tst_Library)
#include "tst_Library.moc"
