// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/DesktopServices.h"

#include <QDesktopServices>
#include <QTemporaryDir>
#include <QTest>

class tst_DesktopServices : public QObject
{
    Q_OBJECT

    QList<QUrl> m_opened;

public slots:
    void takeUrl(const QUrl& url) { m_opened << url; }

private slots:
    void init()
    {
        m_opened.clear();
        QDesktopServices::setUrlHandler("file", this, "takeUrl");
        QDesktopServices::setUrlHandler("https", this, "takeUrl");
    }

    void cleanupTestCase()
    {
        QDesktopServices::unsetUrlHandler("file");
        QDesktopServices::unsetUrlHandler("https");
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

    void logsNoPassword()
    {
        const QUrl url("https://user:secret@example.org/page");
        QTest::ignoreMessage(QtDebugMsg, "Opening URL \"https://user@example.org/page\"");
        QVERIFY(DesktopServices::openUrl(url));
        QCOMPARE(m_opened, QList<QUrl>({url}));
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
};

QTEST_MAIN(tst_DesktopServices)
#include "tst_DesktopServices.moc"
