// SPDX-License-Identifier: GPL-3.0-or-later
#include "net/PasteUpload.h"

#include "RequestRunner.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QTest>

namespace {

// Uploads texts to a scripted server and checks both directions: the body and headers that each
// kind of service receives, and the link or error that is made of its answer. Most tests first
// give the server an answer for a path, then run the upload, then look at the recorded request or
// at the state of the upload. The server and the runner are shared by the tests, so an answer
// stays registered until another one is set for its path. Addresses and the refusal of an unknown
// type are checked without a request.
const QStringList succeeded = {"succeeded", "finished"};

} // namespace

class tst_PasteUpload : public QObject
{
    Q_OBJECT

    HttpServer m_server;
    // Declared after the server and therefore destroyed before it.
    RequestRunner m_runner;

private slots:
    void sendsWhatTheServiceExpects()
    {
        const QString base = m_server.url("").toString();
        // Contains what an encoding can spoil: characters with a meaning in forms, an escape that
        // must not be decoded, a line break and a letter that takes two bytes in UTF-8.
        const QString text = "a+b & c=%20\n\u00e4";
        const auto sent = [&](PasteUpload::PasteType type) {
            // An endpoint without a path is reached at the root, which the server knows as "/".
            const QByteArray path = PasteUpload::PasteTypes[type].endpointPath.toLatin1();
            // The answer need not be a valid one, since only the request is looked at.
            m_server.on(path.isEmpty() ? "/" : path, Answer("{}"));
            PasteUpload upload(text, base, type);
            m_runner.run(upload);
            return m_server.lastRequest(path.isEmpty() ? "/" : path);
        };

        HttpRequest request = sent(PasteUpload::FileUpload);
        QVERIFY(request.header("Content-Type").startsWith("multipart/form-data; boundary="));
        QVERIFY(request.body.contains(": form-data; name=\"file\"; filename=\"log.txt\"\r\n"));
        QVERIFY(request.body.contains(": text/plain\r\n"));
        // The blank line ends the headers of the part, and the line break with two dashes starts
        // the next boundary. The text between them must be unchanged, without any escapes.
        QVERIFY(request.body.contains("\r\n\r\n" + text.toUtf8() + "\r\n--"));

        QCOMPARE(sent(PasteUpload::DocumentStore).body, text.toUtf8());

        request = sent(PasteUpload::PasteApi);
        QCOMPARE(request.header("Content-Type"), "application/json");
        const QJsonDocument document = QJsonDocument::fromJson(request.body);
        // Comparing parsed JSON leaves the order of the keys open.
        QCOMPARE(document["files"].toArray(),
                 QJsonArray({QJsonObject{{"name", "log.txt"},
                                         {"content", QJsonObject{{"format", "text"}, {"value", text}}}}}));
        const auto expires = QDateTime::fromString(document["expires"].toString(), "yyyy-MM-ddTHH:mm:ssZ");
        // daysTo() counts changes of the date and ignores the time of day: from 1 January to 11
        // April it gives 100 in a year without a leap day.
        QCOMPARE(QDateTime::currentDateTimeUtc().daysTo(expires), 100);

        request = sent(PasteUpload::LogShare);
        QCOMPARE(request.header("Content-Type"), "application/x-www-form-urlencoded");
        // The text must stay one form field: a bare "&" would end it and a bare "+" would be read
        // as a space. The "%20" in the text becomes "%2520", so that decoding once gives "%20"
        // back.
        QCOMPARE(request.body, "content=a%2Bb%20%26%20c%3D%2520%0A%C3%A4");
    }

    void choosesTheAddress_data()
    {
        QTest::addColumn<PasteUpload::PasteType>("type");
        QTest::addColumn<QString>("base");
        QTest::addColumn<QString>("address");
        QTest::newRow("file upload") << PasteUpload::FileUpload << ""
                                     << "https://0x0.st";
        QTest::newRow("document store") << PasteUpload::DocumentStore << ""
                                        << "https://hst.sh/documents";
        QTest::newRow("log sharing") << PasteUpload::LogShare << ""
                                     << "https://api.mclo.gs/1/log";
        QTest::newRow("own host of the API") << PasteUpload::PasteApi << ""
                                             << "https://api.paste.gg/v1/pastes";
        // Naming the service's public address gives the same result as an empty base: the separate
        // host of the API.
        QTest::newRow("the same, named") << PasteUpload::PasteApi << "https://paste.gg"
                                         << "https://api.paste.gg/v1/pastes";
        // Only the exact address is replaced. With a slash at its end it counts as any other base,
        // and the path is appended to it, which doubles the slash.
        QTest::newRow("taken as it is") << PasteUpload::PasteApi << "https://paste.gg/"
                                        << "https://paste.gg//api/v1/pastes";
    }

    void choosesTheAddress()
    {
        QFETCH(PasteUpload::PasteType, type);
        QFETCH(QString, base);
        QTEST(PasteUpload("", base, type).url().toString(), "address");
    }

    void readsTheAnswer_data()
    {
        QTest::addColumn<PasteUpload::PasteType>("type");
        QTest::addColumn<Answer>("answer");
        QTest::addColumn<QString>("link");  // %1 is the base address
        QTest::addColumn<QString>("error"); // %1 is the address of the request

        // A row without an error expects success, because readsTheAnswer() derives the expected
        // outcome from the empty text.
        const auto row = [](const char* name, PasteUpload::PasteType type, const Answer& answer, const char* link,
                            const char* error = "") { QTest::newRow(name) << type << answer << link << error; };
        const auto malformed = "Error: %1 returned a malformed response body";
        using enum PasteUpload::PasteType;
        row("plain link", FileUpload, Answer("  https://x/y\n"), "https://x/y");
        row("no link", FileUpload, Answer(""), "", malformed);
        // A link somewhere in the answer is not enough; the whole answer, apart from the space
        // around it, must be one.
        row("page", FileUpload, Answer("<html><a href=\"https://x/y\">Log in</a></html>"), "", malformed);
        row("several lines", FileUpload, Answer("https://x/y\nhttps://x/z"), "", malformed);
        row("link to a file", FileUpload, Answer("file://x/y"), "", malformed);
        row("link without a host", FileUpload, Answer("https:///y"), "", malformed);
        row("only half done", FileUpload, Answer(202, "https://x/y"), "",
            "Error: %1 returned unexpected status code 202 Scripted");

        row("key", DocumentStore, Answer(R"({"key": "abc"})"), "%1/abc");
        m_server.on("/moved", Answer(R"({"key": "abc"})"));
        // Status 307 makes the client repeat the POST at the new address. The link must still
        // start with the base that was configured, not with the host that answered last.
        row("key from another host", DocumentStore,
            Answer::redirect(m_server.url("/moved", "localhost").toEncoded(), 307), "%1/abc");
        row("key of another type", DocumentStore, Answer(R"({"key": 5})"), "", malformed);
        row("no object", DocumentStore, Answer("[]"), "", malformed);
        row("no JSON", DocumentStore, Answer("no JSON"), "",
            "Failed to parse response from hst.sh server: expected JSON but got an invalid response. "
            "Error: illegal value");

        row("paste", PasteApi, Answer(201, R"({"status": "success", "result": {"id": "abc"}})"), "%1/p/anonymous/abc");
        row("paste without id", PasteApi, Answer(R"({"status": "success"})"), "%1/p/anonymous/");
        row("refused paste", PasteApi, Answer(R"({"status": "error", "error": "bad_request"})"), "",
            "Error: %1 returned an error code: bad_request\nError message: none");
        row("no status", PasteApi, Answer("{}"), "", malformed);

        row("log", LogShare, Answer(R"({"success": true, "url": "example.org/x"})"), "example.org/x");
        // The "%2" comes from the service and must stay as it is. Chained calls of QString::arg()
        // would take it for a place marker.
        row("refused log", LogShare, Answer(R"({"success": false, "error": "rate %2 limited"})"), "",
            "Error: %1 returned an error: rate %2 limited");
        row("success of another type", LogShare, Answer(R"({"success": "true"})"), "", malformed);
    }

    void readsTheAnswer()
    {
        QFETCH(PasteUpload::PasteType, type);
        QFETCH(Answer, answer);
        QFETCH(QString, link);
        QFETCH(QString, error);
        // The additional folder shows that a base with a path of its own is kept in requests and
        // links.
        const QString path = "/base" + PasteUpload::PasteTypes[type].endpointPath;
        m_server.on(path.toLatin1(), answer);

        QUrl base = m_server.url("/base");
        // Taken before the user info is added, so the expected link and error contain no
        // credentials.
        const QString publicBase = base.toString();
        base.setUserInfo("player:secret"); // for a private service
        PasteUpload upload("text", base.toString(), type);
        m_runner.run(upload);
        QCOMPARE(upload.link(), link.replace("%1", publicBase));
        QCOMPARE(upload.failReason(), error.replace("%1", m_server.url(path.toLatin1()).toString()));
        QCOMPARE(upload.wasSuccessful(), error.isEmpty());
    }

    void hidesWhoThePlayerIs()
    {
        m_server.on("/documents", Answer("{}"));
        PasteUpload upload("at /home/steve/.minecraft/mods", m_server.url("").toString(), PasteUpload::DocumentStore);
        m_runner.run(upload);
        // The end of the path must survive, so the text is changed only where it names the user.
        QVERIFY(m_server.lastRequest("/documents").body.endsWith("/.minecraft/mods"));
        QVERIFY(!m_server.lastRequest("/documents").body.contains("steve"));
    }

    void refusesAnUnknownService()
    {
        // The value is none of the services used above. The constructor itself has to throw,
        // before there is a request.
        QVERIFY_THROWS_EXCEPTION(std::out_of_range, PasteUpload("", "", PasteUpload::PasteType(4)));
    }
};

QTEST_GUILESS_MAIN(tst_PasteUpload)
#include "tst_PasteUpload.moc"
