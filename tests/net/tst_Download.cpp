// SPDX-License-Identifier: GPL-3.0-or-later
#include "net/Download.h"

#include "core/BuildConfig.h"

#include "RequestRunner.h"
#include "kit/TestServices.h"

#include <QTest>

using namespace Net;

// Checks how downloads and uploads are made and which headers go along with them. The first tests
// run real requests through m_runner against a local HttpServer and compare what each side
// received. The others ask the header proxies directly what they would add for a URL, so nothing
// is sent to the public hosts named there. They make sure that keys and tokens reach only the
// servers they belong to, over HTTPS.
class tst_Download : public QObject
{
    Q_OBJECT

    RequestRunner m_runner;

private slots:
    void makesRequests()
    {
        HttpServer server;
        // The answers are given out in this order, so the plain download has to run before the one
        // for APIs.
        server.answers("/a", {Answer("first"), Answer("second")});
        const auto [first, firstBytes] = Download::makeByteArray(server.url("/a"));
        const auto [second, secondBytes] = ApiDownload::makeByteArray(server.url("/a"));
        m_runner.run(*first);
        m_runner.run(*second);
        QCOMPARE(*firstBytes, "first");
        QCOMPARE(*secondBytes, "second");
        QCOMPARE(first->objectName(), "BYTES:" + server.url("/a").toString());
        // Only the name is checked; this request is never run and writes no file.
        QCOMPARE(ApiDownload::makeFile(server.url("/a"), "x")->objectName(), "FILE:" + server.url("/a").toString());
    }

    void uploadsCountAsJson()
    {
        HttpServer server;
        server.on("/a", Answer("done"));
        const auto [upload, answer] = ApiUpload::makeByteArray(server.url("/a"), "{}");
        m_runner.run(*upload);
        QCOMPARE(*answer, "done");
        QCOMPARE(server.lastRequest("/a").method, "POST");
        QCOMPARE(server.lastRequest("/a").body, "{}");
        QCOMPARE(server.lastRequest("/a").header("Content-Type"), "application/json");

        // The same upload is run again, now with a header of its own, which takes the place of the
        // default content type.
        upload->attachHeaderProxy(new RawHeaderProxy({{"Content-Type", "text/plain"}}));
        m_runner.run(*upload);
        QCOMPARE(server.lastRequest("/a").header("Content-Type"), "text/plain");
    }

    void credentialsGoToTheirOwnHosts_data()
    {
        QTest::addColumn<QString>("url");
        QTest::addColumn<QStringList>("withKeys");
        QTest::addColumn<QStringList>("withoutKeys");
        const QString flame = "x-api-key: flame key";
        const QString modrinth = "Authorization: token";
        // This header carries no secret, so it is expected with and without keys. The loader is
        // empty in the proxy below and therefore absent from the JSON.
        const QString meta = R"(modrinth-download-meta: {"game_version":"1.20","reason":"standalone"})";
        const QStringList none;
        QTest::newRow("flame") << BuildConfig.flameAPIBaseURL + "/mods" << QStringList(flame) << none;
        QTest::newRow("flame files") << "https://" + BuildConfig.flameCDNHost + "/x.jar" << QStringList(flame) << none;
        QTest::newRow("modrinth") << BuildConfig.modrinthProductionURL + "/search" << QStringList(modrinth) << none;
        QTest::newRow("modrinth staging") << BuildConfig.modrinthStagingURL + "/x" << QStringList(modrinth) << none;
        QTest::newRow("modrinth files") << "https://" + BuildConfig.modrinthCDNHost + "/x.jar" << QStringList(meta)
                                        << QStringList(meta);
        // QString::replace changes the string it is called on, so a copy is altered and the shared
        // configuration stays as it is.
        const auto unsafe = [](const QString& url) { return QString(url).replace("https:", "http:"); };
        QTest::newRow("flame, unsafe") << unsafe(BuildConfig.flameAPIBaseURL) << none << none;
        QTest::newRow("flame files, unsafe") << "http://" + BuildConfig.flameCDNHost + "/x.jar" << none << none;
        QTest::newRow("modrinth, unsafe") << unsafe(BuildConfig.modrinthProductionURL) << none << none;
        QTest::newRow("others") << "https://example.org/" << none << none;
        // The host begins with a known name but belongs to another domain. Comparing only the
        // beginning would hand over the key.
        QTest::newRow("a longer name") << "https://" + BuildConfig.flameCDNHost + ".example.org/" << none << none;
    }

    void credentialsGoToTheirOwnHosts()
    {
        QFETCH(QString, url);
        // Builds a new proxy on each call, so the same lambda shows the effect of every change to
        // the application below.
        const auto headers = [&url] {
            QStringList lines;
            for (const RawHeader& header :
                 ApiHeaderProxy({"standalone", "1.20", ""}).headers(QNetworkRequest(QUrl(url))))
                lines << header.name + ": " + header.value;
            return lines;
        };
        QTEST(headers(), "withoutKeys"); // without an application, there are no keys
        // From here on there is an application, but it has neither keys nor the capability yet, so
        // the result must not change.
        TestServices app;
        QTEST(headers(), "withoutKeys");
        app.m_capabilities = AppServices::SupportsFlame;
        app.m_flameKey = "flame key";
        app.m_modrinthToken = "token";
        QTEST(headers(), "withKeys");
    }

    void fixedCredentialsStayWithTheirServer()
    {
        // The proxy is not told which server it belongs to. It takes that from the first URL it is
        // asked about, so the loop over matching URLs has to come first.
        const RawHeaderProxy proxy({{"Authorization", "Bearer 1"}, {"X-API-Key", "1"}});
        const auto isSentTo = [&proxy](const QString& url) {
            return !proxy.headers(QNetworkRequest(QUrl(url))).isEmpty();
        };
        // 443 is the default port of HTTPS, so both URLs mean the same server; the path does not
        // matter.
        for (const char* url : {"https://example.org/a", "https://example.org:443/b"})
            QVERIFY2(isSentTo(url), url);
        // Each URL differs in one part only: the scheme, the port or the host name.
        for (const char* url : {"http://example.org/", "https://example.org:8443/", "https://www.example.org/"})
            QVERIFY2(!isSentTo(url), url);
    }

    void noReasonNoDownloadMeta()
    {
        const QNetworkRequest request(QUrl("https://" + BuildConfig.modrinthCDNHost + "/x.jar"));
        // The host is the one that gets the header in the table above, so it is the empty reason
        // alone that leaves it out.
        QVERIFY(ApiHeaderProxy({"", "1.20", "fabric"}).headers(request).isEmpty());
    }
};

QTEST_GUILESS_MAIN(tst_Download)
#include "tst_Download.moc"
