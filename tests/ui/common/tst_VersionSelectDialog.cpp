// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/VersionSelectDialog.h"

#include "TestVersionList.h"
#include "kit/MessageBoxAnswerer.h"
#include "ui/common/VersionSelectWidget.h"

#include <QDialogButtonBox>
#include <QHeaderView>
#include <QLineEdit>
#include <QPushButton>
#include <QTest>

using List = BaseVersionList;

// Runs VersionSelectDialog modally over a TestVersionList. Because exec() blocks, the checks on
// the open dialog are handed to MessageBoxAnswerer beforehand, under the dialog's title, and run
// while exec() is waiting. Each callback therefore has to end the dialog itself, after which the
// test looks at the result of exec().
class tst_VersionSelectDialog : public QObject
{
    Q_OBJECT

private slots:
    void choosesAVersion()
    {
        TestVersionList list;
        for (const auto& [name, game] : {std::pair("1", "1.20"), {"2", "1.20"}, {"3", "1.21"}})
            list.append({{List::VersionRole, name}, {List::ParentGameVersionRole, game}});
        VersionSelectDialog dialog(&list, "Change Loader");
        dialog.setExactFilter(List::ParentGameVersionRole, "1.20");
        dialog.setCurrentVersion("2");

        MessageBoxAnswerer player;
        player.expectDialog("Change Loader", [&list](QDialog& shown) {
            auto& widget = *shown.findChild<VersionSelectWidget*>();
            // Opening the dialog asks for one load, recorded as false. The refresh button asks
            // again with true and must leave the dialog open.
            QCOMPARE(list.m_loads, QList<bool>({false}));
            QCOMPARE(shown.focusWidget(), widget.findChild<QLineEdit*>());
            QCOMPARE(widget.view()->model()->rowCount(), 2);
            QCOMPARE(widget.selectedVersion()->name(), "2");

            shown.findChild<QPushButton*>("refreshButton")->click();
            QCOMPARE(list.m_loads, QList<bool>({false, true}));
            QVERIFY(shown.isVisible());

            // Row 0 is "1", not the preselected "2", so the result after exec() shows that the
            // double click accepts what was chosen in the dialog.
            widget.view()->setCurrentIndex(widget.view()->model()->index(0, 0));
            emit widget.view()->doubleClicked(widget.view()->currentIndex());
        });
        QCOMPARE(dialog.exec(), int(QDialog::Accepted));
        QCOMPARE(dialog.selectedVersion()->name(), "1");
    }

    void stretchesAColumn_data()
    {
        QTest::addColumn<int>("column");
        QTest::addColumn<QList<bool>>("stretched");
        // -1 names no column, so the widget's own choice stays, which is to stretch the first one.
        QTest::newRow("as the widget does") << -1 << QList<bool>{true, false};
        QTest::newRow("the second") << 1 << QList<bool>{false, true};
    }
    void stretchesAColumn()
    {
        QFETCH(int, column);
        TestVersionList list({{{List::VersionRole, "1"}}});
        // The last argument, false, disables Cancel. Closing the window still works and counts as
        // a rejection.
        VersionSelectDialog dialog(&list, "Java", nullptr, false);
        dialog.setResizeOn(column);
        MessageBoxAnswerer player;
        player.expectDialog("Java", [](QDialog& shown) {
            const QHeaderView* header = shown.findChild<VersionSelectWidget*>()->view()->header();
            QList<bool> stretched;
            for (int section = 0; section < header->count(); ++section)
                stretched.append(header->sectionResizeMode(section) == QHeaderView::Stretch);
            QTEST(stretched, "stretched");
            QVERIFY(!shown.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Cancel)->isEnabled());
            shown.close();
        });
        QCOMPARE(dialog.exec(), int(QDialog::Rejected));
    }
};

QTEST_MAIN(tst_VersionSelectDialog)
#include "tst_VersionSelectDialog.moc"
