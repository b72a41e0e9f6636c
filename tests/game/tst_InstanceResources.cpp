// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileSystem.h"
#include "game/ScanModFolders.h"
#include "kit/TestGame.h"
#include "resources/ModFolderModel.h"
#include "resources/PackFolderModels.h"
#include "resources/WorldList.h"
#include "tasks/RunToEnd.h"

#include <QPointer>
#include <QTest>

// Checks the lists of mods, packs and worlds that an instance hands out, and the launch step that
// scans the mod folders. The tests write files into the folders of a fresh TestGame, let a model
// or a ScanModFolders step read them, and then look at the models or at the description built from
// them. Scans end later, through the event loop, so the tests wait for a signal or run a launch to
// its end before they compare.
class tst_InstanceResources : public QObject
{
    Q_OBJECT

private slots:
    void init() { m_game = std::make_unique<TestGame>(); }
    void cleanup() { m_game.reset(); }

    void keepsOneListForEachFolder()
    {
        MinecraftInstance& instance = m_game->instance();
        const QList<ResourceFolderModel*> lists = instance.resourceLists();
        // Asking twice must give the same pointers, as pages and launches share these models.
        QCOMPARE(lists, instance.resourceLists());
        QStringList folders;
        for (const ResourceFolderModel* list : lists)
            folders << (list ? list->dir().dirName() : "none");
        // The last entry is null because data packs for all worlds are off until the player
        // enables them.
        QCOMPARE(folders,
                 QStringList({"mods", "coremods", "nilmods", "resourcepacks", "texturepacks", "shaderpacks", "none"}));
        QVERIFY(!lists.at(2)->dir().exists()); // not created, as few games have such mods
        QVERIFY(lists.at(3)->dir().exists());
        QCOMPARE(instance.worldList()->dir().dirName(), "saves");
    }

    void usesRecordsUnlessThePlayerWantsNone()
    {
        for (const bool isWanted : {true, false}) {
            m_game->set("ModMetadataDisabled", !isWanted);
            // The instance is opened again so that its mod list is made under the new setting.
            m_game->reopen();
            ModFolderModel& mods = *m_game->instance().loaderModList();
            FS::write(mods.dir().filePath("a.jar"), "x");
            FS::write(mods.indexDir().filePath("a.pw.toml"), "name = 'A'\nfilename = 'a.jar'\n[download]\n"
                                                             "[update.modrinth]\nmod-id = '1'\nversion = '2'\n");
            // The spy must exist before update() is called, or it could miss the signal and wait
            // in vain.
            QSignalSpy updates(&mods, &ModFolderModel::updateFinished);
            mods.update();
            QVERIFY(updates.wait());
            // The record lies on the disk in both rounds, so without metadata the mod shows that
            // the record was ignored.
            QCOMPARE(mods.find("a.jar")->metadata() != nullptr, isWanted);
        }
    }

    void followsTheFolderOfTheDataPacks()
    {
        MinecraftInstance& instance = m_game->instance();
        QVERIFY(!instance.dataPackList());
        instance.settings()->set("GlobalDataPacksEnabled", true);
        const QPointer<DataPackFolderModel> first = instance.dataPackList();
        QCOMPARE(first->dir().path(), m_game->path("instances/test/minecraft/datapacks"));

        instance.settings()->set("GlobalDataPacksPath", "shared");
        QVERIFY(first); // a page may still show the first list
        QCOMPARE(instance.dataPackList()->dir().path(), m_game->path("instances/test/minecraft/shared"));
        // The replaced list is deleted only once the event loop runs. The QPointer turns null at
        // that moment.
        QTRY_VERIFY(!first);
        instance.settings()->set("GlobalDataPacksEnabled", false);
        QVERIFY(!instance.dataPackList());
    }

    void namesTheModsOfALaunch()
    {
        MinecraftInstance& instance = m_game->instance();
        m_game->add("net.minecraft");
        QVERIFY(!instance.verboseDescription(nullptr, nullptr).contains("Mods:"));
        // One entry for each kind of line: enabled, enabled with a capital letter, disabled, and a
        // folder. The capital A must come before b, so the sorting ignores case.
        for (const char* file : {"mods/b.jar", "mods/A.jar", "mods/c.jar.disabled", "mods/folder/file"})
            FS::write(FS::PathCombine(instance.gameRoot(), file), "x");
        FS::write(FS::PathCombine(instance.coreModsDir(), "core.jar"), "x");

        const auto launch = LaunchTask::create(&instance);
        launch->appendStep(makeShared<ScanModFolders>(launch.get()));
        runToEnd(*launch);
        QVERIFY(launch->wasSuccessful());
        const QStringList lines = instance.verboseDescription(nullptr, nullptr);
        const QStringList expected = {
            "Mods:",      "  [✔] A",    "  [✔] b", "  [✘] c.jar (disabled)", "  [🖿] folder (folder)", "",
            "Core Mods:", "  [✔] core", ""};
        QCOMPARE(lines.mid(lines.indexOf("Mods:"), expected.size()), expected);

        ModFolderModel& cores = *instance.coreModList();
        // The only core mod goes, and with it the heading, since an empty list gets no section.
        QVERIFY(cores.deleteResources({cores.index(0)}));
        QVERIFY(!instance.verboseDescription(nullptr, nullptr).contains("Core Mods:"));
    }

    void waitsOnlyForItsOwnScans()
    {
        MinecraftInstance& instance = m_game->instance();
        const auto start = [&instance] {
            auto launch = LaunchTask::create(&instance);
            launch->appendStep(makeShared<ScanModFolders>(launch.get()));
            launch->start();
            return launch;
        };
        const auto first = start();
        QVERIFY(first->isRunning());
        // The second launch has to succeed within start(), with no turn of the event loop, while
        // the first still waits for its scan. The first then ends by itself.
        QVERIFY(start()->wasSuccessful());
        QTRY_VERIFY(first->wasSuccessful());
    }

private:
    std::unique_ptr<TestGame> m_game;
};

QTEST_MAIN(tst_InstanceResources)
#include "tst_InstanceResources.moc"
