// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/MinecraftLoadAndCheck.h"

#include "kit/HttpServer.h"
#include "kit/MetadataTree.h"
#include "kit/TestGame.h"
#include "tasks/RunToEnd.h"

#include <QTest>

namespace {

// Throws as soon as its problems are asked for, which makes it impossible to build a launch
// profile from a list that contains it.
class UselessComponent : public Component
{
public:
    using Component::Component;
    ProblemSeverity getProblemSeverity() const override { throw Exception("no use"); }
};

} // namespace

// Runs the launch step that loads and checks the components against a local server with a small
// metadata tree. The task works on the component list that the instance's window uses too, so many
// tests start, replace or abort a resolution on the list and then look at what the task makes of
// it. Slow or missing answers of the server fix the moment at which this happens.
class tst_MinecraftLoadAndCheck : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        // The server comes first, since the address of its tree goes into the settings of the
        // game.
        m_server = std::make_unique<HttpServer>();
        m_game = std::make_unique<TestGame>();

        MetadataTree tree;
        tree.add("net.minecraft", "1.0");
        m_game->set("MetaURLOverride", tree.serve(*m_server).toString());
        m_game->components().setComponentVersion("net.minecraft", "1.0");
    }

    void cleanup()
    {
        // The game goes before the server, so that none of its requests outlives the server that
        // answers them.
        m_game.reset();
        m_server.reset();
    }

    void endsAsTheResolutionDoes()
    {
        MinecraftLoadAndCheck online(&m_game->instance(), Net::Mode::Online);
        runToEnd(online);
        QVERIFY2(online.wasSuccessful(), qUtf8Printable(online.failReason()));
        QVERIFY(!m_game->components().saveIsScheduled()); // saving would undo the changes of a pre-launch command

        // The tree has 1.0 alone, so the same task, started again, must fail and name the version
        // that was not found.
        m_game->components().setComponentVersion("net.minecraft", "2.0");
        runToEnd(online);
        QVERIFY2(online.failReason().contains("net.minecraft 2.0"), qUtf8Printable(online.failReason()));

        // Offline, the resolution ends before the launch can wait for its task.
        MinecraftLoadAndCheck offline(&m_game->instance(), Net::Mode::Offline);
        runToEnd(offline);
        QCOMPARE(offline.failReason(), "Some component metadata load tasks failed.");
    }

    void failsWithoutAComponentsFile()
    {
        // Without this, a pending save could write the file again after its removal, and the task
        // would find it.
        m_game->components().saveNow();
        QVERIFY(QFile::remove(m_game->components().componentsFilePath()));
        MinecraftLoadAndCheck task(&m_game->instance(), Net::Mode::Online);
        runToEnd(task);
        QVERIFY2(task.failReason().contains("doesn't exist"), qUtf8Printable(task.failReason()));
    }

    void failsWithoutALaunchProfile()
    {
        PackProfile& list = m_game->components();
        MinecraftLoadAndCheck task(&m_game->instance(), Net::Mode::Online);
        task.start();
        // Appended after the start, so the task has already begun with a sound list. The exception
        // then comes when the profile is built and must become a failure of the task.
        list.appendComponent(makeShared<UselessComponent>(&list, "useless", std::make_shared<VersionFile>()));
        QTRY_VERIFY(!task.isRunning());
        QVERIFY2(task.failReason().contains("cannot be put together"), qUtf8Printable(task.failReason()));
        // Without a profile the instance still reports a trait, which marks it as incomplete.
        QCOMPARE(m_game->instance().traits(), QSet<QString>{"version-incomplete"});
    }

    void goesOnWhileOthersUseTheList()
    {
        MinecraftLoadAndCheck task(&m_game->instance(), Net::Mode::Online);
        task.start();
        QVERIFY(task.isRunning());
        m_game->components().reload(Net::Mode::Offline); // as when the instance's window opens
        QCOMPARE(m_game->instance().getStatusbarDescription(), "Minecraft 1.0");
        // A new resolution takes the place of the one the task was waiting for. The task must go
        // on with the new one and not take the end of the old one for its own failure.
        m_game->components().resolve(Net::Mode::Online); // as when the player edits the components
        QTRY_VERIFY(!task.isRunning());
        QVERIFY2(task.wasSuccessful(), qUtf8Printable(task.failReason()));
        QVERIFY(m_game->components().getComponent("net.minecraft")->getVersionFile());
    }

    // Both tasks depend on the same list. Aborting one may not take away the resolution that the
    // other still waits for.
    void goesOnWhenAnotherOneIsAborted()
    {
        MinecraftLoadAndCheck first(&m_game->instance(), Net::Mode::Online);
        MinecraftLoadAndCheck second(&m_game->instance(), Net::Mode::Online);
        first.start();
        second.start();
        QVERIFY(first.abort());
        QTRY_VERIFY(!second.isRunning());
        QVERIFY2(second.wasSuccessful(), qUtf8Printable(second.failReason()));
    }

    /// Tests a launch directly after a change, and later ones.
    void needsAllThatAChangeNeeds()
    {
        MetadataTree tree;
        for (const QString version : {"1.0", "2.0"}) {
            // Each version needs the library of the same version: net.minecraft 2.0 can be
            // launched only with lib 2.0.
            tree.add("net.minecraft", version, {{"requires", MetadataTree::needs({"lib == " + version})}});
            tree.add("lib", version);
        }
        m_game->set("MetaURLOverride", tree.serve(*m_server).toString());
        QCOMPARE(m_game->resolve(Net::Mode::Online), "");

        // Set after the tree has been served, because serving it again, as done below, replaces
        // this answer.
        m_server->on("/meta/lib/2.0.json", Answer(404));
        m_game->components().setComponentVersion("net.minecraft", "2.0", true);
        // The change has started a resolution of its own, so the launch meets one that is already
        // running and must report what that one could not load.
        QVERIFY(m_game->components().getCurrentTask());
        MinecraftLoadAndCheck task(&m_game->instance(), Net::Mode::Online);
        runToEnd(task);
        QVERIFY2(task.failReason().contains("lib 2.0"), qUtf8Printable(task.failReason()));

        tree.serve(*m_server);
        // A later launch must try again to get lib 2.0, though the change itself was made before
        // the failed one.
        runToEnd(task);
        QVERIFY2(task.wasSuccessful(), qUtf8Printable(task.failReason()));
    }

    void waitsOnlyForChangesOffline_data()
    {
        using Change = std::function<void(PackProfile&)>;
        QTest::addColumn<Change>("change");
        QTest::addColumn<QString>("version"); // version of the library after the launch
        // An empty function stands for no change, and the test asks for this before calling it.
        // Nothing has to be resolved then, and lib stays at 1.0.
        QTest::newRow("none") << Change() << "1.0";
        // The removed library is still needed by net.minecraft 1.0, so the resolution must put it
        // back in the same version.
        QTest::newRow("without what is needed") << Change([](auto& components) { components.remove("lib"); }) << "1.0";
        QTest::newRow("other version") << Change([](auto& components) {
            components.setComponentVersion("net.minecraft", "2.0", true);
        }) << "2.0";
    }
    /// The instance's window is looking for newer metadata when the player launches offline.
    void waitsOnlyForChangesOffline()
    {
        QFETCH(std::function<void(PackProfile&)>, change);
        QFETCH(QString, version);
        MetadataTree tree;
        for (const QString number : {"1.0", "2.0"}) {
            tree.add("net.minecraft", number, {{"requires", MetadataTree::needs({"lib == " + number})}});
            tree.add("lib", number);
        }
        m_game->set("MetaURLOverride", tree.serve(*m_server).toString());
        // Brings the metadata of 1.0 to the disk, so that the launch without a change can do
        // without the server.
        QCOMPARE(m_game->resolve(Net::Mode::Online), "");
        m_game->components().saveNow();
        QVERIFY(QFile::remove("meta/index.json")); // otherwise the task waits only a few seconds for the service
        m_game->reopen();
        m_server->holdBack("/meta/index.json");

        PackProfile& components = m_game->components();
        const QSignalSpy resolved(&components, &PackProfile::resolved);
        components.reload(Net::Mode::Online);
        // Waits until the request of this reload has arrived and is held back. From here on, the
        // resolution cannot end before the launch starts.
        QTRY_COMPARE(m_server->hits("/meta/index.json"), 2);
        if (change)
            change(components);
        MinecraftLoadAndCheck task(&m_game->instance(), Net::Mode::Offline);
        task.start();
        // Without a change the answer stays held back, so the task can succeed only if it does not
        // wait for it. With a change it has to wait, and the answer must come.
        if (change)
            m_server->release();
        QTRY_VERIFY(!task.isRunning());
        QVERIFY2(task.wasSuccessful(), qUtf8Printable(task.failReason()));
        QVERIFY(!components.getCurrentTask());
        QVERIFY(!resolved.isEmpty()); // the window gets its result too
        QCOMPARE(components.getComponentVersion("lib"), version);
    }

    void fetchesWhatIsMissing()
    {
        // The last argument lets an offline launch fetch metadata that is not on the disk yet.
        MinecraftLoadAndCheck task(&m_game->instance(), Net::Mode::Offline, true);
        runToEnd(task);
        QVERIFY2(task.wasSuccessful(), qUtf8Printable(task.failReason()));

        // The count is taken after the first launch. The next one finds everything on the disk and
        // must not add a single request.
        const auto requests = m_server->requests().size();
        m_game->reopen();
        MinecraftLoadAndCheck again(&m_game->instance(), Net::Mode::Offline, true);
        runToEnd(again);
        QVERIFY2(again.wasSuccessful(), qUtf8Printable(again.failReason()));
        QCOMPARE(m_server->requests().size(), requests);

        // The launcher ended before the change was resolved.
        m_game->components().getComponent("net.minecraft")->setUpdateAction(UpdateActionImportantChanged{"0.9"});
        // Reopening writes a scheduled save, so the unresolved change is read back from the file
        // and makes the last launch ask the server again.
        m_game->components().scheduleSave();
        m_game->reopen();
        MinecraftLoadAndCheck afterChange(&m_game->instance(), Net::Mode::Offline, true);
        runToEnd(afterChange);
        QVERIFY2(afterChange.wasSuccessful(), qUtf8Printable(afterChange.failReason()));
        QVERIFY(m_server->requests().size() > requests);
    }

    void endsAtOnceWhenAborted()
    {
        // The index is never answered, so the resolution cannot end by itself before it is
        // aborted.
        m_server->on("/meta/index.json", Answer::never());
        PackProfile& list = m_game->components();
        MinecraftLoadAndCheck task(&m_game->instance(), Net::Mode::Online);
        task.start();
        QVERIFY(list.getCurrentTask());
        QVERIFY(task.abort());
        // This resolution was started for the launch alone, so it ends together with the task.
        QVERIFY(task.wasAborted() && !list.getCurrentTask());

        list.setComponentVersion("net.minecraft", "2.0", true);
        task.start();
        QVERIFY(task.abort());
        QVERIFY(task.wasAborted() && list.getCurrentTask()); // the change must still be resolved
    }

private:
    // Declared before the game, so that the server is destroyed after it even if cleanup has not
    // run.
    std::unique_ptr<HttpServer> m_server;
    std::unique_ptr<TestGame> m_game;
};

QTEST_GUILESS_MAIN(tst_MinecraftLoadAndCheck)
#include "tst_MinecraftLoadAndCheck.moc"
