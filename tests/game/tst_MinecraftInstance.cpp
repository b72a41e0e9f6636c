// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileSystem.h"
#include "game/ExternalTools.h"
#include "kit/LogCapture.h"
#include "kit/TestGame.h"
#include "meta/JavaVersion.h"

#include <QMenu>
#include <QTest>

namespace {

// Answers both checks with the verdict given at construction, so a menu can be filled with a
// usable and an unusable profiler. createTool returns null, so tests with this stub stop at
// choosing a profiler and do not start one.
class StubProfilerFactory : public BaseProfilerFactory
{
public:
    explicit StubProfilerFactory(bool usable) : m_usable(usable) {}
    QString name() const override { return "Stub"; }
    void registerSettings(SettingsObject*) override {}
    BaseExternalTool* createTool(BaseInstance*, QObject*) override { return nullptr; }
    bool check(QString*) override { return m_usable; }
    bool check(const QString&, QString*) override { return m_usable; }

private:
    const bool m_usable;
};

// Compares the whole text, including the ampersand that marks the mnemonic, as in "&Launch". The
// first match wins, and the result is null if there is none.
QAction* actionNamed(const QMenu& menu, const QString& text)
{
    for (QAction* action : menu.actions()) {
        if (action->text() == text)
            return action;
    }
    return nullptr;
}

} // namespace

// Checks an instance's settings, folders, runtime and launch menu. Qt Test runs init and cleanup
// around every test function and data row, so none sees settings or files objects left by another.
// Tests that need a stored state write it to instance.cfg and reopen the game, so that the state
// is read as after a restart.
class tst_MinecraftInstance : public QObject
{
    Q_OBJECT

private slots:
    void init() { m_game = std::make_unique<TestGame>(); }
    void cleanup() { m_game.reset(); }

    void registersItsSettingsOnFirstUse()
    {
        const LogCapture log;
        auto file = std::make_unique<INISettingsObject>("instances/test/instance.cfg");
        // The move below empties the pointer, so this reference is kept to look at the settings
        // directly. Asking through instance.settings() would already register them.
        const SettingsObject& settings = *file;
        MinecraftInstance instance(m_game->services().settings(), std::move(file), "instances/test");
        QVERIFY(!settings.contains("JvmArgs") && !settings.contains("ExportVersion"));

        // The second call must find the settings registered; otherwise the message counted below
        // would appear twice.
        instance.settings();
        instance.settings();
        QVERIFY(settings.contains("JvmArgs") && settings.contains("ExportVersion"));
        // Registered without a default, so an unset value is an invalid QVariant and can be told
        // apart from a stored number.
        QVERIFY(!settings.getSetting("ExportRecommendedRAM")->get().isValid());
        const QStringList lines = log.texts(QtDebugMsg);
        QCOMPARE(lines.count("Instance-type specific settings were loaded!"), 1);
        QCOMPARE(log.texts(QtCriticalMsg), QStringList());
    }

    // A gate is an Override setting that decides whether a value is taken from the instance or
    // from the global settings. Reading and writing both follow it.
    void gatesChooseBetweenOwnAndGlobalValues()
    {
        // Opens the gate for memory but not for the window size. The stored 700 therefore counts,
        // while the stored width of 100 is passed over for the global 854.
        configure("OverrideMemory=true\nMinMemoryAlloc=700\nMinecraftWinWidth=100\n");
        SettingsObject* const own = m_game->instance().settings();
        SettingsObject* const global = m_game->services().settings();
        QCOMPARE(own->get("MinMemAlloc").toInt(), 700); // read from the setting's former name
        QCOMPARE(own->get("MinecraftWinWidth").toInt(), 854);
        own->set("OverrideMemory", false);
        // Closing the gate brings back the global 512, although 700 is still the instance's own
        // value.
        QCOMPARE(own->get("MinMemAlloc").toInt(), 512);

        // All instances share facts about the global Java, but not those about an instance's own Java.
        own->set("JavaVersion", "17.0.1");
        // With the gate for the Java location closed, the write went through to the global
        // settings.
        QCOMPARE(global->get("JavaVersion"), "17.0.1");
        own->set("OverrideJavaLocation", true);
        own->set("JavaVersion", "21.0.1");
        // The gate is open now, so the instance keeps its own 21.0.1 and this global change must
        // not reach it.
        global->set("JavaVersion", "8");
        QCOMPARE(m_game->instance().getJavaVersion().major(), 21);
    }

    /// The launcher has been restarted, and has not read these settings yet.
    void choosesItsJavaAgainForANewVersionOfItsPack()
    {
        m_game->set("AutomaticJavaSwitch", true);
        for (const char* id : {"AutomaticJava", "OverrideJavaLocation"})
            m_game->instance().settings()->set(id, true);
        m_game->reopen();
        MinecraftInstance next(nullptr, std::make_unique<INISettingsObject>("next.cfg"), "next");
        // Both automatic settings are on, so taking over the pack's data withdraws the Java
        // location that had been fixed for the old version.
        m_game->instance().copyManagedPack(next);
        QVERIFY(!m_game->instance().settings()->get("OverrideJavaLocation").toBool());
    }

    // An empty type in the file is replaced by "OneSix" when the settings are first used, and the
    // result reaches the disk.
    void statesItsType()
    {
        configure("InstanceType=\n");
        m_game->instance().settings();
        m_game->reopen();
        QVERIFY(FS::read("instances/test/instance.cfg").contains("InstanceType=OneSix"));

        // The type is stored by now, so using the settings again must not cause another write.
        const LogCapture log;
        m_game->instance().settings();
        QVERIFY(!log.contains("Saving INI settings"));
    }

    // With null as global settings, values that belong to the instance alone still have their
    // defaults, but JvmArgs, which has a global counterpart, is not registered. The type also
    // stays empty here instead of becoming "OneSix".
    void worksWithoutGlobalSettings()
    {
        MinecraftInstance instance(nullptr, std::make_unique<INISettingsObject>("instances/x/instance.cfg"), "x");
        SettingsObject* const settings = instance.settings();
        QCOMPARE(settings->get("ExportVersion"), "1.0.0");
        QCOMPARE(settings->get("InstanceType"), "");
        QVERIFY(!settings->contains("JvmArgs"));
    }

    void buildsItsProfileOncePerRuntime()
    {
        m_game->add("net.minecraft");
        SettingsObject* const settings = m_game->instance().settings();
        const auto profile = m_game->components().getProfile();
        // Nothing about the runtime has changed, so the update must keep the profile that was
        // already built.
        m_game->instance().updateRuntimeContext();
        QCOMPARE(m_game->components().getProfile(), profile);

        // The architecture is normalized for matching, from "aarch64" to "arm64", while the bit
        // width stays "64". Since rules in a profile can depend on this, the old profile may not
        // be used again.
        settings->set("JavaRealArchitecture", "aarch64");
        settings->set("JavaArchitecture", "64");
        m_game->instance().updateRuntimeContext();
        QCOMPARE(m_game->instance().runtimeContext().normalizedArchitecture(), "arm64");
        QCOMPARE(m_game->instance().runtimeContext().javaArchitecture, "64");
        QVERIFY(m_game->components().getProfile() != profile);
    }

    // The game folder is looked up at each call: "minecraft" if neither folder exists,
    // ".minecraft" if it is the only one, and "minecraft" again once both exist.
    void knowsItsFolders()
    {
        MinecraftInstance& instance = m_game->instance();
        const QString root = instance.instanceRoot();
        QCOMPARE(instance.gameRoot(), root + "/minecraft");
        QDir(root).mkdir(".minecraft");
        QCOMPARE(instance.gameRoot(), root + "/.minecraft");
        QCOMPARE(instance.worldDir(), root + "/.minecraft/saves");
        QDir(root).mkdir("minecraft");
        QCOMPARE(instance.gameRoot(), root + "/minecraft");

        QCOMPARE(instance.getNativePath(), root + "/natives");
        QCOMPARE(instance.jarModsDir(), root + "/jarmods");
        // Libraries lie below the working directory, not in the instance, unlike natives and jar
        // mods.
        QCOMPARE(instance.librariesPath().path(), QDir::currentPath() + "/libraries");
        QCOMPARE(instance.getLogFileSearchPaths(),
                 QStringList({root + "/minecraft/crash-reports", root + "/minecraft/logs", root + "/minecraft"}));
    }

    void dataPacksMayLieElsewhere_data()
    {
        QTest::addColumn<QString>("chosen");
        QTest::addColumn<QString>("folder");
        // An empty choice means the usual folder inside the game folder. A relative one is
        // resolved against the game folder, and an absolute one is taken as it is.
        QTest::newRow("default") << ""
                                 << "instances/test/minecraft/datapacks";
        QTest::newRow("relative") << "packs/dp"
                                  << "instances/test/minecraft/packs/dp";
        QTest::newRow("absolute") << "/shared/dp"
                                  << "/shared/dp";
    }
    void dataPacksMayLieElsewhere()
    {
        QFETCH(const QString, chosen);
        QFETCH(const QString, folder);
        m_game->instance().settings()->set("GlobalDataPacksPath", chosen);
        QCOMPARE(m_game->instance().dataPacksDir(), QDir().absoluteFilePath(folder));
    }

    void launchesFromItsMenu()
    {
        QMenu menu;
        MinecraftInstance& instance = m_game->instance();
        instance.populateLaunchMenu(&menu);
        QCOMPARE(actionNamed(menu, "&Launch")->shortcut(), QKeySequence(QKeySequence::Open));
        QCOMPARE(actionNamed(menu, "Launch &Offline")->shortcut(), QKeySequence("Ctrl+Shift+O"));

        actionNamed(menu, "&Launch")->trigger();
        actionNamed(menu, "Launch &Offline")->trigger();
        // The services of the test game record launch requests in order, so both the mode and the
        // instance can be compared.
        const QList<LaunchRequest>& launches = m_game->services().m_launches;
        QCOMPARE(launches.size(), 2);
        QVERIFY(launches[0].instance == &instance && launches[0].mode == LaunchMode::Normal);
        QVERIFY(launches[1].instance == &instance && launches[1].mode == LaunchMode::Offline);
    }

    void choosesAProfilerInItsMenu()
    {
        m_game->services().m_profilers = {{"a", std::make_shared<StubProfilerFactory>(true)},
                                          {"b", std::make_shared<StubProfilerFactory>(false)}};
        MinecraftInstance& instance = m_game->instance();
        // Stores a choice, fills a new menu and returns the data of its checked actions, which
        // shows what the menu makes of the stored value.
        const auto chosenAtFirst = [&](const QString& stored) {
            instance.settings()->set("Profiler", stored);
            QMenu menu;
            instance.populateLaunchMenu(&menu);
            QStringList checked;
            for (const QAction* action : menu.actions()) {
                if (action->isChecked())
                    checked.append(action->data().toString());
            }
            return checked;
        };
        // This list holds one empty string and is not an empty list: for an unknown profiler, the
        // entry for no profiler is checked.
        QCOMPARE(chosenAtFirst("unknown"), QStringList(""));
        // An unusable profiler remains the checked one, as filling the menu does not yet check it.
        QCOMPARE(chosenAtFirst("b"), QStringList("b"));

        QMenu menu;
        instance.populateLaunchMenu(&menu);
        QVERIFY(menu.actions().last()->isEnabled()); // enabled until the menu opens and checks
        emit menu.aboutToShow();
        // The profilers come last in the menu, ordered by key, so "a" is the last but one and "b"
        // the last.
        QAction* const usable = menu.actions().at(menu.actions().size() - 2);
        QVERIFY(usable->isEnabled() && !menu.actions().last()->isEnabled());

        // The setting is read inside the handler, which proves that the new value is stored before
        // the signal is emitted.
        QStringList heard;
        connect(&instance, &BaseInstance::profilerChanged, &menu,
                [&] { heard.append(instance.settings()->get("Profiler").toString()); });
        usable->trigger();
        actionNamed(menu, "&No Profiler")->trigger();
        QCOMPARE(heard, QStringList({"a", ""}));
    }

private:
    // Replaces the instance's settings file and reopens the game, as settings that were already
    // loaded would not show the new lines. Pointers to settings must be fetched after this call.
    void configure(const QByteArray& lines)
    {
        FS::write("instances/test/instance.cfg", "[General]\nConfigVersion=1.3\n" + lines);
        m_game->reopen();
    }

    std::unique_ptr<TestGame> m_game;
};

QTEST_MAIN(tst_MinecraftInstance)
#include "tst_MinecraftInstance.moc"
