// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/JavaPage.h"

#include "core/FileSystem.h"
#include "kit/FakeJava.h"
#include "kit/HttpServer.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/TestGame.h"
#include "kit/Widgets.h"
#include "ui/common/VersionSelectWidget.h"

#include <QPlainTextEdit>
#include <QTabWidget>
#include <QTest>

#include <csignal>

namespace {

// The three properties that a Java must report to be listed; a fake Java prints them when it is
// asked.
const QByteArray working = "java.vendor=V\njava.version=17.0.2\nos.arch=amd64\n";

} // namespace

// Drives the launcher's Java page as a player would, by clicking buttons and selecting rows, and
// then looks at the list, the disk and the settings. Searching for runtimes starts programs and
// takes time, so results in the list are awaited with QTRY macros. A message box or dialog must be
// announced to m_player before the click that opens it.
class tst_JavaPage : public QObject
{
    Q_OBJECT

    std::unique_ptr<TestGame> m_game;
    std::unique_ptr<MessageBoxAnswerer> m_player;
    // Created by each test itself, since some prepare the disk first and others need the page to
    // exist before a Java does.
    std::unique_ptr<JavaPage> m_page;

    const VersionSelectWidget& list() const { return *m_page->findChild<VersionSelectWidget*>("managedJavaList"); }
    int count() const { return list().view()->model()->rowCount(); }
    void click(const QString& text) const { findButton(*m_page, text)->click(); }
    // Looks for the path in the third column, the one with index 2. match() compares the beginning
    // of the text by default and returns at most one hit. Without a hit the current row is cleared
    // and the result is false, so callers verify it before they click.
    bool select(const QString& path) const
    {
        const QAbstractItemModel& model = *list().view()->model();
        const QModelIndexList found = model.match(model.index(0, 2), Qt::DisplayRole, path);
        list().view()->setCurrentIndex(found.value(0));
        return !found.isEmpty();
    }

private slots:
    void init()
    {
        m_game = std::make_unique<TestGame>();
        m_player = std::make_unique<MessageBoxAnswerer>();
    }
    // The page goes first, as it uses the services of the game and may open boxes that the player
    // answers.
    void cleanup()
    {
        m_page.reset();
        m_player.reset();
        m_game.reset();
    }

    // Three of the five runtimes are listed: one reports no version or architecture and one exits
    // with 1. The directory names jre and jre-<b>17 begin alike, so a removal that goes by a
    // prefix would take the wrong one as well.
    void removesOnlyWhatIsNamed()
    {
        const FakeJava shorter("java/jre/bin/java", working);
        const FakeJava longer("java/jre-<b>17/bin/java", working);
        const FakeJava elsewhere("jdk/bin/java", working);
        const FakeJava half("java/half/bin/java", "java.vendor=V\n");
        const FakeJava failing("java/failing/bin/java", working, 1);
        // This runtime lies outside the java directory and is reached through a link only.
        QVERIFY(QFile::link(m_game->path("jdk"), "java/linked"));
        m_page = std::make_unique<JavaPage>();
        click("Remove"); // has no effect on an empty list
        QTRY_COMPARE(count(), 3);

        QVERIFY(select(longer.path()));
        // Answering No must leave the files alone. The name appears in the message as it is on
        // disk, with its <b> intact.
        m_player->expect("Confirm Deletion", QMessageBox::No);
        click("Remove");
        QVERIFY(QFile::exists(longer.path()));
        QCOMPARE(m_player->texts(), QStringList("You are about to remove  the Java installation named \"jre-<b>17\".\n"
                                                "Are you sure?"));

        for (const FakeJava& java : {longer, elsewhere}) {
            QVERIFY(select(java.path()));
            m_player->expect("Confirm Deletion", QMessageBox::Yes);
            const int before = count();
            click("Remove");
            // The files are deleted first and the list is read again afterwards, so the row may
            // vanish with a delay.
            QTRY_COMPARE(count(), before - 1);
        }
        // The link is gone as well, while runtimes that were never listed and the one with the
        // shorter name remain.
        QCOMPARE(QDir("java").entryList(QDir::Dirs | QDir::NoDotAndDotDot), QStringList({"failing", "half", "jre"}));
        // Only the link was removed, not the directory that it points to.
        QVERIFY(QFile::exists(elsewhere.path()));

        QVERIFY(select(shorter.path()));
        QVERIFY(QDir("java/jre").removeRecursively()); // by the player
        // The row is still there but its directory is not. No question is announced for this
        // click; the list just has to catch up with the disk.
        click("Remove");
        QTRY_COMPARE(count(), 0);
    }

    // A refresh must not be lost when a search is already running, nor when the download dialog is
    // cancelled. A change of the Java directory has to renew the list without any click.
    void listsWhatCameMeanwhile()
    {
        m_page = std::make_unique<JavaPage>();
        const FakeJava first("java/first/bin/java", working);
        click("Refresh"); // while the first search is still running
        QTRY_COMPARE(count(), 1);

        // Takes the place of the internet, so the download dialog cannot reach a real server.
        const HttpServer nothingThere;
        m_game->services().m_network.m_internet = &nothingThere;
        m_player->expectDialog("Install Java", [](QDialog& dialog) {
            // Appears while the dialog is open. The dialog is rejected and the page must still
            // look again.
            const FakeJava second("java/second/bin/java", working);
            dialog.reject();
        });
        click("Download");
        QTRY_COMPARE(count(), 2);

        m_game->set("JavaDir", "others");
        QTRY_COMPARE(count(), 0);
    }

    void beginsWithItsTabs()
    {
        m_page = std::make_unique<JavaPage>();
        // Containers and labels in the chain take no focus by Tab and are skipped. The chain is a
        // ring, so the loop ends only if some widget accepts Tab.
        const QWidget* next = m_page->nextInFocusChain();
        while (!(next->focusPolicy() & Qt::TabFocus))
            next = next->nextInFocusChain();
        QCOMPARE(next, m_page->findChild<QTabWidget*>());
    }

    void warnsAboutArgumentsThatItSaved()
    {
        m_page = std::make_unique<JavaPage>();
        m_page->findChild<QPlainTextEdit*>("jvmArgsTextBox")->setPlainText("-Xmx2G");
        m_player->expect("JVM arguments warning", QMessageBox::Ok);
        // The warning does not hold the arguments back: apply() succeeds and the refused text is
        // stored.
        QVERIFY(m_page->apply());
        QCOMPARE(m_game->services().settings()->get("JvmArgs"), "-Xmx2G");
    }

    void mayCloseWhileItLooksForRuntimes()
    {
        // The process id is written to another name and then moved, so the test never reads a
        // half-written file. exec keeps that id for sleep, which makes it the id of the very
        // process that the page started.
        FS::write("java/jre/java", "#!/bin/sh\necho $$ >started.new\nmv started.new started\nexec sleep 100\n");
        QFile::setPermissions("java/jre/java", QFile::ReadOwner | QFile::ExeOwner);
        m_page = std::make_unique<JavaPage>();
        QTRY_VERIFY(QFile::exists("started"));
        m_page.reset();
        const int runtime = FS::read("started").trimmed().toInt();
        // toInt() gives 0 for unreadable text, and kill() with 0 would address the test's own
        // process group.
        QVERIFY(runtime > 0);
        // Signal 0 sends nothing and only asks whether the process exists. An ended child counts
        // as existing until it has been waited for, hence the repeated attempts.
        QTRY_VERIFY(::kill(runtime, 0) != 0); // the started Java must end too
    }
};

QTEST_MAIN(tst_JavaPage)
#include "tst_JavaPage.moc"
