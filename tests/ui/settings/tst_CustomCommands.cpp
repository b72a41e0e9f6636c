// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/CustomCommands.h"

#include <QCheckBox>
#include <QLineEdit>
#include <QTest>

// Checks how initialize() sets up the commands and the box that switches them on. Its first
// argument decides whether the box is offered; without it the commands count as checked, whatever
// the second argument says.
class tst_CustomCommands : public QObject
{
    Q_OBJECT

private slots:
    void editsCommands()
    {
        CustomCommands commands;
        auto* box = commands.findChild<QCheckBox*>();
        auto* wrapper = commands.findChild<QLineEdit*>("wrapperCmdTextBox");

        commands.initialize(false, false, "before", "", "after"); // the launcher's own commands always apply
        QVERIFY(box->isHidden());
        QVERIFY(commands.checked());
        QVERIFY(wrapper->isEnabled());
        wrapper->setText(" nice -n 5 ");
        QCOMPARE(commands.prelaunchCommand(), "before");
        // Blanks at both ends are kept as typed.
        QCOMPARE(commands.wrapperCommand(), " nice -n 5 ");
        QCOMPARE(commands.postexitCommand(), "after");

        // Now the box is offered and off: the fields are locked, but their text is kept for when
        // it is clicked.
        commands.initialize(true, false, "", "wrap", "");
        QVERIFY(!box->isHidden());
        QVERIFY(!commands.checked());
        QVERIFY(!wrapper->isEnabled());
        box->click();
        QVERIFY(wrapper->isEnabled());
        QCOMPARE(commands.wrapperCommand(), "wrap");
    }
};

QTEST_MAIN(tst_CustomCommands)
#include "tst_CustomCommands.moc"
