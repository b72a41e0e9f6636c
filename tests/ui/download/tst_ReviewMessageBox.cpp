// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/ReviewMessageBox.h"

#include "kit/Widgets.h"
#include "ui/common/TextBrowser.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QPushButton>
#include <QTest>
#include <QTreeWidget>

// Checks the dialog in which the player confirms a list of downloads. The tests build a box
// without a parent, add rows through appendResource() and read the outcome from the tree, the
// button for dependencies and deselectedResources(). A resource is given as its name, file name,
// provider, the names that require it and its version type, with an optional last flag. A resource
// that something requires counts as a dependency, and this decides whether the button shows and
// what it toggles.
class tst_ReviewMessageBox : public QObject
{
    Q_OBJECT

private slots:
    void listsWhatIsDownloaded()
    {
        ReviewMessageBox box(nullptr, "Review");
        box.retranslateUi("mods");
        box.appendResource({"Chosen", "chosen-1.jar", "modrinth", {}, "release"});
        auto* toggle = findOne<QPushButton>(box, "toggleDepsButton");
        // The box itself is not shown here, so isVisible() would be false in any case; isHidden()
        // tells whether the button was hidden on purpose.
        QVERIFY(toggle->isHidden());
        box.appendResource({"Library", "library-2.jar", "curseforge", {"Chosen"}, "beta"});
        box.appendResource({"Shared", "shared-3.jar", "modrinth", {"Chosen", "Library"}, "alpha", false});
        QVERIFY(!toggle->isHidden());
        QCOMPARE(box.windowTitle(), "Confirm mods selection");

        const QAbstractItemModel& rows = *findOne<QTreeWidget>(box)->model();
        QCOMPARE(rowsOf(rows), QStringList({"Chosen", "Library", "Shared"}));
        QCOMPARE(rowsOf(rows, Qt::DisplayRole, rows.index(1, 0)),
                 QStringList(
                     {"Filename: library-2.jar", "Provider: curseforge", "Required by: Chosen", "Version Type: beta"}));
        // With one requirer the name stands on the line itself, as for Library. Shared has two, so
        // its third line becomes a parent with a row for each name.
        const QModelIndex requirers = rows.index(2, 0, rows.index(2, 0));
        QCOMPARE(requirers.data(), "Required by:");
        QCOMPARE(rowsOf(rows, Qt::DisplayRole, requirers), QStringList({"Chosen", "Library"}));
    }

    /// The first click unchecks all dependencies, the next one checks all, whatever the player changed by hand.
    void dependenciesAreToggledTogether()
    {
        ReviewMessageBox box(nullptr, "Review");
        box.appendResource({"Chosen", {}, {}, {}, {}});
        box.appendResource({"Library", {}, {}, {"Chosen"}, {}});
        box.appendResource({"Installed", {}, {}, {"Chosen"}, {}, false});
        // The trailing false makes a resource start unchecked, so it is deselected before any
        // click.
        QCOMPARE(box.deselectedResources(), QStringList("Installed"));

        auto* toggle = findOne<QPushButton>(box, "toggleDepsButton");
        toggle->click();
        QCOMPARE(box.deselectedResources(), QStringList({"Library", "Installed"}));
        // Chosen is required by nothing, so it is no dependency: the second click checks Library
        // and Installed again but leaves this change by hand alone.
        findOne<QTreeWidget>(box)->topLevelItem(0)->setCheckState(0, Qt::Unchecked);
        toggle->click();
        QCOMPARE(box.deselectedResources(), QStringList("Chosen"));
    }

    void copiesTheValueAlone()
    {
        ReviewMessageBox box(nullptr, "Review");
        box.appendResource({"Chosen", "chosen-1.jar", {}, {}, {}});
        auto* tree = findOne<QTreeWidget>(box);
        box.show();
        tree->setFocus();
        QTRY_VERIFY(tree->hasFocus());

        tree->setCurrentItem(tree->topLevelItem(0)->child(0));
        QTest::keySequence(tree, QKeySequence::Copy);
        // The row reads "Filename: chosen-1.jar", but only the part after the label is copied.
        QCOMPARE(QGuiApplication::clipboard()->text(), "chosen-1.jar");
        tree->setCurrentItem(tree->topLevelItem(0));
        QTest::keySequence(tree, QKeySequence::Copy);
        QCOMPARE(QGuiApplication::clipboard()->text(), "Chosen");

        auto* changelog = new TextBrowser;
        changelog->setPlainText("selected");
        // The tree takes ownership of the widget. Its first row is still the current one and the
        // clipboard holds "Chosen", so the last check fails if the tree takes the shortcut from
        // the focused text.
        tree->setItemWidget(tree->topLevelItem(0), 0, changelog);
        changelog->setFocus();
        changelog->selectAll();
        QTest::keySequence(changelog, QKeySequence::Copy);
        QCOMPARE(QGuiApplication::clipboard()->text(), "selected");
    }
};

QTEST_MAIN(tst_ReviewMessageBox)
#include "tst_ReviewMessageBox.moc"
