// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/ModFolderPage.h"

#include "kit/FileListing.h"
#include "kit/HttpServer.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/MetadataTree.h"
#include "kit/Settle.h"
#include "kit/TestArchive.h"
#include "kit/TestGame.h"
#include "resources/ModFolderModel.h"
#include "ui/common/ModListView.h"
#include "ui/common/WideBar.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QLineEdit>
#include <QMenu>
#include <QPlainTextEdit>
#include <QTest>
#include <QTextBrowser>

// Each test gets a new game with an empty mods folder, fills it with small generated archives and
// works with the page through its actions. The outcome is mostly read from the file names in the
// folder, where a disabled mod ends in ".jar.disabled". Dialogs are answered by a
// MessageBoxAnswerer that has to know them before the action is triggered.
class tst_ModFolderPage : public QObject
{
    Q_OBJECT

    std::unique_ptr<TestGame> m_game;
    std::unique_ptr<ModFolderPage> m_page;

    MinecraftInstance& game() const { return m_game->instance(); }
    // QDir sorts by name unless told otherwise, so the expected texts in the tests list the files
    // in that order.
    QString mods() const { return QDir(game().modsRoot()).entryList(QDir::Files).join(' '); }

    /// Creates mods from a text: in "a>b c", "a" needs "b", and "c" needs nothing.
    void makeMods(const QString& mods) const
    {
        for (const QString& mod : mods.split(' ')) {
            const QString id = mod.section('>', 0, 0);
            // Turns "lib" into "lib":"*", which accepts any version. For a mod without ">" the
            // section is empty, the expression does not match, and "depends" stays an empty
            // object. An existing archive with the same id is written anew.
            const QString needed = mod.section('>', 1).replace(QRegularExpression("(.+)"), "\"\\1\":\"*\"");
            const QString text = R"({"schemaVersion":1,"id":"%1","name":"%1","version":"1","depends":{%2}})";
            writeArchive(game().modsRoot() + '/' + id + ".jar", {{"fabric.mod.json", text.arg(id, needed).toUtf8()}});
        }
    }

    // The "::" is needed because this method hides the free function of the same name.
    void settle() { ::settle(*game().loaderModList()); }

    void openWith(const QString& mods)
    {
        m_page = std::make_unique<ModFolderPage>(&game(), game().loaderModList());
        makeMods(mods);
        m_page->show();
        m_page->opened();
        settle();
    }

    // Adds the rows with these names to the selection without clearing it. The names are compared
    // with column 2, and a name that is not listed is skipped silently.
    void select(const QString& names) const
    {
        const auto* list = m_page->findChild<ModListView*>();
        for (int row = 0; row < list->model()->rowCount(); ++row) {
            const QModelIndex index = list->model()->index(row, 2);
            if (names.split(' ').contains(index.data().toString()))
                list->selectionModel()->select(index, QItemSelectionModel::Select | QItemSelectionModel::Rows);
        }
    }

    // Only adds the component to the profile. Its metadata has to be provided by the test, as a
    // written or a served MetadataTree.
    void addComponent(const QString& uid, const QString& version)
    {
        Component::Data data;
        data.version = version;
        m_game->components().appendComponent(makeShared<Component>(&m_game->components(), uid, data));
    }

    // The page may be destroyed while trigger() runs, as in removesNothingWhenItsWindowGoes(), so
    // nothing here touches it afterwards.
    void trigger(const char* action) const { m_page->findChild<QAction*>(action)->trigger(); }

    /// Answers the dialog after a change to the files.
    static auto answerAfter(const std::function<void()>& change, QMessageBox::StandardButton button)
    {
        // Both values are copied, since the dialog appears only after this function has returned.
        // The change runs while the page waits for the answer, which is the moment these tests are
        // about.
        return [change, button](QDialog& dialog) {
            change();
            dynamic_cast<QMessageBox&>(dialog).button(button)->click();
        };
    }

private slots:
    void init() { m_game = std::make_unique<TestGame>(); }
    void cleanup()
    {
        // The page uses the game and its mod list, so it has to go first.
        m_page.reset();
        m_game.reset();
    }

    void offersWhatModsNeed()
    {
        openWith("a");
        const auto textsOf = [](const QMenu& menu) {
            QStringList texts;
            for (const QAction* action : menu.actions()) {
                if (action->isVisible())
                    texts.append(action->isSeparator() ? "-" : action->text().remove('&'));
            }
            return texts.join(", ");
        };
        // The test owns the menu it asked for, while the submenu below belongs to its action.
        const std::unique_ptr<QMenu> menu(m_page->findChild<WideBar*>()->createContextMenu());
        QCOMPARE(textsOf(*menu),
                 "Download Mods, Check for Updates, Change Version, Add File, -, Remove, Enable, Disable, -, View "
                 "Homepage, Export List, -, View Folder, View Configs");
        const QMenu& updates = *m_page->findChild<QAction*>("actionUpdateItem")->menu();
        QCOMPARE(textsOf(updates), "Check for Updates, Verify Dependencies, Reset Update Metadata");
        m_game->set("ModDependenciesDisabled", true);
        // The same menu object is read again, so the entry disappears as soon as the setting
        // changes, without a new page.
        QCOMPARE(textsOf(updates), "Check for Updates, Reset Update Metadata");

        m_page->retranslate();
        QCOMPARE(m_page->findChild<QAction*>("actionDownloadItem")->text(), "Download Mods");
        QCOMPARE(m_page->findChild<QAction*>("actionExportMetadata")->toolTip(), "Export mod's metadata to text.");
    }

    // In "a>lib b>a c lib", removing lib affects a directly and b through a, while c needs
    // nothing. Yes disables both, No removes lib alone, and Cancel keeps everything. In the last
    // row the two mods need each other, so following the needs has to stop at a mod it has already
    // met.
    void removesModsThatOthersNeed_data()
    {
        QTest::addColumn<QString>("mods");
        QTest::addColumn<QMessageBox::StandardButton>("answer");
        QTest::addColumn<QString>("left");
        QTest::newRow("with them disabled")
            << "a>lib b>a c lib" << QMessageBox::Yes << "a.jar.disabled b.jar.disabled c.jar";
        QTest::newRow("alone") << "a>lib b>a c lib" << QMessageBox::No << "a.jar b.jar c.jar";
        QTest::newRow("not at all") << "a>lib b>a c lib" << QMessageBox::Cancel << "a.jar b.jar c.jar lib.jar";
        QTest::newRow("that they need, too") << "a>lib lib>a" << QMessageBox::Yes << "a.jar.disabled";
    }
    void removesModsThatOthersNeed()
    {
        QFETCH(const QString, mods);
        QFETCH(const QMessageBox::StandardButton, answer);
        openWith(mods);
        select("lib");
        MessageBoxAnswerer player;
        player.expect("Confirm Disable", answer);
        trigger("actionRemoveItem");
        // Needs "this" because the data column has the same name as the method.
        QTEST(this->mods(), "left");
    }

    void removesNothingElseWhenTheFolderChanges()
    {
        openWith("a>lib b c lib");
        // A running game adds the question "Confirm Delete", and two selected mods add "Confirm
        // Removal". This gives the test three dialogs, and the folder changes during the last two.
        game().setRunning(true);
        select("lib b");
        MessageBoxAnswerer player;
        player.expect("Confirm Removal", QMessageBox::Yes);
        player.expectDialog("Confirm Delete", answerAfter(
                                                  [this] {
                                                      // The selected b disappears and d, which needs lib,
                                                      // is added. The new mod "0" sorts to the front and
                                                      // moves the rows, so remembered row numbers would
                                                      // now point to other mods.
                                                      QFile::remove(game().modsRoot() + "/b.jar");
                                                      makeMods("0 d>lib");
                                                      settle();
                                                  },
                                                  QMessageBox::Yes));
        player.expectDialog("Confirm Disable", answerAfter(
                                                   [this] {
                                                       // Now a disappears, and b returns as a new file that
                                                       // nobody chose to remove.
                                                       QFile::remove(game().modsRoot() + "/a.jar");
                                                       makeMods("1 b");
                                                       settle();
                                                   },
                                                   QMessageBox::Yes));
        trigger("actionRemoveItem");
        // Of the selected mods only lib is gone, and d is disabled because it needs lib. The new b
        // stays, since the chosen one had vanished in between. The question counted a and d, which
        // makes 2 mods.
        QCOMPARE(mods(), "0.jar 1.jar b.jar c.jar d.jar.disabled");
        QVERIFY(player.texts().last().contains("required by 2 mods"));

        // Nothing happens if the selected file has disappeared.
        makeMods("lib d>lib");
        settle();
        select("lib");
        // The game still runs, so this question comes again, but with one selected mod "Confirm
        // Removal" does not.
        player.expect("Confirm Delete", QMessageBox::Yes);
        player.expectDialog("Confirm Disable", answerAfter(
                                                   [this] {
                                                       QFile::remove(game().modsRoot() + "/lib.jar");
                                                       settle();
                                                   },
                                                   QMessageBox::Yes));
        trigger("actionRemoveItem");
        // With lib already gone there is nothing left to remove, so d must not be disabled either,
        // in spite of the answer Yes.
        QVERIFY(QFile::exists(game().modsRoot() + "/d.jar"));
    }

    void removesNothingWhenItsWindowGoes()
    {
        openWith("a>lib lib");
        select("lib");
        MessageBoxAnswerer player;
        // Destroys the page while its own question is open and gives no answer. The code after the
        // question must neither use the page nor change a file.
        player.expectDialog("Confirm Disable", [this](QDialog&) { m_page.reset(); });
        trigger("actionRemoveItem");
        QCOMPARE(mods(), "a.jar lib.jar");
    }

    void asksWhenTheGameStartsMeanwhile()
    {
        openWith("a>lib lib");
        select("lib");
        MessageBoxAnswerer player;
        // The game starts after the removal was triggered, so its state has to be checked again
        // once this question is answered. The refusal that follows also cancels the agreed
        // disabling of a.
        player.expectDialog("Confirm Disable", answerAfter([this] { game().setRunning(true); }, QMessageBox::Yes));
        player.expect("Confirm Delete", QMessageBox::No);
        trigger("actionRemoveItem");
        QCOMPARE(mods(), "a.jar lib.jar");
    }

    void exportsTheList()
    {
        openWith("Zoo axe bow");
        const auto exported = [this](const std::function<void()>& change = [] {}) {
            QString text;
            MessageBoxAnswerer player;
            player.expectDialog("Export Pack to ModList", [&](QDialog& dialog) {
                // Runs before the format is switched, so that the text read below is generated
                // after the change.
                change();
                dialog.findChild<QComboBox*>("formatComboBox")->setCurrentText("CSV");
                text = dialog.findChild<QPlainTextEdit*>("finalText")->toPlainText();
                // The text has been read from the dialog, so it is closed without saving a file.
                dialog.reject();
            });
            trigger("actionExportMetadata");
            return text.replace('\n', ' ');
        };
        m_page->findChild<QLineEdit*>("filterEdit")->setText("bow");
        // The filter hides two mods, but without a selection all three are exported. Upper case
        // sorts before lower case, which puts "Zoo" first.
        QCOMPARE(exported(), "Zoo axe bow");
        m_page->findChild<QLineEdit*>("filterEdit")->clear();
        select("bow Zoo");
        QCOMPARE(exported([this] {
                     QFile::remove(game().modsRoot() + "/bow.jar");
                     settle();
                     // Objects given to deleteLater() would otherwise survive until the dialog's
                     // event loop has ended. Deleting them now shows that the dialog does not
                     // depend on a mod that has left the list.
                     QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
                 }),
                 "Zoo bow");
    }

    void exportsNamesThatComeLate()
    {
        openWith("Zoo axe");
        // The file name and the mod's name differ, so "yak" can only appear after the archive has
        // been read. It comes last in the export, which is therefore sorted by name and not by
        // file.
        writeArchive(game().modsRoot() + "/1.jar",
                     {{"fabric.mod.json", R"({"schemaVersion":1,"id":"yak","name":"yak","version":"1"})"}});
        ModFolderModel& list = *game().loaderModList();
        QString text;
        MessageBoxAnswerer player;
        player.expectDialog("Export Pack to ModList", [&](QDialog& dialog) {
            // Waits with the dialog open, so the name arrives after the dialog was created and has
            // to be filled in later.
            QTRY_VERIFY(!list.hasPendingParseTasks());
            text = dialog.findChild<QTextBrowser*>()->toPlainText().simplified();
            dialog.reject();
        });
        // Opens the export as soon as the files are listed, when their content may still be
        // unread. The connection works once, as a further update would open a second dialog that
        // nobody expects.
        connect(
            &list, &ResourceFolderModel::updateFinished, this, [this] { trigger("actionExportMetadata"); },
            Qt::SingleShotConnection);
        list.update();
        QTRY_COMPARE(text, "Zoo axe yak");
    }

    // The first two dates are one second apart: 15:08:56 at +02:00 is 13:08:56 UTC, just after
    // 13:08:55. The page is shown for the earlier one only, and comparing the texts without their
    // offsets would not be enough. The third game is old but has no Forge.
    void showsCoreModsOfOldGames_data()
    {
        QTest::addColumn<QString>("forge");
        QTest::addColumn<QString>("released");
        QTest::addColumn<bool>("shown");
        QTest::newRow("old") << "net.minecraftforge"
                             << "2013-06-25T13:08:55+00:00" << true;
        QTest::newRow("new") << "net.minecraftforge"
                             << "2013-06-25T15:08:56+02:00" << false;
        QTest::newRow("without Forge") << "net.fabricmc.fabric-loader"
                                       << "2012-01-01T00:00:00+00:00" << false;
    }
    void showsCoreModsOfOldGames()
    {
        QFETCH(const QString, forge);
        QFETCH(const QString, released);
        MetadataTree tree;
        tree.add("net.minecraft", "1.5", {{"releaseTime", released}});
        tree.add(forge, "7");
        tree.write(m_game->path("meta"));
        addComponent("net.minecraft", "1.5");
        addComponent(forge, "7");
        const CoreModFolderPage page(&game(), game().coreModList());
        // The page is created before the components are ready, so it has to give the right answer
        // once the release date is known.
        QCOMPARE(m_game->waitForComponents(), "");
        QTEST(page.shouldDisplay(), "shown");
    }

    void asksOnceForAGameThatNobodyKnows()
    {
        HttpServer server;
        // Serves metadata without any versions, so the game version 1.5 can't be found however
        // often it is looked up.
        m_game->set("MetaURLOverride", MetadataTree().serve(server).toString());
        addComponent("net.minecraft", "1.5");
        addComponent("net.minecraftforge", "7");
        // Created before resolve(), so that no signal is missed.
        const QSignalSpy resolutions(&m_game->components(), &PackProfile::resolved);
        m_game->components().resolve(Net::Mode::Online);
        const auto running = m_game->components().getCurrentTask();
        const CoreModFolderPage page(&game(), game().coreModList());
        // Creating the page during a running resolution must not replace that task.
        QCOMPARE(m_game->components().getCurrentTask(), running);
        // One signal belongs to the resolution started above and one to a single further attempt.
        // That no task is left afterwards shows that the page does not keep asking.
        QTRY_COMPARE(resolutions.size(), 2);
        QVERIFY(!m_game->components().getCurrentTask() && !page.shouldDisplay());
    }

    void showsNilmodsWithTheirFolder()
    {
        const NilModFolderPage page(&game(), game().nilModList());
        QVERIFY(!page.shouldDisplay());
        QVERIFY(QDir().mkpath(game().nilModsDir()));
        // The same page object is asked before and after the folder is created, so it has to look
        // at the disk on each call.
        QVERIFY(page.shouldDisplay());
    }
};

QTEST_MAIN(tst_ModFolderPage)
#include "tst_ModFolderPage.moc"
