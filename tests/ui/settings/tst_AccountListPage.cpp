// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/AccountListPage.h"

#include "accounts/AccountList.h"
#include "kit/MemorySecretStore.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/SignInServer.h"
#include "kit/TemporaryData.h"
#include "ui/common/VersionListView.h"

#include <QAction>
#include <QLineEdit>
#include <QPushButton>
#include <QTest>

// Checks the page that lists accounts: which actions it enables, what they do to the account list,
// and that it copes with changes made while a dialog is open. init() builds the services and an
// empty list, a test fills the list, and open() then creates the page on it. Tests select a row,
// trigger an action by name and look at the list, while a MessageBoxAnswerer handles the dialogs
// that were announced to it beforehand. The secret store is a plain member that init() does not
// renew, so its flags and counts carry over between tests.
class tst_AccountListPage : public QObject
{
    Q_OBJECT

    MemorySecretStore m_secrets;
    std::unique_ptr<TestServices> m_services;
    std::unique_ptr<AccountList> m_accounts;
    std::unique_ptr<AccountListPage> m_page;

    void open() { m_page = std::make_unique<AccountListPage>(); }

    QAction* action(const QString& name) const { return m_page->findChild<QAction*>("action" + name); }
    VersionListView* view() const { return m_page->findChild<VersionListView*>(); }
    // The index comes straight from the account list, so a row in the view is the same row in the
    // list.
    void select(int row) const { view()->setCurrentIndex(m_accounts->index(row, 0)); }

    /// The enabled actions, without the two that are always enabled.
    QString enabled() const
    {
        QStringList names;
        // This order decides the order of the words in the expected texts, so a new name here has
        // to be put into those texts at the same place.
        for (const QString name :
             {"Refresh", "Remove", "SetDefault", "NoDefault", "MoveUp", "MoveDown", "ManageSkins"}) {
            if (action(name)->isEnabled())
                names += name;
        }
        return names.join(' ');
    }

    void add(const QStringList& names) const
    {
        for (const QString& name : names)
            m_accounts->addAccount(MinecraftAccount::createOffline(name));
    }

private slots:
    void init()
    {
        m_services = std::make_unique<TestServices>();
        m_services->m_secrets = &m_secrets;
        m_services->m_capabilities = AppServices::SupportsMSA;
        m_accounts = std::make_unique<AccountList>();
        m_services->m_accounts = m_accounts.get();
    }
    // Destroys things in the reverse order of their making. The services hold a plain pointer to
    // the list, which m_accounts owns.
    void cleanup()
    {
        m_page.reset();
        m_accounts.reset();
        m_services.reset();
    }

    void addsAccounts()
    {
        open();
        QVERIFY(view()->currentEmptyString().startsWith("Welcome!"));
        QCOMPARE(enabled(), "");
        // With no default account, this action shows as checked while enabled() lists nothing that
        // could be done.
        QVERIFY(action("NoDefault")->isChecked());

        const SignInServer server(*m_services);
        MessageBoxAnswerer player;
        player.expectDialog("Choose Offline Name", [](QDialog& dialog) { dialog.reject(); });
        action("AddOffline")->trigger();
        QCOMPARE(m_accounts->count(), 0);

        player.expectDialog("Choose Offline Name", [](QDialog& dialog) {
            dialog.findChild<QLineEdit*>()->setText("Alex");
            dialog.accept();
        });
        action("AddOffline")->trigger();
        m_secrets.m_unavailable = true;
        m_secrets.m_playerAgrees = true;
        // The handler does not close the dialog but waits until the finished sign-in does so.
        player.expectDialog("Add Microsoft Account", [](QDialog& dialog) { QTRY_VERIFY(!dialog.isVisible()); });
        action("AddMicrosoft")->trigger();
        QCOMPARE(m_secrets.m_prompts, 1); // without the key store, the next start would need another sign-in
        QCOMPARE(m_accounts->profileNames(), QStringList({"Alex", "Steve"}));
        // The first account added becomes the default without being asked for, and the second one
        // does not take its place.
        QCOMPARE(m_accounts->defaultAccount(), m_accounts->at(0));
        QVERIFY(!action("NoDefault")->isChecked());
        QTRY_VERIFY(!m_accounts->at(0)->isActive());
    }

    void offersWhatCanBeDone()
    {
        add({"A", "B", "C"});
        const auto microsoft = MinecraftAccount::createBlankMSA();
        m_accounts->addAccount(microsoft);
        open();
        QCOMPARE(enabled(), "");
        select(0);
        // Offline accounts offer neither Refresh nor ManageSkins, and the first row cannot move
        // up. Row 3 below is the Microsoft account and the last one, so it lacks MoveDown instead.
        QCOMPARE(enabled(), "Remove SetDefault MoveDown");
        select(1);
        QCOMPARE(enabled(), "Remove SetDefault MoveUp MoveDown");
        select(3);
        QCOMPARE(enabled(), "Refresh Remove SetDefault MoveUp ManageSkins");

        // The selection stays the same from here on, so the page has to follow changes of the
        // account itself. One in use cannot be refreshed, and during a refresh just its place in
        // the list can be changed.
        microsoft->incrementUses();
        QCOMPARE(enabled(), "Remove SetDefault MoveUp ManageSkins");
        microsoft->decrementUses();
        const AuthFlow::Ptr flow = microsoft->refresh();
        QCOMPARE(enabled(), "MoveUp");
        flow->abort();
        QTRY_COMPARE(enabled(), "Refresh Remove SetDefault MoveUp ManageSkins");
    }

    void managesSkins()
    {
        const TemporaryData data;
        const auto account = MinecraftAccount::createBlankMSA();
        // A cape with an address but no picture makes the skin dialog request the picture first.
        account->accountData()->profile.capes["a"] = {"a", "http://cape", "A", {}};
        m_accounts->addAccount(account);
        open();
        select(0);
        HttpServer server;
        m_services->m_network.m_internet = &server;
        MessageBoxAnswerer player;
        player.expectDialog("Skin Upload", [](QDialog& dialog) { dialog.reject(); });
        action("ManageSkins")->trigger();

        server.holdBack("/", [this] { m_page.reset(); }); // deletes the page while it waits for the cape's picture
        action("ManageSkins")->trigger();
        QVERIFY(!m_page);
    }

    void opensOneSkinManagerForTwoClicks()
    {
        const TemporaryData data;
        const auto account = MinecraftAccount::createBlankMSA();
        account->accountData()->msaToken.refreshToken = "secret";
        // Saving and loading gives an account in the state it has after a start, not one that was
        // just signed in.
        m_accounts->addAccount(MinecraftAccount::loadFromJsonV3(account->saveToJson())); // as after a restart
        open();
        select(0);
        m_secrets.m_unavailable = true;
        m_secrets.m_playerAgrees = true;
        qsizetype shown = 0;
        MessageBoxAnswerer player;
        player.expectDialog("Skin Upload", [&](QDialog&) {
            const auto dialogs = m_page->findChildren<QDialog*>();
            shown = dialogs.size();
            // Rejects whatever is open and not just the dialog passed in, so a second one would be
            // counted but could not keep the test waiting.
            for (QDialog* dialog : dialogs)
                dialog->reject();
        });
        action("ManageSkins")->trigger();
        action("ManageSkins")->trigger();
        // shown starts at 0, so 1 means both that the dialog opened and that it was alone.
        QCOMPARE(shown, 1);
    }

    void makesRoomForTheStatus()
    {
        const auto account = MinecraftAccount::createBlankMSA();
        account->accountData()->accountState = AccountState::Gone;
        m_accounts->addAccount(account);
        open();
        m_page->show();
        // Compares the width of the status column with the width that the current text of the cell
        // asks for.
        const auto hasRoom = [this] {
            const QModelIndex status = m_accounts->index(0, AccountList::StatusColumn);
            return view()->columnWidth(status.column()) >= view()->sizeHintForIndex(status).width();
        };
        QVERIFY(hasRoom());
        const AuthFlow::Ptr flow = account->refresh();
        account->accountData()->accountState = AccountState::Working; // set when a sign-in has started
        // Makes sure that the new status really needs more room than the old one. Without this,
        // the check after it could pass with a column that never grew.
        QVERIFY(!hasRoom());
        QTRY_VERIFY(hasRoom());
    }

    void choosesTheDefaultAccount()
    {
        add({"A", "B"});
        open();
        // Column 2 is used on purpose of showing that activating a row works away from its first
        // cell too.
        emit view()->activated(m_accounts->index(1, 2));
        QCOMPARE(m_accounts->defaultAccount(), m_accounts->at(1));
        select(0);
        action("SetDefault")->trigger();
        QCOMPARE(m_accounts->defaultAccount(), m_accounts->at(0));
        QVERIFY(action("NoDefault")->isEnabled());
        action("NoDefault")->trigger();
        QVERIFY(!m_accounts->defaultAccount());
        // The action is of use just while there is a default account, but it stays checked to show
        // that there is none.
        QVERIFY(!action("NoDefault")->isEnabled());
        QVERIFY(action("NoDefault")->isChecked());
    }

    void ordersAccounts()
    {
        add({"A", "B", "C"});
        open();
        select(0);
        action("MoveDown")->trigger();
        // The second step works on the same account because the selection moves along: A, B, C
        // becomes B, A, C and then B, C, A.
        action("MoveDown")->trigger();
        QCOMPARE(m_accounts->profileNames(), QStringList({"B", "C", "A"}));
        QCOMPARE(enabled(), "Remove SetDefault MoveUp");
        action("MoveUp")->trigger();
        QCOMPARE(m_accounts->profileNames(), QStringList({"B", "A", "C"}));

        m_page->resize(400, 100); // enough for one or two rows
        m_page->show();
        action("MoveDown")->trigger();
        // The account moved to the last row, which the small view has to scroll to.
        QVERIFY(view()->viewport()->rect().contains(view()->visualRect(m_accounts->index(2, 0))));
    }

    void removesTheAccountThatWasAskedAbout()
    {
        add({"A", "B", "C"});
        open();
        // B is made the default so that its removal can be seen to leave no default behind.
        m_accounts->setDefaultAccount(m_accounts->at(1));
        select(1);
        MessageBoxAnswerer player;
        player.expect("Remove account?", QMessageBox::No);
        action("Remove")->trigger();
        QCOMPARE(m_accounts->count(), 3);

        player.expectDialog("Remove account?", [this](QDialog& dialog) {
            select(2); // as when another window changes the list
            // The list is now B, A, C with C selected. Removing by the old row would take A and
            // removing by selection would take C; leaving A and C proves that the account in
            // question was B.
            m_accounts->moveAccount(m_accounts->index(1, 0), -1);
            qobject_cast<QMessageBox*>(&dialog)->button(QMessageBox::Yes)->click();
        });
        action("Remove")->trigger();
        QCOMPARE(m_accounts->profileNames(), QStringList({"A", "C"}));
        QVERIFY(!m_accounts->defaultAccount());

        // If the page is deleted while the question is open, nothing may be removed, so both
        // accounts remain.
        player.expectDialog("Remove account?", [this](QDialog&) { m_page.reset(); });
        action("Remove")->trigger();
        QCOMPARE(m_accounts->count(), 2);
    }

    void hidesMicrosoftWhereItCannotBeUsed()
    {
        // Replaces what init() has set, and has to happen before the page is built.
        m_services->m_capabilities = AppServices::None;
        open();
        QVERIFY(!action("AddMicrosoft")->isVisible());
        // The hint in the empty list has to name the button that is left, as the one for Microsoft
        // accounts is hidden.
        QVERIFY(view()->currentEmptyString().contains("\"Add Offline\""));
    }
};

QTEST_MAIN(tst_AccountListPage)
#include "tst_AccountListPage.moc"
