// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/accounts/ChooseOfflineNameDialog.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QLineEdit>
#include <QPushButton>
#include <QTest>

// Types names into the dialog as a player would and checks when OK is enabled. init() makes a new
// dialog for each case, and the helpers look up its text field, check box and OK button by type.
// Without the check box, unfitting characters are dropped while typing and a name that is too
// short keeps OK disabled; with it, such names are accepted.
class tst_ChooseOfflineNameDialog : public QObject
{
    Q_OBJECT

    std::unique_ptr<ChooseOfflineNameDialog> m_dialog;

    QLineEdit* field() const { return m_dialog->findChild<QLineEdit*>(); }
    QCheckBox* allowInvalid() const { return m_dialog->findChild<QCheckBox*>(); }
    QPushButton* ok() const { return m_dialog->findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok); }

private slots:
    void init()
    {
        m_dialog = std::make_unique<ChooseOfflineNameDialog>("Who are you?");
        m_dialog->show();
    }
    void cleanup() { m_dialog.reset(); }

    void takesOnlyNamesThatTheGameKnows()
    {
        QVERIFY(!ok()->isEnabled());
        // The space and the dash are dropped, which leaves J_ after the next line, one character
        // short of the minimum of three.
        QTest::keyClicks(field(), "J -");
        QTest::keyClicks(field(), "_");
        QCOMPARE(m_dialog->getUsername(), "J_");
        QVERIFY(!ok()->isEnabled());
        QTest::keyClicks(field(), "1");
        QVERIFY(ok()->isEnabled());
        // Thirteen of these fifteen characters fit: 3 + 13 = 16, the limit.
        QTest::keyClicks(field(), "234567890123456");
        QCOMPARE(m_dialog->getUsername(), "J_12345678901234");

        QTest::keyClick(field(), Qt::Key_Return);
        QCOMPARE(m_dialog->result(), QDialog::Accepted);
    }

    void takesAnyNameOnRequest()
    {
        m_dialog->setUsername("Al");
        QCOMPARE(m_dialog->getUsername(), "Al");
        QVERIFY(!ok()->isEnabled());
        allowInvalid()->click();
        QVERIFY(ok()->isEnabled());
        QTest::keyClicks(field(), " B");
        QVERIFY(ok()->isEnabled());

        // Clearing the box keeps the text but disables OK. Backspace must still work, although
        // what it leaves ends in a space and is not valid either.
        allowInvalid()->click();
        QCOMPARE(m_dialog->getUsername(), "Al B");
        QVERIFY(!ok()->isEnabled());
        QTest::keyClick(field(), Qt::Key_Backspace);
        QCOMPARE(m_dialog->getUsername(), "Al ");

        allowInvalid()->click();
        QVERIFY(ok()->isEnabled());
        // An empty name is refused even with the box checked.
        field()->selectAll();
        QTest::keyClick(field(), Qt::Key_Delete);
        QVERIFY(!ok()->isEnabled());
    }
};

QTEST_MAIN(tst_ChooseOfflineNameDialog)
#include "tst_ChooseOfflineNameDialog.moc"
