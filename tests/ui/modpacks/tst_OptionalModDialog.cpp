// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/modpacks/OptionalModDialog.h"

#include "kit/Widgets.h"

#include <QListWidget>
#include <QTest>

// Ticks optional mods with the buttons and the keyboard, and compares `getResult()` with the
// ticked files after each step. Nothing is ticked at first, and the result keeps the order of the
// list. The name `<a>.jar` has to be shown literally and not as markup.
class tst_OptionalModDialog : public QObject
{
    Q_OBJECT

private slots:
    void givesWhatIsTicked()
    {
        const QStringList files = {"mods/b.jar", "mods/<a>.jar", "mods/c.jar"};
        OptionalModDialog dialog(files, nullptr);
        dialog.show();
        QCOMPARE(rowsOf(*findOne<QListWidget>(dialog)->model()), files);
        QCOMPARE(dialog.getResult(), QStringList());
        findButton(dialog, "Select All")->click();
        QCOMPARE(dialog.getResult(), files);
        findButton(dialog, "Deselect All")->click();
        QCOMPARE(dialog.getResult(), QStringList());

        // In the list, Return toggles a mod. Elsewhere it closes the dialog.
        auto* list = findOne<QListWidget>(dialog);
        list->setFocus();
        list->setCurrentRow(1);
        QTest::keyClick(list, Qt::Key_Return);
        QCOMPARE(dialog.getResult(), QStringList("mods/<a>.jar"));
        QVERIFY(dialog.isVisible());
        // Lets pending events run, so that the Return that toggled the mod is fully handled before
        // the next one.
        QTest::qWait(0);
        QTest::keyClick(&dialog, Qt::Key_Return);
        QCOMPARE(dialog.result(), int(QDialog::Accepted));
    }
};

QTEST_MAIN(tst_OptionalModDialog)
#include "tst_OptionalModDialog.moc"
