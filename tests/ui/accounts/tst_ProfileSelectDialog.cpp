// SPDX-License-Identifier: GPL-3.0-or-later
#include "accounts/AccountList.h"
#include "ui/accounts/ProfileSelectDialog.h"

#include "kit/TestServices.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QLabel>
#include <QListView>
#include <QPushButton>
#include <QTest>

// Opens the dialog over a list of two offline accounts, acts in it and checks which account it
// gives back. The data rows hold each action as a function, along with the row of the account that
// it should choose, or -1 for none. The dialog gets its accounts through m_services, so
// initTestCase() must set the list there before the first dialog is made.
class tst_ProfileSelectDialog : public QObject
{
    Q_OBJECT

    TestServices m_services;
    AccountList m_accounts;

private slots:
    void initTestCase()
    {
        m_services.m_accounts = &m_accounts;
        for (const char* name : {"Alex", "Steve"})
            m_accounts.addAccount(MinecraftAccount::createOffline(name));
        // Steve is in row 1, so a case that expects row 0 also shows that the choice does not
        // start at the default account.
        m_accounts.setDefaultAccount(m_accounts.at(1));
    }

    void choosesAnAccount_data()
    {
        using Action = std::function<void(ProfileSelectDialog&)>;
        QTest::addColumn<Action>("action");
        QTest::addColumn<int>("row");
        // Takes a button and returns the action that clicks it, so other actions can end with
        // press(button)(dialog).
        const auto press = [](QDialogButtonBox::StandardButton button) {
            return [button](const ProfileSelectDialog& dialog) {
                dialog.findChild<QDialogButtonBox*>()->button(button)->click();
            };
        };
        QTest::newRow("the first") << Action(press(QDialogButtonBox::Ok)) << 0;
        QTest::newRow("cancelled") << Action(press(QDialogButtonBox::Cancel)) << -1;
        QTest::newRow("none") << Action([press](ProfileSelectDialog& dialog) {
            dialog.findChild<QListView*>()->clearSelection();
            press(QDialogButtonBox::Ok)(dialog);
        }) << -1;
        QTest::newRow("the first, after a click below the names") << Action([press](ProfileSelectDialog& dialog) {
            QWidget* const names = dialog.findChild<QListView*>()->viewport();
            // The click hits the empty space under the two names and must leave the first one
            // selected.
            QTest::mouseClick(names, Qt::LeftButton, {}, names->rect().bottomLeft());
            press(QDialogButtonBox::Ok)(dialog);
        }) << 0;
        QTest::newRow("double click") << Action([](const ProfileSelectDialog& dialog) {
            const auto* view = dialog.findChild<QListView*>();
            // The place of row 1 in the coordinates of the viewport, which must get the mouse
            // events.
            const QPoint place = view->visualRect(view->model()->index(1, 0)).center();
            QTest::mouseClick(view->viewport(), Qt::LeftButton, {}, place);
            QTest::mouseDClick(view->viewport(), Qt::LeftButton, {}, place);
        }) << 1;
    }

    void choosesAnAccount()
    {
        QFETCH(std::function<void(ProfileSelectDialog&)>, action);
        QFETCH(int, row);
        ProfileSelectDialog dialog("Which?");
        dialog.show();
        action(dialog);
        QVERIFY(!dialog.isVisible());
        // The result is Rejected in each row, even after OK, so only selectedAccount() tells what
        // was chosen; it is null for no choice.
        QCOMPARE(dialog.result(), QDialog::Rejected);
        QCOMPARE(dialog.selectedAccount(), row < 0 ? MinecraftAccount::Ptr() : m_accounts.at(row));
    }

    void asksOnlyWhatItShould()
    {
        ProfileSelectDialog dialog({});
        // The dialog is not shown here, so isVisible() would be false for each child; isHidden()
        // is true only for those hidden explicitly.
        QVERIFY(dialog.findChild<QLabel*>("msgLabel")->isHidden());
        QVERIFY(dialog.findChild<QCheckBox*>("globalDefaultCheck")->isHidden());
        QVERIFY(!dialog.useAsGlobalDefault());

        const QModelIndex steve = dialog.findChild<QListView*>()->model()->index(1, 0);
        QCOMPARE(steve.data().toString(), "Steve");
        QVERIFY(!steve.data(Qt::CheckStateRole).isValid()); // a check box would change the default account
    }
};

QTEST_MAIN(tst_ProfileSelectDialog)
#include "tst_ProfileSelectDialog.moc"
