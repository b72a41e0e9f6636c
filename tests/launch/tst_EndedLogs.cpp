// SPDX-License-Identifier: GPL-3.0-or-later
#include "launch/EndedLogs.h"

#include "core/FileSystem.h"
#include "kit/FileListing.h"
#include "kit/LogCapture.h"
#include "kit/TemporaryData.h"
#include "launch/LogModel.h"

#include <QIdentityProxyModel>
#include <QTest>

// Checks that the logs of ended games move from memory into files, oldest first, once too many
// lines are held. Each test ends games through endGame(), which fills a log, creates the game's
// folder and hands both to EndedLogs. Saving happens later, so results are awaited with the QTRY
// macros.
class tst_EndedLogs : public QObject
{
    Q_OBJECT

    std::unique_ptr<TemporaryData> m_data;
    // Owns the logs, while EndedLogs gets plain pointers. Each EndedLogs is local to its test and
    // so is gone before cleanup() clears these.
    std::vector<std::unique_ptr<LogModel>> m_logs;

    /// Ends a game with this log. A log keeps at most ten lines.
    LogModel& endGame(EndedLogs& ended, const QString& name, int lines, const QString& line = "line")
    {
        auto log = std::make_unique<LogModel>();
        log->setMaxLines(10);
        for (int i = 1; i <= lines; ++i)
            log->append(MessageLevel::Info, QString("%1 %2").arg(line).arg(i));
        QDir().mkdir(name);
        ended.add(log.get(), m_data->path(name));
        return *m_logs.emplace_back(std::move(log));
    }

private slots:
    void init() { m_data = std::make_unique<TemporaryData>(); }
    void cleanup()
    {
        m_logs.clear();
        m_data.reset();
    }

    void makesFilesOfTheOldest()
    {
        EndedLogs ended;
        LogModel& first = endGame(ended, "first", 3);
        LogModel& second = endGame(ended, "second", 4);
        LogModel& third = endGame(ended, "third", 3);
        LogModel& last = endGame(ended, "last", 6);
        QTRY_COMPARE(second.savedFile(), "logs/TarnwickLauncher.log");
        // The saved path is relative to the folder of each game, so two games can have the same
        // one.
        QCOMPARE(first.savedFile(), second.savedFile());
        QCOMPARE(first.rowCount() + second.rowCount(), 0);
        QCOMPARE(FS::read("first/logs/TarnwickLauncher.log"), "line 1\nline 2\nline 3\n");
        // Counted from the newest, "last" and "third" hold 6 + 3 = 9 lines and stay. The 4 of
        // "second" would make 13.
        QCOMPARE(third.rowCount() + last.rowCount(), 9);

        m_logs.erase(m_logs.begin() + 2); // as when its instance is launched again
        LogModel& next = endGame(ended, "next", 4);
        endGame(ended, "newest", 1);
        // "newest" and "next" hold 5 lines, and the 6 of "last" would make 11.
        QTRY_COMPARE(last.rowCount(), 0);
        QCOMPARE(next.rowCount(), 4);
    }

    void leavesWhatAWindowShows()
    {
        EndedLogs ended;
        LogModel& shown = endGame(ended, "shown", 10);
        auto window = std::make_unique<QIdentityProxyModel>();
        // A model attached to the log marks it as shown, so the younger "unseen" is saved in its
        // place.
        window->setSourceModel(&shown);
        LogModel& unseen = endGame(ended, "unseen", 10);
        endGame(ended, "newest", 10);
        QTRY_VERIFY(!unseen.savedFile().isEmpty());
        QCOMPARE(shown.rowCount(), 10);
        window.reset();
        ended.limit();
        QTRY_COMPARE(shown.rowCount(), 0);
    }

    void leavesWhatCannotBeSaved()
    {
        EndedLogs ended;
        LogModel& log = endGame(ended, "game", 10);
        // With its folder gone the log cannot be written. It must keep its lines, and saving must
        // not bring the folder back.
        QVERIFY(QDir().rmdir("game"));
        const LogCapture launcherLog;
        endGame(ended, "newest", 1);
        QTRY_VERIFY(launcherLog.contains("Could not save the log of a game"));
        QCOMPARE(log.rowCount(), 10);
        QVERIFY(!QFileInfo::exists("game"));

        // A log that failed must not hold up the ones after it.
        LogModel& other = endGame(ended, "other", 10);
        endGame(ended, "last", 1);
        QTRY_VERIFY(!other.savedFile().isEmpty());
        QCOMPARE(log.rowCount(), 10);
    }

    void makesFilesThatPagesShow()
    {
        EndedLogs ended;
        // Three such lines exceed the limit because of their numbers and line ends, so a file
        // takes two: 1 and 2, 3 and 4, then 5.
        const QString longLine(LogModel::maxFileSize / 3, 'x');
        endGame(ended, "game", 5, longLine);
        endGame(ended, "newest", 6);
        QTRY_COMPARE(filesOf("game/logs"),
                     QStringList({"TarnwickLauncher-2.log", "TarnwickLauncher-3.log", "TarnwickLauncher.log"}));
        QVERIFY(QFileInfo("game/logs/TarnwickLauncher.log").size() <= LogModel::maxFileSize);
        QVERIFY(FS::read("game/logs/TarnwickLauncher-3.log").endsWith("x 5\n"));

        endGame(ended, "game", 10);
        endGame(ended, "last", 1);
        QTRY_COMPARE(filesOf("game/logs"), QStringList({"TarnwickLauncher-2.log", "TarnwickLauncher.log"}));
        QCOMPARE(FS::read("game/logs/TarnwickLauncher-2.log"), "line 10\n");
    }
};

QTEST_GUILESS_MAIN(tst_EndedLogs)
#include "tst_EndedLogs.moc"
