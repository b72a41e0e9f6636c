// SPDX-License-Identifier: GPL-3.0-or-later
#include "net/ImgurUpload.h"

#include "RequestRunner.h"
#include "kit/TemporaryData.h"

#include <QTest>

namespace {

/// Redirects requests for the image host to the test's server.
class ImageHost : public RequestRunner
{
public:
    // Public so that a test can set the answers beforehand and look at the received requests
    // afterwards.
    HttpServer m_server;

protected:
    QNetworkReply* createRequest(Operation operation, const QNetworkRequest& original, QIODevice* body) override
    {
        m_addresses.append(original.url().toString());
        QNetworkRequest request = original;
        request.setUrl(m_server.url(original.url().path().toLatin1()));
        return RequestRunner::createRequest(operation, request, body);
    }

public:
    // Addresses before the redirection. They pile up over all tests because m_host is shared, so a
    // test looks at the last one or clears the list first.
    QStringList m_addresses;
};

} // namespace

// Runs uploads and album creations through m_host, then compares the task's result with what the
// server received. Data folder and host are shared by all tests, so each test sets the answers it
// relies on and uses its own file name.
class tst_ImgurUpload : public QObject
{
    Q_OBJECT

    TemporaryData m_data;
    ImageHost m_host;

    // Writes a real file, because the upload reads it from disk. The other three members start out
    // empty, so an id found later can only come from an answer. A failed write ends the whole run,
    // as QVERIFY cannot be used in a function that returns a value.
    std::shared_ptr<ScreenShot> makeScreenShot(const QString& name)
    {
        QFile file(m_data.path(name));
        if (!file.open(QIODevice::WriteOnly) || file.write("picture") < 0)
            qFatal("cannot write a screenshot");
        return std::make_shared<ScreenShot>(ScreenShot{QFileInfo(file), {}, {}, {}});
    }

private slots:
    void uploadsAScreenshot()
    {
        m_host.m_server.on("/3/image",
                           Answer(R"({"success": true, "data": {"id": "a", "link": "l", "deletehash": "d"}})"));
        const auto screenshot = makeScreenShot("2024-01-01_12.00.00.png");
        m_host.run(*ImgurUpload::make(screenshot));
        QCOMPARE(m_host.m_ends, QStringList({"succeeded", "finished"}));
        QCOMPARE(screenshot->id, "a");
        QCOMPARE(screenshot->link, "l");
        QCOMPARE(screenshot->deleteHash, "d");

        QCOMPARE(m_host.m_addresses.last(), "https://api.imgur.com/3/image");
        const HttpRequest request = m_host.m_server.lastRequest("/3/image");
        QCOMPARE(request.header("Authorization"), "Client-ID");
        QCOMPARE(request.header("Accept"), "application/json");
        const auto contains = [&request](const QByteArray& part) { return request.body.contains(part); };
        // The search starts at the colon, so the spelling of the header's name does not matter.
        // The parts are looked for one by one because the boundary between them is not known here.
        QVERIFY(contains(": form-data; name=\"image\"; filename=\"2024-01-01_12.00.00.png\"\r\n"));
        QVERIFY(contains(": image/png\r\n"));
        // An empty line ends the headers of a part, so this shows that the content is exactly the
        // seven bytes of the file.
        QVERIFY(contains("\r\n\r\npicture\r\n"));
        QVERIFY(contains("form-data; name=\"type\"\r\n\r\nfile\r\n"));
        // The title is the file name up to its first dot, not its last: "2024-01-01_12.00.00.png"
        // becomes "2024-01-01_12".
        QVERIFY(contains("form-data; name=\"title\"\r\n\r\n2024-01-01_12\r\n"));
        // Only the file name may be sent, never the local folder it lies in.
        QVERIFY(!contains(m_data.path().toUtf8()));
    }

    // Each row is one answer that is given to an upload and to an album creation. An empty error
    // means that the task must not fail.
    void readsTheAnswer_data()
    {
        QTest::addColumn<QByteArray>("answer");
        QTest::addColumn<QString>("imageError");
        QTest::addColumn<QString>("albumError");
        const QString noImage = "Screenshot was not uploaded successfully";
        const QString noAlbum = "Failed to create album";
        QTest::newRow("no data") << QByteArray(R"({"success": true})") << ""
                                 << "";
        // The answer carries an id although it refuses; readsTheAnswer() checks that the id is not
        // taken over.
        QTest::newRow("refused") << QByteArray(R"({"success": false, "data": {"id": "a"}})") << noImage << noAlbum;
        // The text "true" is not the JSON value true, so it counts as a refusal.
        QTest::newRow("of another type") << QByteArray(R"({"success": "true"})") << noImage << noAlbum;
        QTest::newRow("no JSON") << QByteArray("over capacity") << "Invalid json reply"
                                 << "Invalid json reply";
    }

    void readsTheAnswer()
    {
        QFETCH(QByteArray, answer);
        m_host.m_server.on("/3/image", Answer(answer));
        m_host.m_server.on("/3/album", Answer(answer));
        const auto screenshot = makeScreenShot("a.png");
        const auto upload = ImgurUpload::make(screenshot);
        m_host.run(*upload);
        QTEST(upload->failReason(), "imageError");
        QCOMPARE(screenshot->id, "");

        const auto creation = ImgurAlbumCreation::make(std::make_shared<ImgurAlbumCreation::Result>(), {});
        m_host.run(*creation);
        QTEST(creation->failReason(), "albumError");
    }

    void failsWithoutTheFile()
    {
        const auto upload = ImgurUpload::make(makeScreenShot("gone.png"));
        // Removed only after the task has been made, so the failure has to come from opening the
        // file at the start.
        QFile::remove(m_data.path("gone.png"));
        m_host.m_addresses.clear();
        m_host.run(*upload);
        QCOMPARE(upload->failReason(),
                 "Could not open file " + m_data.path("gone.png") + " for reading: No such file or directory");
        QVERIFY(m_host.m_addresses.isEmpty());
    }

    void mayGoAwayWhileItSends()
    {
        const auto screenshot = makeScreenShot("large.png");
        // Large enough that the upload is still under way when the first progress is reported.
        QVERIFY(QFile::resize(m_data.path("large.png"), 100'000'000));
        auto upload = ImgurUpload::make(screenshot);
        QSignalSpy progress(upload.get(), &Task::progress);
        m_host.start(*upload);
        QVERIFY(progress.wait());

        // The newest reply is the last child. QPointer becomes null when that reply is destroyed,
        // which is how the test sees that the transfer went away with its task.
        const QPointer<QObject> reply = m_host.findChildren<QNetworkReply*>().last();
        upload.reset();
        // Keeps the event loop running, so a reply that is deleted with a delay counts too.
        QTRY_VERIFY(!reply);
    }

    void makesAnAlbum()
    {
        m_host.m_server.on("/3/album", Answer(R"({"success": true, "data": {"id": "a", "deletehash": "d"}})"));
        const auto result = std::make_shared<ImgurAlbumCreation::Result>();
        const QList screenshots = {makeScreenShot("1.png"), makeScreenShot("2.png")};
        // Made before the hashes are known: they must still show up in the body, so the task has
        // to read them when it runs and not here.
        const auto creation = ImgurAlbumCreation::make(result, screenshots);
        screenshots[0]->deleteHash = "x+y"; // set when the uploads have ended
        screenshots[1]->deleteHash = "z";
        m_host.run(*creation);
        QCOMPARE(result->id, "a");
        QCOMPARE(result->deleteHash, "d");

        const HttpRequest request = m_host.m_server.lastRequest("/3/album");
        QCOMPARE(request.header("Content-Type"), "application/x-www-form-urlencoded");
        QCOMPARE(request.body, "deletehashes=x+y,z&title=Minecraft%20Screenshots&privacy=hidden");
    }
};

QTEST_GUILESS_MAIN(tst_ImgurUpload)
#include "tst_ImgurUpload.moc"
