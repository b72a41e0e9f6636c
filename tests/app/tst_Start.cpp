// SPDX-License-Identifier: GPL-3.0-or-later
#include "app/Application.h"

#include "accounts/AccountList.h"
#include "accounts/MinecraftAccount.h"
#include "app/InstanceQuestionBoxes.h"
#include "app/LocalPeer.h"
#include "app/PageDialog.h"
#include "app/QuitSignals.h"
#include "appearance/IconList.h"
#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/ExternalUpdater.h"
#include "core/FileSystem.h"
#include "core/SettingsObject.h"
#include "core/UnsavedFiles.h"
#include "game/ExternalTools.h"
#include "game/MCEditTool.h"
#include "instances/InstanceList.h"
#include "java/JavaInstallList.h"
#include "kit/FileListing.h"
#include "kit/FullDisk.h"
#include "kit/HttpServer.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/ScriptedTask.h"
#include "kit/TestPicture.h"
#include "launch/LaunchRequest.h"
#include "launch/LaunchTask.h"
#include "launch/LogModel.h"
#include "net/HttpMetaCache.h"
#include "net/NetJob.h"
#include "ui/common/BasePage.h"
#include "ui/common/LauncherWindows.h"
#include "ui/common/RunWithProgress.h"
#include "ui/instance/InstanceWindow.h"
#include "ui/instance/ViewLogWindow.h"
#include "ui/main/InstanceView.h"
#include "ui/main/MainWindow.h"
#include "ui/settings/SetupWizard.h"

#include <QFileOpenEvent>
#include <QLineEdit>
#include <QMenuBar>
#include <QNetworkAccessManager>
#include <QNetworkProxy>
#include <QNetworkReply>
#include <QProcess>
#include <QPushButton>
#include <QSignalSpy>
#include <QSpinBox>
#include <QTemporaryDir>
#include <QTest>
#include <QTextEdit>
#include <QToolBar>
#include <QToolTip>

#include <clocale>
#include <csignal>
#include <langinfo.h>

namespace {

/// The player's answers to the message boxes that appear during the start.
struct Answers
{
    QString title;
    QMessageBox::StandardButton button = QMessageBox::NoButton;
    std::unique_ptr<MessageBoxAnswerer> answerer;
} answers;

void prepareAnswers()
{
    answers.answerer = std::make_unique<MessageBoxAnswerer>();
    if (!answers.title.isEmpty())
        answers.answerer->expect(answers.title, answers.button);
}

struct BusyDialog : QDialog
{
    void closeEvent(QCloseEvent* event) override { event->ignore(); }
};

} // namespace

/// Starts the real application repeatedly, in this process.
class tst_Start : public QObject
{
    Q_OBJECT

    const QTemporaryDir m_temporary; ///< for the sockets of the launcher
    std::unique_ptr<QTemporaryDir> m_folder;
    QList<QByteArray> m_words;
    QList<char*> m_arguments;
    int m_count = 0;
    std::unique_ptr<Application> m_app;

    void start(const QStringList& words, const QString& boxTitle = {},
               QMessageBox::StandardButton button = QMessageBox::NoButton)
    {
        answers.title = boxTitle;
        answers.button = button;
        m_words = {"launcher"};
        for (const QString& word : words)
            m_words += word.toUtf8();
        m_arguments.clear();
        for (QByteArray& word : m_words)
            m_arguments += word.data();
        m_count = m_arguments.size();
        m_app = std::make_unique<Application>(m_count, m_arguments.data());
    }

    QString log() const { return contentOf("logs/TarnwickLauncher-0.log"); }
    void receive(const QByteArray& message)
    {
        QMetaObject::invokeMethod(m_app.get(), "messageReceived", Q_ARG(QByteArray, message));
    }

    template <typename Window>
    static Window* openWindow()
    {
        for (QWidget* widget : QApplication::topLevelWidgets()) {
            if (auto* window = qobject_cast<Window*>(widget); window && window->isVisible())
                return window;
        }
        return nullptr;
    }

    static void makeInstance(const QByteArray& settings = "name=Pack\n", const QString& id = "Pack")
    {
        FS::write("instances/" + id + "/instance.cfg", settings);
        FS::write("instances/" + id + "/bwr-pack.json", R"({"formatVersion": 1, "components": []})");
    }

private slots:
    void initTestCase()
    {
        qputenv("TMPDIR", m_temporary.path().toUtf8());
        qputenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nowhere"); // keeps the developer's key store out
        qAddPreRoutine(prepareAnswers);
    }

    void init()
    {
        m_folder = std::make_unique<QTemporaryDir>(m_temporary.path() + "-data"); // not below the temporary folder
        QVERIFY(QDir::setCurrent(m_folder->path()));
    }

    void cleanup()
    {
        answers.answerer.reset();
        m_app.reset();
        QDir::setCurrent("/");
    }

    void entersItsFolderAndMakesTheServices()
    {
        QVERIFY(QDir().mkpath("data/instances/.tmp/left") && QDir().mkpath("data/pictures"));
        QVERIFY(QDir().mkpath("data/others!"));
        FS::write("data/instances/Pack/instance.cfg", "name=My Pack\niconKey=lost\n");
        // An interrupted update.
        for (const char* file : {"old.jar.before-left", "old.jar", "new.jar"})
            FS::write(QString("data/instances/Pack/%1").arg(file), file);
        FS::write("data/instances/.tmp/left/new.jar", "new.jar");
        FS::write("data/instances/.tmp/left.update",
                  R"({"instance": "Pack", "old": ["old.jar"], "new": ["new.jar", "../../qtlogging.ini"]})");
        FS::write("data/qtlogging.ini", "[Rules]\n");
        FS::write("data/accounts.json", R"({"formatVersion": 3, "accounts": [{"type": "Offline", "profile":
            {"id": "1", "name": "Steve", "skin": {"id": "", "url": "", "variant": ""}, "capes": []}}]})");
        start({"--dir", "data", "--alive", "tarnwick-launcher://login?code=secret"});
        QCOMPARE(m_app->status(), Application::Initialized);
        QCOMPARE(QDir::currentPath(), QFileInfo(m_folder->filePath("data")).canonicalFilePath());

        QVERIFY(QRegularExpression("^kl[0-9a-f]{12}$").match(contentOf("live.check")).hasMatch());
        for (const char* line :
             {"Work dir after adjustment  : ", "Adjusted by                : \"Command line\"",
              "Loading logging rules from: ", "<> Log initialized.", "<> Paths set.", "<> Settings loaded.",
              "<> Network done.", "Instance path              : \"instances\"", "<> Instances loaded.",
              "<> Accounts loaded.", "<> Cache initialized.", "<> Translations loaded.", "<> Main window shown.",
              "<> Importing from url: QList(QUrl(\"tarnwick-launcher://login\"))"})
            QVERIFY2(log().contains(line), line);
        QVERIFY(!log().contains("secret"));
        QVERIFY(!QFileInfo::exists("instances/.tmp/left"));
        QCOMPARE(listingOf("instances/Pack"), QStringList({"instance.cfg", "old.jar"}));
        QCOMPARE(contentOf("instances/Pack/old.jar"), "old.jar.before-left");

        const AppServices* services = AppServices::instance();
        QVERIFY(services->icons() && services->themeManager() && services->translations() && services->logModel());
        QVERIFY(!services->javalist()->isLoaded() && !services->javalist()->getCurrentTask()); // loaded on request
        QVERIFY(services->metadataIndex());
        QCOMPARE(services->metadataIndex(), services->metadataIndex());
        QVERIFY(NetJob::s_openRetryWindow && dynamic_cast<InstanceQuestionBoxes*>(&InstanceQuestions::current()));
        FS::write("lost.png", testPicture(8, 8));
        QCOMPARE(services->icons()->installIcon("lost.png"), "lost 2"); // without the "2", the pack would get this icon
        services->settings()->set("IconsDir", "pictures");
        QCOMPARE(services->icons()->getDirectory(), QDir::current().absoluteFilePath("pictures"));
        services->settings()->reset("IconsDir");
        QCOMPARE(services->icons()->getDirectory(), QDir::current().absoluteFilePath("icons"));
        QCOMPARE(services->instances()->getInstanceById("Pack")->name(), "My Pack");
        QCOMPARE(services->instances()->getInstanceById("Pack")->typeName(), "Minecraft");
        QCOMPARE(services->accounts()->profileNames(), QStringList("Steve"));
        QTRY_COMPARE(services->accounts()->at(0)->accountState(), AccountState::Ready);
        services->accounts()->setDefaultAccount(services->accounts()->at(0));
        QVERIFY(contentOf("accounts.json").contains("\"active\": true"));
        QCOMPARE(services->profilers().keys(), QStringList({"generic", "jprofiler", "jvisualvm"}));
        QCOMPARE(services->settings()->get("JProfilerPort"), 42042);
        QCOMPARE(services->mcedit()->path(), "");
        services->settings()->set("InstanceDir", "others!");
        QCOMPARE(services->instances()->count(), 0);
        services->settings()->reset("InstanceDir");
        QCOMPARE(services->instances()->count(), 1);
        QCOMPARE(services->metacache()->getBasePath("java"), QDir::current().absoluteFilePath("cache/java"));
        QCOMPARE(services->getUserAgent(), BuildConfig.userAgent);
        services->settings()->set("UserAgentOverride", "$LAUNCHER_VER and $LAUNCHER_VER, $launcher_ver");
        QCOMPARE(services->getUserAgent(),
                 QString("%1 and %1, $launcher_ver").arg(BuildConfig.printableVersionString()));
    }

    void translatesItsWindowWhenALanguageArrives()
    {
        FS::write("translations/index_v2.json", R"({"file_type": "BWR-TRANSLATION-INDEX", "version": 2,
                                                    "languages": {}})");
        start({"--dir", "."});
        FS::write("translations/fr.po", "msgctxt \"MainWindow\"\nmsgid \"&File\"\nmsgstr \"&Fichier\"\n");
        const QMenuBar* menus = m_app->showMainWindow(false)->menuBar();
        QTRY_COMPARE(menus->actions().first()->text(), "&Fichier");
    }

    /// Without a UTF-8 locale, the names in an archive would end at letters such as "é".
    void readsNamesWithoutALocale()
    {
        const QByteArray locale = qgetenv("LC_ALL");
        qputenv("LC_ALL", "C");
        std::setlocale(LC_ALL, "C");
        start({"--dir", "."});
        qputenv("LC_ALL", locale);
        QCOMPARE(nl_langinfo(CODESET), "UTF-8");
    }

    void warnsOfAFolderThatJavaCannotUse()
    {
        start({"--dir", "data!"});
        answers.answerer->expect("", QMessageBox::Ok);
        QVERIFY(log().contains("Your instance path contains '!' and this is known to cause java problems!"));
    }

    /// Applying the pages repeatedly must not change the settings either.
    void changesNoSettingThatNobodyTouched()
    {
        start({"--dir", "."});
        AppServices::instance()->settings()->set("FallbackMRBlockedMods", 2); // the type that its check box stores
        const QString before = contentOf("tarnwick-launcher.cfg");
        const QList<BasePage*> pages = LauncherWindows::instance()->createTarnwickSettingsPages();
        QStringList names;
        for (BasePage* page : pages) {
            names += page->displayName();
            QVERIFY(page->apply() && page->apply());
        }
        qDeleteAll(pages);
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete); // ends their search for Java
        QCOMPARE(names.join(' '), "General Language Appearance Minecraft Java Accounts Services Tools Proxy");
        QCOMPARE(contentOf("tarnwick-launcher.cfg"), before);
    }

    void goesThroughTheProxyThatWasJustSet()
    {
        start({"--dir", "."});
        HttpServer proxy;
        proxy.answerBelow("http://", [](const HttpRequest& request) {
            return request.header("Proxy-Authorization") == "Basic " + QByteArray("me:p4ss").toBase64()
                       ? Answer("for " + request.target)
                       : Answer(407).with("Proxy-Authenticate", "Basic realm=\"proxy\"");
        });
        const AppServices& services = *AppServices::instance();
        services.unsavedFiles()->disconnect(); // would report that there is no key store
        const auto ask = [&services](const QString& type, const QString& password) {
            services.settings()->set("ProxyType", type);
            services.settings()->set("ProxyPass", password);
            const QList<BasePage*> pages = LauncherWindows::instance()->createTarnwickSettingsPages();
            for (BasePage* page : pages) {
                if (page->id() == "proxy-settings")
                    page->apply();
            }
            qDeleteAll(pages);
            const std::unique_ptr<QNetworkReply> reply(
                services.network()->get(QNetworkRequest(QUrl("http://files.invalid/mod.jar"))));
            if (!QTest::qWaitFor([&reply] { return reply->isFinished(); }))
                return QString("no answer");
            return reply->error() ? reply->errorString() : QString(reply->readAll());
        };
        services.settings()->set("ProxyPort", proxy.url("/").port());
        services.settings()->set("ProxyUser", "me");
        QCOMPARE(ask("HTTP", "wr0ng"), "Proxy requires authentication");
        QCOMPARE(ask("HTTP", "p4ss"), "for http://files.invalid/mod.jar");
        QVERIFY(!ask("None", "p4ss").startsWith("for "));
        QVERIFY(!log().contains("p4ss"));
    }

    void endsWithItsLastWindow()
    {
        start({"--dir", "."});
        MainWindow* window = m_app->showMainWindow(false);
        QVERIFY(window->isVisible());
        QMetaObject::invokeMethod(window, &QWidget::close, Qt::QueuedConnection);
        QCOMPARE(QApplication::exec(), 0);
        QVERIFY(contentOf("tarnwick-launcher.cfg").contains("MainWindowGeometry="));
    }

    /// The desktop session may end while any window is open.
    void endsWithTheFirstSignal()
    {
        start({"--dir", "."});
        quitOnSignals(m_app.get());
        AppServices::instance()->settings()->set("JvmArgs", "-Xmx2G"); // the settings warn of this when they close
        answers.answerer->expectDialog("JVM arguments warning", [](QDialog&) { /* nobody is there */ });
        ScriptedTask download;
        download.m_onAbort = [](ScriptedTask& task) { // aborts with a delay
            return QMetaObject::invokeMethod(&task, &ScriptedTask::emitAborted, Qt::QueuedConnection);
        };
        QTimer::singleShot(0, this, [&] { LauncherWindows::instance()->execSettings(nullptr, "apis", "metaURL"); });
        QTimer::singleShot(0, this, [&] {
            const QWidget* const settings = openWindow<PageDialog>();
            settings->findChild<QLineEdit*>("metaURL")->setText("https://");
            settings->findChild<QLineEdit*>("userAgentLineEdit")->setText("Mine");
            QTimer::singleShot(0, this, [] { std::raise(SIGTERM); });
            runWithProgress(download, m_app->showMainWindow(false));
        });
        QCOMPARE(QApplication::exec(), 0);
        QVERIFY(download.wasAborted());
        const QString settings = contentOf("tarnwick-launcher.cfg");
        QVERIFY2(settings.contains("UserAgentOverride=Mine") && !settings.contains("https:"), qPrintable(settings));
    }

    void endsWhileItImports()
    {
        FS::write("pack.zip", "x");
        start({"--dir", ".", "--import", "pack.zip"});
        QMetaObject::invokeMethod(m_app->showMainWindow(false), &QWidget::close, Qt::QueuedConnection);
        QCOMPARE(QApplication::exec(), 0);
    }

    void savesInTheEndWhatFoundNoRoom()
    {
        makeInstance();
        start({"--dir", "."});
        answers.answerer->expect("Changes are not saved", QMessageBox::Ok);
        {
            const FullDisk full;
            AppServices::instance()->instances()->getInstanceById("Pack")->setNotes("Do not lose this");
            AppServices::instance()->unsavedFiles()->retry();
        }
        QMetaObject::invokeMethod(m_app->showMainWindow(false), &QWidget::close, Qt::QueuedConnection);
        QCOMPARE(QApplication::exec(), 0);
        QVERIFY(contentOf("instances/Pack/instance.cfg").contains("Do not lose this"));
    }

    void tellsInTheEndThatAKeyIsLost()
    {
        start({"--dir", "."});
        answers.answerer->expect("Changes are not saved", QMessageBox::Ok);
        AppServices::instance()->settings()->set("FlameKeyOverride", "k3y");
        QVERIFY(AppServices::instance()->capabilities().testFlag(AppServices::SupportsFlame)); // usable for now
        QMetaObject::invokeMethod(m_app->showMainWindow(false), &QWidget::close, Qt::QueuedConnection);
        QCOMPARE(QApplication::exec(), 0);
        QVERIFY(answers.answerer->texts().last().contains("key store"));
    }

    void waitsWithItsEndUntilThereIsRoom()
    {
        makeInstance();
        start({"--dir", "."});
        MainWindow* const window = m_app->showMainWindow(false);
        auto full = std::make_unique<FullDisk>();
        AppServices::instance()->instances()->getInstanceById("Pack")->setNotes("Do not lose this");
        answers.answerer->expectDialog("Changes are not saved", [&](QDialog& box) {
            full.reset();
            box.accept();
        });
        QMetaObject::invokeMethod(window, &QWidget::close, Qt::QueuedConnection);
        QCOMPARE(QApplication::exec(), 0);
        QVERIFY(contentOf("instances/Pack/instance.cfg").contains("Do not lose this"));
    }

    void hasABarWhenTheChoiceOfItChangedMeanwhile()
    {
        start({"--dir", "."});
        SettingsObject* settings = AppServices::instance()->settings();
        settings->set("MenuBarInsteadOfToolBar", true);
        emit AppServices::instance()->globalSettingsApplied();
        m_app->showMainWindow(false)->close();
        settings->set("MenuBarInsteadOfToolBar", false);
        QVERIFY(m_app->showMainWindow(false)->findChild<QToolBar*>("mainToolBar")->isVisible());
    }

    void closesTheWindowAroundAWebPage()
    {
        start({"--dir", "."});
        auto* const page = new QWindow;
        QWidget* const window = m_app->showMainWindow(false);
        QWidget::createWindowContainer(page, window)->show();
        page->requestActivate();
        QTRY_COMPARE(QGuiApplication::focusWindow(), page);
        window->findChild<QAction*>("actionCloseWindow")->trigger();
        QVERIFY(!window->isVisible());
    }

    void comesBackAfterAGameThatClosedTheWindows()
    {
        start({"--dir", "."});
        m_app->showMainWindow(false)->close();
        emit AppServices::instance()->mainWindowNeeded();
        QVERIFY(openWindow<MainWindow>());
    }

    /// The launch fails at its first check, because of the arguments that this instance has for Java.
    void goesOnUntilNothingIsOpenOrRunning()
    {
        makeInstance("OverrideJavaArgs=true\nJvmArgs=-Xmx2G\n");
        start({"--dir", "."});
        MainWindow* const main = m_app->showMainWindow(false);
        const QPointer<ViewLogWindow> logs = m_app->showLogWindow();
        QCOMPARE(m_app->showLogWindow(), logs);
        BaseInstance* const pack = AppServices::instance()->instances()->getInstanceById("Pack");
        const QPointer<InstanceWindow> window = m_app->showInstanceWindow(pack, "notes");
        QCOMPARE(window->selectedPage()->id(), "notes");
        QCOMPARE(m_app->showInstanceWindow(pack, {}), window);
        QCOMPARE(window->selectedPage()->id(), "notes");

        QSignalSpy updates(AppServices::instance(), &AppServices::updateAllowedChanged);
        QVERIFY(m_app->launch(LaunchRequest{pack}));
        QVERIFY(!m_app->launch(LaunchRequest{pack})); // refused while the first launch is being prepared
        QVERIFY(!m_app->kill(pack));
        main->close();
        logs->close();
        QCloseEvent secondClick; // a second click on the closing button, as the window reacts slowly
        QApplication::sendEvent(logs, &secondClick);
        window->close();
        QVERIFY(!m_app->shouldExitNow());
        answers.answerer->expect("JVM arguments warning", QMessageBox::Ok);
        QCOMPARE(QApplication::exec(), 1);
        QCOMPARE(m_app->status(), Application::Failed);
        QCOMPARE(updates, QList<QVariantList>({{false}, {true}}));
    }

    void launchesNothingThatIsBeingUpdated()
    {
        makeInstance();
        start({"--dir", "."});
        BaseInstance* const pack = AppServices::instance()->instances()->getInstanceById("Pack");
        pack->setBeingUpdated(true);
        answers.answerer->expect("Instance is being updated", QMessageBox::Ok);
        QVERIFY(!m_app->launch(LaunchRequest{pack}));
        QTRY_VERIFY(answers.answerer->texts().value(0).startsWith("\"Pack\" is being updated."));
        QVERIFY(m_app->updatesAreAllowed());
    }

    /// The window and the launch of a deleted instance are closed too, so that a new instance can use its id.
    void forgetsAnInstanceThatVanishes()
    {
        makeInstance();
        start({"--dir", "."});
        SettingsObject* const settings = AppServices::instance()->settings();
        const auto pack = [] { return AppServices::instance()->instances()->getInstanceById("Pack"); };
        const QPointer<InstanceWindow> window = m_app->showInstanceWindow(pack(), {});
        QVERIFY(m_app->launch(LaunchRequest{pack()}));
        settings->set("InstanceDir", "others");
        QVERIFY(!pack());
        QTRY_VERIFY(!window && m_app->updatesAreAllowed());

        settings->set("InstanceDir", "instances");
        QVERIFY(m_app->showInstanceWindow(pack(), {})->isVisible());
        QVERIFY(m_app->launch(LaunchRequest{pack()}));
    }

    /// All logs together keep no more lines than one log may have. These launches fail, as there is no game.
    void keepsFewLinesOfEndedGames()
    {
        const QStringList ids = {"First", "Second"};
        for (const QString& id : ids)
            makeInstance("name=Pack\n", id);
        start({"--dir", "."});
        SettingsObject* const settings = AppServices::instance()->settings();
        settings->set("ConsoleMaxLines", 3);
        settings->set("ShowConsoleOnError", false);
        const auto find = [](const QString& id) { return AppServices::instance()->instances()->getInstanceById(id); };
        QPointer<InstanceWindow> window;
        for (const QString& id : ids) {
            LaunchRequest request{find(id)};
            request.account = MinecraftAccount::createOffline("Steve");
            request.mode = LaunchMode::Offline;
            QVERIFY(m_app->launch(request));
            QTRY_VERIFY(m_app->updatesAreAllowed());
            if (!window)
                window = m_app->showInstanceWindow(request.instance, "console");
        }
        const auto log = [&](const QString& id) { return find(id)->getLaunchTask()->getLogModel(); };
        QCOMPARE(log("First")->rowCount() + log("Second")->rowCount(), 6);
        window->close();
        QTRY_COMPARE(log("First")->rowCount(), 0);
        QCOMPARE(log("Second")->rowCount(), 3);
        QVERIFY(QFileInfo::exists(find("First")->gameRoot() + '/' + log("First")->savedFile()));
    }

    void tellsThatANewFolderCannotBeMade()
    {
        makeInstance();
        FS::write("file", "");
        start({"--dir", "."});
        answers.answerer->expect("Instance Folder", QMessageBox::Ok);
        AppServices::instance()->settings()->set("InstanceDir", "file/instances");
        QTRY_COMPARE(answers.answerer->texts().size(), 1);
        QVERIFY(answers.answerer->texts().first().contains(QDir::current().filePath("file/instances")));
        QCOMPARE(AppServices::instance()->instances()->count(), 1);
    }

    /// The settings were opened from an instance's page, which closes with the instance. No other window was open.
    void showsTheInstancesOfANewFolder()
    {
        makeInstance();
        FS::write("others/Other/instance.cfg", "name=Other\n");
        start({"--dir", ".", "--show", "Pack"});
        AppServices* const services = AppServices::instance();
        const QPointer window = m_app->showInstanceWindow(services->instances()->getInstanceById("Pack"), "notes");
        const QPointer notes = window->findChild<QTextEdit*>("noteEditor");
        notes->insertPlainText("kept");
        const QPointer button = new QPushButton(notes);
        connect(button, &QPushButton::clicked, this,
                [notes] { LauncherWindows::instance()->ShowGlobalSettings(notes, "launcher-settings"); });
        QSignalSpy applied(services, &AppServices::globalSettingsApplied);

        QString shown;
        QTimer::singleShot(0, this, [&] {
            answers.answerer->expectDialog("Settings", [&](QDialog& dialog) {
                dialog.findChild<QLineEdit*>("instDirTextBox")->setText("others");
                dialog.findChild<QSpinBox*>("timeoutSecondsSpinBox")->setValue(7);
                dialog.accept();
            });
            button->click();
            QVERIFY(!notes && !button);
            QTRY_VERIFY(!window);
            for (const QWidget* widget : QApplication::topLevelWidgets()) {
                if (const auto* view = widget->isVisible() ? widget->findChild<InstanceView*>() : nullptr)
                    shown += view->model()->index(0, 0).data().toString();
            }
            m_app->closeAllWindows();
        });
        QCOMPARE(QApplication::exec(), 0);
        QCOMPARE(shown, "Other");
        QCOMPARE(applied.size(), 1);
        QVERIFY(contentOf("instances/Pack/instance.cfg").contains("notes=kept"));
        const QString settings = contentOf("tarnwick-launcher.cfg");
        QVERIFY(settings.contains("InstanceDir=others") && settings.contains("RequestTimeout=7"));
    }

    void opensWhatTheCommandLineNames_data()
    {
        QTest::addColumn<QStringList>("words");
        QTest::addColumn<QString>("windows");

        QTest::newRow("an instance") << QStringList{"--show", "Pack"} << "InstanceWindow";
        QTest::newRow("one that is gone") << QStringList{"--show", "Lost"} << "MainWindow";
        QTest::newRow("a launch") << QStringList{"--launch", "Pack"} << "";
        QTest::newRow("a launch, with the window") << QStringList{"--launch", "Pack", "--show-window"} << "MainWindow";
        QTest::newRow("a launch of one that is gone") << QStringList{"--launch", "Lost"} << "MainWindow";
    }
    void opensWhatTheCommandLineNames()
    {
        QFETCH(QStringList, words);
        QFETCH(QString, windows);
        makeInstance();
        start(QStringList{"--dir", "."} + words);
        QStringList open;
        for (const QWidget* widget : QApplication::topLevelWidgets()) {
            if (widget->isVisible())
                open += widget->metaObject()->className();
        }
        QCOMPARE(open.join(' '), windows);
        QCOMPARE(m_app->shouldExitNow(), false);
    }

    void tellsWhatAShortcutMisses_data()
    {
        QTest::addColumn<QString>("id");
        QTest::addColumn<QString>("title");

        QTest::newRow("instance") << "Lost"
                                  << "Instance not found";
        QTest::newRow("account") << "Pack"
                                 << "Account not found";
    }
    void tellsWhatAShortcutMisses()
    {
        QFETCH(QString, id);
        QFETCH(QString, title);
        makeInstance();
        start({"--dir", ".", "--launch", id, "--profile", "Nobody"});
        answers.answerer->expect(title, QMessageBox::Ok);
        QTRY_COMPARE(answers.answerer->texts().size(), 1);

        // A later start of the launcher requests this launch while a game runs and no window is open.
        openWindow<MainWindow>()->close();
        answers.answerer->expect(title, QMessageBox::Ok);
        receive(ApplicationMessage{"launch", {{"id", id}, {"profile", "Nobody"}}}.serialize());
        QTRY_COMPARE(answers.answerer->texts().size(), 2);
        QVERIFY(openWindow<MainWindow>()); // lets the player continue, or quit the launcher
    }

    void tellsThatARunningCopyDoesNotAnswer()
    {
        QProcess other;
        other.start(QFileInfo("/proc/self/exe").canonicalPath() + "/peer",
                    {m_folder->path(), BuildConfig.printableVersionString(), "answer", "no"});
        QVERIFY(other.waitForReadyRead());
        qputenv("XDG_ACTIVATION_TOKEN", "t0ken");
        start({"--dir", "."}, "The launcher does not answer.", QMessageBox::Ok);
        qunsetenv("XDG_ACTIVATION_TOKEN");
        QCOMPARE(m_app->status(), Application::Failed);
        other.kill();
        QVERIFY(other.waitForFinished());
        QVERIFY(other.readAll().contains("t0ken"));
    }

    void removesTheLiveCheckThatItCannotWrite()
    {
        {
            const FullDisk full;
            start({"--dir", ".", "--alive"});
        }
        QVERIFY(!QFileInfo::exists("live.check"));
    }

    void keepsANewFolderToItsOwner()
    {
        QVERIFY(QDir().mkdir("shared", QFile::Permissions(0x7755)));
        for (const auto& [folder, permissions] : {std::pair("outer/new/", 0x7700), std::pair("shared", 0x7755)}) {
            start({"--dir", folder});
            QCOMPARE(QFileInfo(".").permissions(), QFile::Permissions(permissions));
            m_app.reset();
            QDir::setCurrent(m_folder->path());
        }
    }

    void refusesWhatOnlyALaunchCanDo()
    {
        start({"--dir", "data", "--world", "Home"});
        QCOMPARE(m_app->status(), Application::Failed);
        QVERIFY(!QFileInfo::exists("data"));
    }

    void tellsThatTheFolderCannotBeUsed_data()
    {
        QTest::addColumn<QString>("blocked");
        QTest::addColumn<QString>("title");

        QTest::newRow("below a file") << "outer"
                                      << "The launcher data folder could not be created.";
        QTest::newRow("a file itself") << "outer/data"
                                       << "The launcher data folder could not be opened.";
        QTest::newRow("no log") << "outer/data/logs"
                                << "The launcher data folder is not writable!";
    }
    void tellsThatTheFolderCannotBeUsed()
    {
        QFETCH(QString, blocked);
        QFETCH(QString, title);
        FS::write(blocked, "in the way");
        start({"--dir", "outer/data"}, title, QMessageBox::Ok);
        QCOMPARE(m_app->status(), Application::Failed);
        QVERIFY(answers.answerer->texts().value(0).contains("(outer/data)"));
    }

    void tellsOfAnUpdate_data()
    {
        QTest::addColumn<QString>("marker");
        QTest::addColumn<QString>("title");
        QTest::addColumn<QMessageBox::StandardButton>("answer");
        QTest::addColumn<bool>("continues");

        QTest::newRow("locked") << "lock"
                                << "Update In Progress" << QMessageBox::Abort << false;
        QTest::newRow("locked, ignored") << "lock"
                                         << "Update In Progress" << QMessageBox::Ignore << true;
        QTest::newRow("failed") << "fail"
                                << "Update Failed" << QMessageBox::Abort << false;
        QTest::newRow("failed, ignored") << "fail"
                                         << "Update Failed" << QMessageBox::Ignore << true;
        QTest::newRow("succeeded") << "success"
                                   << "Update Succeeded" << QMessageBox::Ok << true;
    }
    void tellsOfAnUpdate()
    {
        QFETCH(QString, marker);
        QFETCH(QString, title);
        QFETCH(QMessageBox::StandardButton, answer);
        QFETCH(bool, continues);

        const QString file = ".korvel_launcher_update." + marker;
        FS::write(file, "TIMESTAMP=2026-12-30T08:00:00Z\nnothing\nFrom=1.0\nto=1.1\nto=1.2\ntarget=/opt/a=b\n");
        start({"--dir", "."}, title, answer);
        QTRY_COMPARE(answers.answerer->texts().size(), 1);
        if (marker == "lock")
            QVERIFY(answers.answerer->texts().first().contains("Timestamp: 2026-12-30T08:00:00Z\n"
                                                               "Updating from version 1.0 to 1.2\n"
                                                               "Target install path: /opt/a=b\nData Path: \n"));
        QCOMPARE(QFileInfo::exists(file), !continues);
        QCOMPARE(m_app->status(), continues ? Application::Initialized : Application::StartingUp);
        if (!continues) {
            QVERIFY(m_app->shouldExitNow());
            QCOMPARE(QApplication::exec(), 1);
        }
    }

    void takesOrdersOfLaterStarts()
    {
        makeInstance();
        start({"--dir", "."});
        struct : QObject
        {
            bool eventFilter(QObject*, QEvent* event) override
            {
                if (event->type() == QEvent::ZOrderChange)
                    m_token = qgetenv("XDG_ACTIVATION_TOKEN");
                return false;
            }
            QByteArray m_token;
        } raised;
        MainWindow* const window = m_app->showMainWindow(false);
        window->installEventFilter(&raised);
        window->showMinimized();
        receive(ApplicationMessage{"activate", {{"activationToken", "t0ken"}}}.serialize());
        QVERIFY(!window->isMinimized());
        QCOMPARE(raised.m_token, "t0ken");
        QTRY_VERIFY(!qEnvironmentVariableIsSet("XDG_ACTIVATION_TOKEN")); // else other programs would get it

        receive("{\"command\":\"import\",\"args\":{\"url\":\"tarnwick-launcher://login?code=secret\"}}");
        receive("{\"command\":\"import\"}");
        answers.answerer->expect("Instance not found", QMessageBox::Ok);
        receive("{\"command\":\"launch\",\"args\":{\"id\":\"Lost\"}}");
        QTRY_COMPARE(answers.answerer->texts().size(), 1);
        receive("{\"command\":\"launch\",\"args\":{\"id\":\"Pack\"}}");
        receive("{\"command\":\"launch\"}");
        receive("nonsense");
        for (const char* line : {"tarnwick-launcher://login\"", "Received \"import\" message without a zip path/URL.",
                                 "Launch command requires an valid instance ID.  \"Lost\" resolves to nothing.",
                                 "Launch command called without an instance ID...", "Received invalid message"})
            QVERIFY2(log().contains(line), line);
        QVERIFY(!log().contains("secret"));
    }

    void asksBeforeItGoesOn()
    {
        FS::write("tarnwick-launcher.cfg", "Language=\n");
        start({"--dir", "."});
        QCOMPARE(m_app->status(), Application::StartingUp);
        auto* const wizard = openWindow<SetupWizard>();
        QVERIFY(wizard);
        QVERIFY(!m_app->shouldExitNow());

        wizard->showMinimized();
        receive("{\"command\":\"activate\"}");
        QVERIFY(!wizard->isMinimized());
        wizard->hide();
        QDialog signIn;
        signIn.setModal(true);
        signIn.showMinimized();
        receive("{\"command\":\"activate\"}");
        QVERIFY(!signIn.isMinimized());
        signIn.close();
        wizard->show();

        // Replies to a sign-in are handled at once. Other links wait for the main window, which asks about them.
        QSignalSpy replies(AppServices::instance(), &AppServices::oauthReplyRecieved);
        receive("{\"command\":\"import\",\"args\":{\"url\":\"tarnwick-launcher://oauth/microsoft?code=1\"}}");
        QCOMPARE(replies, QList<QVariantList>({{QVariantMap{{"code", "1"}}}}));
        receive("{\"command\":\"import\",\"args\":{\"url\":\"tarnwick-launcher://import\"}}");
        receive("{\"command\":\"import\",\"args\":{\"url\":\"https://example.org/pack.zip\"}}");
        QVERIFY(!openWindow<MainWindow>());

        answers.answerer->expect("Error", QMessageBox::Ok);
        wizard->close();
        QCOMPARE(m_app->status(), Application::Initialized);
        QTRY_VERIFY(answers.answerer->texts().value(0).contains("missing 'url' parameter"));
        QMetaObject::invokeMethod(openWindow<MainWindow>(), &QWidget::close, Qt::QueuedConnection);
        QCOMPARE(QApplication::exec(), 0);
    }

    void launchesOnceItHasAsked()
    {
        makeInstance();
        FS::write("tarnwick-launcher.cfg", "Language=\n");
        start({"--dir", ".", "--launch", "Pack"});
        QVERIFY(m_app->updatesAreAllowed());
        openWindow<SetupWizard>()->close();
        QVERIFY(!m_app->updatesAreAllowed());
        QVERIFY(!openWindow<MainWindow>());
    }

    void endsWhileItAsks()
    {
        FS::write("tarnwick-launcher.cfg", "Language=\n");
        start({"--dir", "."});
        QMetaObject::invokeMethod(m_app.get(), &QCoreApplication::quit, Qt::QueuedConnection);
        QCOMPARE(QApplication::exec(), 0);
        QVERIFY(!log().contains("<> Main window shown."));
    }

    void goesOnWhenItCannotEnd()
    {
        FS::write("tarnwick-launcher.cfg", "Language=\n");
        start({"--dir", "."});
        BusyDialog download;
        download.open();
        QEvent quit(QEvent::Quit);
        QCoreApplication::sendEvent(m_app.get(), &quit);
        download.hide();
        openWindow<SetupWizard>()->close();
        QVERIFY(openWindow<MainWindow>());
    }

    void hearsThePlatform()
    {
        start({"--dir", "."});
        QSignalSpy clicks(m_app.get(), &Application::clickedOnDock);
        for (const Qt::ApplicationState state : {Qt::ApplicationInactive, Qt::ApplicationActive}) {
            QApplicationStateChangeEvent change(state);
            QCoreApplication::sendEvent(m_app.get(), &change);
        }
        QCOMPARE(clicks.count(), 0);
        QApplicationStateChangeEvent again(Qt::ApplicationActive);
        QCoreApplication::sendEvent(m_app.get(), &again);
        QCOMPARE(clicks.count(), 1);

        QFileOpenEvent open(QUrl("tarnwick-launcher://login"));
        QCoreApplication::sendEvent(m_app.get(), &open);
        QVERIFY(log().contains("tarnwick-launcher://login"));
    }

    void setsTheProxy_data()
    {
        QTest::addColumn<QNetworkProxy::ProxyType>("used");
        QTest::addColumn<QString>("line");

        QTest::newRow("None") << QNetworkProxy::NoProxy << "Using no proxy is an option!";
        QTest::newRow("SOCKS5") << QNetworkProxy::Socks5Proxy << "\"Socks5 proxy: host:1234\"";
        QTest::newRow("HTTP") << QNetworkProxy::HttpProxy << "\"HTTP proxy: host:1234\"";
        QTest::newRow("none") << QNetworkProxy::DefaultProxy << "\"Default proxy: :0\"";
    }
    void setsTheProxy()
    {
        QFETCH(QNetworkProxy::ProxyType, used);
        QFETCH(QString, line);
        start({"--dir", "."});
        AppServices* services = AppServices::instance();
        services->updateProxySettings(QTest::currentDataTag(), "host", 1234, "me", "hidden word");
        QCOMPARE(services->network()->proxy().type(), used);
        QVERIFY2(log().contains(line), qPrintable(log()));
        QVERIFY(!log().contains("hidden word"));
    }

    void showsNoToolTipsOnConsoles()
    {
        qputenv("XDG_CURRENT_DESKTOP", "gamescope");
        start({"--dir", "."});
        qunsetenv("XDG_CURRENT_DESKTOP");
        QWidget widget;
        widget.setToolTip("Look");
        QHelpEvent pause(QEvent::ToolTip, {}, {});
        QCoreApplication::sendEvent(&widget, &pause);
        QVERIFY(!QToolTip::isVisible());
    }
};

QTEST_APPLESS_MAIN(tst_Start)
#include "tst_Start.moc"
