// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/CreateShortcutDialog.h"

#include "accounts/AccountList.h"
#include "appearance/IconList.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/TestGame.h"
#include "kit/TestPicture.h"
#include "kit/TestWorld.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QJsonArray>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QTest>

/// Uses the instance "Pack" with the worlds "Home" and "New World", the latter in the folder "New World (2)".
class tst_CreateShortcutDialog : public QObject
{
    Q_OBJECT

private slots:
    // Relies on the game's folder being the current one: the relative paths here and the absolute
    // HOME have to mean the same place. The lists are created anew for each test and handed to the
    // game's services as plain pointers.
    void init()
    {
        m_game.emplace("Pack");
        FS::write("icons/grass.png", testPicture(80, 80));
        m_icons = std::make_unique<IconList>(QStringList(), "icons");
        m_accounts = std::make_unique<AccountList>();
        m_game->services().m_icons = m_icons.get();
        m_game->services().m_accounts = m_accounts.get();
        m_game->instance().setName("Pack");
        qputenv("HOME", m_game->path("home").toUtf8());
        // With these unset, the data and configuration folders follow from HOME, so the tests stay
        // out of the real user's folders. One test sets XDG_DATA_HOME itself, and this undoes it
        // for the next.
        for (const char* folder : {"XDG_DATA_HOME", "XDG_CONFIG_HOME"})
            qunsetenv(folder);
        QDir().mkpath("home/Desktop");
        makeWorld(m_game->instance().worldDir() + "/Home", "Home");
        // The folder differs from the world's name, so a test can tell which of the two is used:
        // the name for the label, the folder for the command.
        makeWorld(m_game->instance().worldDir() + "/New World (2)", "New World");
    }

    // Each row lists the buttons to click, the name that the dialog then suggests and the
    // arguments that must follow the instance's id.
    void startsWhatThePlayerChooses_data()
    {
        QTest::addColumn<QStringList>("clicks");
        QTest::addColumn<QString>("name");
        QTest::addColumn<QString>("arguments");
        QTest::newRow("instance") << QStringList() << "Pack"
                                  << "";
        // The raw string needs the "-" in its delimiter, because the text itself contains a
        // closing parenthesis followed by a quote.
        QTest::newRow("world") << QStringList{"targetCheckbox", "worldTarget"} << "Pack - New World"
                               << R"-( "--world" "New World (2)")-";
        QTest::newRow("server") << QStringList{"targetCheckbox", "serverTarget"} << "Pack - Server example.org"
                                << R"( "--server" "example.org")";
        // The account argument comes after the target, although its box is clicked first.
        QTest::newRow("account") << QStringList{"overrideAccountCheckbox", "targetCheckbox", "serverTarget"}
                                 << "Pack - Server example.org"
                                 << R"( "--server" "example.org" "--profile" "Alex")";
        // The world stays selected in the disabled choice, but without the target box it must
        // affect neither the name nor the command.
        QTest::newRow("no target after all") << QStringList{"targetCheckbox", "worldTarget", "targetCheckbox"} << "Pack"
                                             << "";
    }
    void startsWhatThePlayerChooses()
    {
        QFETCH(const QStringList, clicks);
        QFETCH(const QString, name);
        QFETCH(const QString, arguments);
        qputenv("XDG_DATA_HOME", QDir::currentPath().toUtf8()); // makes this the default data folder
        for (const char* player : {"Steve", "Alex"})
            m_accounts->addAccount(MinecraftAccount::createOffline(player));
        // Makes Alex the default, the second account, so the preselection cannot come from merely
        // taking the first one.
        m_accounts->setDefaultAccount(m_accounts->at(1));
        // Marks the account as in use, which the selection box has to show after the name.
        m_accounts->at(1)->incrementUses();
        canJoinWorlds();

        CreateShortcutDialog dialog(&m_game->instance());
        QCOMPARE(dialog.findChild<QComboBox*>("accountSelectionBox")->currentText(), "Alex (in use)");
        // World and address are both filled in for each row, so the clicks alone decide which of
        // them ends up in the shortcut.
        dialog.findChild<QComboBox*>("worldSelectionBox")->setCurrentIndex(1);
        dialog.findChild<QLineEdit*>("serverAddressBox")->setText("example.org");
        // The names belong to check boxes as well as radio buttons, hence the common base class.
        for (const QString& button : clicks)
            dialog.findChild<QAbstractButton*>(button)->click();
        // No name is typed, so the suggestion is visible as the placeholder, and the shortcut's
        // file is named after it.
        QCOMPARE(dialog.findChild<QLineEdit*>("instNameTextBox")->placeholderText(), name);

        MessageBoxAnswerer player;
        player.expect("Create Shortcut", QMessageBox::Ok);
        dialog.createShortcut();
        QTRY_COMPARE(player.texts().size(), 1);
        QVERIFY2(player.texts().first().startsWith("Created"), qUtf8Printable(player.texts().first()));
        const QString entry = FS::read("home/Desktop/" + name + ".desktop");
        // The line break at the end matters: it proves that nothing follows the expected
        // arguments. For the row "instance", the line has to end right after the id.
        QVERIFY2(entry.contains("\"--launch\" \"" + m_game->instance().uuid() + '"' + arguments + '\n'),
                 qUtf8Printable(entry));
    }

    // Follows the OK button through the choices: it is enabled without a target, disabled once one
    // is asked for, and enabled again when an address or a world is given.
    void needsATargetWhereOneIsAskedFor()
    {
        canJoinWorlds();
        CreateShortcutDialog dialog(&m_game->instance());
        const QPushButton* ok = dialog.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok);
        QVERIFY(!dialog.findChild<QCheckBox*>("overrideAccountCheckbox")->isEnabled()); // there are no accounts
        QVERIFY(ok->isEnabled());
        dialog.findChild<QCheckBox*>("targetCheckbox")->click();
        QVERIFY(!ok->isEnabled());
        // Choosing a server is not enough while the address is empty.
        dialog.findChild<QRadioButton*>("serverTarget")->click();
        QVERIFY(!ok->isEnabled());
        dialog.findChild<QLineEdit*>("serverAddressBox")->setText("a");
        QVERIFY(ok->isEnabled());
        // A world counts as chosen at once, because the box already has one selected.
        dialog.findChild<QRadioButton*>("worldTarget")->click();
        QVERIFY(ok->isEnabled());
    }

    void offersWorldsOnceTheGameIsKnownToJoinThem()
    {
        // The dialog is opened before the game's version says that it can join worlds, so the
        // server is the target that is preselected.
        CreateShortcutDialog dialog(&m_game->instance());
        const auto* worlds = dialog.findChild<QComboBox*>("worldSelectionBox");
        QVERIFY(worlds->isHidden());
        QVERIFY(dialog.findChild<QRadioButton*>("serverTarget")->isChecked());
        canJoinWorlds();
        // Resolving makes the new trait known while the dialog is open, and the dialog has to
        // react by showing the worlds.
        QCOMPARE(m_game->resolve(Net::Mode::Offline), "");
        QVERIFY(!worlds->isHidden());
    }

private:
    // Adds the trait by which the dialog recognises that the game can start straight into a world.
    // It takes effect for an open dialog when the components are resolved.
    void canJoinWorlds()
    {
        m_game->add("net.minecraft", {{"+traits", QJsonArray{"feature:is_quick_play_singleplayer"}}});
    }

    std::optional<TestGame> m_game;
    std::unique_ptr<IconList> m_icons;
    std::unique_ptr<AccountList> m_accounts;
};

QTEST_MAIN(tst_CreateShortcutDialog)
#include "tst_CreateShortcutDialog.moc"
