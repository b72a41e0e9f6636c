// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileSystem.h"
#include "game/VanillaCreationTask.h"
#include "instances/InstanceList.h"
#include "kit/FileListing.h"
#include "kit/LogCapture.h"
#include "kit/ScriptedTask.h"
#include "kit/TestGame.h"

#include <QJsonArray>
#include <QTest>

namespace {

/// An instance without components, with the update tasks that a test gives it.
class ScriptedInstance : public MinecraftInstance
{
public:
    // The settings file lies in `root`, which is the staging folder here, so it moves along when
    // the instance is put in its place.
    ScriptedInstance(SettingsObject* globalSettings, const QString& root, QList<Task::Ptr> updates)
        : MinecraftInstance(globalSettings, std::make_unique<INISettingsObject>(root + "/instance.cfg"), root)
        , m_updates(std::move(updates))
    {
        getPackProfile()->buildingFromScratch();
        setName("new");
    }

    // Hands out the same task objects that the test holds, so the test can count their runs.
    QList<Task::Ptr> createUpdateTask() override { return m_updates; }

private:
    const QList<Task::Ptr> m_updates;
};

// Runs the real creation task, but with its two steps replaced by functions that a test can set.
// Each function gets the task as its argument, and the using declarations let it reach members
// that are otherwise not public.
class ScriptedCreation : public InstanceCreationTask
{
public:
    using InstanceCreationTask::m_abortRequested;
    using InstanceCreationTask::m_errorMessage;
    using InstanceTask::setOverridesExisting;

    std::unique_ptr<MinecraftInstance> makeInstance() const
    {
        // This file marks the new content: tests look for new.jar to see whether the staging
        // folder has taken the place of the old files.
        makeFiles(stagingFolder(), {"minecraft/mods/new.jar"});
        // `m_updates` is copied at this point, so a test has to fill it before the task starts.
        return std::make_unique<ScriptedInstance>(globalSettings(), stagingFolder(), m_updates);
    }

    // Returning false means that the update was not handled here, so the task goes on to
    // createInstance().
    std::function<bool(ScriptedCreation&)> m_update = [](ScriptedCreation&) { return false; };
    std::function<std::unique_ptr<MinecraftInstance>(ScriptedCreation&)> m_create = &ScriptedCreation::makeInstance;
    QList<Task::Ptr> m_updates;

protected:
    bool updateInstance() override { return m_update(*this); }
    std::unique_ptr<MinecraftInstance> createInstance() override { return m_create(*this); }
};

// The name differs from the descriptor, so a test would notice if "Version 47" were saved as the
// version in place of "47".
class NumberedVersion : public BaseVersion
{
public:
    explicit NumberedVersion(QString number) : m_number(std::move(number)) {}
    QString descriptor() const override { return m_number; }
    QString name() const override { return "Version " + m_number; }
    QString typeString() const override { return {}; }

private:
    const QString m_number;
};

// Answers without a dialog and counts the questions, so a test can check that the player is asked
// only once.
class ScriptedAnswers : public InstanceQuestions
{
public:
    explicit ScriptedAnswers(SavesAnswer answer) : m_answer(answer) {}

    SavesAnswer askIfShouldDeleteSaves(QWidget*) override
    {
        ++m_asked;
        return m_answer;
    }

    int m_asked = 0;

private:
    const SavesAnswer m_answer;
};

} // namespace

class tst_InstanceCreation : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        m_game = std::make_unique<TestGame>("old");
        m_game->instance().setName("old");
        m_list = std::make_unique<InstanceList>(m_game->services().settings(), "instances");
        // The list has to know the instance "old" before an update can refer to it by its id.
        m_list->loadList();
    }
    void cleanup()
    {
        // In reverse order of creation: the task came from the list, and the list uses the
        // settings of the game.
        m_staging.reset();
        m_list.reset();
        m_game.reset();
        // Removes the answers that a test may have set, so that they do not reach the next one.
        InstanceQuestions::setCurrent(nullptr);
    }

    void createsGames_data()
    {
        QTest::addColumn<QString>("loader");
        QTest::addColumn<QString>("components");
        QTest::newRow("plain") << ""
                               << "net.minecraft 1.20.1 important";
        // Only the game is marked as important, the loader is not.
        QTest::newRow("with a loader") << "net.minecraftforge"
                                       << "net.minecraft 1.20.1 important, net.minecraftforge 47";
    }
    void createsGames()
    {
        QFETCH(QString, loader);
        const auto game = std::make_shared<NumberedVersion>("1.20.1");
        // A plain pointer, because run() takes ownership of the task.
        auto* const task = loader.isEmpty()
                               ? new VanillaCreationTask(game)
                               : new VanillaCreationTask(game, loader, std::make_shared<NumberedVersion>("47"));
        task->setName(InstanceName("My game", {}));
        task->setIconKey("creeper");
        // Skips the download of the game's files, for which there is no server here.
        connect(task, &Task::abortButtonTextChanged, task, [task] { task->abort(); }, Qt::QueuedConnection);
        run(task);
        QVERIFY2(m_staging->wasSuccessful(), qPrintable(m_staging->failReason()));

        // The finished instance is no longer in the staging folder but in one named after it. Its
        // files are read back from the disk, to check what was saved and not what is in memory.
        const QString root = m_game->path("instances/My game");
        const INIFile config = [&] {
            INIFile file;
            file.loadFile(root + "/instance.cfg");
            return file;
        }();
        QCOMPARE(config.get("name", {}).toString(), "My game");
        QCOMPARE(config.get("iconKey", {}).toString(), "creeper");
        QStringList components;
        const auto saved = QJsonDocument::fromJson(contentOf(root + "/bwr-pack.json").toUtf8());
        for (const QJsonValue entry : saved["components"].toArray())
            components += entry["uid"].toString() + ' ' + entry["version"].toString() +
                          (entry["important"].toBool() ? " important" : "");
        QTEST(components.join(", "), "components");
    }

    void endsWhereTheJobEnds_data()
    {
        QTest::addColumn<std::function<void(ScriptedCreation&)>>("script");
        QTest::addColumn<QString>("end");
        // The parameter type turns each lambda into the std::function that the column was declared
        // with. Given to newRow() directly, a lambda would have a type of its own that does not
        // match the column.
        const auto row = [](const char* name, std::function<void(ScriptedCreation&)> script, const char* end) {
            QTest::newRow(name) << script << end;
        };
        row(
            "updated by itself",
            [](auto& task) {
                task.m_update = [](auto&) { return true; };
                // Ends the whole test program if an instance is created after the update has done
                // all the work.
                task.m_create = [](auto&) -> std::unique_ptr<MinecraftInstance> { qFatal("not to be called"); };
            },
            "succeeded");
        // Sets the flag and returns its opposite, false, as if the update had not been handled.
        // The task then has to notice the request and must not create an instance.
        row(
            "cancelled before",
            [](auto& task) { task.m_update = [](auto& t) { return !(t.m_abortRequested = true); }; }, "aborted");
        row(
            "nothing created", [](auto& task) { task.m_create = [](auto&) { return nullptr; }; },
            "failed: Error while creating new instance.");
        row(
            "a reason",
            [](auto& task) {
                task.m_create = [](auto& t) {
                    // The "%1" has to arrive unchanged. It would be lost if the reason were used
                    // as a pattern for a later arg().
                    t.m_errorMessage = "Bad pack %1";
                    return nullptr;
                };
            },
            "failed: Error while creating new instance:\nBad pack %1");
        row(
            "aborted within",
            [](auto& task) {
                task.m_create = [](auto& t) {
                    t.abort();
                    return nullptr;
                };
            },
            "aborted");
        row(
            "aborted too late",
            [](auto& task) {
                // An instance is returned in spite of the abort, and the task still has to end as
                // aborted.
                task.m_create = [](auto& t) {
                    t.abort();
                    return t.makeInstance();
                };
            },
            "aborted");
        row(
            "not saved",
            [](auto& task) {
                task.m_create = [](auto& t) {
                    // A folder with the name of the file makes it impossible to save the
                    // components.
                    QDir().mkpath(t.stagingFolder() + "/bwr-pack.json");
                    return t.makeInstance();
                };
            },
            "failed: The components of the instance could not be saved.");
    }
    void endsWhereTheJobEnds()
    {
        QFETCH(std::function<void(ScriptedCreation&)>, script);
        auto* const task = updateOfOld({"mods/a.jar"});
        script(*task);
        QStringList ends;
        connect(task, &Task::succeeded, this, [&] { ends += "succeeded"; });
        connect(task, &Task::failed, this, [&](const QString& reason) { ends += "failed: " + reason; });
        connect(task, &Task::aborted, this, [&] { ends += "aborted"; });
        const LogCapture log;
        // This task is not wrapped by the list, so the test sets the staging folder itself and
        // deletes the task at the end.
        task->setStagingFolder(m_game->path("staging"));
        task->start();
        // Compared right after start(), as nothing here waits for the event loop. The ends are
        // joined, so a second signal, as in "aborted, succeeded", would fail the comparison.
        QTEST(ends.join(", "), "end");
        QVERIFY(!log.contains("while not running"));
        // Even after a success the scheduled file is still there. The task only notes it, and it
        // is removed when the task wrapped by the list has ended.
        QVERIFY(QFile::exists(oldGame("mods/a.jar")));
        delete task;
    }

    void replacesOldFilesAtItsEnd_data()
    {
        QTest::addColumn<QString>("download");
        QTest::addColumn<QString>("end");
        QTest::addColumn<QStringList>("mods");
        const QStringList updated = {"kept.jar", "new.jar"};
        const QStringList asBefore = {"a.jar", "b.jar.disabled", "kept.jar"};
        // Files are scheduled in this row too, but the old ones stay because the task does not
        // override an instance.
        QTest::newRow("no update") << "new"
                                   << "" << asBefore;
        QTest::newRow("success") << "succeeds"
                                 << "" << updated;
        QTest::newRow("nothing to download") << ""
                                             << "" << updated;
        // Aborting during the download skips only the download. The update itself is completed and
        // counts as a success.
        QTest::newRow("skipped") << "skipped"
                                 << "" << updated;
        QTest::newRow("failure") << "fails"
                                 << "Could not download game files: no network" << asBefore;
        // The task is destroyed while its download is running, so nothing of the old instance may
        // have changed.
        QTest::newRow("thrown away") << "deleted"
                                     << "" << asBefore;
    }
    void replacesOldFilesAtItsEnd()
    {
        QFETCH(QString, download);
        QFETCH(QString, end);
        // Scheduled files can appear twice, be present only as "b.jar.disabled" or be missing
        // altogether. None of this may make the update fail.
        auto* const task = updateOfOld({"mods/a.jar", "mods/a.jar", "mods/b.jar", "mods/gone.jar"}, download != "new");
        const auto update = makeShared<ScriptedTask>([&](ScriptedTask& started) {
            // Nothing may be deleted before the download has ended, since a failure has to leave
            // the old instance as it was.
            QVERIFY(QFile::exists(oldGame("mods/a.jar")));
            if (download == "skipped")
                QVERIFY(m_staging->abort());
            else if (download == "fails")
                started.emitFailed("no network");
            else if (download != "deleted")
                started.emitSucceeded();
        });
        if (!download.isEmpty())
            task->m_updates = {update};

        m_staging = m_list->wrapInstanceTask(std::unique_ptr<InstanceTask>(task));
        m_staging->start();
        // This task never finishes, so the test waits until its update has started.
        if (download == "deleted")
            QTRY_COMPARE(update->m_runs, 1);
        else
            QTRY_VERIFY(m_staging->isFinished());
        QCOMPARE(m_staging->failReason(), end);
        // Destroyed before the files are listed, as the "deleted" row is about what this leaves
        // behind.
        m_staging.reset();
        QTEST(modsOfOld(), "mods");
    }

    /// The downloaded files are kept, and the player can select other versions.
    void keepsANewInstanceWithoutItsGame()
    {
        auto* const task = updateOfOld({}, false);
        task->setName({"New", {}});
        task->m_updates = {
            makeShared<ScriptedTask>([](ScriptedTask& started) { started.emitFailed("no such version"); })};
        run(task);
        // The same failure ends an update of an existing instance, but a new one has no earlier
        // state to return to. It is kept, and the player gets a warning.
        QCOMPARE(m_staging->failReason(), "");
        const QStringList warnings = m_staging->warnings();
        QCOMPARE(warnings.size(), 1);
        QVERIFY2(warnings.first().startsWith("Could not download game files: no such version\n\nThe instance has been"),
                 qPrintable(warnings.first()));
        QVERIFY(QFile::exists("instances/New/minecraft/mods/new.jar"));
    }

    /// The old list of components may still be waiting to be saved, and must not overwrite the new one.
    void keepsTheNewComponents_data()
    {
        QTest::addColumn<QString>("id");
        QTest::newRow("of the instance") << "old";
        QTest::newRow("shared with a copy") << "copy";
    }
    void keepsTheNewComponents()
    {
        QFETCH(QString, id);
        // Has to be absolute: a relative target of a link would be looked up from the folder of
        // the link.
        const QString file = QFileInfo(m_game->instance().getPackProfile()->componentsFilePath()).absoluteFilePath();
        FS::write("instances/copy/instance.cfg", "InstanceType=OneSix\nlinkedInstances=old\n");
        // Both instances now share one file of components, so a late save by either would
        // overwrite the new list.
        QVERIFY(QFile::link(file, "instances/copy/" + QFileInfo(file).fileName()));
        // The list made in init() was loaded before the copy existed, so a new one is needed.
        m_list = std::make_unique<InstanceList>(m_game->services().settings(), "instances", nullptr,
                                                &TestGame::makeInstance);
        m_list->loadList();
        PackProfile& old = *qobject_cast<MinecraftInstance*>(m_list->getInstanceById(id))->getPackProfile();
        old.buildingFromScratch();
        // Leaves a change that is not yet saved. In the row "copy" it waits in another instance
        // than the one that is updated below.
        old.installEmpty("old", "Old");
        run(updateOfOld({}));
        QVERIFY2(m_staging->wasSuccessful(), qPrintable(m_staging->failReason()));
        // The old component has to be gone from memory too, or the next save would bring it back.
        QVERIFY(!old.getComponent("old"));
        // Forces the saves that are still waiting. If the old list were among them, "Old" would
        // show up in the file.
        m_list->saveNow();
        QVERIFY(!contentOf(file).contains("Old"));
    }

    void removesOnlyWhatItMay_data()
    {
        QTest::addColumn<SavesAnswer>("answer");
        QTest::addColumn<QStringList>("left");
        QTest::newRow("with worlds") << SavesAnswer::DeleteSaves << QStringList{"mods/kept.jar"};
        // "Saves/3/level.dat" is deleted even if the worlds are kept, as only the folder "saves"
        // holds worlds. "./saves/2/level.dat" is recognised as one of them despite its spelling.
        QTest::newRow("without") << SavesAnswer::KeepSaves
                                 << QStringList{"mods/kept.jar", "saves/1/level.dat", "saves/2/level.dat"};
    }
    void removesOnlyWhatItMay()
    {
        QFETCH(SavesAnswer, answer);
        auto answers = std::make_unique<ScriptedAnswers>(answer);
        // Stays valid after the move below, because only the ownership changes and the object
        // remains where it is.
        const int& asked = answers->m_asked;
        InstanceQuestions::setCurrent(std::move(answers));
        makeFiles(".", {"outside"});
        makeFiles(oldGame("."), {"saves/1/level.dat", "saves/2/level.dat", "Saves/3/level.dat"});
        // Through this link, "link/../outside" means "instances/../outside", which is the file
        // that must survive. Read as plain text, the same path would seem to stay inside the
        // game's folder.
        QVERIFY(QFile::link(m_game->path("instances"), oldGame("link")));

        auto* const task =
            updateOfOld({"", "mods/a.jar.disabled", "mods/b.jar", "../../../outside", m_game->path("outside"),
                         "link/../outside", "Saves/3/level.dat", "saves/1/level.dat", "./saves/2/level.dat"});
        const LogCapture log;
        run(task);
        // Ignored paths are logged but do not make the update fail.
        QVERIFY(m_staging->wasSuccessful());
        m_staging.reset();
        // One question covers all the worlds, although two of them are scheduled.
        QCOMPARE(asked, 1);
        QVERIFY(QFile::exists("outside"));
        QVERIFY(log.contains("Ignoring \"../../../outside\""));
        QStringList left = listingOf(oldGame("."));
        // Leaves out folders, the link and the mod that came with the update, so that only files
        // of the old instance are compared.
        left.removeIf([](const QString& path) {
            return path.endsWith('/') || path == "mods/new.jar" || path.startsWith("link ");
        });
        QTEST(left, "left");
    }

private:
    QString oldGame(const QString& path) const { return m_game->instance().gameRoot() + '/' + path; }
    QStringList modsOfOld() const { return listingOf(oldGame("mods")); }

    // Returns a task that the caller has to pass on to the list or delete. With `overrides` false
    // it creates a new instance and leaves "old" alone.
    ScriptedCreation* updateOfOld(const QStringList& scheduled, bool overrides = true)
    {
        makeFiles(m_game->instance().gameRoot(), {"mods/a.jar", "mods/b.jar.disabled", "mods/kept.jar"});
        auto* const task = new ScriptedCreation;
        task->setGlobalSettings(m_game->services().settings());
        // Runs after this method has returned, so the list and the flag are captured by value.
        task->m_update = [this, scheduled, overrides](ScriptedCreation& t) {
            t.setOverridesExisting(overrides, "old");
            for (const QString& path : scheduled)
                t.scheduleToDelete(nullptr, m_game->instance().gameRoot(), path, true);
            return false;
        };
        return task;
    }

    // Takes ownership of the task. The finished wrapper stays in `m_staging`, where the caller
    // checks its result: this method only waits for the end, and a failure counts as one.
    void run(InstanceTask* task)
    {
        m_staging = m_list->wrapInstanceTask(std::unique_ptr<InstanceTask>(task));
        m_staging->start();
        QTRY_VERIFY(m_staging->isFinished());
    }

    // Each member depends on those above it, and members are destroyed from the last to the first,
    // as in cleanup().
    std::unique_ptr<TestGame> m_game;
    std::unique_ptr<InstanceList> m_list;
    std::unique_ptr<Task> m_staging;
};

// Without a GUI no dialog can be shown, so a test that leads to a question has to supply the
// answer itself.
QTEST_GUILESS_MAIN(tst_InstanceCreation)
#include "tst_InstanceCreation.moc"
