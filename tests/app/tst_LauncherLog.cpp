// SPDX-License-Identifier: GPL-3.0-or-later
#include "app/LauncherLog.h"

#include "core/FileSystem.h"
#include "kit/TemporaryData.h"
#include "launch/LogModel.h"

#include <QLoggingCategory>
#include <QProcess>
#include <QTest>

#include <pty.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace {

constexpr auto childArgument = "--log-a-warning";

/// Runs in a child process of the test, whose error stream the test reads.
int logAWarning()
{
    LauncherLog log;
    if (!log.open().isEmpty())
        return 1;
    qWarning() << "over here";
    return 0;
}

QString currentLog()
{
    return FS::read("logs/TarnwickLauncher-0.log");
}

} // namespace

class tst_LauncherLog : public QObject
{
    Q_OBJECT

private slots:
    void init() { m_data = std::make_unique<TemporaryData>(); }
    void cleanup()
    {
        QLoggingCategory::setFilterRules({});
        m_data.reset();
    }

    void keepsTheLogsOfFiveRuns()
    {
        FS::write("TarnwickLauncher-0.log", "an earlier version\n");
        const auto run = [](int number) {
            LauncherLog log;
            QCOMPARE(log.open(), "");
            qInfo() << "run" << number;
        };
        const auto names = [] { return QDir("logs").entryList(QDir::Files, QDir::Name); };
        run(1);
        QCOMPARE(names(), QStringList({"TarnwickLauncher-0.log", "TarnwickLauncher-1.log"}));
        QCOMPARE(FS::read("logs/TarnwickLauncher-1.log"), "an earlier version\n");
        QVERIFY(!QFile::exists("TarnwickLauncher-0.log"));

        for (int number = 2; number <= 6; ++number)
            run(number);
        QCOMPARE(names().size(), 5);
        for (int generation = 0; generation < 5; ++generation) {
            const QString text = FS::read(QString("logs/TarnwickLauncher-%1.log").arg(generation));
            QVERIFY2(text.contains(QString("run %1 (").arg(6 - generation)), qPrintable(text));
        }
    }

    void saysWhyNoLogCanBeWritten()
    {
        FS::write("logs", "a file");
        LauncherLog log;
        QVERIFY(!log.open().isEmpty());
        qInfo() << "goes elsewhere";
        QCOMPARE(FS::read("logs"), "a file");
    }

    void tellsEveryReaderTheSame()
    {
        LauncherLog log;
        QCOMPARE(log.open(), "");
        // A view may log while it handles a new line. That must neither block nor interrupt the view.
        bool answered = false;
        connect(log.model(), &LogModel::rowsInserted, this, [&answered] {
            if (!std::exchange(answered, true))
                qCritical() << "from the view";
        });

        std::vector<std::jthread> threads;
        for (int thread = 0; thread < 4; ++thread) {
            threads.emplace_back([thread] {
                for (int line = 0; line < 50; ++line)
                    qInfo() << "thread" << thread << "line" << line;
            });
        }
        threads.clear();
        QCOMPARE(log.model()->rowCount(), 0);
        QTRY_COMPARE(log.model()->rowCount(), 201);
        QCOMPARE(log.model()->toPlainText(), currentLog());

        const QModelIndex last = log.model()->index(200, 0);
        QCOMPARE(last.data(Qt::UserRole).toInt(), int(MessageLevel::Error));
        const QRegularExpression form(
            "^ *\\d+\\.\\d{3} Critical: \"?from the view\"? \\(.*tst_LauncherLog::.*:\\d+\\)$");
        QVERIFY2(last.data().toString().contains(form), qPrintable(last.data().toString()));
    }

    void goesOnWithoutItsFile()
    {
        LauncherLog log;
        QCOMPARE(log.open(), "");
        qInfo() << "before";
        log.closeFile();
        qInfo() << "after";
        QTRY_COMPARE(log.model()->rowCount(), 2);
        QCOMPARE(currentLog().count('\n'), 1);
    }

    void findsItsRules_data()
    {
        QTest::addColumn<QStringList>("folders");
        QTest::addColumn<bool>("searchPerUser");
        QTest::addColumn<QString>("used");

        const QStringList all{"data", "share/TarnwickLauncher", "root"};
        QTest::newRow("the data folder wins") << all << true << "data";
        QTest::newRow("then the system's folders") << all.sliced(1) << true << "share/TarnwickLauncher";
        QTest::newRow("but not for a chosen data folder") << all.sliced(1) << false << "root";
        QTest::newRow("the application's own") << all.sliced(2) << true << "root";
        QTest::newRow("none") << QStringList() << true << "";
    }
    void findsItsRules()
    {
        QFETCH(QStringList, folders);
        QFETCH(bool, searchPerUser);
        QFETCH(QString, used);
        for (const QString& folder : folders) {
            FS::write(m_data->path(folder + "/qtlogging.ini"),
                      "[Rules]\nsome.thing.debug=false\n" + folder.toUtf8().replace('/', '.') + ".info=false\n");
        }
        qputenv("XDG_DATA_DIRS", m_data->path("share").toUtf8());
        QCoreApplication::setOrganizationName("TarnwickLauncher");
        QCoreApplication::setApplicationName("TarnwickLauncher");

        LauncherLog log;
        QCOMPARE(log.open(), "");
        log.loadRules(m_data->path("data"), searchPerUser, m_data->path("root"));
        const QString text = currentLog();
        QVERIFY2(text.contains("Info: <> Log initialized. ("), qPrintable(text));
        QCOMPARE(text.contains("Setting log rules:"), !used.isEmpty());
        for (const QString& folder : folders) {
            const QByteArray category = folder.toUtf8().replace('/', '.');
            QCOMPARE(QLoggingCategory(category).isInfoEnabled(), folder != used);
            QCOMPARE(text.contains("     " + category + ".info=false ("), folder == used);
        }
        QCOMPARE(QLoggingCategory("some.thing").isDebugEnabled(), used.isEmpty());
    }

    void writesColoursToATerminalOnly()
    {
        const QString program = QCoreApplication::applicationFilePath();
        QProcess redirected;
        redirected.start(program, {childArgument});
        QVERIFY(redirected.waitForFinished());
        const QString plain = redirected.readAllStandardError();
        QVERIFY2(plain.contains(" Warning: over here (") && !plain.contains('\033'), qPrintable(plain));
        QCOMPARE(currentLog(), plain);

        int terminal = -1;
        const pid_t child = forkpty(&terminal, nullptr, nullptr, nullptr);
        if (child == 0) {
            close(STDOUT_FILENO); // the log does not go there
            execl(qPrintable(program), qPrintable(program), childArgument, nullptr);
            _exit(127);
        }
        QByteArray shown;
        char buffer[1024];
        for (ssize_t count = 0; (count = read(terminal, buffer, sizeof buffer)) > 0;)
            shown.append(buffer, count);
        close(terminal);
        int status = -1;
        QCOMPARE(waitpid(child, &status, 0), child);
        QCOMPARE(status, 0);
        QVERIFY2(shown.contains("\033[1m\033[33mW:\033[22m over here \033[0m\033[2m("), shown);
        QVERIFY2(currentLog().contains(" Warning: over here (") && !currentLog().contains('\033'),
                 qPrintable(currentLog()));
    }

private:
    std::unique_ptr<TemporaryData> m_data;
};

int main(int argc, char** argv)
{
    QCoreApplication app(argc, argv);
    if (app.arguments().value(1) == childArgument)
        return logAWarning();
    tst_LauncherLog test;
    return QTest::qExec(&test, argc, argv);
}

#include "tst_LauncherLog.moc"
