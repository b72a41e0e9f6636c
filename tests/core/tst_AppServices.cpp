// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/TestServices.h"

#include "core/FileSystem.h"

#include <QSignalSpy>
#include <QTest>
#include <QThreadPool>

// Checks two duties of the application services: passing on the answer to a sign-in that arrives
// as a link, and ending without waiting for deletions in the background. Each test creates its own
// TestServices, whose lifetime matters in the second one.
class tst_AppServices : public QObject
{
    Q_OBJECT

private slots:
    // An empty map means that the link must be refused. Most refused links carry a code as well,
    // so the code alone must not be enough.
    void takesOnlyAnswersToASignIn_data()
    {
        QTest::addColumn<QString>("link");
        QTest::addColumn<QVariantMap>("answer");

        QTest::newRow("answer") << "tarnwick-launcher://oauth/microsoft?code=a&state=b"
                                << QVariantMap{{"code", "a"}, {"state", "b"}};
        QTest::newRow("install") << "tarnwick-launcher://install?platform=curseforge&code=a" << QVariantMap();
        QTest::newRow("import") << "tarnwick-launcher://Import?code=a" << QVariantMap();
        QTest::newRow("import by path") << "tarnwick-launcher://home/Import/pack?code=a" << QVariantMap();
        QTest::newRow("web page") << "https://oauth/microsoft?code=a" << QVariantMap();
    }
    void takesOnlyAnswersToASignIn()
    {
        QFETCH(QString, link);
        QFETCH(QVariantMap, answer);
        TestServices services;
        const QSignalSpy answers(&services, &AppServices::oauthReplyRecieved);
        QCOMPARE(services.handleOAuthReply(QUrl(link)), !answer.isEmpty());
        // Without a signal, value() yields an empty list and then an empty map, so this line also
        // checks that refused links emit nothing.
        QCOMPARE(answers.value(0).value(0).toMap(), answer);
    }

    /// Deleting may take minutes, and the launcher's next start continues it.
    void endsWithoutWaitingForDeletions()
    {
        const QTemporaryDir folder;
        FS::write(folder.filePath("staged/file"), {});
        QThreadPool* const threads = QThreadPool::globalInstance();
        const int count = threads->maxThreadCount();
        // With a single thread, the task below holds up the deletion queued after it until the
        // services are gone.
        threads->setMaxThreadCount(1);
        {
            const TestServices services;
            threads->start([] {
                while (AppServices::instance())
                    QThread::yieldCurrentThread();
            });
            FS::deleteInBackground(folder.filePath("staged"));
        }
        threads->setMaxThreadCount(count);
        // The folder was renamed at once, but its file is still there, so the end of the services
        // did not wait for the deletion.
        QVERIFY(QFileInfo::exists(folder.filePath("staged.old/file")));
    }
};

QTEST_GUILESS_MAIN(tst_AppServices)
#include "tst_AppServices.moc"
