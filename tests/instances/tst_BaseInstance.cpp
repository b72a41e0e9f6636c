// SPDX-License-Identifier: GPL-3.0-or-later
#include "InstanceFolders.h"
#include "core/BuildConfig.h"
#include "kit/FileListing.h"
#include "kit/LogCapture.h"
#include "launch/LaunchTask.h"

#include <QSignalSpy>
#include <QTest>

// Tests what BaseInstance does for its subclasses, using a NullInstance over a folder in temporary
// data. The tests change an instance through its setters or its settings file, then read it back.
// Where storage matters, they open a second instance over the same folder, which sees only what
// has reached the file. Signal spies count the notifications, and startLaunch() provides an
// instance that already has a launch task. This subclass is needed for that, as it makes
// setLaunchTask() callable from the tests.
class LaunchableInstance : public NullInstance
{
public:
    using NullInstance::NullInstance;
    using NullInstance::setLaunchTask;
};

class tst_BaseInstance : public QObject
{
    Q_OBJECT

private slots:
    // Fresh folders and global settings for each test, so a setting switched off in one test
    // cannot change the next.
    void init() { m_folders = std::make_unique<InstanceFolders>(); }
    void cleanup() { m_folders.reset(); }

    void startsWithDefaults()
    {
        const auto instance = m_folders->open("My Pack");
        QCOMPARE(instance->id(), "My Pack");
        QCOMPARE(instance->name(), "Unnamed Instance");
        QCOMPARE(instance->windowTitle(), BuildConfig.displayName + ": Unnamed Instance");
        QCOMPARE(instance->iconKey(), "default");
        QCOMPARE(instance->totalTimePlayed(), 0);
        QCOMPARE(instance->settings()->get("linkedInstances"), "[]");

        // The UUID is 32 lower-case hex digits without hyphens. A second instance over the same
        // folder has the same one, so it is stored and not made anew on opening.
        const QString uuid = instance->uuid();
        QVERIFY(QRegularExpression("^[0-9a-f]{32}$").match(uuid).hasMatch());
        QCOMPARE(m_folders->open("My Pack")->uuid(), uuid);
        instance->regenerateUuid();
        QVERIFY(instance->uuid() != uuid);
    }

    void nullInstanceOffersNothing()
    {
        const auto instance = m_folders->open("x");
        QVERIFY(instance->isBroken());
        QVERIFY(!instance->canLaunch() && !instance->canEdit() && !instance->canExport());
        QCOMPARE(instance->typeName(), "Null");
        QCOMPARE(instance->getStatusbarDescription(), "Unknown instance type");
        QCOMPARE(instance->gameRoot(), m_folders->path("x"));
        QVERIFY(instance->extraArguments().isEmpty());
    }

    void tellsOfChanges()
    {
        const auto instance = m_folders->open("x");
        QSignalSpy properties(instance.get(), &BaseInstance::propertiesChanged);
        QSignalSpy running(instance.get(), &BaseInstance::runningStatusChanged);
        QSignalSpy status(instance.get(), &BaseInstance::statusChanged);

        // The new name equals the default one, yet the two calls must give two signals: setting an
        // equal name still counts as a change.
        instance->setName("Unnamed Instance");
        instance->setIconKey("steve");
        QCOMPARE(properties.size(), 2);
        // Neither notes nor the broken state are announced as changed properties, and clearing a
        // launch failure that was never set is no change.
        instance->setNotes("a note");
        instance->setBroken(true);
        instance->setLastLaunchFailed(false);
        QCOMPARE(properties.size(), 2);
        instance->setLastLaunchFailed(true);
        QCOMPARE(properties.size(), 3);
        // A change made directly in the settings must also reach the instance's listeners, without
        // any setter of the instance.
        instance->settings()->set("OverrideGameTime", true);
        QCOMPARE(properties.size(), 4);

        // Repeating a state must stay silent: two equal calls give one signal. Running and being
        // updated share runningStatusChanged, so the count goes from 1 to 2, and the last signal
        // carries true.
        instance->setRunning(true);
        instance->setRunning(true);
        QCOMPARE(running.size(), 1);
        instance->setBeingUpdated(true);
        instance->setBeingUpdated(true);
        QCOMPARE(running.size(), 2);
        QCOMPARE(running.last().first(), true);
        instance->invalidate();
        instance->invalidate();
        QCOMPARE(status.size(), 1);
        QCOMPARE(instance->currentStatus(), BaseInstance::Status::Invalidated);
    }

    void keepsTheNewestLaunch()
    {
        // Lets the spy below store an argument of this pointer type.
        qRegisterMetaType<LaunchTask*>();
        const auto instance = startLaunch();
        QVERIFY(instance->isRunning());
        // A QPointer turns null when its object is destroyed. It shows here that the replaced task
        // outlives the call that replaces it, and goes once QTRY_VERIFY runs the event loop.
        const QPointer<LaunchTask> first = instance->getLaunchTask();
        QSignalSpy changes(instance.get(), &BaseInstance::launchTaskChanged);
        instance->setLaunchTask(LaunchTask::create(instance.get()));
        QCOMPARE(changes.size(), 1);
        QVERIFY(first && first != instance->getLaunchTask()); // deleted later, as its signals may cause this call
        QTRY_VERIFY(!first);
    }

    void endsItsLaunchWhenItGoes()
    {
        struct Step : LaunchStep
        {
            using LaunchStep::LaunchStep;
            // Success comes through a queued call, so the step cannot have ended when start()
            // returns. The instance is therefore destroyed in the middle of a launch.
            void executeTask() override
            {
                QMetaObject::invokeMethod(this, [this] { emitSucceeded(); }, Qt::QueuedConnection);
            }
        };
        auto instance = startLaunch();
        const QPointer<LaunchTask> launch = instance->getLaunchTask();
        launch->appendStep(makeShared<Step>(launch.get()));
        launch->start();
        // The launch must cope with losing its instance: its step still finishes when events are
        // processed, and the task must then be gone instead of leaking.
        instance.reset();
        QCoreApplication::processEvents(); // runs the step to its end
        QVERIFY(!launch);
    }

    void countsPlayTime()
    {
        // A negative total in the file is read as 0, so it cannot eat up time that is played
        // later.
        m_folders->add("x", "totalTimePlayed=-5\n");
        const auto instance = m_folders->open("x");
        QCOMPARE(instance->totalTimePlayed(), 0);

        // The start lies 1000 seconds in the past, so the running game already counts for at least
        // 1000 seconds in both times before it has ended.
        const QDateTime start = QDateTime::currentDateTime().addSecs(-1000);
        instance->setRunning(true);
        instance->setMinecraftRunning(true, start);
        QCOMPARE(instance->lastLaunch(), start.toMSecsSinceEpoch());
        QVERIFY(instance->totalTimePlayed() >= 1000 && instance->lastTimePlayed() >= 1000);
        // Parts of a second are dropped: 125900 ms count as 125 seconds. The end is passed in, so
        // the result does not depend on how long the test takes.
        instance->setMinecraftRunning(false, start.addMSecs(125900));
        QCOMPARE(instance->totalTimePlayed(), 125);
        instance->setRunning(false);
        QCOMPARE(instance->lastTimePlayed(), 125);

        // The launch ended before the game started.
        instance->setMinecraftRunning(false);
        QCOMPARE(instance->totalTimePlayed(), 125);
        QCOMPARE(instance->lastTimePlayed(), 0);

        // An end 60 seconds before the start adds nothing, and the next game adds 10, so 125 + 0 +
        // 10 = 135. Reading it from a newly opened instance shows that the total was stored.
        instance->setMinecraftRunning(true, start);
        instance->setMinecraftRunning(false, start.addSecs(-60)); // the clock was set back
        instance->setMinecraftRunning(true, start);
        instance->setMinecraftRunning(false, start.addSecs(10));
        QCOMPARE(m_folders->open("x")->totalTimePlayed(), 135);
        instance->resetTimePlayed();
        QCOMPARE(m_folders->open("x")->totalTimePlayed(), 0);
    }

    void countsNoPlayTimeWhenSwitchedOff()
    {
        const auto instance = m_folders->open("x");
        const QDateTime start = QDateTime::currentDateTime().addSecs(-100);
        m_folders->settings()->set("RecordGameTime", false);
        // With recording off, not even the time of the last launch is kept.
        instance->setMinecraftRunning(true, start);
        instance->setMinecraftRunning(false);
        QCOMPARE(instance->lastLaunch(), 0);

        // The setting was off when the game ended, so a later stop must not count from that game's start.
        m_folders->settings()->set("RecordGameTime", true);
        // The start is noted while recording is on, but the stop comes while it is off. If that
        // stop left the start in place, the second stop would add about 100 seconds.
        instance->setMinecraftRunning(true, start);
        m_folders->settings()->set("RecordGameTime", false);
        instance->setMinecraftRunning(false);
        m_folders->settings()->set("RecordGameTime", true);
        instance->setMinecraftRunning(false);
        QCOMPARE(instance->totalTimePlayed(), 0);
    }

    void standsOverTheGlobalSettings()
    {
        const auto instance = m_folders->open("x");
        SettingsObject* settings = instance->settings();
        QCOMPARE(instance->getPreLaunchCommand(), "global command");
        // Switching the override on is not enough to hide the global command: without a value of
        // its own, the instance still gives the global one. Its own command counts only while the
        // switch is on.
        settings->set("OverrideCommands", true);
        QCOMPARE(instance->getPreLaunchCommand(), "global command");
        settings->set("PreLaunchCommand", "own command");
        QCOMPARE(instance->getPreLaunchCommand(), "own command");
        settings->set("OverrideCommands", false);
        QCOMPARE(instance->getPreLaunchCommand(), "global command");

        // Settings under the names that earlier versions used.
        m_folders->add("old", "OverrideLaunchCmd=true\nPreLaunchCmd=old command\n");
        QCOMPARE(m_folders->open("old")->getPreLaunchCommand(), "old command");

        // Set through the instance but read from the global settings: the instance keeps no value
        // of its own here, so the write goes through to the global one.
        settings->set("ConsoleMaxLines", 7);
        QCOMPARE(getConsoleMaxLines(m_folders->settings()), 7);
    }

    void remembersItsPack()
    {
        const auto instance = m_folders->open("x");
        const auto copy = m_folders->open("copy");
        // These settings exist only in instances of the game.
        for (const char* id : {"AutomaticJava", "OverrideJavaLocation"}) {
            // The copy starts with a Java location of its own. Taking over the pack must switch
            // that override off and empty the path.
            copy->settings()->registerSetting(id, false);
            copy->settings()->set(id, true);
        }
        copy->settings()->registerSetting("JavaPath", "");
        copy->settings()->set("JavaPath", "/old/java");

        instance->setManagedPack("modrinth", "id", "Pack", "v1", "1.0");
        copy->copyManagedPack(*instance);
        // Opened anew, so the five facts come from the file and not from the memory of the copy.
        const auto stored = m_folders->open("copy");
        QVERIFY(stored->isManagedPack());
        const QStringList facts{stored->getManagedPackType(), stored->getManagedPackID(), stored->getManagedPackName(),
                                stored->getManagedPackVersionID(), stored->getManagedPackVersionName()};
        QCOMPARE(facts, QStringList({"modrinth", "id", "Pack", "v1", "1.0"}));
        QVERIFY(!copy->settings()->get("OverrideJavaLocation").toBool());
        QCOMPARE(copy->settings()->get("JavaPath"), "");
    }

    void listsWhatItLinks()
    {
        const auto instance = m_folders->open("x");
        // Adding an id twice keeps both entries, and ids are compared with regard to case. Text
        // that is not a list gives an empty one instead of an error.
        instance->addLinkedInstanceId("Pack");
        instance->addLinkedInstanceId("Pack");
        QCOMPARE(instance->getLinkedInstances(), QStringList({"Pack", "Pack"}));
        QVERIFY(instance->isLinkedToInstanceId("Pack"));
        QVERIFY(!instance->isLinkedToInstanceId("pack"));
        instance->settings()->set("linkedInstances", "nonsense");
        QVERIFY(instance->getLinkedInstances().isEmpty());
    }

    void readsShortcutsThatAreSoundAndExist()
    {
        const auto instance = m_folders->open("x");
        makeFiles("desk", {"a", "b"});
        // Only the last of the eight entries is usable. The first six are malformed: no object, a
        // missing field, or a target that is text, a fraction or out of range. They are skipped
        // silently, while the well-formed entry whose file is gone causes the one warning.
        instance->settings()->set("shortcuts", R"([1, {"name": "no target", "filePath": "desk/a"},
            {"name": "no path", "target": 1}, {"name": "text", "filePath": "desk/a", "target": "1"},
            {"name": "fraction", "filePath": "desk/a", "target": 1.5}, {"name": "3", "filePath": "desk/a", "target": 3},
            {"name": "gone", "filePath": "desk/gone", "target": 0}, {"name": "A", "filePath": "desk/a", "target": 1}])");
        LogCapture log;
        QCOMPARE(instance->shortcuts().size(), 1);
        QCOMPARE(log.texts(QtWarningMsg),
                 QStringList(R"(Shortcut "gone" for instance "Unnamed Instance" have non-existent path "desk/gone")"));

        // Registering writes the list back from the valid entries, so the seven unusable ones
        // vanish from the settings. The target is stored as a number, with Desktop as 0.
        instance->registerShortcut({"B", "desk/b", ShortcutTarget::Desktop});
        QCOMPARE(instance->settings()->get("shortcuts").toString(),
                 R"([{"filePath":"desk/a","name":"A","target":1},{"filePath":"desk/b","name":"B","target":0}])");
    }

    void renamesItsFolder()
    {
        m_folders->add("x");
        m_folders->add("taken");
        const auto instance = m_folders->open("x");
        // The folder's present path counts as success. A path that is taken is refused and must
        // leave both folders as they were, which the final listing confirms.
        QVERIFY(instance->syncInstanceDirName(m_folders->path("x")));
        QVERIFY(!instance->syncInstanceDirName(m_folders->path("taken")));
        QVERIFY(instance->syncInstanceDirName(m_folders->path("new")));
        QCOMPARE(listingOf(m_folders->path()),
                 QStringList({"new/", "new/instance.cfg", "taken/", "taken/instance.cfg"}));
    }

private:
    // Gives an instance that has a launch task which is not started yet. That already makes it
    // count as running.
    std::unique_ptr<LaunchableInstance> startLaunch()
    {
        auto instance = std::make_unique<LaunchableInstance>(
            m_folders->settings(), std::make_unique<INISettingsObject>(m_folders->path("x/instance.cfg")), "x");
        instance->setLaunchTask(LaunchTask::create(instance.get()));
        return instance;
    }

    // Instances keep a plain pointer to the global settings in here, so they must be gone before
    // cleanup() resets it. As locals of the tests, they are.
    std::unique_ptr<InstanceFolders> m_folders;
};

QTEST_GUILESS_MAIN(tst_BaseInstance)
#include "tst_BaseInstance.moc"
