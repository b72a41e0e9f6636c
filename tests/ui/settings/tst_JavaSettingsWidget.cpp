// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/JavaSettingsWidget.h"

#include "core/FileSystem.h"
#include "core/HardwareInfo.h"
#include "java/JavaInstallList.h"
#include "kit/FakeJava.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/TestGame.h"
#include "kit/Widgets.h"

#include <QCheckBox>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QSpinBox>
#include <QTest>
#include <QTreeView>

namespace {

// Output of a healthy Java 17; the architecture decides whether it is taken for one with 32 or 64
// bits.
QByteArray propertiesOf(const char* architecture)
{
    return QByteArray("java.vendor=V\njava.version=17.0.2\nos.arch=") + architecture + "\n";
}

} // namespace

// Checks the one widget that edits Java settings both for the launcher and for a single instance.
// Tests change either the controls or the stored settings and look at the other side:
// saveSettings() carries controls to settings, while a setting changed elsewhere shows up in an
// open widget at once. For an instance, each group box decides whether its own values or those of
// the launcher count.
class tst_JavaSettingsWidget : public QObject
{
    Q_OBJECT

    std::unique_ptr<TestGame> m_game;
    std::unique_ptr<MessageBoxAnswerer> m_player;
    std::unique_ptr<JavaSettingsWidget> m_widget;

    // Without an instance the widget edits the launcher's settings.
    void openForLauncher() { m_widget = std::make_unique<JavaSettingsWidget>(nullptr, nullptr); }
    void openForInstance() { m_widget = std::make_unique<JavaSettingsWidget>(&m_game->instance(), nullptr); }

    // The result of findChild() is dereferenced unchecked, so the name and type must match a
    // control of the open widget, and the reference is valid only until m_widget is reset.
    template <typename Control>
    Control& the(const char* name) const
    {
        return *m_widget->findChild<Control*>(name);
    }
    QLineEdit& path() const { return the<QLineEdit>("javaPathTextBox"); }
    QSpinBox& minMem() const { return the<QSpinBox>("minMemSpinBox"); }
    QSpinBox& maxMem() const { return the<QSpinBox>("maxMemSpinBox"); }
    void click(const QString& text) const { findButton(*m_widget, text)->click(); }

    SettingsObject& global() const { return *m_game->services().settings(); }
    // Reads through to the launcher's value for whatever the instance does not override, so a
    // value read here need not be stored in the instance.
    SettingsObject& own() const { return *m_game->instance().settings(); }

private slots:
    void init()
    {
        m_game = std::make_unique<TestGame>();
        m_player = std::make_unique<MessageBoxAnswerer>();
    }
    // The widget is destroyed before the game whose settings it edits.
    void cleanup()
    {
        m_widget.reset();
        m_player.reset();
        m_game.reset();
    }

    // The smaller number is always the minimum. Stored as 4096 and 1024, the limits are shown as
    // 1024 and 4096; with the maximum then typed as 512, the pair 1024 and 512 is saved as 512 and
    // 1024. Line breaks between arguments become spaces.
    void putsMemoryInOrderAndArgumentsInOneLine()
    {
        m_game->set("MinMemAlloc", 4096);
        m_game->set("MaxMemAlloc", 1024);
        openForLauncher();
        QCOMPARE(minMem().value(), 1024);
        QCOMPARE(maxMem().value(), 4096);
        maxMem().setValue(512);
        the<QPlainTextEdit>("jvmArgsTextBox").setPlainText("-ea\n-Da=b\n-Dc=d");
        m_widget->saveSettings();
        QCOMPARE(global().get("MinMemAlloc"), 512);
        QCOMPARE(global().get("MaxMemAlloc"), 1024);
        QCOMPARE(global().get("JvmArgs"), "-ea -Da=b -Dc=d");
    }

    // Downloading depends on detection. If detection is off in the settings, the download box is
    // disabled but keeps its tick, and saving keeps the stored value. If the player turns
    // detection off, the tick goes too.
    void downloadsOnlyWhatItDetects()
    {
        m_game->set("AutomaticJavaDownload", true);
        openForLauncher();
        auto& detects = the<QCheckBox>("autodetectJavaCheckBox");
        auto& downloads = the<QCheckBox>("autodownloadJavaCheckBox");
        const auto isUntouched = [&] { return downloads.isChecked() && !downloads.isEnabled(); };
        QVERIFY(isUntouched());
        m_widget->saveSettings();
        QVERIFY(global().get("AutomaticJavaDownload").toBool());

        // Changed behind the widget's back, which enables the box without touching its tick.
        m_game->set("AutomaticJavaSwitch", true);
        QVERIFY(downloads.isChecked() && downloads.isEnabled());
        m_game->set("AutomaticJavaSwitch", false);
        QVERIFY(isUntouched());

        // On and off again by hand. The end state of detection is the same as before, yet the
        // download box has now lost its tick.
        detects.click();
        detects.click();
        QVERIFY(!downloads.isChecked() && !downloads.isEnabled());
        m_widget->saveSettings();
        QVERIFY(!global().get("AutomaticJavaDownload").toBool());
    }

    void leavesNothingInAnInstanceThatFollowsTheLauncher()
    {
        openForInstance();
        // The widget is never shown, so isVisible() would be false for every control; isHidden()
        // tells whether a control was hidden on purpose.
        for (const char* name : {"skipWizardCheckBox", "autodetectJavaCheckBox", "autodownloadJavaCheckBox"})
            QVERIFY(the<QCheckBox>(name).isHidden());
        auto& memory = the<QGroupBox>("memoryGroupBox");
        QVERIFY(!memory.isChecked());
        memory.setChecked(true);
        maxMem().setValue(3000);
        m_widget->saveSettings();
        QCOMPARE(own().get("MaxMemAlloc"), 3000);
        QCOMPARE(global().get("MaxMemAlloc"), 1024);

        // Giving up the override brings the launcher's 1024 back into the box. The later change to
        // 2000 reaches the instance only if the 3000 was really dropped and 1024 was not stored in
        // its place.
        memory.setChecked(false);
        m_widget->saveSettings();
        QCOMPARE(maxMem().value(), 1024);
        m_game->set("MaxMemAlloc", 2000);
        QCOMPARE(own().get("MaxMemAlloc"), 2000);
    }

    // AutomaticJava marks a path that the launcher chose. Saving without a change by the player
    // must keep the mark; editing the path must remove it.
    void knowsWhoChoseTheJava()
    {
        openForInstance();
        for (const auto& [id, value] : std::initializer_list<std::pair<QString, QVariant>>{
                 {"AutomaticJava", true}, {"OverrideJavaLocation", true}, {"JavaPath", "/jvm/17"}}) // as a launch does
            own().set(id, value);
        QVERIFY(the<QGroupBox>("javaInstallationGroupBox").isChecked());
        QCOMPARE(path().text(), "/jvm/17");
        m_widget->saveSettings();
        QVERIFY(own().get("AutomaticJava").toBool());

        // A real key press counts as an edit by the player, unlike a text set by the program. The
        // mark goes at once, but the shortened path is not stored before the next save.
        QTest::keyClick(&path(), Qt::Key_Backspace);
        QVERIFY(!own().get("AutomaticJava").toBool());
        QCOMPARE(own().get("JavaPath"), "/jvm/17");
    }

    void takesWhatIsTickedAgainForTheChoiceOfThePlayer()
    {
        for (const auto& [id, value] : {std::pair("AutomaticJava", true), {"OverrideJavaLocation", true}})
            own().set(id, value);
        openForInstance();
        auto& group = the<QGroupBox>("javaInstallationGroupBox");
        // Unticked and saved, then ticked and saved. The override is on as before, but now it is
        // the player's decision, so the mark must not return.
        for (const bool isOn : {false, true}) {
            group.setChecked(isOn);
            m_widget->saveSettings();
        }
        QVERIFY(own().get("OverrideJavaLocation").toBool());
        QVERIFY(!own().get("AutomaticJava").toBool());
    }

    // Two widgets on the same settings stay in step. If the new minimum of 2000 is stored while
    // the old maximum of 1024 still stands, the pair is briefly out of order, and the open widget
    // must not end up with the two mixed.
    void followsAnotherPageOfTheLauncher()
    {
        openForLauncher();
        JavaSettingsWidget other(nullptr, nullptr);
        other.findChild<QSpinBox*>("minMemSpinBox")->setValue(2000); // more than both values were
        other.findChild<QSpinBox*>("maxMemSpinBox")->setValue(4000);
        other.saveSettings();
        QCOMPARE(minMem().value(), 2000);
        QCOMPARE(maxMem().value(), 4000);
    }

    void warnsAboutMemory()
    {
        openForLauncher();
        const auto& notice = the<QLabel>("labelMaxMemNotice");
        QVERIFY(notice.isHidden());
        maxMem().setValue(256);
        QVERIFY(notice.text().contains("below the minimum"));
        // Equality with the installed memory is enough to exceed it, as in the row "all" of
        // tst_JavaCommon.
        maxMem().setValue(int(HardwareInfo::totalRamMiB()));
        QVERIFY(notice.text().contains("exceeds"));
        QVERIFY(!notice.isHidden());
    }

    // Needs a real Java in the search path. It prints its version to stderr because of
    // -showversion, which the test reports as a warning, so that word proves that the second line
    // of arguments arrived too.
    void testsTheJavaOfThisMachine()
    {
        openForLauncher();
        path().setText("java");
        minMem().setValue(64);
        maxMem().setValue(128);
        the<QPlainTextEdit>("jvmArgsTextBox").setPlainText("-ea\n-showversion");
        m_player->expect("Java test success", QMessageBox::Ok);
        click("Test Settings");
        // A second click during a running test must not start another one; a single box is
        // announced.
        click("Test Settings");
        // A real Java may start slowly, hence the long limit.
        QTRY_COMPARE_WITH_TIMEOUT(m_player->texts().size(), 1, 60'000);
        QVERIFY2(m_player->texts().constFirst().contains("Warnings"), "The arguments did not arrive.");
    }

    void testsWithTheArgumentsThatCount_data()
    {
        QTest::addColumn<bool>("hasOwn");
        QTest::addColumn<QString>("argument");
        QTest::newRow("its own") << true << "-Down";
        QTest::newRow("the launcher's") << false << "-Dglobal";
    }
    void testsWithTheArgumentsThatCount()
    {
        QFETCH(bool, hasOwn);
        QFETCH(QString, argument);
        const FakeJava java("java", propertiesOf("amd64"));
        m_game->set("JvmArgs", "-Dglobal");
        openForInstance();
        the<QGroupBox>("javaInstallationGroupBox").setChecked(true);
        path().setText(java.path());
        // Typed in both rows. With the group unticked it must be ignored in favour of the
        // launcher's -Dglobal.
        the<QPlainTextEdit>("jvmArgsTextBox").setPlainText("-Down");
        the<QGroupBox>("javaArgumentsGroupBox").setChecked(hasOwn);
        m_player->expect("Java test success", QMessageBox::Ok);
        click("Test Settings");
        QTRY_COMPARE(m_player->texts().size(), 1);
        // The arguments come before the memory options, so the first one tells whose were used.
        // value() yields an empty string instead of a crash if Java was never started.
        QCOMPARE(java.arguments().value(0), argument);
    }

    void mayCloseWhileItWarns()
    {
        openForLauncher();
        the<QPlainTextEdit>("jvmArgsTextBox").setPlainText("-Xmx2G");
        // Destroys the widget from within the box that its own button opened. The click then
        // returns into code whose widget is gone, which must not touch it any more.
        m_player->expectDialog("JVM arguments warning", [this](QDialog&) { m_widget.reset(); });
        click("Test Settings");
        QVERIFY(!m_widget);
    }

    // 2048 is the most that a Java with 32 bits accepts without a question; 2049 asks, but not
    // with 64 bits.
    void takesADetectedJava_data()
    {
        QTest::addColumn<QByteArray>("architecture");
        QTest::addColumn<int>("memory");
        QTest::addColumn<bool>("warns");
        QTest::newRow("32 bits") << QByteArray("i386") << 2048 << false;
        QTest::newRow("32 bits with too much memory") << QByteArray("i386") << 2049 << true;
        QTest::newRow("64 bits") << QByteArray("amd64") << 2049 << false;
    }
    void takesADetectedJava()
    {
        QFETCH(QByteArray, architecture);
        QFETCH(int, memory);
        QFETCH(bool, warns);
        const FakeJava java("java/jre/bin/java", propertiesOf(architecture));
        JavaInstallList found(nullptr, true);
        m_game->services().m_javalist = &found;
        openForLauncher();
        maxMem().setValue(memory);
        m_player->expectDialog("Select a Java version", [](QDialog& dialog) {
            auto* list = dialog.findChild<QTreeView*>();
            // The list is filled only after the dialog has opened, so the row has to be awaited
            // before it can be selected.
            QTRY_COMPARE(list->model()->rowCount(), 1);
            list->setCurrentIndex(list->model()->index(0, 0));
            dialog.accept();
        });
        if (warns)
            m_player->expect("Confirm Selection", QMessageBox::Ok);
        click("Detect");
        QCOMPARE(path().text(), java.path());
        // Texts are recorded for message boxes and not for the selection dialog, so the number is
        // 1 only if the warning came.
        QCOMPARE(m_player->texts().size(), warns ? 1 : 0);
        // The warning leaves the memory limit as the player set it.
        QCOMPARE(maxMem().value(), memory);
    }

    void takesOnlyProgramsFromTheDisk()
    {
        const FakeJava java("jre/bin/java");
        FS::write("jre/readme", "");
        openForLauncher();
        for (const char* file : {"jre/bin/java", "jre/readme"}) {
            m_player->expectFileDialog("Find Java executable", m_game->path(file));
            click("Browse");
            // The first file is taken and shown relative to the working directory. The second is
            // not executable, so the earlier path must stay.
            QCOMPARE(path().text(), "jre/bin/java");
        }
    }
};

QTEST_MAIN(tst_JavaSettingsWidget)
#include "tst_JavaSettingsWidget.moc"
