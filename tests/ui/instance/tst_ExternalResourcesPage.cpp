// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/ExternalResourcesPage.h"

#include "core/FileSystem.h"
#include "kit/FileListing.h"
#include "kit/MarkingTranslator.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/TestGame.h"
#include "kit/TestPack.h"
#include "kit/Widgets.h"
#include "resources/ModFolderModel.h"
#include "ui/common/ModListView.h"

#include <QDesktopServices>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QMimeData>
#include <QScrollBar>
#include <QTest>

namespace {

// Checks the page that lists the files of a resource folder, together with its model and a real
// folder on disk. ThingsPage only fills in the names that the base class leaves open. A test puts
// archives into the folder, lets the model notice and parse them, and then compares the rows, the
// selection, the header text and the files. Changes to the folder and their parsing arrive through
// the event loop, so such checks poll with QTRY macros.
class ThingsPage : public ExternalResourcesPage
{
public:
    ThingsPage(BaseInstance* instance, ResourceFolderModel* model) : ExternalResourcesPage(instance, model) {}

    QString id() const override { return "things"; }
    QString displayName() const override { return "Things"; }
    QIcon icon() const override { return {}; }
    QString helpPage() const override { return "Help"; }
};

} // namespace

// The page is built on the model and the model on the instance of the game. The members are
// declared in that order and cleanup() resets them in reverse, so nothing outlives what it uses.
class tst_ExternalResourcesPage : public QObject
{
    Q_OBJECT

    std::unique_ptr<TestGame> m_game;
    std::unique_ptr<ModFolderModel> m_model;
    std::unique_ptr<ThingsPage> m_page;
    // The page's id and its text joined, such as "things" and " (0 installed)".
    QString m_headerInfo;
    QStringList m_opened;

    // Without a name this is the folder itself, with a slash at the end.
    QString file(const QString& name = {}) const { return m_game->path("things/" + name); }
    // Hidden entries such as .index are left out, and the names come sorted.
    QStringList files() const { return QDir(file()).entryList(QDir::Files | QDir::Dirs | QDir::NoDotAndDotDot); }
    // Writes small Fabric mods whose id and name equal the file name. Names that start with "x"
    // get an empty homepage, for tests that need a mod without one.
    void makeMods(const QStringList& names) const
    {
        for (const QString& name : names) {
            const QString text =
                R"({"schemaVersion":1,"id":"%1","name":"%1","version":"1","contact":{"homepage":"%2"}})";
            const QString homepage = name.startsWith('x') ? QString() : "https://example.org/" + name;
            writeArchive(m_game->path(name + ".jar"), {{"fabric.mod.json", text.arg(name, homepage).toUtf8()}});
            // The archive is finished outside the folder and then moved in, so the model never
            // meets a half-written file.
            if (!QFile::rename(m_game->path(name + ".jar"), file(name + ".jar")))
                qFatal("Cannot make a mod");
        }
    }
    // Returns once the folder is read and the mods are parsed. To open a second page in one test,
    // reset m_page first: the assignment to m_model deletes the model on which the old page was
    // built.
    void openPage()
    {
        m_model = std::make_unique<ModFolderModel>(QDir(file()), &m_game->instance(), true, true);
        m_page = std::make_unique<ThingsPage>(&m_game->instance(), m_model.get());
        m_page->headerInfoHandler = [this](const QString& id, const QString& text) { m_headerInfo = id + text; };
        m_page->show();
        // The spy has to exist before opened() starts the update, or the signal could be missed.
        QSignalSpy updates(m_model.get(), &ResourceFolderModel::updateFinished);
        m_page->opened();
        QVERIFY(updates.wait());
        QTRY_VERIFY(!m_model->hasPendingParseTasks());
    }

    ModListView* list() const { return m_page->findChild<ModListView*>(); }
    // The names in column 2, in the order of the view and after its filter.
    QStringList shown() const
    {
        QStringList names;
        for (int row = 0; row < list()->model()->rowCount(); ++row)
            names.append(list()->model()->index(row, 2).data().toString());
        return names;
    }
    // A name that is not shown gives row -1 and so an invalid index.
    QModelIndex row(const QString& name) const { return list()->model()->index(int(shown().indexOf(name)), 2); }
    // Only the selection changes; the current row stays where it was, which some tests rely on.
    void select(const QStringList& names) const
    {
        list()->clearSelection();
        for (const QString& name : names)
            list()->selectionModel()->select(row(name), QItemSelectionModel::Select | QItemSelectionModel::Rows);
    }
    // Sorted by name, so that the result does not depend on how the list is sorted.
    QStringList selected() const
    {
        QStringList names;
        for (const QModelIndex& index : list()->selectionModel()->selectedRows(2))
            names.append(index.data().toString());
        names.sort();
        return names;
    }
    QAction* action(const char* name) const { return m_page->findChild<QAction*>(name); }
    void type(const QString& filter) const { m_page->findChild<QLineEdit*>("filterEdit")->setText(filter); }

public slots:
    // QDesktopServices calls this by its name, so it must remain a slot.
    void takeUrl(const QUrl& url) { m_opened.append(url.toString()); }

private slots:
    // The handlers hold for the whole process, so setting them once is enough. Links and folders
    // then end up in m_opened and no browser starts.
    void initTestCase()
    {
        for (const char* scheme : {"https", "file"})
            QDesktopServices::setUrlHandler(scheme, this, "takeUrl");
    }
    void init()
    {
        m_game = std::make_unique<TestGame>();
        m_game->services().settings()->set("CentralModsDir", m_game->path("central"));
        QDir().mkdir(file());
        m_opened.clear();
    }
    void cleanup()
    {
        m_page.reset();
        m_model.reset();
        m_game.reset();
    }

    void offersWhatFitsTheSelection()
    {
        openPage();
        QCOMPARE(m_headerInfo, "things (0 installed)");
        const auto enabled = [this] {
            QStringList names;
            for (const char* name : {"actionUpdateItem", "actionExportMetadata", "actionRemoveItem", "actionEnableItem",
                                     "actionDisableItem", "actionViewHomepage"}) {
                // Cuts off "action": "actionUpdateItem" is reported as "UpdateItem".
                if (action(name)->isEnabled())
                    names.append(QString(name).mid(6));
            }
            return names.join(' ');
        };
        QCOMPARE(enabled(), "");
        makeMods({"b", "a", "x"});
        QTRY_COMPARE(shown(), QStringList({"a", "b", "x"}));
        QTRY_COMPARE(m_headerInfo, "things (3 installed)");
        QTRY_VERIFY(!m_model->hasPendingParseTasks()); // parsing finds the homepages
        // Updating and exporting need no selection, only some mods in the list.
        QCOMPARE(enabled(), "UpdateItem ExportMetadata");
        select({"x"});
        // This mod has no homepage, so that action stays off.
        QCOMPARE(enabled(), "UpdateItem ExportMetadata RemoveItem EnableItem DisableItem");
        select({"a", "b", "x"});
        QCOMPARE(m_headerInfo, "things (3 installed, 3 selected)");
        action("actionViewHomepage")->trigger();
        action("actionViewFolder")->trigger();
        // All three are selected, but x adds no address. The folder is opened without its final
        // slash.
        QCOMPARE(m_opened,
                 QStringList({"https://example.org/a", "https://example.org/b", "file://" + file().chopped(1)}));
    }

    void filters()
    {
        makeMods({"Sodium", "sodium-extra", "lithium"});
        openPage();
        // The filter is a regular expression that ignores case, so it finds both names that begin
        // with "sod".
        type("^SOD");
        QCOMPARE(shown(), QStringList({"Sodium", "sodium-extra"}));
        // The header counts all mods, not just the two that pass the filter.
        QCOMPARE(m_page->extraHeaderInfoString(), " (3 installed)");
        // Metadata for a file that does not exist. Its name would pass the filter, so a row for it
        // would show up in the next comparison.
        FS::write(file(".index/lost.pw.toml"), "name='sodium lost'\nfilename='lost.jar'\n"
                                               "[download]\nmode='url'\nhash-format='sha1'\nhash='0'\nurl='http://x'\n"
                                               "[update.modrinth]\nmod-id='lost'\nversion='1'\n");
        makeMods({"sodium too"});
        QVERIFY(QFile::rename(file("sodium too.jar"), file("2.jar"))); // the list shows the name in the file
        QTRY_COMPARE(shown(), QStringList({"Sodium", "sodium too", "sodium-extra"}));
        // The open parenthesis makes this an invalid expression. It has to match nothing here, not
        // everything.
        type("sodium (");
        QCOMPARE(shown(), QStringList());
        type("");
        QCOMPARE(shown().size(), 4);

        m_page->closed();
        // Emptied so that the check below proves that opening the page reports the header again.
        m_headerInfo.clear();
        m_page->opened(); // with the rows that were already loaded
        QCOMPARE(m_headerInfo, "things (4 installed)");
    }

    void removes()
    {
        makeMods({"a", "b", "c", "d"});
        makeFiles(file(), {"folder/file"});
        openPage();
        MessageBoxAnswerer player;
        QTest::keyClick(list(), Qt::Key_Delete); // nothing is selected
        select({"a"});
        QTest::keyClick(list(), Qt::Key_Delete); // a single file is deleted without a question
        QTRY_COMPARE(shown(), QStringList({"b", "c", "d", "folder"}));
        // The selection does not slip to a neighbour, which a second press of Delete would remove.
        QCOMPARE(selected(), QStringList());

        player.expect("Confirm Removal", QMessageBox::Yes);
        select({"folder"});
        action("actionRemoveItem")->trigger();
        QTRY_COMPARE(shown().size(), 3);
        // A running instance brings a second question after the first. It is answered with No, so
        // both files must still be there.
        m_game->instance().setRunning(true);
        player.expect("Confirm Removal", QMessageBox::Yes);
        player.expect("Confirm Delete", QMessageBox::No);
        select({"b", "c"});
        action("actionRemoveItem")->trigger();
        m_game->instance().setRunning(false);
        QCOMPARE(files(), QStringList({"b.jar", "c.jar", "d.jar"}));
        const QStringList texts = player.texts();
        QVERIFY(texts.value(0).startsWith("You are about to remove the folder \"folder\".\n"));
        QVERIFY(texts.value(1).startsWith("You are about to remove 2 items.\n"));
    }

    void removesWhatWasMeant()
    {
        makeMods({"a", "b", "c", "d", "e"});
        openPage();
        MessageBoxAnswerer player;
        // While the question is open, the rows change under it. The selected b and d were rows 1
        // and 3; now row 1 is bb. Only d may go, so the page has to remember the files and not the
        // row numbers.
        player.expectDialog("Confirm Removal", [this](QDialog& box) {
            QVERIFY(QFile::remove(file("a.jar")) && QFile::remove(file("b.jar")));
            makeMods({"0", "bb"});
            QTRY_COMPARE(shown(), QStringList({"0", "bb", "c", "d", "e"}));
            findButton(box, "Yes")->click();
        });
        select({"b", "d"});
        action("actionRemoveItem")->trigger();
        QTRY_COMPARE(shown(), QStringList({"0", "bb", "c", "e"}));

        // The page is destroyed while its own question is open. The action must then end without
        // removing anything, which leaves 0, bb, c and e.
        player.expectDialog("Confirm Removal", [this](QDialog&) { m_page.reset(); });
        select({"c", "e"});
        action("actionRemoveItem")->trigger();
        QCOMPARE(files().size(), 4);
    }

    void tellsWhatCouldNotBeDone()
    {
        makeMods({"a"});
        makeFiles(file(), {"folder/file"});
        makeFiles(m_game->path("central"), {"new.jar", "gone.jar"});
        openPage();
        MessageBoxAnswerer player;
        player.expectDialog("Select Things", [this](QDialog& dialog) {
            auto& files = static_cast<QFileDialog&>(dialog);
            QCOMPARE(files.directory().path(), m_game->path("central"));
            QCOMPARE(files.nameFilters(), QStringList("Things (*.jar)"));
            files.findChild<QLineEdit*>("fileNameEdit")->setText("\"gone.jar\" \"new.jar\"");
            dialog.accept();
            // The file is still there when the dialog accepts it and gone before it is added, so
            // exactly one of the two fails.
            QVERIFY(QFile::remove(m_game->path("central/gone.jar")));
        });
        player.expect("Error", QMessageBox::Ok);
        // The page puts its display name in place of %1, which gives the "Things (*.jar)" expected
        // above.
        m_page->setFileFilter("%1 (*.jar)");
        QTest::keyClick(list(), Qt::Key_Plus);
        QCOMPARE(player.texts(), QStringList("Could not add:\n" + m_game->path("central/gone.jar")));
        // The failure of one file does not keep the other from being added.
        QTRY_COMPARE(files(), QStringList({"a.jar", "folder", "new.jar"}));

        player.expect("Error", QMessageBox::Ok);
        QMimeData dropped;
        dropped.setUrls({QUrl::fromLocalFile(m_game->path("central/gone.jar"))});
        list()->model()->dropMimeData(&dropped, Qt::CopyAction, -1, -1, {});
        // The message may come only after the drop has returned, so the test waits for it.
        QTRY_COMPARE(player.texts().size(), 2);

        player.expect("Error", QMessageBox::Ok);
        select({"a", "folder"});
        action("actionEnableItem")->trigger(); // does nothing, as both are enabled
        action("actionDisableItem")->trigger();
        // Only one error is expected from the two actions, so enabling must have stayed silent.
        QCOMPARE(player.texts().last(),
                 "Could not enable or disable:\n" + file("folder") + "\n\nFolders cannot be disabled.");
    }

    void togglesAllThatIsSelected()
    {
        makeMods({"a", "b", "c"});
        openPage();
        select({"a", "b"});
        // Row c is activated but not selected. The selected rows are toggled and c is left alone.
        emit list()->activated(row("c"));
        QCOMPARE(files(), QStringList({"a.jar.disabled", "b.jar.disabled", "c.jar"}));
        // Disabling renames the files, and the selection has to follow them.
        QCOMPARE(selected(), QStringList({"a", "b"}));
        select({"b", "c"});
        // Enabling sets a state and does not flip it: b is enabled again, and c stays as it is.
        action("actionEnableItem")->trigger();
        QCOMPARE(files(), QStringList({"a.jar.disabled", "b.jar", "c.jar"}));
        action("actionDisableItem")->trigger();
        QCOMPARE(files(), QStringList({"a.jar.disabled", "b.jar.disabled", "c.jar.disabled"}));
    }

    void keepsInPlaceWhatIsSeen()
    {
        QStringList names;
        for (int i = 100; i < 200; ++i)
            names.append("m" + QString::number(i));
        makeMods(names);
        openPage();
        const QRect view = list()->viewport()->rect();
        // The details open below the list and take away some of its height. The lowest row would
        // then be covered unless the list scrolls.
        list()->setCurrentIndex(list()->indexAt(view.bottomLeft()).siblingAtColumn(2));
        QTRY_VERIFY(m_page->findChild<QWidget*>("frame")->isVisible());
        QTRY_VERIFY(list()->viewport()->height() < view.height());
        QVERIFY(list()->viewport()->rect().contains(list()->visualRect(list()->currentIndex())));

        // The current row m101 ends up far above the visible part, so keeping the current row in
        // view would be wrong from here on.
        list()->setCurrentIndex(row("m101"));
        select({"m101", "m150", "m151"});
        list()->scrollTo(row("m150"), QAbstractItemView::PositionAtTop);
        const int place = list()->visualRect(row("m150")).top();
        QTest::mouseMove(list()->viewport(), list()->visualRect(row("m150")).center());

        QScrollBar* const bar = list()->verticalScrollBar();
        // Scrolls on by 5 pixels during the insertion, as a player might. Restoring the place has
        // to respect this, so m150 is expected at place - 5.
        connect(
            list()->model(), &QAbstractItemModel::rowsInserted, this, [bar] { bar->setValue(bar->value() + 5); },
            Qt::SingleShotConnection);
        // Three of the new names sort before m150 and one after it, so its row moves from 50 to 53
        // while its place on the screen stays.
        makeMods({"a", "b", "m149b", "m150b"});
        QTRY_COMPARE(shown().size(), 104);
        QCOMPARE(list()->visualRect(row("m150")).top(), place - 5);
        for (const char* name : {"m101", "m110", "m149"}) // the current row is among these
            QVERIFY(QFile::remove(file(name + QString(".jar"))));
        QTRY_COMPARE(shown().size(), 101);
        QCOMPARE(list()->visualRect(row("m150")).top(), place - 5);
        QCOMPARE(selected(), QStringList({"m150", "m151"}));

        // Sorts by whether a mod is enabled, so that the next action changes the order of the
        // rows.
        list()->sortByColumn(0, Qt::AscendingOrder);
        QCOMPARE(selected(), QStringList({"m150", "m151"}));
        // The selected rows are about to leave the visible part, so the place is measured on
        // m150b, which stays.
        const int nextPlace = list()->visualRect(row("m150b")).top();
        action("actionDisableItem")->trigger(); // moves them to the top
        QVERIFY(row("m151").row() < 2);
        QCOMPARE(list()->visualRect(row("m150b")).top(), nextPlace);

        type("m17");
        list()->setCurrentIndex(row("m175"));
        // The filter left only the ten names from m170 to m179. With all rows back, m175 is far
        // down and must be scrolled to.
        type("");
        QVERIFY(list()->viewport()->rect().contains(list()->visualRect(row("m175")).center()));
    }

    void sortsNewFilesOnce()
    {
        openPage();
        m_page->closed();
        QStringList names;
        for (int i = 10; i < 40; ++i)
            names.append(QString::number(i));
        makeMods(names);
        // The file names run against the names inside: mod 10 becomes 90.jar and mod 39 becomes
        // 61.jar. The order by name is thus known only after parsing.
        for (int i = 10; i < 40; ++i)
            QVERIFY(QFile::rename(file(names[i - 10] + ".jar"), file(QString("%1.jar").arg(100 - i))));
        QSignalSpy sorts(list()->model(), &QAbstractItemModel::layoutChanged);
        m_page->opened();
        QTRY_COMPARE(shown(), names);
        // Thirty parsed mods must not cause thirty sorts.
        QVERIFY(sorts.size() <= 2);
    }

    void showsTheCurrentRow()
    {
        openPage();
        QVERIFY(QTest::qWaitForWindowActive(m_page.get())); // activating the window may focus the list
        makeMods({"a", "b"});
        QTRY_COMPARE(shown(), QStringList({"a", "b"}));
        const auto* frame = m_page->findChild<QWidget*>("frame");
        const auto* name = m_page->findChild<QLabel*>("nameLabel");
        QSignalSpy moves(list()->selectionModel(), &QItemSelectionModel::currentChanged);
        m_page->findChild<QLineEdit*>("filterEdit")->setFocus();
        list()->setFocus(Qt::TabFocusReason);
        // Focus by keyboard makes a row current without selecting it.
        QTRY_COMPARE(moves.size(), 1);
        // Lets work that is queued for the next turn of the event loop run, so that details shown
        // by mistake would be seen.
        QTest::qWait(1);
        QVERIFY(frame->isHidden()); // the player has not selected a row
        QWidget* const view = list()->viewport();
        // The click goes to the window and not to the viewport, so its position is mapped to the
        // page.
        QTest::mouseClick(m_page->windowHandle(), Qt::LeftButton, {},
                          view->mapTo(m_page.get(), list()->visualRect(row("a")).center()));
        QTest::qWait(1);
        QVERIFY(frame->isHidden()); // details would move the list during a double click
        QTRY_VERIFY(name->text().contains("example.org/a"));
        QVERIFY(QFile::remove(file("a.jar")));
        // When the shown mod disappears, the next row becomes current and the details follow.
        QTRY_VERIFY(name->text().contains("example.org/b"));
        QVERIFY(QFile::remove(file("b.jar")));
        // The name starts with "x", so this mod has no homepage. The address vanishes only if the
        // details are renewed although the file name is the same as before.
        makeMods({"xb"});
        QVERIFY(QFile::rename(file("xb.jar"), file("b.jar"))); // another mod with the same file name
        QTRY_VERIFY(!name->text().contains("example.org"));
        QVERIFY(QFile::remove(file("b.jar")));
        QTRY_VERIFY(frame->isHidden());
    }

    void keepsTheColumns()
    {
        openPage();
        SettingsObject* settings = m_game->instance().settings();
        QSignalSpy saves(settings, &SettingsObject::SettingChanged);
        for (int width = 900; width < 1000; width += 10) // resizes the stretched column
            m_page->resize(width, 500);
        // A delayed save would come within this time. Widths that merely follow the window are not
        // the player's choice and must not be stored.
        QTest::qWait(350);
        QCOMPARE(saves.size(), 0);
        for (int width = 150; width < 160; ++width)
            list()->header()->resizeSection(3, width);
        // Ten steps of one drag are gathered: nothing is saved at first, then everything once.
        QCOMPARE(saves.size(), 0);
        QTRY_COMPARE(saves.size(), 1);
        list()->header()->resizeSection(3, 170);
        list()->sortByColumn(4, Qt::DescendingOrder);
        m_page->closed();
        // Closing saves at once what is still pending, with the width and the sorting in one
        // write. Destroying the closed page afterwards adds nothing.
        QCOMPARE(saves.size(), 2);
        m_page.reset();
        QCOMPARE(saves.size(), 2);

        openPage();
        QCOMPARE(list()->columnWidth(3), 170);
        QCOMPARE(list()->header()->sortIndicatorSection(), 4);
        list()->header()->moveSection(3, 5);
        // The page is destroyed without closed(), and the moved column must be saved even so.
        m_page.reset();
        openPage();
        QCOMPARE(list()->header()->visualIndex(3), 5);
    }

    /// Older versions showed the arrow above the pictures, and stored that.
    void marksTheNamesAsSorted()
    {
        makeMods({"a", "b"});
        openPage();
        const QHeaderView* titles = list()->header();
        QCOMPARE(titles->sortIndicatorSection(), 2);
        QCOMPARE(shown(), QStringList({"a", "b"}));
        {
            // With its signals blocked, the header cannot tell the page about the sorting, so
            // column 1 is stored as it is.
            const QSignalBlocker blocker(list()->header());
            list()->sortByColumn(1, Qt::DescendingOrder);
        }
        m_model->saveColumns(list());
        m_page.reset();
        openPage();
        // The stored column 1 is read as the names in column 2, and the direction is kept.
        QCOMPARE(list()->header()->sortIndicatorSection(), 2);
        QCOMPARE(list()->header()->sortIndicatorOrder(), Qt::DescendingOrder);
        QCOMPARE(shown(), QStringList({"b", "a"}));
    }

    void hasALineForEachName()
    {
        makeMods({"b"});
        openPage();
        const int height = list()->visualRect(row("b")).height();
        // The doubled backslash puts an escape into the JSON, which the parser turns into a line
        // break. The name gets nine of them, so ten lines.
        makeMods({"a" + QString("\\n-").repeated(9)});
        QTRY_VERIFY(shown().first().contains('\n'));
        // One long name must not stretch the other rows.
        QCOMPARE(list()->visualRect(row("b")).height(), height);
    }

    void fitsTheFontOfItsWindow()
    {
        openPage();
        const int width = list()->columnWidth(3);
        m_page->closed();
        // The font changes while the page is closed, so the widths have to be worked out again on
        // opening.
        m_page->setStyleSheet("QTreeView {font-size: 30px}");
        m_page->opened();
        QVERIFY(list()->columnWidth(3) > width);
        list()->header()->resizeSection(3, 70);
        m_page->closed();
        m_page->opened();
        // A width set by hand wins over the one that would fit the font.
        QCOMPARE(list()->columnWidth(3), 70);
    }

    void speaksAnotherLanguage()
    {
        openPage();
        const MarkingTranslator language;
        m_page->retranslate();
        // The translator marks translated texts with "~". The id in the header info has no mark,
        // as it is not for display.
        QCOMPARE(list()->model()->headerData(2, Qt::Horizontal).toString(), "~Name");
        QCOMPARE(m_headerInfo, "things~ (0 installed)");
    }

    void leavesRoomForNames()
    {
        openPage();
        // Shows the hidden columns too, so that the space is as tight as it can get.
        for (int column = 0; column < list()->model()->columnCount(); ++column)
            list()->setColumnHidden(column, false);
        m_page->resize(500, 400);
        QVERIFY(list()->columnWidth(2) > 100);
        m_page->resize(2500, 400);
        // In a wide window the columns fill the view exactly, with neither a gap nor a need to
        // scroll sideways.
        QTRY_COMPARE(list()->header()->length(), list()->viewport()->width());
    }
};

QTEST_MAIN(tst_ExternalResourcesPage)
#include "tst_ExternalResourcesPage.moc"
