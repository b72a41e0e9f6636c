// SPDX-License-Identifier: GPL-3.0-or-later
#include "accounts/AccountList.h"
#include "kit/MarkingTranslator.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/TestGame.h"
#include "kit/TestWorld.h"
#include "kit/Widgets.h"
#include "resources/World.h"
#include "ui/settings/InstanceSettingsPage.h"
#include "ui/settings/MinecraftPage.h"

#include <QCheckBox>
#include <QComboBox>
#include <QGroupBox>
#include <QJsonArray>
#include <QLabel>
#include <QLineEdit>
#include <QRadioButton>
#include <QSpinBox>
#include <QTabWidget>
#include <QTest>
#include <QTreeWidget>

// Exercises the widget shared by the launcher's MinecraftPage and the InstanceSettingsPage of a
// single instance. In an instance most values belong to a group that can be switched on; while it
// is off, the launcher's value applies and the instance's file should hold none of its own. The
// tests therefore compare three places: the controls, the effective setting from stored() and the
// raw text from file(). Many of them change the launcher's settings, the components or the
// accounts while the page is open, then emit the signal that announces it and check that edits in
// progress survive.
class tst_MinecraftSettingsWidget : public QObject
{
    Q_OBJECT

    std::unique_ptr<TestGame> m_game;
    // The services hold a plain pointer to this list, so cleanup() destroys the game before it.
    std::unique_ptr<AccountList> m_accounts;
    std::unique_ptr<MinecraftSettingsWidget> m_page;

    // The old page is destroyed before the new one reads the settings, so the two never coexist.
    // The reference has the derived type, which m_page does not, and is valid until the next
    // open() or cleanup().
    InstanceSettingsPage& open()
    {
        m_page.reset();
        auto page = std::make_unique<InstanceSettingsPage>(&m_game->instance());
        InstanceSettingsPage& opened = *page;
        m_page = std::move(page);
        return opened;
    }
    template <typename Control>
    Control& control(const QString& name) const
    {
        return *m_page->findChild<Control*>(name);
    }
    // The page itself is never shown here, so isVisible() would be false for every control.
    // isVisibleTo() tells whether the control would appear if the page did.
    bool isShown(const QString& name) const { return control<QWidget>(name).isVisibleTo(m_page.get()); }
    // Gives the effective value, which may come from the launcher when the instance has none. Use
    // file() to find out whether the instance stores a value itself.
    QString stored(const char* id) { return m_game->instance().settings()->get(id).toString(); }
    void store(const char* id, const QVariant& value) { m_game->instance().settings()->set(id, value); }
    QByteArray file() const { return FS::read(m_game->path("instances/test/instance.cfg")); }

    // The trait marks a version of the game that can start directly in a world; without it the
    // page offers only servers. An open page takes notice when resolved() is emitted.
    void addGameThatJoinsWorlds()
    {
        m_game->add("net.minecraft", {{"+traits", QJsonArray{"feature:is_quick_play_singleplayer"}}});
    }

private slots:
    void init()
    {
        m_game = std::make_unique<TestGame>();
        m_accounts = std::make_unique<AccountList>();
        m_game->services().m_accounts = m_accounts.get();
    }
    // Dependents go first: the page uses the game, and the game's services point to the accounts.
    void cleanup()
    {
        m_page.reset();
        m_game.reset();
        m_accounts.reset();
    }

    void setsUpTheLauncher()
    {
        // The launcher's own page has no instance behind it, so controls that make sense only for
        // an instance must be hidden.
        m_page = std::make_unique<MinecraftPage>();
        QStringList tabs;
        for (int i = 0; i < control<QTabWidget>("settingsTabs").count(); ++i)
            tabs += control<QTabWidget>("settingsTabs").tabText(i);
        QCOMPARE(tabs, QStringList({"General", "Tweaks", "Custom Commands", "Environment Variables"}));
        for (const char* name : {"openGlobalSettingsButton", "globalDataPacksGroupBox", "instanceAccountGroupBox",
                                 "serverJoinGroupBox", "loaderGroup"})
            QVERIFY2(!isShown(name), name);

        control<QCheckBox>("maximizedCheckBox").click();
        QVERIFY(isShown("maximizedWarning"));
        control<QCheckBox>("showGameTimeWithoutDays").setChecked(true);
        control<QLineEdit>("wrapperCmdTextBox").setText("first");
        // Adds a row to the environment variables that already holds a sample name and value,
        // which apply() stores as JSON text.
        findButton(*m_page, "Add")->click();
        auto& page = static_cast<MinecraftPage&>(*m_page);
        QVERIFY(page.apply());
        SettingsObject* settings = m_game->services().settings();
        QCOMPARE(settings->get("LaunchMaximized"), true);
        QCOMPARE(settings->get("ShowGameTimeWithoutDays"), true);
        QCOMPARE(settings->get("WrapperCommand"), "first");
        QCOMPARE(settings->get("Env"), "{\"ENV_VAR\":\"value\"}");

        // An emptied command has to be stored as empty; skipping it would leave "first" in force.
        control<QLineEdit>("wrapperCmdTextBox").clear();
        QVERIFY(page.apply());
        QCOMPARE(settings->get("WrapperCommand"), "");
    }

    void followsTheLanguage()
    {
        InstanceSettingsPage& page = open();
        // The translator must exist before retranslate() is called. It marks translated texts with
        // "~", so a text without the mark was left out of the retranslation.
        const MarkingTranslator translator;
        page.retranslate();
        for (const QCheckBox* box : page.findChildren<QCheckBox*>())
            QVERIFY2(box->text().startsWith('~'), qPrintable(box->objectName()));
        // Groups without a title have nothing to translate and are let through.
        for (const QGroupBox* group : page.findChildren<QGroupBox*>())
            QVERIFY2(group->title().isEmpty() || group->title().startsWith('~'), qPrintable(group->objectName()));
        // This placeholder is put together with a varying part, so only its translated beginning
        // is compared.
        QVERIFY(control<QLineEdit>("lineEditGLFWPath").placeholderText().startsWith("~Path to "));
    }

    /// The open page also follows. The instance's own values are kept until their group is switched off.
    void followsTheLauncher()
    {
        m_game->instance().settings()->set("OverrideMiscellaneous", true); // one of the two gates is enough
        InstanceSettingsPage& page = open();
        auto& width = control<QSpinBox>("windowWidthSpinBox");
        auto& height = control<QSpinBox>("windowHeightSpinBox");
        auto& command = control<QLineEdit>("preLaunchCmdTextBox");
        QVERIFY(control<QGroupBox>("windowSizeGroupBox").isChecked());
        // The instance has no width of its own yet, so an active group still shows the launcher's
        // 854.
        QCOMPARE(width.value(), 854);

        width.setValue(1000);
        // The page has to save before the launcher's settings open, without waiting for apply().
        // Otherwise the 1000 typed here would be lost when the page reloads afterwards.
        emit m_game->services().globalSettingsAboutToOpen();
        QCOMPARE(stored("MinecraftWinWidth"), "1000");
        QVERIFY(file().contains("OverrideWindow=true"));
        for (const auto& [id, value] : std::initializer_list<std::pair<QString, QVariant>>{{"MinecraftWinHeight", 700},
                                                                                           {"ShowConsole", true},
                                                                                           {"PreLaunchCommand", "all"},
                                                                                           {"Env", "{\"a\":\"b\"}"}})
            m_game->set(id, value);
        control<QCheckBox>("onlineFixes").setChecked(true); // changed by the player in a group that is off
        control<QGroupBox>("legacySettingsGroupBox").setChecked(true);
        // Reloading has to treat each value by itself: the height was not touched and becomes 700,
        // while the width in the same group keeps the instance's 1000. The box ticked before its
        // group was switched on survives too.
        emit m_game->services().globalSettingsApplied();
        QCOMPARE(height.value(), 700);
        QCOMPARE(width.value(), 1000);
        QVERIFY(control<QCheckBox>("showConsoleCheck").isChecked());
        QCOMPARE(command.text(), "all");
        QCOMPARE(control<QTreeWidget>("list").topLevelItemCount(), 1);
        QCOMPARE(stored("OnlineFixes"), "true");
        // Values that merely follow the launcher must not be copied into the instance's file, or
        // they would stop following.
        QVERIFY(!file().contains("MinecraftWinHeight=") && !file().contains("PreLaunchCommand="));

        // A group that is on still follows the launcher until the player changes a value in it.
        auto* ownCommands = m_page->findChild<QWidget*>("customCommands")->findChild<QCheckBox*>("overrideCheckBox");
        store("PreLaunchCommand", "left over"); // from an earlier time when the group was on
        // Switching the group on adopts what the field shows, "all", so the old stored text must
        // not come back.
        ownCommands->setChecked(true);
        QVERIFY(page.apply());
        QCOMPARE(stored("PreLaunchCommand"), "all");
        // The player has not edited the command, so it still counts as the launcher's and moves on
        // to "others". Only the typed "own" below makes it the instance's.
        m_game->set("PreLaunchCommand", "others");
        QVERIFY(page.apply());
        QCOMPARE(command.text(), "others");
        command.setText("own");
        QVERIFY(page.apply());
        QCOMPARE(stored("PreLaunchCommand"), "own");

        // Switching the groups off drops the instance's values: the width returns from 1000 to 854
        // and the command from "own" to "others".
        ownCommands->setChecked(false);
        control<QGroupBox>("windowSizeGroupBox").setChecked(false);
        control<QGroupBox>("legacySettingsGroupBox").setChecked(false);
        QVERIFY(page.apply());
        QCOMPARE(width.value(), 854);
        QCOMPARE(command.text(), "others");
        // The text before "=" is the setting's name. No name known to the launcher may remain in
        // the instance's file, so a single forgotten value fails here with its line as the
        // message.
        for (const QByteArray& line : file().split('\n'))
            QVERIFY2(!m_game->services().settings()->contains(QString::fromUtf8(line.split('=')[0])), line);
    }

    void warnsOfMaximizedGames()
    {
        // This trait suppresses the warning. Once the component is gone and resolved() has been
        // emitted, the open page must show the warning for the box that is still ticked.
        m_game->add("net.minecraft", {{"+traits", QJsonArray{"legacyLaunch"}}});
        open();
        control<QCheckBox>("maximizedCheckBox").setChecked(true);
        QVERIFY(!isShown("maximizedWarning"));
        QVERIFY(m_game->components().remove("net.minecraft"));
        emit m_game->components().resolved();
        QVERIFY(isShown("maximizedWarning"));
    }

    void choosesWhatToJoin()
    {
        addGameThatJoinsWorlds();
        makeWorld(m_game->instance().worldDir() + "/one", "One");
        makeWorld(m_game->instance().worldDir() + "/two", "Two");
        // A folder that holds no world must not be offered. The others are listed by folder name,
        // "one", and not by the world's title, "One".
        QDir().mkpath(m_game->instance().worldDir() + "/no world");
        InstanceSettingsPage& page = open();
        auto& worlds = control<QComboBox>("worldsCb");
        auto& address = control<QLineEdit>("serverJoinAddress");
        QCOMPARE(rowsOf(*worlds.model()), QStringList({"one", "two"}));
        QVERIFY(!worlds.isEnabled() && !address.isEnabled());

        // Switching the group on selects the server first, so just the address becomes editable.
        control<QGroupBox>("serverJoinGroupBox").setChecked(true);
        QVERIFY(!worlds.isEnabled() && address.isEnabled());
        address.setText(" example.com ");
        QVERIFY(page.apply());
        // Spaces around the address are removed before it is stored.
        QCOMPARE(stored("JoinServerOnLaunchAddress"), "example.com");

        control<QRadioButton>("worldJoinButton").click();
        QVERIFY(worlds.isEnabled() && !address.isEnabled());
        worlds.setCurrentText("two");
        makeWorld(m_game->instance().worldDir() + "/made meanwhile", "Made meanwhile");
        // Returning to the page reads the worlds again. The new one sorts first and moves "two"
        // from row 1 to row 2, so the selection must be kept by name and not by row.
        page.opened();
        QCOMPARE(rowsOf(*worlds.model()), QStringList({"made meanwhile", "one", "two"}));
        QVERIFY(page.apply());
        QCOMPARE(stored("JoinWorldOnLaunch"), "two");
        // World and server exclude each other: storing one removes the other from the file.
        QVERIFY(!file().contains("JoinServerOnLaunchAddress"));
        QCOMPARE(worlds.currentText(), "two");
        QVERIFY(worlds.isEnabled() && control<QRadioButton>("worldJoinButton").isChecked());

        control<QGroupBox>("serverJoinGroupBox").setChecked(false);
        QVERIFY(page.apply());
        QVERIFY(!file().contains("JoinWorldOnLaunch"));
        QVERIFY(!worlds.isEnabled() && !address.isEnabled());
    }

    /// Until the components have been resolved, the launcher does not know whether the game can join worlds.
    void keepsAStoredWorldUntilTheGameIsKnown()
    {
        makeWorld(m_game->instance().worldDir() + "/mine", "Mine");
        store("JoinServerOnLaunch", true);
        store("JoinWorldOnLaunch", "mine");
        InstanceSettingsPage& page = open();
        QVERIFY(!isShown("worldsCb") && !isShown("worldJoinButton"));
        // With worlds hidden, the server is the only choice on show, although a world is stored.
        // Applying in this state must not be taken as the player's decision.
        QVERIFY(control<QLineEdit>("serverJoinAddress").isEnabled());
        addGameThatJoinsWorlds(); // the other components are still missing
        QVERIFY(page.apply());
        QCOMPARE(stored("JoinWorldOnLaunch"), "mine");
        PackProfile& components = m_game->components();
        // Sets a version without any metadata, so the component is present but its traits are
        // still unknown.
        QVERIFY(components.remove("net.minecraft") && components.setComponentVersion("net.minecraft", "1"));
        QVERIFY(open().apply()); // the version's metadata has not been loaded yet
        QCOMPARE(stored("JoinWorldOnLaunch"), "mine");
        QVERIFY(!isShown("worldsCb") && components.remove("net.minecraft"));

        auto& width = control<QSpinBox>("windowWidthSpinBox");
        // An edit that has not been applied. The page must add the world controls on resolved()
        // without reloading this field.
        width.setValue(1000);
        addGameThatJoinsWorlds();
        emit m_game->components().resolved();
        QVERIFY(isShown("worldsCb") && control<QRadioButton>("worldJoinButton").isChecked());
        QCOMPARE(control<QComboBox>("worldsCb").currentText(), "mine");
        QCOMPARE(width.value(), 1000);

        // Other versions of the game can only join servers.
        QVERIFY(m_game->components().remove("net.minecraft"));
        m_game->add("net.minecraft");
        // Now the game is known and lacks the trait, so the world cannot be joined and saving
        // clears it.
        emit m_game->components().resolved();
        QVERIFY(!isShown("worldsCb"));
        m_page->saveSettings();
        QCOMPARE(stored("JoinWorldOnLaunch"), "");
    }

    void keepsWhatIsTypedWhileTheGameBecomesKnown()
    {
        store("JoinServerOnLaunch", true);
        store("JoinWorldOnLaunch", "mine");
        InstanceSettingsPage& page = open();
        // Typed keys count as an edit by the player, which setText() would not signal in the same
        // way. Having typed an address, the player has chosen the server, and the stored world
        // must not take over once the game is known.
        QTest::keyClicks(&control<QLineEdit>("serverJoinAddress"), "typed");
        addGameThatJoinsWorlds();
        emit m_game->components().resolved();
        QCOMPARE(control<QLineEdit>("serverJoinAddress").text(), "typed");
        QVERIFY(page.apply());
        QCOMPARE(stored("JoinServerOnLaunchAddress"), "typed");
        QCOMPARE(stored("JoinWorldOnLaunch"), "");
    }

    /// Accounts are added and removed on another page.
    void choosesAnAccount()
    {
        // Looks the id up by current row, so the same account has a different row after a move or
        // a removal.
        const auto idOf = [this](int row) { return m_accounts->at(row)->accountData()->profileId(); };
        for (const char* name : {"Alex", "Steve", "Kai"})
            m_accounts->addAccount(MinecraftAccount::createOffline(name));
        store("UseAccountForInstance", true);
        store("InstanceAccountId", idOf(1));
        InstanceSettingsPage& page = open();
        auto& menu = control<QComboBox>("instanceAccountSelector");
        QCOMPARE(menu.currentText(), "Steve");
        // Moves Steve from row 1 to row 0. The menu must follow the account and not the row, or
        // applying would store Alex.
        m_accounts->moveAccount(m_accounts->index(1), -1);
        QCOMPARE(rowsOf(*menu.model()), QStringList({"Steve", "Alex", "Kai"}));
        QVERIFY(page.apply());
        QCOMPARE(stored("InstanceAccountId"), idOf(0));

        menu.setCurrentIndex(2);
        // setCurrentIndex() does not emit activated(), which Qt reserves for choices by the user,
        // so the test emits it.
        emit menu.activated(2);
        // Removing Steve from row 0 shifts Kai from row 2 to row 1, and the choice has to shift
        // along.
        m_accounts->removeAccount(m_accounts->index(0));
        QVERIFY(page.apply());
        QCOMPARE(menu.currentText(), "Kai");
        QCOMPARE(stored("InstanceAccountId"), idOf(1));

        control<QGroupBox>("instanceAccountGroupBox").setChecked(false);
        QVERIFY(page.apply());
        QVERIFY(!file().contains("InstanceAccountId"));
    }

    void choosesLoadersAtOnce()
    {
        m_game->add("net.minecraft");
        open();
        m_game->add("org.quiltmc.quilt-loader");
        // Quilt was added after the page had opened. It ticks Fabric as well, but while the group
        // is off these ticks only reflect the components and nothing is stored.
        emit m_game->components().resolved();
        auto& group = control<QGroupBox>("loaderGroup");
        auto& fabric = control<QCheckBox>("fabric");
        QVERIFY(!group.isChecked() && fabric.isChecked() && control<QCheckBox>("quilt").isChecked());
        QVERIFY(!file().contains("ModDownloadLoaders"));
        // Loaders are stored on each change, without apply(). Switching the group on starts from
        // the ticks shown.
        group.setChecked(true);
        QCOMPARE(stored("ModDownloadLoaders"), "[\"fabric\",\"quilt\"]");
        control<QCheckBox>("neoForge").click();
        control<QCheckBox>("quilt").click();
        // The list has a fixed order and not that of the clicks: NeoForge was ticked last but
        // comes first.
        QCOMPARE(stored("ModDownloadLoaders"), "[\"neoforge\",\"fabric\"]");

        // Loading the boxes of a new page must not trigger the immediate storing, which could
        // write a half-loaded list.
        open();
        QVERIFY(control<QCheckBox>("neoForge").isChecked() && !control<QCheckBox>("quilt").isChecked());
        QCOMPARE(stored("ModDownloadLoaders"), "[\"neoforge\",\"fabric\"]");
        control<QGroupBox>("loaderGroup").setChecked(false);
        QVERIFY(!file().contains("\"neoforge\""));
    }

    // Each row names a folder relative to the test game's path and the text expected in the
    // setting. An empty expectation means that the absolute path is stored, as for the instance's
    // own folder.
    void choosesAFolderForDataPacks_data()
    {
        QTest::addColumn<QString>("folder");
        QTest::addColumn<QString>("stored");

        const QString outside = QDir::tempPath();
        QTest::newRow("in the game's folder") << "instances/test/.minecraft/packs"
                                              << "packs";
        QTest::newRow("beside it") << "instances/test/packs"
                                   << "../packs";
        QTest::newRow("the instance itself") << "instances/test"
                                             << "";
        QTest::newRow("elsewhere") << outside << outside;
    }
    void choosesAFolderForDataPacks()
    {
        QFETCH(QString, folder);
        QFETCH(QString, stored);
        // An absolute folder, as in the last row, passes through unchanged.
        const QString chosen = QDir(m_game->path()).absoluteFilePath(folder);
        QVERIFY(QDir().mkpath(chosen) && QDir().mkpath(m_game->instance().gameRoot()));
        open();
        control<QGroupBox>("globalDataPacksGroupBox").setChecked(true);
        MessageBoxAnswerer player;
        player.expectFileDialog("Select Global Data Packs Folder", chosen);
        control<QAbstractButton>("dataPacksPathBrowse").click();
        // The local variable hides the method of the same name, hence "this->".
        QCOMPARE(this->stored("GlobalDataPacksPath"), stored.isEmpty() ? chosen : stored);
        QCOMPARE(control<QLineEdit>("dataPacksPathEdit").text(), this->stored("GlobalDataPacksPath"));
    }

    /// The field signals the end of editing only when it loses the focus.
    void keepsAFolderThatIsStillTyped()
    {
        InstanceSettingsPage& page = open();
        auto& group = control<QGroupBox>("globalDataPacksGroupBox");
        group.setChecked(true);
        QTest::keyClicks(&control<QLineEdit>("dataPacksPathEdit"), "typed ");
        // Focus never leaves the field, so apply() has to take over the typed text itself, without
        // the space at its end.
        QVERIFY(page.apply());
        QCOMPARE(stored("GlobalDataPacksPath"), "typed");
        // Switching this group off removes the path at once; there is no further apply().
        group.setChecked(false);
        QVERIFY(!file().contains("GlobalDataPacksPath"));
    }

    void leadsToTheLauncherSettings()
    {
        open();
        auto& button = control<QAbstractButton>("openGlobalSettingsButton");
        button.click();
        control<QTabWidget>("settingsTabs").setCurrentIndex(1);
        // The same button leads to a different page depending on the current tab: the first click,
        // on the first tab, asks for "minecraft-settings", and this one for "java-settings".
        button.click();
        QCOMPARE(m_game->services().m_settingsPagesShown, QStringList({"minecraft-settings", "java-settings"}));
    }
};

QTEST_MAIN(tst_MinecraftSettingsWidget)
#include "tst_MinecraftSettingsWidget.moc"
