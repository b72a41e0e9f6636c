// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/DesktopServices.h"

#include <QDesktopServices>
#include <QTemporaryDir>
#include <QTest>

class tst_DesktopServices : public QObject
{
    Q_OBJECT

    static constexpr const char* schemes[] = {"file", "http", "https", "mailto", "custom"};
    QList<QUrl> m_opened;

public slots:
    void takeUrl(const QUrl& url) { m_opened << url; }

private slots:
    void init()
    {
        m_opened.clear();
        for (const char* scheme : schemes)
            QDesktopServices::setUrlHandler(scheme, this, "takeUrl");
    }

    void cleanupTestCase()
    {
        for (const char* scheme : schemes)
            QDesktopServices::unsetUrlHandler(scheme);
    }

    void opensPathsAsFullLocalAddresses()
    {
        QTemporaryDir folder;
        const QString missing = folder.filePath("a #1/b");

        QVERIFY(DesktopServices::openPath(missing));
        QVERIFY(!QFileInfo::exists(missing));
        QVERIFY(DesktopServices::openPath(missing, true));
        QVERIFY(QFileInfo(missing).isDir());
        QVERIFY(DesktopServices::openPath("relative"));

        const QUrl expected = QUrl::fromLocalFile(missing);
        QCOMPARE(m_opened,
                 QList<QUrl>({expected, expected, QUrl::fromLocalFile(QDir::current().filePath("relative"))}));
    }

    void logsNoSecrets()
    {
        const QUrl url("https://user:secret@example.org/page?code=secret#secret");
        QTest::ignoreMessage(QtDebugMsg, "Opening URL \"https://example.org/page\"");
        QVERIFY(DesktopServices::openLink(url));
        QCOMPARE(m_opened, QList<QUrl>({url}));
    }

    void opensLinksToPagesOnly()
    {
        for (const char* link : {"https://example.org/a", "mailto:a@example.org", "HTTP://example.org"})
            QVERIFY(DesktopServices::openLink(QUrl(link)));
        QCOMPARE(m_opened.size(), 3);
        QTest::ignoreMessage(QtWarningMsg, "Not opening a link of another kind: \"data\"");
        for (const char* link :
             {"data:,secret", "custom://run/it", "file:///usr/bin/env", "/usr/bin/env", "", "javascript:1"})
            QVERIFY(!DesktopServices::openLink(QUrl(link)));
        QCOMPARE(m_opened.size(), 3);
    }

    void runsProgramsInTheirFolder()
    {
        QTemporaryDir folder;
        qint64 pid = 0;
        QTest::ignoreMessage(QtDebugMsg, "Running \"/bin/sh\" with args \"-c echo $$ > new && mv new pid\"");
        QVERIFY(DesktopServices::run("/bin/sh", {"-c", "echo $$ > new && mv new pid"}, folder.path(), &pid));
        QFile file(folder.filePath("pid"));
        QTRY_VERIFY(file.exists());
        QVERIFY(file.open(QIODevice::ReadOnly));
        QCOMPARE(file.readAll().trimmed(), QByteArray::number(pid));

        QVERIFY(!DesktopServices::run(folder.filePath("missing"), {}));
    }

    void knowsWhatStartsAProgramLater_data()
    {
        QTest::addColumn<QString>("program");
        QTest::addColumn<QString>("mount");
        QTest::addColumn<QString>("lasting");
        const QString mounted = "/tmp/.mount_a/usr/bin/launcher";
        QTest::newRow("installed") << "/usr/bin/launcher"
                                   << ""
                                   << "/usr/bin/launcher";
        QTest::newRow("in an image") << mounted << "/tmp/.mount_a"
                                     << "/home/a/Launcher.AppImage";
        QTest::newRow("in an image that was unpacked") << "/tmp/appimage_extracted_1/launcher"
                                                       << "/tmp/appimage_extracted_1"
                                                       << "/home/a/Launcher.AppImage";
        QTest::newRow("started by another image") << "/usr/bin/launcher"
                                                  << "/tmp/.mount_b"
                                                  << "/usr/bin/launcher";
        QTest::newRow("mounted by hand") << mounted << "/tmp/.mount_b"
                                         << "";
        QTest::newRow("moved by macOS") << "/private/var/folders/1/launcher"
                                        << ""
                                        << "";
    }

    void knowsWhatStartsAProgramLater()
    {
        QFETCH(const QString, program);
        QFETCH(const QString, mount);
        qputenv("APPDIR", mount.toUtf8());
        qputenv("APPIMAGE", "/home/a/Launcher.AppImage");
        const QString path = DesktopServices::persistentPath(program);
        qunsetenv("APPDIR");
        qunsetenv("APPIMAGE");
        QTEST(path, "lasting");
    }
};

QTEST_MAIN(tst_DesktopServices)
#include "tst_DesktopServices.moc"
