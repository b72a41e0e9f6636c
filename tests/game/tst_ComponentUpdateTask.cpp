// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileSystem.h"
#include "core/Json.h"
#include "kit/HttpServer.h"
#include "kit/MetadataTree.h"
#include "kit/TestGame.h"

#include <QScopedValueRollback>
#include <QTest>

/// Tests how the metadata of components is loaded, and how a changed component affects the others.
class tst_ComponentUpdateTask : public QObject
{
    Q_OBJECT

    std::unique_ptr<HttpServer> m_server;
    std::unique_ptr<TestGame> m_game;
    MetadataTree m_tree;

    // Asks the game each time: reopen() destroys the instance, so a reference from before must not
    // be used after it.
    PackProfile& list() { return m_game->components(); }

    // Has to be called again after a change to m_tree. The tests also use it to end the refusals
    // that they set with on().
    void serve() { m_game->set("MetaURLOverride", m_tree.serve(*m_server).toString()); }

    // The returned pointer shares ownership, so a test can still look at the component after its
    // removal from the list.
    ComponentPtr add(const QString& uid, const QString& version, bool dependencyOnly = false)
    {
        Component::Data data;
        data.version = version;
        data.dependencyOnly = dependencyOnly;
        const auto component = makeShared<Component>(&list(), uid, data);
        list().appendComponent(component);
        return component;
    }

    static QJsonObject needs(const QStringList& packages) { return {{"requires", MetadataTree::needs(packages)}}; }

private slots:
    void init()
    {
        // The tree is a member and outlives the row, so otherwise the versions of the previous row
        // would still be offered.
        m_tree = {};
        m_server = std::make_unique<HttpServer>();
        m_game = std::make_unique<TestGame>();
    }

    void cleanup() { m_game.reset(); }

    void takesAPatchFileFirst()
    {
        const auto component = add("mine", "1");
        const QString path = list().patchFilePathForUid("mine");
        // The file disagrees with the component on both uid and version. The version is taken from
        // the file, but the uid is corrected in it, as reading the path again shows below.
        Json::write({{"formatVersion", 1}, {"uid", "copied"}, {"name", "Mine"}, {"version", "7"}}, path);

        QCOMPARE(m_game->resolve(Net::Mode::Online), "");
        QVERIFY(component->isCustom());
        QCOMPARE(component->getName(), "Mine");
        QCOMPARE(component->getVersion(), "7");
        QCOMPARE(Json::requireObject(Json::requireDocument(FS::read(path)))["uid"], "mine");
        QCOMPARE(m_server->hits("/meta/index.json"), 0);
    }

    /// Otherwise the game would start without a component that its worlds need.
    void stopsAtAPatchFileThatCannotBeRead_data()
    {
        QTest::addColumn<QByteArray>("text");
        // The bracket after "requires" is not closed, so this does not parse. The last row does
        // parse, but has a number in place of its libraries.
        QTest::newRow("half") << QByteArray("{\n  \"uid\": \"loader\",\n  \"requires\": [{\"uid\": \"mappings\"}\n}");
        QTest::newRow("empty") << QByteArray();
        QTest::newRow("wrong structure") << QByteArray("{\"uid\": \"loader\", \"libraries\": 1}");
    }

    void stopsAtAPatchFileThatCannotBeRead()
    {
        QFETCH(QByteArray, text);
        const auto file = [this](const QString& uid) { return list().patchFilePathForUid(uid); };
        const QJsonObject loader{
            {"uid", "loader"}, {"name", "Loader"}, {"version", "7"}, {"requires", MetadataTree::needs({"mappings"})}};
        Json::write(loader, file("loader"));
        // Volatile, and added as a dependency below, mappings would be removed as soon as nothing
        // seemed to require it. The loader's file is what says that it is required.
        Json::write({{"uid", "mappings"}, {"version", "7"}, {"volatile", true}}, file("mappings"));
        add("loader", "1");
        add("mappings", "1", true);
        // Both files are still whole here, so the list saved next is the good state to compare
        // with.
        QCOMPARE(m_game->resolve(Net::Mode::Offline), "");
        list().saveNow();
        const QByteArray components = FS::read(list().componentsFilePath());

        FS::write(file("loader"), text);
        m_game->reopen();
        // At first the loader is enabled, and the failure must name it and its file. Then it is
        // disabled, and neither may appear. None of the damaged texts holds the name "Loader", so
        // it has to come from elsewhere.
        for (const bool isEnabled : {true, false}) {
            QVERIFY(list().reload(Net::Mode::Offline).success);
            const QString failure = m_game->waitForComponents();
            QVERIFY2(failure.contains("Loader") == isEnabled && failure.contains(file("loader")) == isEnabled,
                     qUtf8Printable(failure));
            QVERIFY(list().getComponent("loader")->isCustom());
            list().saveNow();
            // Saving must leave the damaged text as it is, so that the player can still mend it.
            QCOMPARE(FS::read(file("loader")), text);
            QVERIFY(QFile::exists(file("mappings"))); // nothing else requires it
            if (isEnabled)
                QCOMPARE(FS::read(list().componentsFilePath()), components);
            list().getComponent("loader")->setEnabled(false);
        }

        Json::write(loader, file("loader"));
        list().getComponent("loader")->setEnabled(true);
        QVERIFY(list().reload(Net::Mode::Offline).success);
        QCOMPARE(m_game->waitForComponents(), "");
    }

    void downloadsWhatIsMissing()
    {
        m_tree.add("a", "1");
        m_tree.add("b", "1");
        serve();
        add("a", "1");
        // Version 2 of b is not offered, so this one download fails.
        add("b", "2");
        // Started through the list, as the game's resolve() returns only when all is over, and the
        // task has to be watched from its start.
        list().resolve(Net::Mode::Online);
        const auto task = list().getCurrentTask();
        QSignalSpy progress(task.get(), &Task::progress);
        QCOMPARE(task->getDetails(), "Downloading metadata for 2 components");

        QCOMPARE(m_game->waitForComponents(),
                 "Component metadata update task failed while downloading from remote server:\n"
                 "Could not download metadata for b 2. Please change the version or try again later.");
        // A failed download counts as done too, so the progress reaches 2 of 2.
        QCOMPARE(progress, QList<QVariantList>({{0, 2}, {1, 2}, {2, 2}}));
        QVERIFY(list().getComponent("a")->getVersionFile());
        QCOMPARE(m_server->hits("/meta/index.json"), 1);

        list().getComponent("b")->setVersion("1");
        QCOMPARE(m_game->resolve(Net::Mode::Online), "");
        // Still one request: the second resolution uses what the first one loaded for a.
        QCOMPARE(m_server->hits("/meta/a/1.json"), 1);
    }

    /// The instance was started online once, and is started again without the service.
    void isContentWithCopies_data()
    {
        QTest::addColumn<Net::Mode>("mode");
        QTest::addColumn<bool>("isSilent");
        // What adding b ends with, as there is no copy of it. An empty text skips that step.
        QTest::addColumn<QString>("failure");
        QTest::newRow("offline") << Net::Mode::Offline << false << "Some component metadata load tasks failed.";
        const QString failure = "Component metadata update task failed while downloading from remote server:\n"
                                "Could not download metadata for b 1. Please change the version or try again later.";
        QTest::newRow("service gone") << Net::Mode::Online << false << failure;
        QTest::newRow("service silent") << Net::Mode::Online << true << QString();
    }

    void isContentWithCopies()
    {
        QFETCH(Net::Mode, mode);
        QFETCH(bool, isSilent);
        QFETCH(QString, failure);
        m_tree.add("a", "1");
        serve();
        add("a", "1");
        QCOMPARE(m_game->resolve(Net::Mode::Online), "");

        // Shortens the wait for the silent service to 50 ms. The old value comes back even when a
        // comparison returns early.
        const QScopedValueRollback timeout(Meta::BaseEntityLoadTask::s_timeout, std::chrono::milliseconds(50));
        if (isSilent)
            m_server->on("/meta/index.json", Answer::never());
        else
            m_server.reset();
        m_game->reopen();
        // The second launch shows that the first one, which could not refresh the copies, has not
        // spoilt them.
        for (int launch = 0; launch < 2; ++launch) {
            QVERIFY(list().reload(mode).success);
            QCOMPARE(m_game->waitForComponents(), "");
            QVERIFY(list().getComponent("a")->getVersionFile());
        }
        if (failure.isEmpty())
            return;
        add("b", "1");
        QCOMPARE(m_game->resolve(mode), failure);
    }

    void endsAtOnceWhenAborted()
    {
        m_tree.add("a", "1");
        serve();
        // The index is answered but the file of a is not, so the task hangs at a known point and
        // the abort meets a request under way.
        m_server->on("/meta/a/1.json", Answer::never());
        add("a", "1");
        list().resolve(Net::Mode::Online);
        QTRY_COMPARE(m_server->hits("/meta/a/1.json"), 1);

        const auto task = list().getCurrentTask();
        QVERIFY(task->abort());
        QVERIFY(task->wasAborted() && !list().getCurrentTask());
        QCOMPARE(list().lastFailure(), "Aborted");
        list().resolve(Net::Mode::Online);
        m_game->reopen(); // destroys the instance while its components are loading
    }

    void loadsWhatTheListHoldsInTheEnd()
    {
        m_tree.add("a", "1");
        m_tree.add("b", "1");
        m_tree.add("b", "2");
        serve();
        const auto removed = add("a", "1");
        const auto changed = add("b", "1");
        list().resolve(Net::Mode::Online);
        // This removal and the new version come after the resolution has started with a 1 and b 1.
        // What counts is the list at the end: a must not be loaded any more, and b must be loaded
        // as version 2.
        list().remove(0);
        changed->setVersion("2");
        QCOMPARE(m_game->waitForComponents(), "");
        QVERIFY(!removed->isLoaded());
        QVERIFY(changed->isLoaded());
        QCOMPARE(changed->getVersion(), "2");
    }

    void changesWhatIsLinkedToAnImportantComponent()
    {
        // Game 2 requires another lib, suggests another tool and no longer needs relic, so the
        // change must bring lib and tool to 2 and drop relic.
        m_tree.add("game", "1", needs({"lib == 1", "tool", "relic"}));
        m_tree.add("game", "2", needs({"lib == 2", "tool ~ 2"}));
        for (const char* version : {"1", "2"}) {
            m_tree.add("lib", version);
            m_tree.add("tool", version);
            m_tree.add("loader", version + QString(".0"), needs({QString("game == ") + version}));
        }
        // Both 2.0 and 2.1 fit game 2, and the higher one must win.
        m_tree.add("loader", "2.1", needs({"game == 2"}));
        m_tree.add("relic", "1");
        // This need names no version of game, so it does not tell that stuck fits game 2. The
        // component stays at 1 with a problem, but the resolution does not fail.
        m_tree.add("stuck", "1", needs({"game"}));
        serve();
        add("lib", "1", true);
        add("tool", "1");
        add("relic", "1");
        add("game", "1")->setImportant(true);
        add("loader", "1.0");
        add("stuck", "1");
        QCOMPARE(m_game->resolve(Net::Mode::Online), "");

        QVERIFY(list().setComponentVersion("game", "2", true));
        QCOMPARE(m_game->waitForComponents(), "");
        QStringList result;
        for (const ComponentPtr& component : list().components())
            result.append(component->getID() + ' ' + component->getVersion());
        QCOMPARE(result, QStringList({"lib 2", "tool 2", "game 2", "loader 2.1", "stuck 1"}));
        QCOMPARE(list().getComponent("stuck")->getProblems().first().description,
                 "No compatible version of stuck found for game 2");
    }

    /// A change that could not be completed is completed by the next resolution, unless the player reverts it.
    void finishesAChangeLater()
    {
        m_tree.add("game", "1", needs({"relic"}));
        m_tree.add("relic", "1");
        // version[0] is the first character, so loader 1.1 needs game 1. That leaves two loaders
        // for game 1, and one each for 2 and 3.
        for (const char* version : {"1", "1.1", "2", "3"})
            m_tree.add("loader", version, needs({QString("game == ") + version[0]}));
        m_tree.add("game", "2");
        m_tree.add("game", "3");
        serve();
        add("game", "1");
        add("relic", "1");
        add("loader", "1");
        QCOMPARE(m_game->resolve(Net::Mode::Online), "");

        // The list takes the new version although its metadata cannot be loaded, which leaves the
        // change half done.
        const auto failToChange = [this](const QString& version) {
            m_server->on("/meta/game/" + version.toLatin1() + ".json", Answer(500));
            QVERIFY(list().setComponentVersion("game", version, true));
            QVERIFY(m_game->waitForComponents().contains("game " + version));
            QCOMPARE(list().getComponentVersion("game"), version);
        };
        failToChange("2");
        // Back at the version where the change began, loader fits as it is, so it stays at 1 and
        // is not raised to 1.1.
        QVERIFY(list().setComponentVersion("game", "1", true));
        QCOMPARE(m_game->waitForComponents(), "");
        QCOMPARE(list().getComponentVersion("loader"), "1");
        QCOMPARE(list().getComponent("relic")->getProblemSeverity(), ProblemSeverity::None);

        failToChange("2");
        // Loader 2 does not fit game 1, so this time the way back has to choose a version, and
        // takes the highest that fits, 1.1.
        QVERIFY(list().setComponentVersion("loader", "2"));
        QVERIFY(list().setComponentVersion("game", "1", true));
        QCOMPARE(m_game->waitForComponents(), "");
        QCOMPARE(list().getComponentVersion("loader"), "1.1");

        // Two changes in a row, neither of them completed. It was game 1 that needed relic, so the
        // start of the change must be remembered across both and across the reopening, or relic
        // would stay.
        failToChange("2");
        failToChange("3");
        serve();
        m_game->reopen();
        QVERIFY(list().reload(Net::Mode::Online).success);
        QCOMPARE(m_game->waitForComponents(), "");
        QCOMPARE(list().getComponentVersion("loader"), "3");
        QVERIFY(!list().getComponent("relic"));
        const QByteArray saved = FS::read(list().componentsFilePath()); // saved at once, like the removal
        // Neither the mark of an open change nor a version "1" may be left in the saved list, as
        // game and loader are at 3 and relic is gone.
        QVERIFY2(!saved.contains("changedFrom") && !saved.contains("\"1\""), saved);
    }

    /// The service offers no list of the loader's versions until the end. Meanwhile the player makes another change.
    void letsALoaderFollowLater_data()
    {
        // The path below "/meta/" that is answered with the status of the row.
        QTest::addColumn<QByteArray>("refused");
        QTest::addColumn<int>("status");
        QTest::addColumn<QString>("changed"); // the player's other change
        QTest::addColumn<QString>("result");

        const QByteArray list = "loader/index.json";
        // An error 500 may pass, so the change of the loader stays open and ends at 2.1. The
        // player's lib 3 is kept, although game 2 suggests lib 2.
        QTest::newRow("no list") << list << 500 << "lib 3"
                                 << "game 2, lib 3, loader 2.1";
        // Here the loader's list is not refused, but the index at hand is the copy from before
        // loader 2 was published.
        QTest::newRow("an old list") << QByteArray("index.json") << 500 << "lib 3"
                                     << "game 2, lib 3, loader 2.1";
        // A 404 says that there is no such list, so loader stays at 1 and the conflict remains to
        // the end.
        QTest::newRow("there is none") << list << 404 << "lib 3"
                                       << "game 2, lib 3, loader 1";
        // The player's choice is kept, although 2.1 would fit game 2 as well.
        QTest::newRow("chosen by the player") << list << 500 << "loader 2"
                                              << "game 2, lib 2, loader 2";
        QTest::newRow("taken back") << list << 500 << "game 1"
                                    << "game 1, lib 1, loader 1";
    }

    void letsALoaderFollowLater()
    {
        QFETCH(QByteArray, refused);
        QFETCH(int, status);
        QFETCH(QString, changed);
        QFETCH(QString, result);
        for (const QString version : {"1", "2", "3"}) {
            m_tree.add("game", version, needs({"lib ~ " + version}));
            m_tree.add("lib", version);
        }
        m_tree.add("loader", "1", needs({"game == 1"}));
        m_tree.add("loader", "1.1", needs({"game == 1"}));
        serve();
        add("game", "1");
        add("lib", "1");
        add("loader", "1");
        QCOMPARE(m_game->resolve(Net::Mode::Online), "");

        // The first run has fetched its metadata before loader 2 and 2.1 are published, so its
        // copies do not know them.
        m_game->reopen();
        m_tree.add("loader", "2", needs({"game == 2"}));
        m_tree.add("loader", "2.1", needs({"game == 2"}));
        serve();
        // Has to come after serve(), which would put the real answer back.
        m_server->on("/meta/" + refused, Answer(status));
        QVERIFY(list().reload(Net::Mode::Online).success);
        QCOMPARE(m_game->waitForComponents(), "");
        QVERIFY(list().setComponentVersion("game", "2", true));
        const QString failure = m_game->waitForComponents();
        QVERIFY2(failure.contains(status == 404 ? "conflicting dependencies" : "metadata for loader 1"),
                 qUtf8Printable(failure));
        QCOMPARE(list().getComponentVersion("lib"), "2");

        m_game->reopen();
        QVERIFY(list().reload(Net::Mode::Online).success);
        // The same failure after reopening shows that the open change was saved with the list.
        QCOMPARE(m_game->waitForComponents(), failure);
        const QStringList choice = changed.split(' ');
        QVERIFY(list().setComponentVersion(choice[0], choice[1], choice[0] == "game"));
        // How this ends depends on the row, so it is not compared here. The list and the failure
        // are compared after the service has recovered.
        m_game->resolve(Net::Mode::Online);

        serve();
        m_game->reopen();
        QVERIFY(list().reload(Net::Mode::Online).success);
        QCOMPARE(m_game->waitForComponents(), status == 404 ? failure : QString());
        QStringList versions;
        for (const ComponentPtr& component : list().components())
            versions << component->getID() + ' ' + component->getVersion();
        QCOMPARE(versions.join(", "), result);
    }

    /// The service may publish a missing list a moment later.
    void asksAgainForAMissingList()
    {
        for (const QString version : {"1", "2", "3"}) {
            m_tree.add("game", version);
            m_tree.add("loader", version, needs({"game == " + version}));
        }
        serve();
        add("game", "1");
        add("loader", "1");
        QCOMPARE(m_game->resolve(Net::Mode::Online), "");

        m_game->reopen();
        QVERIFY(QFile::remove("meta/loader/index.json"));
        m_server->on("/meta/loader/index.json", Answer(404));
        QVERIFY(list().reload(Net::Mode::Online).success);
        // Game 1 and loader 1 fit each other, so the missing list does no harm yet.
        QCOMPARE(m_game->waitForComponents(), "");
        QVERIFY(list().setComponentVersion("game", "2", true));
        QCOMPARE(m_game->waitForComponents(), "Instance has conflicting dependencies.");

        serve();
        // The instance is not reopened in between, so this fails if the 404 is taken as the last
        // word on the list.
        QVERIFY(list().setComponentVersion("game", "3", true));
        QCOMPARE(m_game->waitForComponents(), "");
        QCOMPARE(list().getComponentVersion("loader"), "3");
    }
};

QTEST_MAIN(tst_ComponentUpdateTask)
#include "tst_ComponentUpdateTask.moc"
