// SPDX-License-Identifier: GPL-3.0-or-later
#include "app/LocalPeer.h"
#include "core/FileSystem.h"
#include "core/Json.h"

#include "kit/FullDisk.h"
#include "kit/LogCapture.h"

#include <QLocalSocket>
#include <QProcess>
#include <QTemporaryDir>
#include <QTest>

#include <unistd.h>

namespace {

const QString dataFolder = "/data";
const ApplicationId id = ApplicationId::fromPathAndVersion(dataFolder, "1");

QByteArray frame(quint32 length, const QByteArray& bytes)
{
    QByteArray all;
    QDataStream(&all, QIODevice::WriteOnly) << length;
    return all + bytes;
}

} // namespace

class tst_LocalPeer : public QObject
{
    Q_OBJECT

    QTemporaryDir m_folder;
    const QString m_program = QCoreApplication::applicationDirPath() + "/peer";
    QProcess m_other;
    QList<QByteArray> m_received;

    std::unique_ptr<LocalPeer> makePeer(const ApplicationId& id = ::id)
    {
        auto peer = std::make_unique<LocalPeer>(nullptr, id);
        connect(peer.get(), &LocalPeer::messageReceived, this, [this](const auto& message) { m_received += message; });
        return peer;
    }
    void startOther(const QStringList& words) { m_other.start(m_program, QStringList{dataFolder, "1"} + words); }
    bool startServer(const QString& reply, const QStringList& user = {})
    {
        startOther(QStringList{"answer", reply} + user);
        return m_other.waitForReadyRead() && m_other.readAllStandardOutput() == "ready\n";
    }
    /// The address of the socket.
    static QString address() { return FS::read(id.toString() + "-lockfile"); }

private slots:
    void initTestCase()
    {
        // Another user has created a folder in the socket's place, where everybody can write.
        const QString open = m_folder.filePath("open");
        QVERIFY(QDir().mkpath(open + '/' + id.toString() + "/x"));
        QVERIFY(QFile::setPermissions(open, QFile::Permissions(0x7777)));
        qputenv("TMPDIR", open.toUtf8());
    }
    void init()
    {
        qputenv("XDG_RUNTIME_DIR", m_folder.filePath("session").toUtf8());
        QVERIFY(QDir::setCurrent(m_folder.path()));
    }
    void cleanup()
    {
        m_received.clear();
        m_other.kill();
        m_other.waitForFinished();
    }

    void namesTheChannel()
    {
        QCOMPARE(ApplicationId::fromPathAndVersion("/home/sam/TarnwickLauncher", "0.2.10").toString(),
                 "kl4e6aef57ccb6");
    }

    void receivesFromOtherCopies()
    {
        const auto peer = makePeer();
        QVERIFY(!peer->isClient());
        QVERIFY(!peer->isClient());
        QVERIFY(!peer->sendMessage("to itself", 2000));

        startOther({"send", "one", "", QString(100000, 'x')});
        QTRY_COMPARE(m_received.size(), 3);
        QCOMPARE(m_received, QList<QByteArray>({"one", "", QByteArray(100000, 'x')}));
        QVERIFY(m_other.state() == QProcess::NotRunning || m_other.waitForFinished());
        QCOMPARE(m_other.exitCode(), 0);
    }

    void isFoundFromAnotherSession()
    {
        const auto peer = makePeer();
        QVERIFY(!peer->isClient());
        qunsetenv("XDG_RUNTIME_DIR");
        startOther({"send", "hello"});
        QTRY_COMPARE(m_received, QList<QByteArray>{"hello"});
    }

    void isFoundOnAFullDisk()
    {
        QFile::remove(id.toString() + "-lockfile");
        const auto peer = makePeer();
        {
            const FullDisk disk(0);
            QVERIFY(!peer->isClient());
        }
        QCOMPARE(address(), "");
        startOther({"send", "hello"});
        QTRY_COMPARE(m_received, QList<QByteArray>{"hello"});
    }

    void listensWhereNobodyElseWrites_data()
    {
        QTest::addColumn<QString>("session");
        QTest::addColumn<QString>("data");
        QTest::addColumn<QString>("place");
        const QString deep = QString(100, 'd') + '/' + QString(100, 'e');
        QTest::newRow("of the session") << "session" << deep << "session";
        QTest::newRow("no session") << "" << deep << deep;
        QTest::newRow("a session that is open to others") << "open"
                                                          << "data"
                                                          << "data";
    }
    void listensWhereNobodyElseWrites()
    {
        QFETCH(QString, session);
        QFETCH(QString, data);
        QFETCH(QString, place);
        const QDir root(m_folder.path());
        QVERIFY(root.mkpath(data));
        qputenv("XDG_RUNTIME_DIR", session.isEmpty() ? QByteArray() : root.filePath(session).toUtf8());
        QVERIFY(QDir::setCurrent(root.filePath(data)));

        const auto peer = makePeer();
        QVERIFY(!peer->isClient());
        QVERIFY(QFileInfo::exists(root.filePath(place + '/' + id.toString())));
        startOther({"send", "hello"});
        QTRY_COMPARE(m_received, QList<QByteArray>{"hello"});
    }

    void isLockedOnlyByThoseWhoMayWrite_data()
    {
        QTest::addColumn<int>("before");
        QTest::addColumn<int>("after");
        QTest::newRow("own") << 0x6644 << 0x6600;
        QTest::newRow("of a group") << 0x6664 << 0x6660;
    }
    void isLockedOnlyByThoseWhoMayWrite()
    {
        QFETCH(int, before);
        const QString file = id.toString() + "-lockfile";
        FS::write(file, {});
        QFile::setPermissions(file, QFile::Permissions(before));
        makePeer();
        QTEST(int(QFile::permissions(file)), "after");
    }

    void sendsToTheRunningCopy_data()
    {
        QTest::addColumn<bool>("confirmed");

        QTest::newRow("ack") << true;
        QTest::newRow("ac") << false;
        QTest::newRow("ACK") << false;
    }
    void sendsToTheRunningCopy()
    {
        QFETCH(bool, confirmed);
        QVERIFY(startServer(QTest::currentDataTag()));
        const auto peer = makePeer();
        QVERIFY(peer->isClient());
        QCOMPARE(peer->sendMessage("hello", 5000), confirmed);
    }

    void tellsNothingToAnotherUser()
    {
        if (geteuid() != 0)
            QSKIP("Only root can start a program as another user.");
        QFile::setPermissions(m_folder.path(), QFile::Permissions(0x7777));
        QFile::remove(m_folder.filePath(id.toString() + "-lockfile"));
        QVERIFY(startServer("ack", {"65534"}));
        const auto peer = makePeer();
        QVERIFY(peer->isClient());
        QVERIFY(!peer->sendMessage("secret", 5000));
    }

    void takesOverAfterACrash()
    {
        QVERIFY(startServer("ack"));
        const auto peer = makePeer();
        QVERIFY(peer->isClient());
        m_other.kill();
        QVERIFY(m_other.waitForFinished());

        qunsetenv("XDG_RUNTIME_DIR"); // moves the new socket to the place of the old one
        QVERIFY(QFileInfo::exists(id.toString()));
        QVERIFY(!peer->isClient());
        startOther({"send", "hello"});
        QTRY_COMPARE(m_received, QList<QByteArray>{"hello"});
    }

    void startsWithoutALockFile()
    {
        const ApplicationId id = ApplicationId::fromPathAndVersion("/other", "1");
        QVERIFY(QDir(m_folder.path()).mkdir(id.toString() + "-lockfile"));
        LogCapture log;
        QVERIFY(!makePeer(id)->isClient());
        QVERIFY(log.contains("Could not open the lock file"));
    }

    void standsBrokenFrames_data()
    {
        QTest::addColumn<QByteArray>("bytes");
        QTest::addColumn<QList<QByteArray>>("messages");

        QTest::newRow("nothing") << QByteArray() << QList<QByteArray>();
        QTest::newRow("half a length") << QByteArray(2, '\0') << QList<QByteArray>();
        QTest::newRow("too long") << frame(1024 * 1024 + 1, "{}") << QList<QByteArray>();
        QTest::newRow("cut off") << frame(4, "{}") << QList<QByteArray>();
        QTest::newRow("more than announced") << frame(2, "{}{}") << QList<QByteArray>{"{}"};
        QTest::newRow("given up") << frame(2, "{}") << QList<QByteArray>();
    }
    void standsBrokenFrames()
    {
        QFETCH(QByteArray, bytes);
        QFETCH(QList<QByteArray>, messages);
        const auto peer = makePeer();
        QVERIFY(!peer->isClient());

        QLocalSocket silent;
        silent.connectToServer(address());
        QLocalSocket broken;
        broken.connectToServer(address());
        broken.write(bytes);
        if (!messages.isEmpty())
            QTRY_COMPARE(broken.bytesAvailable(), 3);
        broken.disconnectFromServer();
        QTRY_COMPARE(broken.state(), QLocalSocket::UnconnectedState);

        // Neither of these two sockets blocks the others.
        startOther({"send", "last"});
        QTRY_VERIFY(m_received.endsWith("last"));
        QCOMPARE(m_received, messages + QList<QByteArray>{"last"});
    }

    void confirmsAMessageThatStalls()
    {
        const auto peer = makePeer();
        QVERIFY(!peer->isClient());
        QLocalSocket socket;
        socket.connectToServer(address());
        socket.write(frame(3, "{"));
        QTRY_COMPARE(socket.bytesAvailable(), 3);
        QCOMPARE(socket.readAll(), "ack");
        QTRY_COMPARE(m_received, QList<QByteArray>{QByteArray("{\0\0", 3)});
    }

    /// The other copy waits for the lock, and then handles its message itself.
    void takesNothingMoreWhenItEnds()
    {
        const auto peer = makePeer();
        QVERIFY(!peer->isClient());
        peer->stopAcceptingMessages();
        QLocalSocket socket;
        socket.connectToServer(address());
        socket.write(frame(2, "{}"));
        socket.flush();
        QLocalSocket next; // refused, but only after the first message has been read
        next.connectToServer(address());
        next.write(frame(-1, {}));
        QTRY_COMPARE(next.state(), QLocalSocket::UnconnectedState);
        QCOMPARE(socket.bytesAvailable(), 0);
        QVERIFY(m_received.isEmpty());
    }

    void locksAFile()
    {
        LogCapture log;
        LockedFile file(m_folder.filePath("file"));
        QVERIFY(!file.lock(LockedFile::ReadLock, false));
        QVERIFY(!file.unlock());
        QVERIFY(!file.open(QIODevice::WriteOnly | QIODevice::Truncate));
        QVERIFY(!file.isOpen());
        QCOMPARE(log.texts(QtWarningMsg),
                 QStringList({"QtLockedFile::lock(): file is not opened", "QtLockedFile::unlock(): file is not opened",
                              "QtLockedFile::open(): Truncate mode not allowed."}));

        QVERIFY(file.open(QIODevice::ReadWrite));
        for (const auto mode : {LockedFile::ReadLock, LockedFile::WriteLock, LockedFile::NoLock}) {
            QVERIFY(file.lock(mode, true));
            QCOMPARE(file.isLocked(), mode != LockedFile::NoLock);
        }

        QVERIFY(file.lock(LockedFile::WriteLock, false));
        LockedFile other(file.fileName());
        QVERIFY(other.open(QIODevice::ReadWrite));
        other.close();
        QVERIFY(other.open(QIODevice::ReadWrite));
        QVERIFY2(!other.lock(LockedFile::WriteLock, false), "A file that is read elsewhere stays locked");
        QVERIFY(other.isLockedElsewhere());
    }

    void writesAndReadsMessages()
    {
        const ApplicationMessage sent = {"launch", {{"server", "play.example"}, {"id", "a"}}};
        QCOMPARE(sent.serialize(), R"({"args":{"id":"a","server":"play.example"},"command":"launch"})");
        QCOMPARE((ApplicationMessage{"activate", {}}.serialize()), R"({"args":{},"command":"activate"})");

        ApplicationMessage read = sent;
        read.parse(R"({"command":"import", "args":{"url":"x", "number":1}})");
        QCOMPARE(read.command, "import");
        QCOMPARE(read.args, (QMap<QString, QString>{{"number", ""}, {"url", "x"}}));
        read.parse(R"({"command":[], "args":"url"})");
        QCOMPARE(read.command, "");
        QVERIFY(read.args.isEmpty());
        for (const QByteArray& broken : {QByteArray(), QByteArray("[]"), QByteArray("{}\0", 3)})
            QVERIFY_THROWS_EXCEPTION(Json::JsonException, read.parse(broken));
    }

    void keepsSecretsOutOfTheLog_data()
    {
        QTest::addColumn<QByteArray>("message");
        QTest::addColumn<QString>("logged");

        const auto import = [](const QString& url) { return ApplicationMessage{"import", {{"url", url}}}.serialize(); };
        const QString logged = R"({"args":{"url":"%1"},"command":"import"})";
        QTest::newRow("query") << import("tarnwick-launcher://oauth?code=a\"b&state=c")
                               << logged.arg("tarnwick-launcher://oauth");
        QTest::newRow("fragment") << import("x://y/z#token") << logged.arg("x://y/z");
        QTest::newRow("password") << import("https://me:secret@host/pack@2.zip")
                                  << logged.arg("https://host/pack@2.zip");
        QTest::newRow("long") << import("x:?" + QString("\\").repeated(500000)) << logged.arg("x:");
        QTest::newRow("cut off") << import("x://y?code=a").left(28).leftJustified(1000, '\0')
                                 << R"({"args":{"url":"x://y)";
    }
    void keepsSecretsOutOfTheLog()
    {
        QFETCH(QByteArray, message);
        QTEST(ApplicationMessage::loggable(message), "logged");
    }
};

QTEST_GUILESS_MAIN(tst_LocalPeer)
#include "tst_LocalPeer.moc"
