// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/BuildConfig.h"
#include "core/FileSystem.h"
#include "core/Json.h"
#include "core/SettingsObject.h"
#include "meta/BaseEntity.h"
#include "net/HttpMetaCache.h"

#include "kit/FileListing.h"
#include "kit/HttpServer.h"
#include "kit/LogCapture.h"
#include "kit/TemporaryData.h"
#include "kit/TestServices.h"

#include <QCryptographicHash>
#include <QScopedValueRollback>
#include <QSignalSpy>
#include <QTest>

using Net::Mode;
using Status = Meta::BaseEntity::LoadStatus;

namespace {

// Checks when a metadata entity is read from its copy on disk, when it is downloaded and what
// remains after a failure. A small entity, Note, is loaded through tasks from a local HTTP server,
// and the tests compare its text, its status, the file in the folder "meta" and the number of
// requests. The cache is shared by all tests, so it is emptied before each one, together with the
// folder, and the server is replaced. Further tests cover loads that share a download, entities
// deleted during a load, names that point outside the folder and the building of addresses.
const QByteArray newDocument = R"({"text": "new"})";
const QByteArray oldDocument = R"({"text": "old"})";

QString sha256(const QByteArray& data)
{
    return QCryptographicHash::hash(data, QCryptographicHash::Sha256).toHex();
}

// The smallest possible entity. Its parser needs a member "text", so `{}` is valid JSON but still
// a bad document, which the row "wrong content" relies on.
class Note : public Meta::BaseEntity
{
public:
    explicit Note(const QString& name = "note/1.json") : m_name(name) {}
    QString localFilename() const override { return m_name; }
    void parse(const QJsonObject& document) override { m_text = Json::requireIsType<QString>(document, "text"); }

    QString m_name;
    QString m_text;
};

/// Starts `load`, possibly with another load of the same entity, and calls `destroy` to delete the entity meanwhile.
using LastMoment = std::function<void(Task& load, Task& other, const std::function<void()>& destroy)>;

} // namespace

class tst_BaseEntity : public QObject
{
    Q_OBJECT

    TemporaryData m_data;
    TestServices m_app;
    // The services hold only a pointer to this cache, which is set once in initTestCase().
    HttpMetaCache m_cache;
    std::unique_ptr<HttpServer> m_server;

    // Runs a new load to its end and tells whether it succeeded. A load from the copy can finish
    // inside start(), and wait() would miss that signal, so the spy is looked at first.
    static bool load(Note& note, Mode mode, bool force = false)
    {
        const Task::Ptr task = note.loadTask(mode, force);
        QSignalSpy finished(task.get(), &Task::finished);
        task->start();
        return (!finished.isEmpty() || finished.wait(10'000)) && task->wasSuccessful();
    }

private slots:
    void initTestCase()
    {
        m_cache.addBase("meta", m_data.path("meta"));
        m_app.m_metacache = &m_cache;
    }

    void init()
    {
        // Entries left in the cache could make the next test send a conditional request, and a
        // file left in the folder would count as a copy. Both have to go. This runs before every
        // row of a table too.
        QVERIFY(m_cache.evictAll() && FS::deleteContents("meta"));
        m_server = std::make_unique<HttpServer>();
        m_server->on("/v1/note/1.json", Answer(newDocument).with("ETag", "\"1\""));
        // Each server has an address of its own, so the setting must follow every replacement.
        m_app.settings()->set("MetaURLOverride", m_server->url("/v1/").toString());
    }

    // An empty `copy` means that no file is written, and an empty `announced` that no digest is
    // known.
    void choosesBetweenCopyAndDownload_data()
    {
        QTest::addColumn<QByteArray>("copy");
        QTest::addColumn<QString>("announced");
        QTest::addColumn<Mode>("mode");
        QTest::addColumn<bool>("force");
        QTest::addColumn<Status>("status");
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("complaint");

        const QString digest = sha256(newDocument);
        const QString none;
        const QByteArray broken = "[]";
        const auto row = [](const char* name, const QByteArray& copy, const QString& announced, Mode mode, bool force,
                            Status status, const char* text, const QString& complaint = {}) {
            QTest::newRow(name) << copy << announced << mode << force << status << text << complaint;
        };
        // The digest of the copy equals the announced one, so no request is needed.
        row("current copy", newDocument, digest, Mode::Online, false, Status::Local, "new");
        row("old copy", oldDocument, digest, Mode::Online, false, Status::Remote, "new");
        row("old copy, offline", oldDocument, digest, Mode::Offline, false, Status::Local, "old");
        // Offline mode prefers whatever copy there is, but without one it still downloads.
        row("no copy, offline", {}, digest, Mode::Offline, false, Status::Remote, "new");
        // `[]` is valid JSON but no object. The copy is reported in the log and then replaced by a
        // download, even offline.
        row("broken copy, offline", broken, none, Mode::Offline, false, Status::Remote, "new", "is not an object");
        // Without a digest nothing confirms the copy, so online mode asks the service. Offline,
        // the copy is enough.
        row("nothing announced", oldDocument, none, Mode::Online, false, Status::Remote, "new");
        row("nothing announced, offline", oldDocument, none, Mode::Offline, false, Status::Local, "old");
        row("forced", newDocument, digest, Mode::Online, true, Status::Remote, "new");
    }

    void choosesBetweenCopyAndDownload()
    {
        QFETCH(QByteArray, copy);
        QFETCH(QString, announced);
        QFETCH(Mode, mode);
        QFETCH(bool, force);
        QFETCH(Status, status);
        QFETCH(QString, text);
        QFETCH(QString, complaint);
        if (!copy.isEmpty())
            FS::write("meta/note/1.json", copy);
        Note note;
        note.setSha256(announced);

        const LogCapture log;
        QVERIFY(load(note, mode, force));
        QCOMPARE(note.status(), status);
        QCOMPARE(note.m_text, text);
        // A successful load need not leave the entity loaded. With an announced digest the
        // document must match it, so "old copy, offline" succeeds with the text "old" and is still
        // not loaded. Without a digest only an answer from the service counts.
        QCOMPARE(note.isLoaded(), announced.isEmpty() ? status == Status::Remote : text == "new");
        QCOMPARE(m_server->hits("/v1/note/1.json"), status == Status::Remote ? 1 : 0);
        // The file must hold the document that was parsed, so a download has to replace an old or
        // broken copy.
        QCOMPARE(FS::read("meta/note/1.json"), text == "new" ? newDocument : oldDocument);
        const QString prefix = "Unable to parse file " + m_data.path("meta/note/1.json") + ": ";
        QCOMPARE(log.contains(prefix), !complaint.isEmpty());
        QVERIFY(log.contains(complaint));
    }

    void asksOnceInARun()
    {
        const QByteArray path = "/v1/note/1.json";
        Note earlier;
        QVERIFY(load(earlier, Mode::Online));

        Note note; // as after a restart
        // The second entity finds the copy of the first but has no digest to confirm it. The
        // request therefore carries the stored ETag, and the load counts as Remote although the
        // text comes from the disk.
        QVERIFY(load(note, Mode::Online));
        QCOMPARE(m_server->lastRequest(path).header("If-None-Match"), "\"1\"");
        QCOMPARE(note.status(), Status::Remote);
        QCOMPARE(note.m_text, "new"); // from the copy, as "not modified" brings no document
        // The same entity has its answer for this run, so the count stays at 2.
        QVERIFY(load(note, Mode::Online));
        QCOMPARE(m_server->hits(path), 2);

        // A forced load asks again, and without the ETag, since "not modified" would bring no
        // document.
        QVERIFY(load(note, Mode::Online, true));
        QCOMPARE(m_server->hits(path), 3);
        QCOMPARE(m_server->lastRequest(path).header("If-None-Match"), "");
    }

    void readsACopyOnce()
    {
        FS::write("meta/note/1.json", newDocument);
        Note note;
        note.setSha256(sha256(newDocument));
        QVERIFY(load(note, Mode::Online));
        // Changes the file behind the entity's back. If the second load read it again, the text
        // would turn to "old".
        FS::write("meta/note/1.json", oldDocument);
        QVERIFY(load(note, Mode::Online));
        QCOMPARE(note.m_text, "new");
        QCOMPARE(m_server->hits("/v1/note/1.json"), 0);

        // A new digest takes the loaded state away without any load, so the next one has to look
        // for the new document.
        note.setSha256(sha256(oldDocument)); // the service now offers another document
        QVERIFY(!note.isLoaded());
    }

    void storesNoBadAnswer_data()
    {
        QTest::addColumn<int>("httpStatus"); // 0: no answer at all
        QTest::addColumn<QByteArray>("answer");
        QTest::addColumn<QString>("announced");
        const QByteArray html = "<html>";
        QTest::newRow("nothing") << 0 << QByteArray() << sha256(newDocument);
        QTest::newRow("not found") << 404 << QByteArray() << sha256(newDocument);
        // The document itself is fine. Only the comparison of digests can refuse it.
        QTest::newRow("other digest") << 200 << newDocument << sha256("else");
        // The digest of the page itself is announced, so the check of digests passes and the JSON
        // parser has to refuse the answer.
        QTest::newRow("no JSON") << 200 << html << sha256(html);
        // With no digest announced, only the entity's own parser is left to object.
        QTest::newRow("wrong content") << 200 << QByteArray("{}") << QString();
    }

    void storesNoBadAnswer()
    {
        QFETCH(int, httpStatus);
        QFETCH(QByteArray, answer);
        QFETCH(QString, announced);
        m_server->on("/v1/note/1.json", Answer(httpStatus, answer));
        // The timeout is shared by all loads. The rollback restores it even when a failed check
        // leaves the test early.
        const QScopedValueRollback timeout(Meta::BaseEntityLoadTask::s_timeout, std::chrono::milliseconds(50));

        FS::write("meta/note/1.json", oldDocument);
        Note note;
        note.setSha256(announced);
        // A failed download falls back to the old copy. The load succeeds, but the entity does not
        // count as loaded.
        QVERIFY(load(note, Mode::Online)); // the old copy is enough
        QCOMPARE(note.m_text, "old");
        QVERIFY(!note.isLoaded());
        QCOMPARE(contentOf("meta/note/1.json"), oldDocument);
        // The number so far is remembered instead of being fixed, as the test only demands that
        // the second load adds no request.
        const int requests = m_server->hits("/v1/note/1.json");
        QVERIFY(load(note, Mode::Online));
        QCOMPARE(m_server->hits("/v1/note/1.json"), requests); // the service is asked only once
        if (httpStatus == 0)                                   // without a copy, a request waits much longer
            return;

        // A forced load must not pass the old copy off as a fresh document, so it fails. The file
        // stays as it was.
        QVERIFY(!load(note, Mode::Online, true));
        QCOMPARE(contentOf("meta/note/1.json"), oldDocument);
        QVERIFY(QFile::remove("meta/note/1.json"));
        // A new entity has neither a text nor a copy to fall back on, so the bad answer makes the
        // load fail and must leave no file behind.
        Note missing;
        missing.setSha256(announced);
        QVERIFY(!load(missing, Mode::Online));
        QCOMPARE(missing.status(), Status::NotLoaded);
        QVERIFY(!QFile::exists("meta/note/1.json"));
    }

    // Both tasks wait for one download. Aborting the first must neither stop that download nor end
    // the second, and the server sees a single request.
    void isLoadedOnceForAllWhoWait()
    {
        Note note;
        const Task::Ptr first = note.loadTask(Mode::Online);
        const Task::Ptr second = note.loadTask(Mode::Online);
        first->start();
        second->start();
        QVERIFY(first->abort());
        QTRY_VERIFY(second->wasSuccessful());
        QCOMPARE(note.m_text, "new");
        QCOMPARE(m_server->hits("/v1/note/1.json"), 1);

        // Neither the copy nor the server's document has this digest, so the second task must go
        // to the network again and is still running when the offline load ends with the copy.
        note.setSha256(sha256("newer"));
        second->start();
        QVERIFY(second->isRunning());
        QVERIFY(load(note, Mode::Offline)); // ends at once
        QVERIFY(second->isRunning() && second->abort());
    }

    // Each row deletes the entity at another moment of its loads. The tasks live on, as the test
    // holds them itself, and must end as aborted instead of using the deleted entity.
    void canGoBeforeItsLoads_data()
    {
        QTest::addColumn<LastMoment>("lastMoment");
        QTest::newRow("before the start") << LastMoment([](Task& load, Task&, const auto& destroy) {
            destroy();
            load.start();
        });
        QTest::newRow("while the copy is read") << LastMoment([](Task& load, Task&, const auto& destroy) {
            // The signal is delivered directly, so the entity disappears in the middle of start().
            connect(&load, &Task::status, &load, destroy);
            load.start();
        });
        QTest::newRow("during the download") << LastMoment([](Task& load, Task&, const auto& destroy) {
            load.start();
            destroy();
            QVERIFY(load.isRunning()); // its end is announced after the destructor
        });
        // The other load starts first, and its end deletes the entity while `load` still waits.
        // Whatever informs the waiting loads must cope with the entity going away between two of
        // them.
        const auto withOther = [](Task& load, Task& other, const auto& destroy) {
            connect(&other, &Task::finished, &other, destroy);
            other.start();
            load.start();
        };
        QTest::newRow("with the end of another load") << LastMoment(withOther);
        QTest::newRow("with a failed download") << LastMoment([=, this](Task& load, Task& other, const auto& destroy) {
            // Replaces the answer from init(), so the deletion now happens on the path of a failed
            // download.
            m_server->on("/v1/note/1.json", Answer(404));
            withOther(load, other, destroy);
        });
    }

    void canGoBeforeItsLoads()
    {
        QFETCH(LastMoment, lastMoment);
        FS::write("meta/note/1.json", oldDocument);
        auto note = std::make_unique<Note>();
        const Task::Ptr load = note->loadTask(Mode::Online);
        const Task::Ptr other = note->loadTask(Mode::Online);
        lastMoment(*load, *other, [&note] { note.reset(); });
        QTRY_VERIFY(load->wasAborted());
        // Deleting the entity must not take its copy along.
        QVERIFY(!note && QFile::exists("meta/note/1.json"));
    }

    /// Names come from the component files of instances, which anybody can write.
    void staysInItsFolder_data()
    {
        QTest::addColumn<QString>("name");
        QTest::newRow("above") << "../accounts.json";
        QTest::newRow("above, hidden") << "a/../../accounts.json";
        QTest::newRow("absolute") << m_data.path("accounts.json");
        QTest::newRow("the index") << "./index.json";
        // Here a folder would have to take the name of the index file.
        QTest::newRow("in the place of the index") << "index.json/1.json";
        QTest::newRow("in the place of a list") << "note/index.json/1.json";
    }

    void staysInItsFolder()
    {
        QFETCH(QString, name);
        // `[]` is a broken copy for an entity. A load that reached one of these files would turn
        // to the server, as in the row "broken copy, offline", and the last check would see the
        // request.
        FS::write("accounts.json", "[]");
        FS::write("meta/index.json", "[]");
        Note note(name);
        QVERIFY(!load(note, Mode::Offline));
        QVERIFY(QFile::exists("accounts.json") && QFile::exists("meta/index.json"));
        QVERIFY(m_server->requests().isEmpty());
    }

    void knowsItsAddress()
    {
        // Blank, `#` and `?` must be escaped, or the latter two would start a fragment or a query
        // and cut the path short.
        QCOMPARE(Note("a b/1#2?.json").url(), QUrl(m_server->url("/v1/").toString() + "a%20b/1%232%3F.json"));
        // A name that looks like a full address remains a path on the configured server.
        QCOMPARE(Note("http://else.where/1.json").url().host(), "127.0.0.1");
        m_app.settings()->set("MetaURLOverride", "http://mirror/meta");
        // An address without a final slash loses its last part when a relative one is resolved
        // against it, so "meta" is gone.
        QCOMPARE(Note().url(), QUrl("http://mirror/note/1.json"));
        m_app.settings()->set("MetaURLOverride", "");
        QCOMPARE(Note().url(), QUrl(BuildConfig.metaURL).resolved(QUrl("note/1.json")));
    }
};

QTEST_GUILESS_MAIN(tst_BaseEntity)
#include "tst_BaseEntity.moc"
