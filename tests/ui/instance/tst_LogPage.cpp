// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/LogPage.h"

#include "LogGame.h"
#include "kit/HttpServer.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/TestLaunchHost.h"

#include <QCheckBox>
#include <QClipboard>
#include <QGuiApplication>
#include <QLineEdit>
#include <QPushButton>
#include <QScrollBar>
#include <QTest>
#include <QTextBlock>

// Drives a LogPage through its widgets, as a player would, and compares what its LogView shows
// with what went into the launch's log. Each test gets a new LogGame from init() and calls
// openPage() itself, since it matters whether the page opens before or after a launch. Lines go in
// through a launch task's onLogLine(). A page that is already open may show them later, so such
// checks wait with QTRY_COMPARE, while a page opened on an existing log is checked at once.
class tst_LogPage : public QObject
{
    Q_OBJECT

    std::unique_ptr<LogGame> m_game;
    // Built on the instance that m_game owns, so the page has to go first. cleanup() does this
    // explicitly, and the order of the two members gives the same result.
    std::unique_ptr<LogPage> m_page;

    void openPage()
    {
        // On a second call the new page is constructed before the assignment destroys the old one.
        // Settings changed on the old page must therefore be stored when they are clicked, not
        // when the page closes.
        m_page = std::make_unique<LogPage>(&m_game->instance());
        m_page->resize(500, 300);
        m_page->show();
    }
    // Looking for a QAbstractButton covers both push buttons and check boxes. findChild() gives
    // null for an unknown name, so the names must match the page's object names exactly.
    void click(const char* name) { m_page->findChild<QAbstractButton*>(name)->click(); }
    LogView* view() const { return m_page->findChild<LogView*>(); }
    // Each log line ends in a line break, so one line reads as "first launch\n".
    QString shown() const { return view()->toPlainText(); }

private slots:
    void init() { m_game = std::make_unique<LogGame>(); }
    void cleanup()
    {
        m_page.reset();
        m_game.reset();
    }

    // The page is opened before there is a launch and has to switch to each one that begins. Its
    // check boxes are changed on the way, to see that they reach the current log, the next launch
    // and the next page.
    void showsTheNewestLaunch()
    {
        openPage();
        for (const char* name : {"btnCopy", "btnPaste", "btnClear", "wrapCheckbox"})
            click(name); // has no effect without a log
        QCOMPARE(view()->lineWrapMode(), QPlainTextEdit::NoWrap);

        m_game->prepareLaunch().onLogLine("first launch");
        QTRY_COMPARE(shown(), "first launch\n");
        click("trackLogCheckbox");
        m_game->prepareLaunch().onLogLine("lost"); // ignored, as the settings also apply to the next launch
        // Runs the deleteLater() calls that are still pending, so that the checks below hold once
        // the objects they concern are really gone.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        const auto log = m_game->instance().getLaunchTask()->getLogModel();
        QVERIFY(log->suspended() && !log->wrapLines() && log->colorLines());
        click("trackLogCheckbox");
        m_game->instance().getLaunchTask()->onLogLine("second launch");
        // The comparison is exact, so it also shows that "lost" was dropped while the log was
        // suspended and not merely held back.
        QTRY_COMPARE(shown(), "second launch\n");

        click("colorCheckbox");
        openPage(); // the settings also apply to the next page
        QCOMPARE(shown(), "second launch\n");
        QCOMPARE(view()->lineWrapMode(), QPlainTextEdit::NoWrap);
        const auto isChecked = [this](const char* name) { return m_page->findChild<QCheckBox*>(name)->isChecked(); };
        QVERIFY(isChecked("trackLogCheckbox") && !isChecked("wrapCheckbox") && !isChecked("colorCheckbox"));

        click("btnClear");
        QCOMPARE(shown(), "");
        // Clearing removes the lines but does not detach the page: the same log goes on filling
        // it.
        m_game->instance().getLaunchTask()->onLogLine("goes on");
        QTRY_COMPARE(shown(), "goes on\n");
    }

    void greysButtonsWithoutALog()
    {
        const auto areEnabled = [this](bool enabled) {
            const QList<const char*> names{"btnCopy", "btnPaste", "btnClear"};
            // Asks whether all three buttons are in the given state, so areEnabled(false) fails if
            // even one of them is enabled.
            return std::all_of(names.begin(), names.end(), [=, this](const char* name) {
                return m_page->findChild<QAbstractButton*>(name)->isEnabled() == enabled;
            });
        };
        openPage();
        QVERIFY(areEnabled(false));
        // The open page keeps its buttons enabled for this launch's log, even when the log is
        // emptied in favour of a saved file. The page opened next disables them and mentions the
        // file's path.
        m_game->prepareLaunch().getLogModel()->clearAndSetSavedFile("logs/a.log");
        QVERIFY(areEnabled(true));
        openPage();
        QVERIFY(areEnabled(false));
        QVERIFY(shown().contains("logs/a.log"));
        m_game->prepareLaunch();
        QVERIFY(areEnabled(true));
    }

    void givesLinesTheirLook()
    {
        m_game->set("ConsoleFontSize", "large");
        LaunchTask& launch = m_game->prepareLaunch();
        launch.onLogLine("info", MessageLevel::Info);
        launch.onLogLine("fatal", MessageLevel::Fatal);
        openPage();
        const auto format = [this](int line) {
            // Reads the format of the line's first piece of text. An empty line has no such piece,
            // so the lines under test need some text.
            return view()->document()->findBlockByNumber(line).begin().fragment().charFormat();
        };
        QCOMPARE(format(0).font().pointSize(), 11);
        QCOMPARE(format(0).font().family(), "DejaVu Sans Mono");
        // Asks for the property itself, because foreground() also returns a brush when none was
        // set. An Info line sets none, whereas a Fatal line is red on black.
        QVERIFY(!format(0).hasProperty(QTextFormat::ForegroundBrush));
        QCOMPARE(format(1).foreground(), QBrush(Qt::red));
        QCOMPARE(format(1).background(), QBrush(Qt::black));
    }

    // Follows one log through a copy, an upload refused after another launch has begun, and an
    // upload whose page disappears while the question is open.
    void copiesAndUploads()
    {
        LaunchTask& launch = m_game->prepareLaunch();
        launch.onLogLine("in /home/me/games", MessageLevel::Info);
        const auto log = launch.getLogModel();
        openPage();
        click("btnCopy");
        const QStringList copied = QGuiApplication::clipboard()->text().split('\n');
        // Two line breaks give three parts: the censored log line, the time stamp, and a last part
        // that is not checked.
        QCOMPARE(copied.size(), 3);
        QCOMPARE(copied.first(), "in /home/********/games");
        QVERIFY(copied.at(1).startsWith("Clipboard copy at: "));

        // The result is written to the log that was to be uploaded, even if another launch has begun.
        MessageBoxAnswerer player;
        // The handler runs while btnPaste's click is still waiting for the answer, so the new
        // launch begins in the middle of the upload.
        player.expectDialog("Confirm Upload", [this](QDialog& dialog) {
            m_game->prepareLaunch();
            dialog.reject();
        });
        click("btnPaste");
        QStringList lines = gameLog(*log);
        // One line from the launch, one left by the copy and two from the upload.
        QCOMPARE(lines.size(), 4);
        QVERIFY(lines.at(2).startsWith(QString::number(int(MessageLevel::Launcher)) + " Log upload triggered at: "));
        QCOMPARE(lines.at(3), QString::number(int(MessageLevel::Error)) + " Log upload canceled");
        // The page has moved on to the new launch, whose log is still empty, so the cancellation
        // did not end up there.
        QCOMPARE(shown(), "");

        // Destroys the page inside its own click. The upload must still finish with the log alone
        // and write its two lines there, which makes the row count 2. After this m_page is null,
        // so click() can't be used again.
        player.expectDialog("Confirm Upload", [this](QDialog&) { m_page.reset(); });
        click("btnPaste");
        QCOMPARE(m_game->instance().getLaunchTask()->getLogModel()->rowCount(), 2);
    }

    void tellsHowAnUploadEnded_data()
    {
        QTest::addColumn<Answer>("answer");
        QTest::addColumn<QString>("box");
        QTest::addColumn<QString>("line");
        // %1 stands for the server's base address, which is known only once the server runs.
        QTest::newRow("well") << Answer("{\"key\": \"a\"}") << "Upload finished"
                              << "Log uploaded to: %1/a";
        QTest::newRow("badly") << Answer(500) << "Failed to upload logs!"
                               << "Log upload canceled";
    }

    void tellsHowAnUploadEnded()
    {
        QFETCH(Answer, answer);
        QFETCH(QString, box);
        QFETCH(QString, line);
        HttpServer server;
        server.on("/documents", answer);
        const QString base = server.url("").toString();
        SettingsObject* settings = m_game->services().settings();
        // With this type the log is sent to /documents below the custom base, which is the path
        // the server answers.
        settings->set("PastebinType", 1);
        settings->set("PastebinCustomAPIBase", base);
        LaunchTask& launch = m_game->prepareLaunch();
        openPage();
        MessageBoxAnswerer player;
        player.expect("Confirm Upload", QMessageBox::Yes);
        player.expect(box, QMessageBox::Ok);
        click("btnPaste");
        // The second box may be answered after click() has returned, so the test waits until both
        // have been counted.
        QTRY_COMPARE(player.texts().size(), 2);
        // Only the end is compared, because gameLog() puts the level's number before the text.
        QVERIFY2(gameLog(launch).last().endsWith(line.replace("%1", base)), qPrintable(shown()));
    }

    void searches()
    {
        LaunchTask& launch = m_game->prepareLaunch();
        for (const char* line : {"abc 1", "abc 2", "abc 3"})
            launch.onLogLine(line);
        openPage();
        m_page->activateWindow();
        // Shortcuts reach only an active window, so the key presses below depend on this.
        QVERIFY(QTest::qWaitForWindowActive(m_page.get()));
        auto* field = m_page->findChild<QLineEdit*>();
        // Gives the number of the selected line counted from 1. Without a selection nothing is
        // added, so a cursor still at the start gives 0, while a match in the first line gives 1.
        const auto found = [this] {
            return view()->textCursor().blockNumber() + (view()->textCursor().hasSelection() ? 1 : 0);
        };
        const auto press = [&](QKeySequence::StandardKey key) {
            QTest::keySequence(m_page.get(), QKeySequence(key));
            return found();
        };
        // The focus starts in the view, so finding it in the field afterwards proves that the
        // shortcut moved it.
        view()->setFocus();
        press(QKeySequence::Find);
        QVERIFY(field->hasFocus());
        QTest::keyClicks(field, "ABC");
        QTest::keyClick(field, Qt::Key_Return);
        QCOMPARE(found(), 1);
        QCOMPARE(press(QKeySequence::FindNext), 2);
        QCOMPARE(press(QKeySequence::FindNext), 3);
        QCOMPARE(press(QKeySequence::FindNext), 1);
        QCOMPARE(press(QKeySequence::FindPrevious), 3);
        QTest::keyClick(field, Qt::Key_Return, Qt::ShiftModifier);
        QCOMPARE(found(), 2);
    }

    void staysAtTheEnd()
    {
        LaunchTask& launch = m_game->prepareLaunch();
        // Each line has 200 characters, too many for a page 500 pixels wide. Switching the
        // wrapping or resizing the page therefore changes the number of rows and moves the end
        // away from the old scroll position.
        for (int i = 0; i < 100; ++i)
            launch.onLogLine(QString("long line ").repeated(20));
        openPage();
        QVERIFY(isAtEnd(*view()));
        click("wrapCheckbox");
        // Leaves the end on purpose, as otherwise btnBottom would have nothing to do.
        view()->verticalScrollBar()->setValue(0);
        click("btnBottom");
        QVERIFY(isAtEnd(*view()));
        click("wrapCheckbox");
        QVERIFY(isAtEnd(*view()));
        m_page->resize(400, 200);
        QVERIFY(isAtEnd(*view()));
        launch.onLogLine("last");
        QTRY_VERIFY(shown().endsWith("last\n"));
        QVERIFY(isAtEnd(*view()));
    }
};

QTEST_MAIN(tst_LogPage)
#include "tst_LogPage.moc"
