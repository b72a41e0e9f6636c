// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileSystem.h"
#include "kit/HttpServer.h"
#include "kit/MetadataTree.h"
#include "kit/TestGame.h"
#include "meta/LaunchProfile.h"
#include "meta/Version.h"

#include <QSignalSpy>
#include <QTest>

// Checks one component of an instance through its life: switching it off, choosing a version,
// turning it into a patch file of its own and back, remembering data of its file and reporting
// problems. Components are created directly for the profile of a test game rather than added to
// its list. Their data comes either from a VersionFile made in the test or from a small metadata
// server, through load(). Several tests depend on the difference between the version that is set
// and the file that is loaded, which may lag behind.
class tst_Component : public QObject
{
    Q_OBJECT

private slots:
    // The server offers the component "a" in the versions 1 and 2, named "a 1" and "a 2", so a
    // name tells which version is loaded.
    void init()
    {
        m_game = std::make_unique<TestGame>();
        m_server = std::make_unique<HttpServer>();
        MetadataTree metadata;
        for (const QString version : {"1", "2"})
            metadata.add("a", version, {{"name", "a " + version}});
        m_game->set("MetaURLOverride", metadata.serve(*m_server).toString());
    }
    void cleanup() { m_game.reset(); }

    void onlyWhatNothingNeedsCanBeDisabled()
    {
        Component component(profile(), "a");
        // The result tells whether the state was changed, so the same call fails the second time.
        QVERIFY(component.setEnabled(false));
        QVERIFY(!component.setEnabled(false));
        QVERIFY(!component.isEnabled());

        // Being important overrides the player's choice without erasing it: the component is off
        // again as soon as it is no longer important.
        component.setImportant(true);
        QVERIFY(component.isEnabled() && !component.canBeDisabled() && !component.isRemovable());
        component.setImportant(false);
        QVERIFY(!component.isEnabled());

        Component::Data needed;
        // A component that is there only for others can't be switched off, but it can be removed.
        needed.dependencyOnly = true;
        Component dependency(profile(), "b", needed);
        QVERIFY(!dependency.setEnabled(false));
        QVERIFY(dependency.isEnabled() && dependency.isRemovable());
    }

    void takesAnotherVersionFromMemoryOrLeavesItToTheNextUpdate()
    {
        Component component(profile(), "a");
        component.setVersion("1");
        QCOMPARE(component.getVersion(), "1");
        QCOMPARE(component.getName(), "a"); // nothing is loaded yet
        load(component);
        QCOMPARE(component.getVersion(), "1");
        QCOMPARE(component.getName(), "a 1");

        // Version 2 is now in memory, so setVersion() can take over its data at once.
        m_game->services().metadataIndex()->getLoadedVersion("a", "2");
        component.setVersion("2");
        QCOMPARE(component.getName(), "a 2");
        QVERIFY(component.isLoaded());

        QSignalSpy changes(&component, &Component::dataChanged);
        component.setVersion("2");
        QCOMPARE(changes.size(), 0);
        // Version 3 is not in memory. The new number is stored, but the name still comes from
        // version 2, and the component counts as not loaded until an update.
        component.setVersion("3");
        QVERIFY(changes.size() > 0);
        QCOMPARE(component.getVersion(), "3");
        QCOMPARE(component.getName(), "a 2");
        QVERIFY(!component.isLoaded());
        QCOMPARE(component.getProblems().value(0).description, "Patch is not loaded yet.");
        QCOMPARE(component.getProblemSeverity(), ProblemSeverity::Error);
    }

    void becomesCustomAndReturnsToItsVersion()
    {
        Component component(profile(), "a");
        component.setVersion("1");
        QVERIFY(!component.customize()); // nothing is loaded yet
        load(component);
        // Reverting a component that is not custom has nothing to do and succeeds.
        QVERIFY(component.isCustomizable() && component.revert());

        // Kept to compare the pointer: customizing and reverting must go on with this same object,
        // not a copy.
        const auto file = component.getVersionFile();
        // A file that is already there may be the player's own, so customize() has to refuse
        // instead of overwriting it.
        FS::write(component.getFilename(), "by hand");
        QVERIFY(!component.customize());
        QCOMPARE(FS::read(component.getFilename()), "by hand");
        QVERIFY(QFile::remove(component.getFilename()));
        QVERIFY(component.customize());
        QCOMPARE(component.getVersionFile(), file);
        QVERIFY(component.isCustom() && component.isRevertible() && !component.customize());
        const auto patch = QJsonDocument::fromJson(FS::read(component.getFilename())).object();
        QCOMPARE(patch["name"], "a 1");

        component.setVersion("2"); // revert() will return to this version
        // While the component is custom, its file decides which version is shown.
        QCOMPARE(component.getVersion(), "1");
        QCOMPARE(component.getVersionFile(), file);
        // Back to version 1, which is still in memory, so revert() can load it at once.
        component.setVersion("1");
        QVERIFY(component.revert());
        QVERIFY(!component.isCustom() && component.isLoaded() && !QFile::exists(component.getFilename()));
        QCOMPARE(component.getVersionFile(), file);

        // A patch file that is already gone does not keep the component from being reverted.
        QVERIFY(component.customize() && QFile::remove(component.getFilename()));
        QVERIFY(component.revert());
    }

    /// The component had no version before it was imported with a file.
    void anImportedOneReturnsToTheVersionOfItsFile()
    {
        const auto file = std::make_shared<VersionFile>();
        file->name = "Mine";
        file->version = "2";
        Component component(profile(), "a", file);
        QVERIFY(component.revert());
        // The version had been in the file only; revert() has to store it in the component, or
        // there would be nothing to load.
        QCOMPARE(component.data().version, "2");
        load(component);
        QCOMPARE(component.getName(), "a 2");

        // Without a version in the file, nobody could tell what to return to.
        Component nameless(profile(), "a", std::make_shared<VersionFile>());
        QVERIFY(nameless.isCustom() && !nameless.isRevertible());
    }

    void noPatchFileLeadsOutOfItsFolder()
    {
        // This is where "../x" would lead from the folder of the patches once ".json" is appended.
        const QString outside = profile()->instance()->instanceRoot() + "/x.json";
        FS::write(outside, "{}");
        const auto file = std::make_shared<VersionFile>();
        for (const QString uid : {"../x", "..\\x", ""}) {
            Component component(profile(), uid, file);
            QCOMPARE(component.getFilename(), "");
            // Reverting succeeds, but as there is no file name, nothing may be deleted.
            QVERIFY(component.revert());

            Component loaded(profile(), uid);
            const auto version = std::make_shared<Meta::Version>(uid, "1");
            version->setData(file);
            // This component has its data loaded, so the ID is the only reason left for
            // customize() to refuse.
            loaded.setMetaVersion(version);
            QVERIFY(!loaded.customize());
        }
        QCOMPARE(FS::read(outside), "{}");
    }

    void tellsWhenWhatIsRememberedChanges()
    {
        const auto file = std::make_shared<VersionFile>();
        file->name = "A";
        file->requirements = {{"b", "1", {}}};
        Component component(profile(), "a", file);
        // The first call fills in the remembered data, so that the signals counted below come from
        // later changes.
        component.updateCachedData();
        QCOMPARE(component.data().cachedRequires.size(), 1u);

        QSignalSpy changes(&component, &Component::dataChanged);
        component.updateCachedData();
        QCOMPARE(changes.size(), 0);
        // The component shares this object and sees the change at the next update. Even a
        // different suggestion alone has to be announced.
        file->requirements = {{"b", "1", "2"}};
        component.updateCachedData();
        QCOMPARE(changes.size(), 1);
        QCOMPARE(component.data().cachedRequires.begin()->suggests, "2");

        // Without a file the last known name is kept for display, but the requirements are
        // dropped.
        component.setPatch(nullptr);
        component.updateCachedData();
        QCOMPARE(component.getName(), "A");
        QVERIFY(component.data().cachedRequires.empty());
    }

    void reportsItsOwnProblemsWithThoseOfItsFile()
    {
        const auto file = std::make_shared<VersionFile>();
        file->mainClass = "Main";
        file->addProblem(ProblemSeverity::Warning, "odd");
        Component component(profile(), "a", file);
        QCOMPARE(component.getProblemSeverity(), ProblemSeverity::Warning);
        component.addComponentProblem(ProblemSeverity::Error, "bad");
        component.addComponentProblem(ProblemSeverity::Warning, "strange");
        QCOMPARE(component.getProblemSeverity(), ProblemSeverity::Error);
        // The problems of the file come first, then those of the component, so "bad" has the index
        // 1. The worst of them determines the severity.
        QCOMPARE(component.getProblems().size(), 3);
        QCOMPARE(component.getProblems()[1].description, "bad");
        component.resetComponentProblems();
        QCOMPARE(component.getProblemSeverity(), ProblemSeverity::Warning);

        LaunchProfile launch;
        // A component that is switched off adds nothing to the launch profile, not even its
        // problems.
        component.setEnabled(false);
        component.applyTo(&launch);
        QCOMPARE(launch.getMainClass(), "");
        component.setEnabled(true);
        component.applyTo(&launch);
        QCOMPARE(launch.getMainClass(), "Main");
        QCOMPARE(launch.getProblemSeverity(), ProblemSeverity::Warning);
        // A component without data can't be applied, so it leaves an error in the profile instead
        // of being passed over silently.
        Component(profile(), "not loaded").applyTo(&launch);
        QCOMPARE(launch.getProblemSeverity(), ProblemSeverity::Error);
    }

    void loadersExcludeEachOther()
    {
        auto loaders = Component::KNOWN_MODLOADERS.keys();
        QVERIFY(loaders.removeOne("com.mumfrey.liteloader")); // works with all other loaders
        QVERIFY(Component(profile(), "com.mumfrey.liteloader").knownConflictingComponents().isEmpty());
        QCOMPARE(loaders.size(), 4);
        for (const QString& loader : std::as_const(loaders)) {
            // The conflicts of a loader plus the loader itself must give all four. One that listed
            // itself would appear twice and fail; sorting makes the order match that of the keys.
            QStringList all = Component(profile(), loader).knownConflictingComponents() << loader;
            all.sort();
            QCOMPARE(all, loaders);
        }
    }

private:
    PackProfile* profile() { return &m_game->components(); }
    // Brings the version into memory first, because the component only takes what is already
    // loaded. A failed check here returns from this function alone, so the calling test runs on
    // but is still marked as failed.
    void load(Component& component)
    {
        m_game->services().metadataIndex()->getLoadedVersion(component.getID(), component.data().version);
        QVERIFY(component.useVersionIfLoaded());
        component.updateCachedData();
    }

    // Declared before the game, so it is destroyed after it.
    std::unique_ptr<HttpServer> m_server;
    std::unique_ptr<TestGame> m_game;
};

QTEST_GUILESS_MAIN(tst_Component)
#include "tst_Component.moc"
