// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileSystem.h"
#include "net/Download.h"
#include "net/HttpMetaCache.h"

#include "RequestRunner.h"
#include "kit/TemporaryData.h"
#include "kit/TestServices.h"

#include <QTest>

using Net::Download;

namespace {

// What the runner reports for a download that went well, in the order of the signals.
const QStringList succeeded = {"succeeded", "finished"};

// Formats a date for an HTTP header. The C locale gives English names of days and months on every
// system. "GMT" is fixed text, so without toUTC() a local time would be passed off as GMT.
QByteArray httpDate(const QDateTime& date)
{
    return QLocale::c().toString(date.toUTC(), "ddd, dd MMM yyyy HH:mm:ss 'GMT'").toLatin1();
}

} // namespace

// Downloads one address again and again through the cache and checks when the server is asked,
// what is sent and what the entry remembers. The cache is shared, so init() evicts all entries
// before each test and each row.
class tst_MetaCacheSink : public QObject
{
    Q_OBJECT

    TemporaryData m_data;
    TestServices m_app;
    HttpMetaCache m_cache;
    HttpServer m_server;
    RequestRunner m_runner;

    // The task is a temporary that lives until the end of the full expression, so it outlasts the
    // run.
    QStringList download(const MetaEntryPtr& entry, Net::NetRequest::Options options = {})
    {
        return m_runner.run(*Download::makeCached(m_server.url("/file"), entry, options));
    }

private slots:
    void initTestCase()
    {
        // Entries are looked up by the name of a base, so "general" has to be known before the
        // first test.
        m_cache.addBase("general", m_data.path("cache"));
        m_app.m_metacache = &m_cache;
    }

    void init() { QVERIFY(m_cache.evictAll()); }

    void asksOnlyWhenItMust()
    {
        // Looks the entry up anew each time, so the checks see what the cache itself would now
        // decide.
        const auto resolve = [this] { return m_cache.resolveEntry("general", "file"); };
        // Hits are compared with this count because the other tests ask for the same address.
        const int before = m_server.hits("/file");
        m_server.on("/file", Answer("one").with("ETag", "\"1\"").with("Last-Modified", "yesterday"));
        QCOMPARE(download(resolve()), succeeded);
        const QString path = resolve()->getFullPath();
        QCOMPARE(FS::read(path), "one");
        QCOMPARE(resolve()->md5sum, "f97c5d29941bfb1b2fdab0874906ab82");

        QCOMPARE(download(resolve()), succeeded);
        QCOMPARE(m_server.hits("/file"), before + 1); // the copy is still fresh

        // Eviction makes the entry stale but keeps the file and what the server said about it, so
        // the next request can ask whether the copy is still valid.
        m_cache.evictEntry(resolve());
        QCOMPARE(download(resolve()), succeeded);
        QCOMPARE(m_server.lastRequest("/file").header("If-None-Match"), "\"1\"");
        QCOMPARE(m_server.lastRequest("/file").header("If-Modified-Since"), "yesterday");
        QCOMPARE(FS::read(path), "one");
        QVERIFY(!resolve()->stale);

        m_cache.evictEntry(resolve());
        const auto request = Download::makeCached(m_server.url("/file"), resolve());
        // The order matters: the request is made and started while the file exists, and the file
        // is gone before the event loop can handle the answer.
        m_runner.start(*request);
        QFile::remove(path); // after this, "304 Not Modified" is no valid answer
        QVERIFY(m_runner.waitForEnd(*request).first().startsWith("failed: "));

        // A changed file must be fetched in full. If the ETag were sent, the server could confirm
        // the copy and the damage would stay.
        FS::write(path, "damaged");
        QCOMPARE(download(resolve()), succeeded);
        QCOMPARE(m_server.lastRequest("/file").header("If-None-Match"), "");
        QCOMPARE(FS::read(path), "one");
    }

    // Each row is one header and the lifetime in seconds that follows from it. Without a usable
    // header it is a week: 7 * 24 * 3600 = 604800.
    void learnsHowLongTheFileIsFresh_data()
    {
        QTest::addColumn<QByteArray>("header");
        QTest::addColumn<QByteArray>("value");
        QTest::addColumn<qint64>("maxAge");
        const QDateTime inAnHour = QDateTime::currentDateTime().addSecs(3600);
        QTest::newRow("nothing said") << QByteArray("X") << QByteArray("y") << qint64(604800);
        QTest::newRow("for some time") << QByteArray("Cache-Control") << QByteArray("public, max-age=60") << qint64(60);
        QTest::newRow("never") << QByteArray("Cache-Control") << QByteArray("no-cache") << qint64(0);
        QTest::newRow("until") << QByteArray("Expires") << httpDate(inAnHour) << qint64(3600);
        QTest::newRow("until, as text") << QByteArray("Expires") << inAnHour.toString(Qt::TextDate).toLatin1()
                                        << qint64(3600);
        // "0" is no date and counts as the start of 1970, so the lifetime is 0 minus the current
        // time: far below zero, and thus long over.
        QTest::newRow("expired") << QByteArray("Expires") << QByteArray("0") << -QDateTime::currentSecsSinceEpoch();
    }

    void learnsHowLongTheFileIsFresh()
    {
        QFETCH(QByteArray, header);
        QFETCH(QByteArray, value);
        QFETCH(qint64, maxAge);
        m_server.on("/file", Answer("text").with(header, value).with("Age", "12"));
        const MetaEntryPtr entry = m_cache.staleEntry("general", "file");
        QCOMPARE(download(entry), succeeded);
        // The rows are computed before the downloads run, so a lifetime taken from a date may
        // differ by some seconds.
        QVERIFY2(std::abs(entry->maxAge - maxAge) < 60, qPrintable(QString::number(entry->maxAge)));
        QCOMPARE(entry->currentAge, 12);
        QCOMPARE(entry->localChangedTimestamp,
                 QFileInfo(entry->getFullPath()).lastModified().toMSecsSinceEpoch()); // that of the new file
        QVERIFY(!entry->eternal);
    }

    void keepsEternalFiles()
    {
        m_server.on("/file", Answer("text").with("Cache-Control", "no-cache"));
        // The option outweighs the server's "no-cache", which otherwise gives a lifetime of 0.
        QCOMPARE(download(m_cache.staleEntry("general", "file"), Net::NetRequest::MakeEternal), succeeded);
        QVERIFY(!m_cache.resolveEntry("general", "file")->stale);
    }
};

QTEST_GUILESS_MAIN(tst_MetaCacheSink)
#include "tst_MetaCacheSink.moc"
