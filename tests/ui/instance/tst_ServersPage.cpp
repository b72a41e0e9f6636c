// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/ServersPage.h"

#include "LogGame.h"
#include "core/FileSystem.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/Widgets.h"
#include "resources/ServersModel.h"

#include <QComboBox>
#include <QLineEdit>
#include <QTest>
#include <QTreeView>

// Checks how the page shares servers.dat with the game. Tests write the file, edit the list
// through the page's widgets and actions, and read the file back. The page saves when it is
// applied, when the game starts and when it is destroyed, and it takes over the game's changes to
// the file. The page works on an instance owned by the game fixture, so it must be destroyed
// before the fixture.
class tst_ServersPage : public QObject
{
    Q_OBJECT

    std::unique_ptr<LogGame> m_game;
    std::unique_ptr<ServersPage> m_page;

    QString filePath() const { return m_game->instance().gameRoot() + "/servers.dat"; }
    void writeServers(const QStringList& names) const
    {
        // All entries get the same address, so two entries with the same name are equal. The
        // removal test relies on this.
        std::vector<ServerEntry> servers;
        for (const QString& name : names) {
            ServerEntry& server = servers.emplace_back();
            server.name = name;
            server.address = "127.0.0.1:1";
        }
        FS::write(filePath(), ServerList::toNbt(servers));
    }
    QStringList savedServers() const
    {
        QStringList names;
        for (const ServerEntry& server : ServerList::fromNbt(FS::read(filePath())).servers)
            names.append(server.name);
        return names;
    }

    void openPage()
    {
        m_page = std::make_unique<ServersPage>(&m_game->instance());
        m_page->show();
        // Until this call the page shows no servers, even if the file has some.
        m_page->opened();
    }
    template <class Widget>
    Widget* find(const char* name) const
    {
        return m_page->findChild<Widget*>(name);
    }
    QTreeView* view() const { return find<QTreeView>("serversView"); }
    QStringList rows() const { return rowsOf(*view()->model()); }
    // Setting the current index also selects the row, which enables the actions for one server.
    void select(int row) const { view()->setCurrentIndex(view()->model()->index(row, 0)); }
    QAction* action(const char* name) const { return find<QAction>(name); }

private slots:
    void init() { m_game = std::make_unique<LogGame>(); }

    void cleanup()
    {
        m_page.reset();
        m_game.reset();
    }

    void editsSelectedServer()
    {
        writeServers({"a", "b"});
        openPage();
        view()->setFocus(); // sets a current row, but selects none
        const QList<const char*> forOne{"actionRemove", "actionMove_Up", "actionMove_Down", "actionJoin"};
        for (const char* name : forOne)
            QVERIFY(!action(name)->isEnabled());
        QVERIFY(!find<QLineEdit>("nameLine")->isEnabled());

        // Without a selection the new server goes to the top, and it becomes the selected one.
        action("actionAdd")->trigger();
        QCOMPARE(rows(), QStringList({"Minecraft Server", "a", "b"}));
        auto* name = find<QLineEdit>("nameLine");
        QCOMPARE(name->text(), "Minecraft Server");
        QTRY_VERIFY(find<QLineEdit>("addressLine")->hasFocus());
        name->selectAll();
        QTest::keyClicks(name, "new");
        auto* policy = find<QComboBox>("resourceComboBox");
        // The entries of the box are in the order of the enum, so its value serves as the index.
        policy->setCurrentIndex(int(ResourcePolicy::Never));
        // The list is now a, new, b. The selection moves along with the server, so the fields
        // still show "new".
        action("actionMove_Down")->trigger();
        QCOMPARE(name->text(), "new");

        // The fields must load the policy of "b" and not carry over the one just chosen for "new".
        select(2);
        QCOMPARE(name->text(), "b");
        QCOMPARE(policy->currentIndex(), int(ResourcePolicy::Ask));
        action("actionMove_Up")->trigger();
        QVERIFY(m_page->apply());
        QCOMPARE(savedServers(), QStringList({"a", "b", "new"}));
        const ServerList saved = ServerList::fromNbt(FS::read(filePath()));
        QCOMPARE(saved.servers[1].resourcePolicy, ResourcePolicy::Ask);
        QCOMPARE(saved.servers[2].resourcePolicy, ResourcePolicy::Never);
    }

    /// The game starts, changes the list and ends during the question.
    void removesWhatWasAskedFor_data()
    {
        QTest::addColumn<QStringList>("meanwhile");
        QTest::addColumn<QStringList>("then");
        // The last of two equal servers was chosen, so the first "b" stays in front of "a".
        QTest::newRow("unchanged") << QStringList{"b", "a", "b"} << QStringList{"b", "a"};
        // Row 2 now holds "a", but "b" was asked for and is removed from row 0.
        QTest::newRow("moved") << QStringList{"b", "new", "a"} << QStringList{"new", "a"};
        // Nothing is removed if the server has disappeared in the meantime.
        QTest::newRow("gone") << QStringList{"a", "c"} << QStringList{"a", "c"};
    }

    void removesWhatWasAskedFor()
    {
        QFETCH(QStringList, meanwhile);
        writeServers({"b", "a", "b"});
        openPage();
        select(2);
        MessageBoxAnswerer player;
        player.expect("Confirm Removal", QMessageBox::No);
        action("actionRemove")->trigger();
        QCOMPARE(rows().size(), 3);

        player.expectDialog("Confirm Removal", [&](QDialog& dialog) {
            // The list is written between start and end, as the game would do it, while the
            // question is still open.
            m_game->instance().setRunning(true);
            writeServers(meanwhile);
            m_game->instance().setRunning(false);
            findButton(dialog, "Yes")->click();
        });
        action("actionRemove")->trigger();
        QTEST(rows(), "then");
        QVERIFY(m_page->apply());
        QCOMPARE(savedServers(), rows());
    }

    void leavesListToRunningGame()
    {
        writeServers({"a"});
        openPage();
        select(0);
        QTest::keyClicks(find<QLineEdit>("nameLine"), "!");
        // The start alone must save the pending edit, because apply() has not been called.
        m_game->instance().setRunning(true);
        QCOMPARE(savedServers(), QStringList("a!"));
        QCOMPARE(find<QLineEdit>("nameLine")->text(), "a!");
        for (const char* name : {"actionAdd", "actionRemove", "actionMove_Up", "actionMove_Down", "actionJoin"})
            QVERIFY(!action(name)->isEnabled());
        QVERIFY(!find<QLineEdit>("nameLine")->isEnabled() && action("actionRefresh")->isEnabled());

        // The page keeps following the file while the game runs, although it allows no edits.
        writeServers({"b"});
        QTRY_COMPARE(rows(), QStringList("b"));
        QCOMPARE(find<QLineEdit>("nameLine")->text(), ""); // the selected server no longer exists
        m_game->instance().setRunning(false);
        // Adding needs no selection and is possible again, but removing does.
        QVERIFY(action("actionAdd")->isEnabled() && !action("actionRemove")->isEnabled());
    }

    void joinsSelectedServer()
    {
        writeServers({"a"});
        openPage();
        select(0);
        action("actionJoin")->trigger();
        // Gives an empty request if nothing was launched, so the checks below fail instead of
        // reading past the end.
        const LaunchRequest launch = m_game->services().m_launches.value(0);
        QCOMPARE(launch.instance, &m_game->instance());
        QVERIFY(launch.target);
        QCOMPARE(launch.target->address, "127.0.0.1");
        QCOMPARE(launch.target->port, 1);
    }

    void savesAtEnd()
    {
        openPage();
        action("actionAdd")->trigger();
        // Destroying the page saves the new server without apply().
        m_page.reset();
        QCOMPARE(savedServers(), QStringList("Minecraft Server"));

        openPage();
        action("actionAdd")->trigger();
        QDir(m_game->instance().instanceRoot()).removeRecursively();
        // The folder exists again, so writing would be possible. The file must be missing because
        // the page did not write it.
        QDir().mkpath(m_game->instance().gameRoot()); // another instance now uses the folder
        m_page.reset();
        QVERIFY(!QFile::exists(filePath()));
    }

    void doesNothingBeforeItIsOpened()
    {
        writeServers({"a"});
        m_page = std::make_unique<ServersPage>(&m_game->instance());
        // Neither the start nor the end of the game may load the list into a page that has not
        // been opened.
        m_game->instance().setRunning(true);
        m_game->instance().setRunning(false);
        QCOMPARE(rows(), QStringList());
        QVERIFY(m_page->apply());
    }
};

QTEST_MAIN(tst_ServersPage)
#include "tst_ServersPage.moc"
