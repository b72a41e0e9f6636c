// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/WorldListPage.h"

#include "game/MCEditTool.h"
#include "kit/FileListing.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/TestArchive.h"
#include "kit/TestGame.h"
#include "kit/TestPack.h"
#include "kit/TestPicture.h"
#include "kit/TestWorld.h"
#include "kit/Widgets.h"
#include "launch/MinecraftTarget.h"
#include "resources/WorldList.h"
#include "ui/instance/PackPages.h"
#include "ui/instance/WorldDataPacksDialog.h"

#include <QClipboard>
#include <QDesktopServices>
#include <QFileDialog>
#include <QGuiApplication>
#include <QJsonArray>
#include <QLineEdit>
#include <QTest>
#include <QTreeView>

/// Uses the open page of an instance with the worlds "Alpha" and "Beta", in the folders "a" and "b".
class tst_WorldListPage : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        m_game.emplace();
        // Deleted worlds go to the trash below this folder, so the test does not touch the trash
        // of the user who runs it.
        qputenv("XDG_DATA_HOME", m_game->path("home").toUtf8()); // with an empty trash
        makeWorld(saves("a"), "Alpha");
        QTest::qSleep(10); // the folders need different creation times
        makeWorld(saves("b"), "Beta");
        m_page = std::make_unique<WorldListPage>(&m_game->instance(), m_game->instance().worldList());
        m_page->show();
        // No window hosts the page, so the test itself has to tell it that it was opened.
        m_page->opened();
        QTRY_COMPARE(worlds(), QStringList({"Alpha", "Beta"}));
        m_player.emplace();
    }
    void cleanup()
    {
        // The page uses the instance and its world list, so it must go before the game.
        // deletesTheRightWorldOrNone() also calls this and init() itself, in the middle of a test.
        m_player.reset();
        m_page.reset();
        m_game.reset();
        qunsetenv("XDG_DATA_HOME");
    }

    void offersWhatCanBeDone()
    {
        const auto enabled = [this] {
            QStringList names;
            for (const QAction* action : m_page->findChildren<QAction*>(QRegularExpression("^action"))) {
                // Hidden actions count as unavailable too. The name is cut after the six letters
                // of "action", so "actionAdd" gives "Add".
                if (action->isEnabled() && action->isVisible())
                    names += action->objectName().mid(6);
            }
            return names.join(' ');
        };
        QCOMPARE(enabled(), "Add Refresh View_Folder");
        choose("Alpha");
        QCOMPARE(enabled(), "Add Rename Copy Remove MCEdit Data_Packs Copy_Seed Refresh View_Folder");

        // Join appears only when the game has this trait, and Reset_Icon only when the world has
        // an icon. Both are missing from the list above.
        m_game->add("net.minecraft", {{"+traits", QJsonArray{"feature:is_quick_play_singleplayer"}}});
        QCOMPARE(m_game->resolve(Net::Mode::Offline), "");
        FS::write(saves("a/icon.png"), testPicture(64, 64));
        trigger("Refresh");
        QCOMPARE(enabled(), "Add Join Rename Copy Remove MCEdit Data_Packs Reset_Icon Copy_Seed Refresh View_Folder");
        const auto icon = [this] {
            // One pixel is enough to tell the red test picture from the default icon.
            return view().currentIndex().data(Qt::DecorationRole).value<QIcon>().pixmap(64).toImage().pixelColor(9, 9);
        };
        QCOMPARE(icon(), QColor(Qt::red));
        trigger("Reset_Icon");
        QVERIFY(!enabled().contains("Reset_Icon"));
        QVERIFY(icon() != QColor(Qt::red));

        trigger("Copy_Seed");
        QCOMPARE(QGuiApplication::clipboard()->text(), "42");
        trigger("Join");
        // The launch needs the name of the folder, "a", and not the displayed name "Alpha".
        QCOMPARE(m_game->services().m_launches.value(0).target->world, "a");
        m_game->instance().setRunning(true);
        // A running game rules out Join, but Rename stays available and asks first.
        QVERIFY(!enabled().contains("Join") && enabled().contains("Rename"));
        m_game->instance().setRunning(false);
        QVERIFY(enabled().contains("Join"));
    }

    void leavesRoomForTheNamesBesideAWarning()
    {
        // A fixed size makes the limit of 150 pixels below meaningful. The linked folder is the
        // world that gets the warning.
        m_page->resize(800, 400);
        QVERIFY(QFile::link(saves("a"), saves("linked")));
        QTRY_COMPARE(worlds().size(), 3);
        QCoreApplication::processEvents();
        QVERIFY2(view().columnWidth(0) > 150, qUtf8Printable(QString::number(view().columnWidth(0))));
    }

    /// The folder changes during the question.
    void deletesTheRightWorldOrNone_data()
    {
        QTest::addColumn<QStringList>("moves"); // pairs of old and new names
        QTest::addColumn<QStringList>("left");
        QTest::newRow("as it was") << QStringList() << QStringList("Beta");
        // Alpha has left the folder, so there is nothing to delete, and Beta must not be taken
        // instead.
        QTest::newRow("gone") << QStringList{"a", "../elsewhere"} << QStringList("Beta");
        // The moves run in this order: "a" becomes "c", which frees the name for "b". The folder
        // "a" then holds Beta, so deleting by path would remove the wrong world. Both must remain.
        QTest::newRow("others took its place") << QStringList{"a", "c", "b", "a"} << QStringList({"Alpha", "Beta"});
        // Alpha keeps its folder and is deleted, although "0" now sorts before "a" and could shift
        // the rows.
        QTest::newRow("others moved") << QStringList{"b", "0"} << QStringList("Beta");
    }
    void deletesTheRightWorldOrNone()
    {
        QFETCH(const QStringList, moves);
        for (const bool isListed : {false, true}) { // whether the list has already noticed the moves
            choose("Alpha");
            m_player->expectDialog("Confirm Deletion", [&](QDialog& dialog) {
                for (int i = 0; i < moves.size(); i += 2)
                    QVERIFY(QFile::rename(saves(moves[i]), saves(moves[i + 1])));
                // In this pass the list is already up to date when Yes is clicked. In the other
                // pass it may still describe the old folders.
                if (isListed)
                    m_game->instance().worldList()->update();
                dynamic_cast<QMessageBox&>(dialog).button(QMessageBox::Yes)->click();
            });
            QTest::keyClick(&view(), Qt::Key_Delete);
            trigger("Refresh");
            QTEST(worlds(), "left");
            // Each pass needs the original two worlds, but the framework calls these functions
            // only around the whole test.
            cleanup();
            init();
        }
    }

    void copiesAndRenames()
    {
        choose("Alpha");
        answer("World name", "Gamma");
        trigger("Copy");
        QTRY_COMPARE(worlds(), QStringList({"Alpha", "Beta", "Gamma"}));
        QVERIFY(QFile::exists(saves("Gamma/region/r.0.0.mca")));
        // The selection stays on the original and does not jump to the copy.
        QCOMPARE(view().currentIndex().data(), "Alpha");

        answer("World name", "Zeta");
        trigger("Rename");
        QTRY_COMPARE(worlds(), QStringList({"Beta", "Gamma", "Zeta"}));
        // The new name moves the world from the first row to the last, and the selection has to
        // follow it.
        QCOMPARE(view().currentIndex().data(), "Zeta");

        // An empty name for a copy and an unchanged name for a rename must both leave the files as
        // they are.
        const QStringList files = listingOf(saves());
        choose("Beta");
        answer("World name", "");
        trigger("Copy");
        answer("World name", "Beta");
        trigger("Rename");
        QCOMPARE(listingOf(saves()), files);
    }

    void asksBeforeItChangesWorldsOfARunningGame()
    {
        const QStringList files = listingOf(saves());
        m_game->instance().setRunning(true);
        choose("Alpha");
        // The type of the list is deduced from the first pair, so that one is spelled out and the
        // others can be plain braces.
        for (const auto& [action, title] : {std::pair("Rename", "Rename World"),
                                            {"Copy", "Copy World"},
                                            {"MCEdit", "Open World in MCEdit"},
                                            {"Data_Packs", "Manage Data Packs"}}) {
            m_player->expect(title, QMessageBox::No);
            trigger(action);
        }
        QCOMPARE(listingOf(saves()), files);
        m_game->instance().setRunning(false);
    }

    void showsTheDataPacksOfAWorld()
    {
        QDir().mkdir(saves("a/datapacks"));
        makePack(saves("a/datapacks/first.zip"), {{"pack.mcmeta", R"({"pack":{"pack_format":15}})"}, {"data/"}});
        choose("Alpha");
        trigger("Data_Packs");
        // Becomes null when the dialog is deleted. The wait below uses this to see that a closed
        // dialog does not stay in memory.
        const QPointer dialog = m_page->findChild<WorldDataPacksDialog*>();
        QCOMPARE(dialog->windowTitle(), "Data packs for Alpha");
        QVERIFY(dialog->width() >= 400 && dialog->height() >= 400);
        const auto* page = dialog->findChild<DataPackPage*>();
        // The page inside has to be told that it is open, as there is no page container here that
        // would do so.
        QVERIFY(page->isOpen);
        QTRY_COMPARE(page->findChild<QTreeView*>()->model()->rowCount(), 1);
        QTest::keyClick(dialog, Qt::Key_Escape);
        QVERIFY(!page->isOpen);
        QTRY_VERIFY(!dialog);
        QVERIFY(!m_game->services().settings()->get("DataPackDownloadGeometry").toString().isEmpty());
    }

    void addsWhatThePlayerHas()
    {
        // A world is recognized by its level.dat, here one folder deep. The other archive has
        // none, so it ends up in the error message while the first one is still added.
        writeArchive("new.zip", {{"New/level.dat", levelDat({{"LevelName", "New"}})}});
        writeArchive("other.zip", {{"readme"}});
        m_player->expectDialog("Select a Minecraft world zip", [this](QDialog& dialog) {
            // The line edit can be found only in the dialog that Qt draws itself. It takes several
            // files as quoted names, relative to the directory set here.
            auto& files = dynamic_cast<QFileDialog&>(dialog);
            files.setDirectory(m_game->path());
            files.findChild<QLineEdit*>()->setText("\"new.zip\" \"other.zip\"");
            dialog.accept();
        });
        m_player->expect("Error", QMessageBox::Ok);
        trigger("Add");
        QTRY_COMPARE(worlds(), QStringList({"Alpha", "Beta", "New"}));
        QTRY_COMPARE(m_player->texts(), QStringList("These worlds could not be copied:\nother.zip"));
    }

    void tellsWhatFailed()
    {
        choose("Alpha");
        // Damaged after the list was read, so the page still shows "Alpha" and fails only when it
        // tries to write the new name.
        FS::write(saves("a/level.dat"), "damaged");
        answer("World name", "New");
        m_player->expect("Error", QMessageBox::Ok);
        trigger("Rename");
        QTRY_COMPARE(m_player->texts(), QStringList("\"Alpha\" could not be renamed."));
    }

    void startsTheWorldEditor()
    {
        choose("Alpha");
        // The services get a plain pointer to this object, so it must exist for as long as the
        // page may start the editor.
        MCEditTool editor(m_game->services().settings());
        m_game->services().m_mcedit = &editor;
        m_player->expect("No MCEdit found or set up!", QMessageBox::Ok);
        trigger("MCEdit");

        // The folder is configured but has no program yet, which gives another message than the
        // missing setting before.
        m_game->set("MCEditPath", m_game->path("editor"));
        m_player->expect("MCEdit failed to start!", QMessageBox::Ok);
        trigger("MCEdit");
        QTRY_COMPARE(m_player->texts().size(), 2);

        // Appends the working directory, the number of arguments and the arguments, so a second
        // start would add a second line. The relative path works because the game folder is the
        // current directory.
        FS::write("editor/mcedit.sh", "#!/bin/sh\necho \"$PWD $#\" \"$@\" >> got\n");
        QVERIFY(QFile::setPermissions("editor/mcedit.sh", QFile::ReadOwner | QFile::ExeOwner));
        trigger("MCEdit");
        trigger("MCEdit"); // ignored, as the editor is already starting
        // The editor must run in its own folder and get the world as exactly one argument, even if
        // the path contains spaces.
        const QString expected = m_game->path("editor") + " 1 " + saves("a") + '\n';
        QTRY_COMPARE(contentOf("editor/got"), expected);
        QTest::qWait(50); // long enough for a second editor to write
        QCOMPARE(contentOf("editor/got"), expected);
    }

    void leavesTheWorldEditorRunning()
    {
        choose("Alpha");
        MCEditTool editor(m_game->services().settings());
        m_game->services().m_mcedit = &editor;
        m_game->set("MCEditPath", m_game->path("editor"));
        // Runs until the file "here" is removed and then prints something. With its output closed,
        // the script could end at the echo and never create "saved".
        FS::write("editor/mcedit.sh", "#!/bin/sh\ntouch here\nwhile [ -e here ]; do sleep 0.01; done\n"
                                      "echo Saving...\ntouch saved\n");
        QVERIFY(QFile::setPermissions("editor/mcedit.sh", QFile::ReadOwner | QFile::ExeOwner));
        trigger("MCEdit");
        QTRY_VERIFY(QFile::exists("editor/here"));
        m_page.reset();
        // Also carries out pending deleteLater() calls, so that no leftover object of the page can
        // keep the editor alive.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        QVERIFY(QFile::remove("editor/here"));
        QTRY_VERIFY(QFile::exists("editor/saved"));
    }

private:
    QString saves(const QString& name = {}) { return QDir(m_game->instance().worldDir()).filePath(name); }
    QTreeView& view() const { return *m_page->findChild<QTreeView*>(); }
    QStringList worlds() const { return rowsOf(*view().model()); }
    // Finds the world by its displayed name, not by its folder. An unknown name leaves nothing
    // current.
    void choose(const QString& world)
    {
        view().setCurrentIndex(view().model()->index(int(worlds().indexOf(world)), 0));
    }
    // Has no effect on a disabled action, so choose a world first where the action needs one.
    void trigger(const QString& action) { m_page->findChild<QAction*>("action" + action)->trigger(); }
    // Only prepares the answer to the next dialog with this title. The text is captured by value,
    // as the dialog opens after this helper has returned.
    void answer(const QString& title, const QString& text)
    {
        m_player->expectDialog(title, [text](QDialog& dialog) {
            dialog.findChild<QLineEdit*>()->setText(text);
            dialog.accept();
        });
    }

    std::optional<TestGame> m_game;
    std::unique_ptr<WorldListPage> m_page;
    std::optional<MessageBoxAnswerer> m_player;
};

QTEST_MAIN(tst_WorldListPage)
#include "tst_WorldListPage.moc"
