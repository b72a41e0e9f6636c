// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/ScrollMessageBox.h"

#include "kit/MessageBoxAnswerer.h"

#include <QCheckBox>
#include <QTest>
#include <QTextBrowser>

// Checks a question with a long scrollable text and an optional check box. As exec() blocks until
// the dialog closes, the tests first hand MessageBoxAnswerer a function that acts as the player,
// and then look at the result and at isOptionChecked().
class tst_ScrollMessageBox : public QObject
{
    Q_OBJECT

private slots:
    void asksWithALongText()
    {
        MessageBoxAnswerer player;
        ScrollMessageBox box(nullptr, "Update", "<b>These</b> are new:", "<ul><li>One</li></ul>", "Keep the old ones");
        const auto* browser = box.findChild<QTextBrowser*>();
        QCOMPARE(browser->toPlainText(), "One");
        QVERIFY(!box.isOptionChecked());

        player.expectDialog("Update", [](QDialog& dialog) {
            auto* option = dialog.findChild<QCheckBox*>();
            QVERIFY(option->isVisible());
            option->click();
            // The key goes to the text and not to a button, and must still accept the dialog.
            QTest::keyClick(dialog.findChild<QTextBrowser*>(), Qt::Key_Return);
        });
        QCOMPARE(box.exec(), QDialog::Accepted);
        QVERIFY(box.isOptionChecked());
    }

    void asksWithoutAnOption()
    {
        MessageBoxAnswerer player;
        ScrollMessageBox box(nullptr, "Update", "These are new:", "1 < 2");
        // The text has no tags, so the "<" must appear as typed and not start markup.
        QCOMPARE(box.findChild<QTextBrowser*>()->toPlainText(), "1 < 2");
        player.expectDialog("Update", [](QDialog& dialog) {
            // The check box exists without an option text too, but stays hidden and unchecked.
            QVERIFY(!dialog.findChild<QCheckBox*>()->isVisible());
            QTest::keyClick(&dialog, Qt::Key_Escape);
        });
        QCOMPARE(box.exec(), QDialog::Rejected);
        QVERIFY(!box.isOptionChecked());
    }
};

QTEST_MAIN(tst_ScrollMessageBox)
#include "tst_ScrollMessageBox.moc"
