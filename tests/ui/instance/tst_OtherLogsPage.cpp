// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/OtherLogsPage.h"

#include "LogGame.h"
#include "core/FileSystem.h"
#include "core/GZip.h"
#include "kit/FileListing.h"
#include "kit/MessageBoxAnswerer.h"
#include "ui/instance/ViewLogWindow.h"

#include <QClipboard>
#include <QComboBox>
#include <QPushButton>
#include <QTest>
#include <QTextBlock>

// Writes log files into the folder of a temporary game, opens the page on them in a window of its
// own and compares what the list, the view and the buttons show. The page notices changes of the
// folders through the event loop, so tests wait with the QTRY macros after changing files, but
// compare directly after choosing an entry or clicking Reload. Message boxes are answered by a
// MessageBoxAnswerer, which has to expect them before the click that opens them. The last test
// shows the launcher's own logs in a ViewLogWindow instead.
class tst_OtherLogsPage : public QObject
{
    Q_OBJECT

    std::unique_ptr<LogGame> m_game;
    // Owns the page as its child, so a reset closes both. In the test of the launcher logs it
    // holds the ViewLogWindow itself.
    std::unique_ptr<QWidget> m_window;

    // A second call replaces the window and thereby destroys the former page, so a test can look
    // at new files with a fresh page. The window has to be shown because tests ask whether buttons
    // are visible, which is false for children of a hidden window.
    void openPage(BaseInstance* instance)
    {
        m_window = std::make_unique<QWidget>();
        auto* page = new OtherLogsPage("id", [] { return QString("Title"); }, "Help", instance, m_window.get());
        m_window->resize(page->size());
        m_window->show();
        page->opened();
    }
    void openGamePage() { openPage(&m_game->instance()); }

    QComboBox* files() const { return m_window->findChild<QComboBox*>(); }
    QStringList listed() const
    {
        QStringList names;
        for (int i = 0; i < files()->count(); ++i)
            names.append(files()->itemText(i));
        return names;
    }
    QAbstractButton* button(const char* name) const { return m_window->findChild<QAbstractButton*>(name); }
    bool isEnabled(const char* name) const { return button(name)->isEnabled(); }
    LogView* view() const { return m_window->findChild<LogView*>(); }
    QString shown() const { return view()->toPlainText(); }
    QString gamePath(const QString& name) const { return m_game->instance().gameRoot() + '/' + name; }
    // Dates the file `daysAgo` days before a fixed day, so the order in the list does not depend
    // on how fast the test writes. Files written with the default share one date.
    void write(const QString& name, const QByteArray& content, int daysAgo = 0) const
    {
        FS::write(gamePath(name), content);
        QFile file(gamePath(name));
        // Qt changes the time of open files only, and ReadWrite keeps the content that was written
        // above, where WriteOnly alone would empty the file.
        if (!file.open(QIODevice::ReadWrite) ||
            !file.setFileTime(QDateTime(QDate(2024, 1, 31), {}).addDays(-daysAgo), QFileDevice::FileModificationTime))
            qFatal("Cannot date %s", qPrintable(name));
    }
    static QByteArray zipped(const QByteArray& content)
    {
        QByteArray result;
        return GZip::zip(content, result) ? result : QByteArray();
    }

private slots:
    void init()
    {
        m_game = std::make_unique<LogGame>();
        for (const char* variable : {"HOME", "XDG_DATA_HOME"}) // determines the place of the trash
            qputenv(variable, m_game->path("home").toUtf8());
    }
    void cleanup()
    {
        // The window goes first, because its page works on the instance that belongs to the game.
        m_window.reset();
        m_game.reset();
    }

    void listsTheLogsOfAGame()
    {
        const QStringList names = {"crash-reports/crash.txt", "logs/new.log", "logs/old.log.gz", "hs_err.log"};
        // Each file is a day older than the one before it, so hs_err.log is three days older than
        // crash.txt. The page has to list them in just this order.
        for (int i = 0; i < names.size(); ++i)
            write(names[i], "x", i);
        // None of these may be listed: a text file outside of crash-reports, a picture, and a
        // folder whose name ends like that of a log.
        makeFiles(gamePath(""), {"options.txt", "logs/picture.png", "logs/folder.log/"});
        openGamePage();
        QCOMPARE(listed(), names);
        QVERIFY(!button("trackLogCheckbox")->isVisible());
        QCOMPARE(shown(), "x\n");

        // The list follows changes of the folders, even of new ones, and keeps the selected file.
        write("crash-reports/crash.txt", "y");
        QVERIFY(QFile::remove(gamePath("hs_err.log")));
        QTRY_COMPARE(listed(), names.first(3));
        // The new content "y" stays unseen until Reload is clicked: a change of the folder updates
        // the list, but does not read the selected file again.
        QCOMPARE(shown(), "x\n");
        button("btnReload")->click();
        QCOMPARE(shown(), "y\n");
        QVERIFY(QDir(gamePath("logs")).removeRecursively());
        QTRY_COMPARE(listed(), names.first(1));
        QVERIFY(QDir().mkdir(gamePath("logs")));
        write("hs_err.log", "x"); // listed together with the new folder
        QTRY_COMPARE(files()->count(), 2);
        write("logs/latest.log", "z");
        // This entry appears only if the page also follows the folder that was created anew.
        QTRY_COMPARE(files()->count(), 3);
        QVERIFY(QFile::remove(gamePath("crash-reports/crash.txt")));
        // The selected file is gone, so the next entry is shown. Its "z" tells it from hs_err.log,
        // which contains "x".
        QTRY_COMPARE(shown(), "z\n");
    }

    void readsLines_data()
    {
        QTest::addColumn<QByteArray>("content");
        QTest::addColumn<QString>("lines");
        // Both kinds of line ends count, blank lines are dropped, and the last line gets the end
        // that it lacks.
        QTest::newRow("line ends") << QByteArray("a\r\n\r\n\nb\n\r\nc") << "a\nb\nc\n";
        QTest::newRow("empty") << QByteArray() << "";
        // Characters of three bytes cross the borders of all blocks.
        const QByteArray line = "x" + QByteArray("\xe2\x82\xac").repeated(10'000) + "\n";
        // A line has 1 + 30,000 + 1 = 30,002 bytes, which leaves 2 when divided by 3. So the
        // characters of each line are shifted against those of the line before, and a border that
        // misses a character in one line would cut one in another.
        QTest::newRow("long lines") << line.repeated(9) << QString::fromUtf8(line.repeated(9));
    }

    void readsLines()
    {
        QFETCH(QByteArray, content);
        QFETCH(QString, lines);
        write("plain.log", content);
        openGamePage();
        QCOMPARE(shown(), lines);
        if (content.isEmpty())
            return;
        // With the plain file gone, the packed one is the only entry, and the new page selects it.
        QVERIFY(QFile::remove(gamePath("plain.log")));
        write("zipped.log.gz", zipped(content));
        openGamePage();
        QCOMPARE(shown(), lines);
    }

    void copiesWithoutThePlayersName()
    {
        write("a.log", QByteArray(29'990, 'x') + "/home/steve/x\nend"); // the view cuts this path in two
        openGamePage();
        button("btnCopy")->click();
        const QString copied = QGuiApplication::clipboard()->text();
        // The name is masked although the view holds it in two parts, and the cut adds no line
        // break to the copy. A failure prints just the last 50 characters of some 30,000.
        QVERIFY2(copied.endsWith("x/home/********/x\nend\n"), qPrintable(copied.right(50)));
    }

    void stopsAtTheLineLimit_data()
    {
        QTest::addColumn<bool>("stop");
        QTest::addColumn<QString>("lines");
        // With a limit of 3, stopping keeps two lines and uses the third for the message. Going on
        // drops the oldest lines instead, so 3, 4 and 5 remain of five.
        QTest::newRow("stop") << true << "1\n2\nCannot display this log since the log length surpassed 3 lines.\n";
        QTest::newRow("go on") << false << "3\n4\n5\n";
    }

    void stopsAtTheLineLimit()
    {
        QFETCH(bool, stop);
        m_game->set("ConsoleMaxLines", 3);
        m_game->set("ConsoleOverflowStop", stop);
        for (const bool zip : {false, true}) {
            write(zip ? "a.log.gz" : "a.log", zip ? zipped("1\n2\n3\n4\n5") : "1\n2\n3\n4\n5");
            openGamePage();
            QTEST(shown(), "lines");
            // Removes the plain file before the packed one is written, or the next page would have
            // two entries to choose from. The folder comes back with the next write.
            QVERIFY(QDir(gamePath("")).removeRecursively());
        }
    }

    void guessesLevels()
    {
        // A line that begins with "at" takes its level from the exception above it. The first line
        // has none above it and stays without color, the third one follows line two.
        write("a.log", "\tat nothing\njava.lang.Exception: oops\n\tat Game\n");
        openGamePage();
        // Asks whether a color was set at all, not which one, so text in the default color counts
        // as uncolored.
        const auto hasColor = [this](int line) {
            const auto fragment = view()->document()->findBlockByNumber(line).begin().fragment();
            return fragment.charFormat().hasProperty(QTextFormat::ForegroundBrush);
        };
        QVERIFY(!hasColor(0) && hasColor(1) && hasColor(2));
        button("colorCheckbox")->click();
        QVERIFY(!hasColor(1));
    }

    /// The upload contains the message that is shown in place of the log. The file can still be deleted.
    void tellsWhyAFileIsNotShown()
    {
        write("c.log", "a log");
        // A gzip stream ends with eight bytes for the checksum and the length. Without them the
        // text is complete, but the stream is not.
        write("b.log.gz", zipped("another log").chopped(8));
        // These are 12,582,912 bytes, exactly 12 MiB and the most that the page shows; one more
        // 'x' is too many. The limit applies to the unpacked size, since so many equal bytes pack
        // into a tiny file. Blank lines are dropped, so only "x" will remain to be shown.
        const QByteArray largest = QByteArray(12'582'911, '\n') + 'x';
        write("a.log", largest + 'x');
        write("d.log.gz", zipped(largest + 'x'));
        openGamePage();

        files()->setCurrentText("c.log");
        QCOMPARE(shown(), "a log\n");
        const char tooBig[] =
            "The file (%1) is too big. You may want to open it in a viewer optimized for large files.";
        for (const auto& [name, text] :
             {std::pair("a.log", tooBig),
              {"d.log.gz", tooBig},
              {"b.log.gz", "The file (%1) encountered an error when reading: invalid or incomplete deflate data."}}) {
            files()->setCurrentText(name);
            // Changing the color or the wrapping must leave the message in place, and not bring
            // back the log that was shown before.
            button("colorCheckbox")->click();
            button("wrapCheckbox")->click();
            QCOMPARE(shown(), QString(text).arg(gamePath(name)));
            QVERIFY(isEnabled("btnDelete"));
        }
        // The same names now hold files of just the allowed size. The selection is still on
        // b.log.gz, so choosing each of them reads it anew.
        write("a.log", largest);
        write("d.log.gz", zipped(largest));
        for (const char* name : {"a.log", "d.log.gz"}) {
            files()->setCurrentText(name);
            QCOMPARE(shown(), "x\n");
        }
    }

    void triesAgainToOpenAFile()
    {
        write("a.log", "a");
        write("logs/b.log", "b");
        openGamePage();
        QCOMPARE(files()->currentText(), "logs/b.log");
        m_window->findChild<OtherLogsPage*>()->closed(); // the list no longer follows the folder
        // A folder in place of the file makes opening fail whatever rights the user has, while the
        // entry remains in the list.
        QVERIFY(QFile::remove(gamePath("a.log")) && QDir().mkdir(gamePath("a.log")));
        MessageBoxAnswerer player;
        player.expect("Error", QMessageBox::Ok);
        files()->setCurrentText("a.log");
        QTRY_COMPARE(player.texts().size(), 1);
        QVERIFY(player.texts().first().startsWith("Unable to open a.log for reading: "));
        QCOMPARE(shown(), "");
        // Reload stays enabled as the way to try again, whereas the buttons that need a readable
        // file are off.
        QVERIFY(isEnabled("btnReload") && !isEnabled("btnCopy") && !isEnabled("btnDelete") && !view()->isEnabled());

        QVERIFY(QDir().rmdir(gamePath("a.log")));
        write("a.log", "a");
        button("btnReload")->click();
        QCOMPARE(shown(), "a\n");
        QVERIFY(isEnabled("btnCopy") && isEnabled("btnDelete") && view()->isEnabled());
    }

    void deletesTheChosenOne()
    {
        // Each file contains its own name, so the view tells which one is selected.
        for (const char* name : {"logs/a.log", "b.log"})
            write(name, name);
        openGamePage();
        MessageBoxAnswerer player;
        player.expect("Confirm Deletion", QMessageBox::No);
        button("btnDelete")->click();
        QVERIFY(QFile::exists(gamePath("logs/a.log")));

        // If the file disappears during the question, another one is selected.
        player.expectDialog("Confirm Deletion", [this](QDialog& dialog) {
            // The wait inside the question runs the event loop, so the page moves on to b.log
            // before Yes is given. The answer must still apply to logs/a.log, the file that the
            // question named.
            QVERIFY(QFile::remove(gamePath("logs/a.log")));
            QTRY_COMPARE(shown(), "b.log\n");
            dialog.done(QMessageBox::Yes);
        });
        player.expect("Error", QMessageBox::Ok);
        button("btnDelete")->click();
        // Two questions and the error make three texts.
        QTRY_COMPARE(player.texts().size(), 3);
        QVERIFY(player.texts().last().startsWith("Unable to delete logs/a.log: "));
        QVERIFY(QFile::exists(gamePath("b.log")));

        player.expect("Confirm Deletion", QMessageBox::Yes);
        button("btnDelete")->click();
        QTRY_COMPARE(files()->count(), 0);
        QCOMPARE(shown(), "");
        QVERIFY(!isEnabled("btnDelete") && !isEnabled("btnClean") && !isEnabled("btnReload"));
        // Deleting moves the file to the trash, which lies below XDG_DATA_HOME, and keeps its
        // content.
        QCOMPARE(contentOf(m_game->path("home/Trash/files/b.log")), "b.log");
    }

    void deletesAll_data()
    {
        QTest::addColumn<int>("count");
        QTest::addColumn<QString>("question");
        QTest::addColumn<QString>("failure");
        const QString names = "logs/0.log\nlogs/1.log\nlogs/2.log\nlogs/3.log\nlogs/4.log";
        // Up to five files are named one by one in the question and in the error; from six on, a
        // general text replaces the names.
        QTest::newRow("few") << 5 << "Are you sure you want to delete all these files?\n" + names
                             << "Couldn't delete some files:\n" + names;
        QTest::newRow("many") << 6 << "Are you sure you want to delete all log files?"
                              << "Couldn't delete some files!";
    }

    void deletesAll()
    {
        QFETCH(int, count);
        const auto writeAll = [&] {
            for (int i = 0; i < count; ++i)
                write(QString("logs/%1.log").arg(i), "x");
        };
        writeAll();
        openGamePage();
        MessageBoxAnswerer player;
        player.expect("Confirm Cleanup", QMessageBox::Ok);
        button("btnClean")->click();
        QTRY_COMPARE(files()->count(), 0);

        writeAll();
        // The list has to be filled again before the click, since its entries are what gets
        // deleted.
        QTRY_COMPARE(files()->count(), count);
        // Deleting these files fails even for root: folders have taken their places, and the trash cannot be used.
        QVERIFY(QDir(m_game->path("home/Trash/info")).removeRecursively());
        // A link cannot take a name that is in use, so the folder above had to go first. The trash
        // needs an entry in "info" for each file, and none can be created in /proc.
        QVERIFY(QFile::link("/proc", m_game->path("home/Trash/info")));
        player.expectDialog("Confirm Cleanup", [&](QDialog& dialog) {
            for (int i = 0; i < count; ++i) {
                const QString path = gamePath(QString("logs/%1.log").arg(i));
                QVERIFY(QFile::remove(path) && QDir().mkdir(path));
            }
            dialog.done(QMessageBox::Ok);
        });
        player.expect("Error", QMessageBox::Ok);
        button("btnClean")->click();
        // The question of the first cleanup is text 0, so the second question and its error are
        // texts 1 and 2.
        QTRY_COMPARE(player.texts().size(), 3);
        QTEST(player.texts().at(1), "question");
        QTEST(player.texts().at(2), "failure");
    }

    void showsTheLauncherLogs()
    {
        LogModel& live = m_game->launcherLog();
        // Enough lines to make the view scroll, as otherwise it would be at its end in any case.
        for (int i = 0; i < 100; ++i)
            live.append(MessageLevel::Info, "live line");
        FS::write("logs/Tarnwick-0.log", "1.5 ERROR: broken\n1.6 no level\n");
        const QPointer window = new ViewLogWindow;
        m_window.reset(window);
        QCOMPARE(listed(), QStringList({"Current logs", "logs/Tarnwick-0.log"}));
        QVERIFY(isAtEnd(*view()));
        // The live log is no file, so it cannot be deleted, but it can be tracked.
        QVERIFY(!isEnabled("btnDelete") && !isEnabled("btnClean") && isEnabled("trackLogCheckbox"));
        live.append(MessageLevel::Info, "new line");
        QTRY_VERIFY(shown().endsWith("new line\n"));
        QVERIFY(isAtEnd(*view()));

        files()->setCurrentIndex(1);
        QCOMPARE(shown(), "1.5 ERROR: broken\n1.6 no level\n");
        QCOMPARE(view()->document()->firstBlock().begin().fragment().charFormat().foreground(), QBrush(Qt::red));
        QCOMPARE(button("btnReload")->text(), "&Reload");
        QVERIFY(isEnabled("btnDelete") && isEnabled("btnClean") && !isEnabled("trackLogCheckbox"));

        files()->setCurrentIndex(0);
        // Reading a file in between has cost none of the 100 + 1 lines.
        QCOMPARE(live.rowCount(), 101);
        button("trackLogCheckbox")->click();
        QVERIFY(live.suspended());
        // A change of the language sets the texts of the buttons again. For the live log the
        // button has to remain "Clear", not go back to "&Reload".
        QEvent languageChange(QEvent::LanguageChange);
        QCoreApplication::sendEvent(window, &languageChange);
        QCOMPARE(button("btnReload")->text(), "Clear");
        button("btnReload")->click();
        QCOMPARE(live.rowCount(), 0);
        QCOMPARE(shown(), "");

        QSignalSpy closing(window, &ViewLogWindow::isClosing);
        // The window deletes itself after closing, so the unique pointer gives it up first, or it
        // would be deleted twice. The QPointer turns null when that has happened.
        m_window.release()->close();
        QCOMPARE(closing.size(), 1);
        QTRY_VERIFY(!window);
    }
};

QTEST_MAIN(tst_OtherLogsPage)
#include "tst_OtherLogsPage.moc"
