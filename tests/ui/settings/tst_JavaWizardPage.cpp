// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/JavaWizardPage.h"

#include "core/BuildConfig.h"
#include "core/FileSystem.h"
#include "core/HardwareInfo.h"
#include "java/JavaInstallList.h"
#include "kit/FakeJava.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/TemporaryData.h"
#include "kit/TestServices.h"
#include "ui/common/VersionSelectWidget.h"
#include "ui/settings/AutoJavaWizardPage.h"
#include "ui/settings/JavaWizardWidget.h"

#include <QCheckBox>
#include <QDesktopServices>
#include <QLabel>
#include <QLineEdit>
#include <QRadioButton>
#include <QSpinBox>
#include <QTest>
#include <QToolButton>

namespace {

// Version and architecture matter to the page: an old version brings up the PermGen box, and x86
// limits the memory.
QByteArray properties(const char* version, const char* architecture)
{
    return QByteArray("java.vendor=V\njava.version=") + version + "\nos.arch=" + architecture + "\n";
}

} // namespace

// Plays through the wizard page for Java: the list fills in the background, a selected or typed
// path is tried out, a status button shows the result as a light, and validatePage() stores the
// settings or holds the player back. Tests usually go through open() or openForOwnJava(), act on
// the controls and wait for light() to change. The last test covers the shorter page that only
// offers automatic handling.
class tst_JavaWizardPage : public QObject
{
    Q_OBJECT

public slots:
    // Called by its name through the meta-object system, so it has to remain a slot and match the
    // string given to setUrlHandler().
    void takeUrl(const QUrl& url) { m_opened = url.toString(); }

private slots:
    // Links opened by the page end up in m_opened instead of a browser.
    void initTestCase() { QDesktopServices::setUrlHandler("https", this, "takeUrl"); }
    void cleanupTestCase() { QDesktopServices::unsetUrlHandler("https"); }

    void init()
    {
        // light() reads the name of a theme icon, which needs a theme that contains it. The theme
        // must be set before a page creates its icons.
        QIcon::setThemeSearchPaths({":/icons"});
        QIcon::setThemeName("bellweir");
        m_data = std::make_unique<TemporaryData>();
        m_services = std::make_unique<TestServices>();
        m_javas = std::make_unique<JavaInstallList>(nullptr, true);
        // The services get a plain pointer; the list stays in the hands of this class.
        m_services->m_javalist = m_javas.get();
        // Both start as false, so a true found later was stored by the page.
        for (const char* id : {"AutomaticJavaSwitch", "AutomaticJavaDownload"})
            set(id, false);
        set("MinMemAlloc", 256);
        set("MaxMemAlloc", 1024);
        m_player = std::make_unique<MessageBoxAnswerer>();
    }

    // Users go before what they use: the page first, the data directory last. Resetting an empty
    // pointer does nothing, so a test may already have dropped some of these itself.
    void cleanup()
    {
        m_page.reset();
        m_player.reset();
        m_javas.reset();
        m_services.reset();
        m_data.reset();
    }

    // With downloads left on, the page behaves as if no Java had been chosen. The list still fills
    // the hidden path box with its first entry, but the stored path must not change.
    void leavesJavaToTheLauncher()
    {
        const FakeJava java("java/a/bin/java", properties("1.7.0", "amd64"));
        set("JavaPath", "/old/java");
        set("PermGen", 200);
        set("MaxMemAlloc", 4096); // more than an unknown Java may use
        open();
        QVERIFY(control<QLabel>("labelMaxMemIcon").toolTip().isEmpty());
        QTRY_COMPARE(path().text(), java.path()); // the first one in the list
        QVERIFY(!path().isVisible());

        QVERIFY(m_page->validatePage()); // does not wait for the check of a Java that the player has not selected
        QCOMPARE(stored("AutomaticJavaSwitch"), true);
        QCOMPARE(stored("AutomaticJavaDownload"), true);
        QCOMPARE(stored("UserAskedAboutAutomaticJavaDownload"), true);
        QCOMPARE(stored("JavaPath"), "/old/java");
        // The 200 from above is replaced on this way out, whereas takesTheJavaOfThePlayer keeps
        // the size that it enters.
        QCOMPARE(stored("PermGen"), 128);
    }

    void takesTheJavaOfThePlayer()
    {
        const FakeJava old("java/a/bin/java", properties("1.7.0_80", "amd64"));
        const FakeJava java("java/b/bin/java", properties("17", "amd64"));
        openForOwnJava();
        auto& permGen = control<QSpinBox>("permGenSpinBox");
        QAbstractItemView* const list = control<VersionSelectWidget>("versionWidget").view();
        // Begins with row 1 because row 0 is already selected once the list has loaded. Only the
        // old Java in row 0 has a PermGen size to set.
        for (int row : {1, 0}) {
            list->setCurrentIndex(list->model()->index(row, 0));
            QCOMPARE(permGen.isVisible(), row == 0);
            QTRY_COMPARE(light(), "status-good");
        }
        // The first argument is the minimum and the second the maximum.
        QCOMPARE(java.arguments().value(1), "-Xmx1024m");
        QCOMPARE(path().text(), old.path());

        // New limits are tested as soon as the player stops typing.
        permGen.setValue(300);
        // Now the minimum of 2000 exceeds the maximum of 1024. The check gets them in order, as
        // -Xms1024m and -Xmx2000m, and they are stored that way below, although the boxes still
        // show them as typed.
        control<QSpinBox>("minMemSpinBox").setValue(2000);
        QTRY_COMPARE(old.arguments().mid(0, 3), QStringList({"-Xms1024m", "-Xmx2000m", "-XX:PermSize=300m"}));
        QVERIFY(!control<QLabel>("labelMaxMemIcon").toolTip().isEmpty()); // as the maximum is smaller than the minimum

        QTRY_COMPARE(light(), "status-good");
        QVERIFY(m_page->validatePage());
        // Detection stays on even if the player picks a Java; just the download is turned off.
        QCOMPARE(stored("AutomaticJavaSwitch"), true);
        QCOMPARE(stored("AutomaticJavaDownload"), false);
        QCOMPARE(stored("JavaPath"), old.path());
        QCOMPARE(stored("MinMemAlloc"), 1024);
        QCOMPARE(stored("MaxMemAlloc"), 2000);
        QCOMPARE(stored("PermGen"), 300);
    }

    void triesOutWhatIsTyped()
    {
        const FakeJava java("java17", properties("17", "amd64"));
        const FakeJava other("other", properties("17", "amd64"));
        openForOwnJava();
        type(other.path());
        // Yellow means not tried out yet. The check waits for a pause in typing, so no argument
        // has reached the Java at this point.
        QCOMPARE(light(), "status-yellow");
        QVERIFY(other.arguments().isEmpty());
        control<QToolButton>("javaStatusBtn").click(); // the player starts the test anyway
        QTRY_COMPARE(light(), "status-good");

        type(java.path());
        QVERIFY(!m_page->validatePage()); // the page waits for the check, but the question has been answered
        QCOMPARE(stored("UserAskedAboutAutomaticJavaDownload"), true);
        auto& download = control<QCheckBox>("autodownloadCheckBox");
        download.click();
        QVERIFY(m_page->validatePage()); // no check is needed, as the launcher will download a Java
        download.click();
        // The result for the earlier path must not be credited to this one, which does not exist.
        // Otherwise the page would validate without a question and store a path.
        type(java.path() + "x"); // while the other Java is being checked
        m_player->expect("No Java version selected", QMessageBox::No);
        // The condition is evaluated repeatedly: validatePage() is called until the check has
        // ended and the question appears. From then on the first half is true, so the question is
        // not asked twice.
        QTRY_VERIFY(!m_player->texts().isEmpty() || m_page->validatePage());
        QCOMPARE(stored("JavaPath"), "");
    }

    // The list arrives in the background and normally puts its first entry into the path box. A
    // path that the player has typed in the meantime must survive that, and also a later refresh.
    void keepsWhatIsTypedWhenTheListComes()
    {
        const FakeJava listed("java/a/bin/java", properties("17", "amd64"));
        const FakeJava java("java17", properties("17", "amd64"));
        open();
        // The path box is only visible, and able to take the focus, with downloads turned off.
        control<QCheckBox>("autodownloadCheckBox").click();
        path().setFocus();
        type(java.path());
        QVERIFY(!m_javas->isLoaded());
        QTRY_VERIFY(m_javas->isLoaded());
        QCOMPARE(path().text(), java.path());
        m_page->refresh();
        QTRY_VERIFY(m_javas->isLoaded());
        QCOMPARE(path().text(), java.path());

        // The row is already selected.
        const QAbstractItemView* list = control<VersionSelectWidget>("versionWidget").view();
        // Clicking the current row changes no selection, so the page has to react to the click
        // itself for the entry to replace the typed path.
        QTest::mouseClick(list->viewport(), Qt::LeftButton, {}, list->visualRect(list->currentIndex()).center());
        QCOMPARE(path().text(), listed.path());
    }

    void tellsHowTheTestWent_data()
    {
        QTest::addColumn<QByteArray>("output");
        QTest::addColumn<int>("exitCode");
        QTest::addColumn<QString>("expectedLight");
        QTest::addColumn<QString>("title");
        QTest::addColumn<QString>("text");
        const QString failure = "Java test failure";
        QTest::newRow("good") << properties("17<1>", "amd64") << 0 << "status-good"
                              << "Java test success"
                              << "Java test succeeded!<br />Platform reported: amd64<br />"
                                 "Java version reported: 17&lt;1&gt;<br />";
        // Exit code 0 is not enough: without the expected properties, the output is shown as an
        // error. Its brackets are escaped, as is the version in the row above.
        QTest::newRow("no Java") << QByteArray("at Thread.<init>\nat main") << 0 << "status-bad" << failure
                                 << "The specified Java binary returned unexpected results:<br />"
                                    "<font color=\"red\">at Thread.&lt;init&gt;<br />at main</font>";
        QTest::newRow("fails") << QByteArray() << 1 << "status-bad" << failure
                               << "The specified Java binary didn't start properly.<br />";
    }
    void tellsHowTheTestWent()
    {
        QFETCH(QByteArray, output);
        QFETCH(int, exitCode);
        QFETCH(QString, expectedLight);
        QFETCH(QString, title);
        QFETCH(QString, text);
        const FakeJava java("java17", output, exitCode);
        openForOwnJava();
        type(java.path());
        // The check runs by itself after typing and only changes the light. The box with the
        // details comes when the button is clicked afterwards.
        QTRY_COMPARE(light(), expectedLight);
        m_player->expect(title, QMessageBox::Ok);
        control<QToolButton>("javaStatusBtn").click();
        QTRY_COMPARE(m_player->texts(), QStringList(text));
    }

    void tellsWhatIsMissing()
    {
        const FakeJava java("java17", properties("17", "amd64"));
        openForOwnJava();
        auto& status = control<QToolButton>("javaStatusBtn");
        type("none");
        // Tries the path at once. As nothing can be started, the light is bad immediately and no
        // box opens yet; the next click shows the reason.
        status.click();
        QCOMPARE(light(), "status-bad");
        // One for each box below: the missing program, the missing jar, and the refresh.
        for (int i = 0; i < 3; ++i)
            m_player->expect("Java test failure", QMessageBox::Ok);
        status.click();
        QTRY_COMPARE(m_player->texts().size(), 1);

        m_services.reset(); // also removes the jar that the check needs
        type(java.path());
        QCOMPARE(light(), "status-bad");
        status.click();
        QTRY_COMPARE(m_player->texts().size(), 2);
        QVERIFY(m_player->texts().last().contains("Java checker library could not be found."));
        // A refresh without the jar complains by itself, with no click on the button.
        m_page->refresh();
        QTRY_COMPARE(m_player->texts().size(), 3);
    }

    // A Java with 32 bits passes at 1024 but then fails at 2049, one more than it may have. The
    // player can ask for help, which stays on the page, or go on without a usable Java.
    void asksBeforeGoingOnWithoutJava()
    {
        const FakeJava java("java8", properties("1.8.0", "x86"));
        openForOwnJava();
        type(java.path());
        QTRY_COMPARE(light(), "status-good");
        // Replaces the program at the same path, so the check that the new limit triggers fails.
        const FakeJava refusing(java.path(), "", 1);
        control<QSpinBox>("maxMemSpinBox").setValue(2049);
        QTRY_COMPARE(light(), "status-bad");
        QVERIFY(control<QLabel>("labelMaxMemIcon").toolTip().contains("32-bit"));

        // Help opens the link and returns to the page, so nothing may be stored yet: the maximum
        // is still 1024.
        m_player->expect("32-bit Java detected", QMessageBox::Help);
        QVERIFY(!m_page->validatePage());
        QCOMPARE(m_opened, "https://help.example.org/java-wizard");
        QCOMPARE(stored("MaxMemAlloc"), 1024);
        m_player->expect("32-bit Java detected", QMessageBox::Yes);
        QVERIFY(m_page->validatePage());
        QVERIFY(m_player->texts().last().contains(BuildConfig.displayName + " will not be able"));
        QCOMPARE(stored("MaxMemAlloc"), 2049);
        // The limit is stored but not the path, because the check of that Java failed.
        QCOMPARE(stored("JavaPath"), "");
    }

    void warnsAboutMemory()
    {
        const auto installed = double(HardwareInfo::totalRamMiB());
        // With 16384 installed, 95 percent is 15564.8, rounded up to 15565, which lies between
        // nine tenths and the whole. The minimum is 256 from init(), so 255 is too small and 256,
        // equal to it, is fine.
        for (const auto& [max, warning] : {std::pair(installed, "exceeds"),
                                           {installed * 0.95, "approaches"},
                                           {255, "smaller than the minimum"},
                                           {256, ""}}) {
            set("MaxMemAlloc", std::ceil(max));
            open();
            const QString text = control<QLabel>("labelMaxMemIcon").toolTip();
            // Every text contains an empty warning, so the second half is needed: the tooltip must
            // be empty exactly when no warning is expected.
            QVERIFY2(text.contains(warning) && text.isEmpty() == QString(warning).isEmpty(), qPrintable(text));
        }
    }

    void offersToSeeToJava_data()
    {
        QTest::addColumn<QString>("choice"); // empty: the default
        QTest::addColumn<bool>("isAutomatic");
        QTest::newRow("yes") << "" << true;
        QTest::newRow("no") << "previousSettingsRadioButton" << false;
    }
    void offersToSeeToJava()
    {
        QFETCH(QString, choice);
        AutoJavaWizardPage page;
        // Stores the default first. The second call must replace it, so with "no" both settings
        // have to turn from true back to false.
        QVERIFY(page.validatePage()); // the player returns to the page later
        if (!choice.isEmpty())
            page.findChild<QRadioButton*>(choice)->click();
        QVERIFY(page.validatePage());
        QTEST(stored("AutomaticJavaSwitch").toBool(), "isAutomatic");
        QTEST(stored("AutomaticJavaDownload").toBool(), "isAutomatic");
        QCOMPARE(stored("UserAskedAboutAutomaticJavaDownload"), true);
    }

private:
    void set(const QString& id, const QVariant& value) { m_services->settings()->set(id, value); }
    QVariant stored(const QString& id) { return m_services->settings()->get(id); }

    // The page is really shown, as the tests ask isVisible() and send keys and clicks. Called
    // again, it replaces the previous page and reads the settings anew.
    void open()
    {
        m_page = std::make_unique<JavaWizardPage>();
        m_page->initializePage();
        m_page->show();
    }

    // Waits for the list first, so rows can be selected and a late arrival cannot disturb a test.
    // The click then removes the tick that the page starts with and reveals the controls for the
    // player's own Java.
    void openForOwnJava()
    {
        open();
        QTRY_VERIFY(m_javas->isLoaded());
        control<QCheckBox>("autodownloadCheckBox").click();
    }

    template <typename Control>
    Control& control(const QString& name)
    {
        return *m_page->findChild<Control*>(name);
    }
    QLineEdit& path() { return control<QLineEdit>("javaPathTextBox"); }
    // The icon's theme name stands for the state: status-yellow, status-good or status-bad.
    QString light() { return control<QToolButton>("javaStatusBtn").icon().name(); }
    // Sends key presses instead of setting the text, because the page tells the player's typing
    // from its own changes. Selecting everything first makes the new text replace the old.
    void type(const QString& text)
    {
        path().selectAll();
        QTest::keyClicks(&path(), text);
    }

    // Members are destroyed in reverse order, which matches cleanup(): the page goes before
    // everything that it uses.
    std::unique_ptr<TemporaryData> m_data;
    std::unique_ptr<TestServices> m_services;
    std::unique_ptr<JavaInstallList> m_javas;
    std::unique_ptr<MessageBoxAnswerer> m_player;
    std::unique_ptr<JavaWizardPage> m_page;
    QString m_opened;
};

QTEST_MAIN(tst_JavaWizardPage)
#include "tst_JavaWizardPage.moc"
