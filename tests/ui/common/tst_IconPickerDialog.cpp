// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/IconPickerDialog.h"

#include "appearance/IconList.h"
#include "core/FileSystem.h"
#include "kit/DropFile.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/TemporaryData.h"
#include "kit/TestPicture.h"
#include "kit/TestServices.h"
#include "kit/Widgets.h"

#include <QDesktopServices>
#include <QLineEdit>
#include <QListView>
#include <QSignalSpy>
#include <QTest>

/// "mine" and "other" are in the icons folder; "anvil", "brick" and "grass" are built in.
class tst_IconPickerDialog : public QObject
{
    Q_OBJECT

public slots:
    // Receives the URLs that the dialog opens. initTestCase registers it by name for the "file"
    // scheme, so it has to stay a slot that the meta-object system can find. It keeps just the
    // latest URL, so a test has to compare after each click.
    void takeUrl(const QUrl& url) { m_opened = url; }

private slots:
    void initTestCase() { QDesktopServices::setUrlHandler("file", this, "takeUrl"); }
    void cleanupTestCase() { QDesktopServices::unsetUrlHandler("file"); }

    // Builds a fresh folder, icon list and dialog for each test. The order matters: the relative
    // paths lead into the folder of m_data, the list gets its pictures before it is built, and the
    // dialog, which is handed no list, comes after the services that hold it.
    void init()
    {
        m_data = std::make_unique<TemporaryData>();
        for (const char* path : {"builtin/anvil.png", "builtin/brick.png", "builtin/grass.png", "icons/mine.png",
                                 "icons/packs/other.png", "new.png"})
            paint(path);
        m_icons = std::make_unique<IconList>(QStringList("builtin"), "icons");
        m_services = std::make_unique<TestServices>();
        // A plain pointer, so m_icons stays the owner and has to outlive its use by the services.
        m_services->m_icons = m_icons.get();
        m_dialog = std::make_unique<IconPickerDialog>();
    }
    // Goes through init() backwards, so that nothing is destroyed while something built on top of
    // it still exists.
    void cleanup()
    {
        m_dialog.reset();
        m_services.reset();
        m_icons.reset();
        m_data.reset();
    }

    // "current" is the key that the dialog opens with, "selected" the row marked at that moment,
    // and "result" the key it holds after a click on OK.
    void opensOnTheCurrentIcon_data()
    {
        QTest::addColumn<QString>("current");
        QTest::addColumn<QString>("selected");
        QTest::addColumn<QString>("result");
        QTest::addColumn<bool>("canRemove");
        QTest::newRow("built in") << "brick"
                                  << "brick"
                                  << "brick" << false;
        QTest::newRow("file") << "other"
                              << "other"
                              << "other" << true;
        // "default" has no row of its own: the dialog marks "grass", and OK gives back "grass"
        // instead of "default".
        QTest::newRow("default") << "default"
                                 << "grass"
                                 << "grass" << false;
        // No row fits, so nothing is marked. OK still works and hands back the unknown key
        // unchanged, so merely confirming the dialog does not replace it.
        QTest::newRow("unknown") << "gone"
                                 << ""
                                 << "gone" << false;
    }
    void opensOnTheCurrentIcon()
    {
        QFETCH(QString, current);
        const int result = pick(current, [&] {
            QTEST(selected(), "selected");
            QTEST(button("Remove Icon").isEnabled(), "canRemove");
            button("OK").click();
        });
        QCOMPARE(result, int(QDialog::Accepted));
        QTEST(m_dialog->selectedIconKey, "result");
    }

    void takesWhatIsDoubleClicked()
    {
        const int result = pick("brick", [this] {
            // visualRect() counts from the corner of the viewport, which is why the events go to
            // the viewport and not to the view.
            const QPoint place = view().visualRect(rowOf("mine")).center();
            // An item view accepts a double click only on the item that was pressed before, so a
            // single click has to come first. It also moves the selection away from "brick".
            QTest::mouseClick(view().viewport(), Qt::LeftButton, {}, place);
            QTest::mouseDClick(view().viewport(), Qt::LeftButton, {}, place);
        });
        QCOMPARE(result, int(QDialog::Accepted));
        QCOMPARE(m_dialog->selectedIconKey, "mine");
    }

    void searchesInEveryCase()
    {
        pick("mine", [this] {
            // Capitals have to find lower-case keys. "an" occurs in "anvil" alone; "grass" has an
            // "a" but no "n" after it.
            QTest::keyClicks(m_dialog->findChild<QLineEdit*>(), "AN");
            QCOMPARE(shown(), QStringList("anvil"));
            m_dialog->findChild<QLineEdit*>()->clear();
            QCOMPARE(shown(), QStringList({"anvil", "brick", "grass", "mine", "other"}));
            QTest::keyClick(m_dialog.get(), Qt::Key_Escape);
        });
        QCOMPARE(m_dialog->result(), int(QDialog::Rejected));
    }

    // Follows the selection while the filter changes, down to the case where no row is left.
    // Neither the buttons nor the Delete key may then act on the icon that was selected before.
    void searchChoosesTheFirstMatch()
    {
        const int result = pick("mine", [this] {
            auto* search = m_dialog->findChild<QLineEdit*>();
            // The letters arrive one by one. "n" still matches "anvil" and "mine", and the
            // selection moves to "anvil"; from "no" on, nothing matches.
            QTest::keyClicks(search, "nothing");
            QVERIFY(!button("Remove Icon").isEnabled());
            QVERIFY(!button("OK").isEnabled());
            // Nothing is selected, so this must delete nothing. The check for mine.png at the end
            // proves it.
            QTest::keyClick(&view(), Qt::Key_Delete);
            search->clear();
            QCOMPARE(selected(), "anvil"); // the first match when only "n" had been typed

            // "r" hides "anvil" and leaves "brick", "grass" and "other", so the first of these is
            // chosen. Return in the search field then accepts the dialog.
            QTest::keyClicks(search, "r");
            QCOMPARE(selected(), "brick");
            QTest::keyClick(search, Qt::Key_Return);
        });
        QCOMPARE(result, int(QDialog::Accepted));
        QCOMPARE(m_dialog->selectedIconKey, "brick");
        QVERIFY(QFile::exists("icons/mine.png"));
    }

    void removesOnlyFiles()
    {
        pick("grass", [this] {
            // "grass" is built in, so the key must have no effect. The row is still expected
            // below, and its file at the end.
            QTest::keyClick(&view(), Qt::Key_Delete);
            view().setCurrentIndex(rowOf("mine"));
            button("Remove Icon").click();
            // The rows may change some time after the click, so this waits for them. Afterwards
            // the marked row and selectedIconKey have to agree, whichever icon took the place of
            // the removed one.
            QTRY_COMPARE(shown(), QStringList({"anvil", "brick", "grass", "other"}));
            QCOMPARE(selected(), m_dialog->selectedIconKey);

            view().setCurrentIndex(rowOf("other"));
            QTest::keyClick(&view(), Qt::Key_Delete);
            QTRY_COMPARE(shown(), QStringList({"anvil", "brick", "grass"}));
            QVERIFY(!button("Remove Icon").isEnabled());
            m_dialog->reject();
        });
        // entryList() does not enter subfolders, so this concerns mine.png. That "other" is gone
        // from icons/packs shows in the rows above.
        QVERIFY(QDir("icons").entryList(QDir::Files).isEmpty());
        QVERIFY(QFile::exists("builtin/grass.png"));
    }

    void addsFiles_data()
    {
        QTest::addColumn<std::function<void(tst_IconPickerDialog&)>>("add");
        using Self = tst_IconPickerDialog;
        // The parameter turns each lambda into the exact std::function type of the column, which
        // the test data requires. The lambdas take the test object as an argument and look up the
        // dialog when they run, because init() makes a new one for each row.
        const auto row = [](const char* name, std::function<void(Self&)> add) { QTest::newRow(name) << add; };
        row("button", [](Self& test) { test.button("Add Icon").click(); });
        row("key", [](Self& test) { QTest::keyClick(&test.view(), Qt::Key_Plus); });
        row("drop", [](Self& test) { QVERIFY(dropFile(*test.view().viewport(), test.m_data->path("new.png"))); });
    }
    void addsFiles()
    {
        QFETCH(std::function<void(tst_IconPickerDialog&)>, add);
        // A drop brings its path along and opens no file dialog, so an answer is prepared for the
        // other two ways alone.
        if (QByteArray(QTest::currentDataTag()) != "drop")
            m_player.expectFileDialog("Select Icons", m_data->path("new.png"));
        pick("grass", [&] {
            // This filter would hide the new icon. That all six rows are expected afterwards means
            // that adding has to lift the filter.
            m_dialog->findChild<QLineEdit*>()->setText("mine");
            add(*this);
            QTRY_COMPARE(shown(), QStringList({"anvil", "brick", "grass", "mine", "new", "other"}));
            QCOMPARE(selected(), "new");
            // Return goes to whichever widget has the focus after adding, as it would for a player
            // at the keyboard.
            QTest::keyClick(m_dialog->focusWidget(), Qt::Key_Return);
        });
        QCOMPARE(m_dialog->selectedIconKey, "new");
    }

    void choosesAnIconThatIsThereAlready()
    {
        // A copy under another name: the dialog has to recognize the picture, select "other" and
        // add no row called "again".
        QVERIFY(QFile::copy("icons/packs/other.png", "again.png"));
        m_player.expectFileDialog("Select Icons", m_data->path("again.png"));
        pick("grass", [&] {
            button("Add Icon").click();
            QTRY_COMPARE(selected(), "other");
            QCOMPARE(shown(), QStringList({"anvil", "brick", "grass", "mine", "other"}));
            m_dialog->reject();
        });
    }

    // For an icon from a file, the button opens the very folder that holds it, even a subfolder.
    // For a built-in one it opens the icons folder, not "builtin".
    void opensTheFolderOfTheIcon()
    {
        pick("other", [this] {
            button("Open Folder").click();
            QCOMPARE(m_opened, QUrl::fromLocalFile(m_data->path("icons/packs")));
            view().setCurrentIndex(rowOf("grass"));
            button("Open Folder").click();
            QCOMPARE(m_opened, QUrl::fromLocalFile(m_data->path("icons")));
            m_dialog->reject();
        });
    }

    /// The list emits a change of each icon whenever its folder changes.
    void filtersOnceForManyChanges()
    {
        // All signals are emitted before the event loop runs again, so the model can gather them.
        // wait() returns at the first new layout, and processEvents() then gives a second one the
        // chance to show up and fail the comparison.
        QSignalSpy layouts(view().model(), &QAbstractItemModel::layoutChanged);
        for (int i = 0; i < 100; ++i)
            emit m_icons->iconUpdated("grass");
        QVERIFY(layouts.wait());
        QCoreApplication::processEvents();
        QCOMPARE(layouts.size(), 1);
    }

private:
    // Runs the dialog and performs "act" while it is open. The expectation has to be set first,
    // because execWithSelection() returns only once the dialog is closed. For the same reason
    // "act" has to close it, and may be captured by reference.
    int pick(const QString& current, const std::function<void()>& act)
    {
        m_player.expectDialog("Pick icon", [&act](QDialog&) { act(); });
        return m_dialog->execWithSelection(current);
    }

    QListView& view() const { return *m_dialog->findChild<QListView*>(); }

    // Looks among the rows that pass the current filter. For a hidden or unknown key, indexOf()
    // gives -1 and the index is invalid.
    QModelIndex rowOf(const QString& key) const { return view().model()->index(int(shown().indexOf(key)), 0); }

    QStringList shown() const { return rowsOf(*view().model(), Qt::UserRole); }

    // Without a selection, value(0) yields an invalid index, whose data becomes an empty string.
    QString selected() const
    {
        return view().selectionModel()->selectedIndexes().value(0).data(Qt::UserRole).toString();
    }

    QAbstractButton& button(const QString& text) const { return *findButton(*m_dialog, text); }

    static void paint(const QString& path) { FS::write(path, patternPicture(path, {16, 16})); }

    QUrl m_opened;
    MessageBoxAnswerer m_player;
    std::unique_ptr<TemporaryData> m_data;
    std::unique_ptr<IconList> m_icons;
    std::unique_ptr<TestServices> m_services;
    std::unique_ptr<IconPickerDialog> m_dialog;
};

QTEST_MAIN(tst_IconPickerDialog)
#include "tst_IconPickerDialog.moc"
