// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileSystem.h"
#include "game/ComponentUpdateTask.h"
#include "kit/FileListing.h"
#include "kit/FullDisk.h"
#include "kit/HttpServer.h"
#include "kit/LogCapture.h"
#include "kit/TestGame.h"
#include "meta/LaunchProfile.h"
#include "meta/Version.h"

#include <QAbstractItemModelTester>
#include <QJsonArray>
#include <QSortFilterProxyModel>
#include <QTest>

using ModPlatform::ModLoaderType;
using ModPlatform::ModLoaderTypes;

// Tests edits of a PackProfile by calling one editing method at a time and comparing the order of
// components, the patch files and the saved component list with what is expected. Qt Test runs
// init() and cleanup() around each test function and each data row, so a test starts from a new
// game. The private helpers give three views of the same state: uids() reads the list in memory,
// savedUids() the file it is saved in, and patchOf() a single patch file. Relative file names work
// because the game's folder is the current directory.
class tst_PackProfileEdits : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        // The game has to exist first, since list() dereferences m_game and the tester needs the
        // model at once.
        m_game = std::make_unique<TestGame>();
        m_game->set("MetaURLOverride", HttpServer::refusingUrl().toString());
        // Checks the model's consistency whenever it signals a change and reports a breach as a
        // test failure, so the tests below check the signals without saying so.
        m_tester = std::make_unique<QAbstractItemModelTester>(&list());
    }
    void cleanup() { m_game.reset(); }

    // Duplicate and empty uids must be dropped quietly, and lookups of something unknown must give
    // null or an empty string.
    void refusesWhatIsThere()
    {
        m_game->add("a");
        m_game->add("a");
        m_game->add("");
        list().insertComponent(0, makeShared<Component>(&list(), "b"));
        // Had the empty uid been accepted, the joined text would be "b a " with a space at the
        // end, and a second "a" would show as well.
        QCOMPARE(uids(), "b a");
        // Inserting "b" at row 0 pushed "a" from row 0 to row 1. Lookup by uid and lookup by row
        // must agree afterwards.
        QCOMPARE(list().getComponent("a"), list().getComponent(1));
        QVERIFY(!list().getComponent("c") && !list().getComponent(2));
        QCOMPARE(list().getComponentVersion("a"), "1");
        QCOMPARE(list().getComponentVersion("c"), "");
    }

    // The row is the one before the move. The last column is the expected order, and where it
    // equals the first, the move must have no effect.
    void moves_data()
    {
        QTest::addColumn<QString>("before");
        QTest::addColumn<int>("row");
        QTest::addColumn<PackProfile::MoveDirection>("direction");
        QTest::addColumn<QString>("after");

        QTest::newRow("up") << "a b c" << 1 << PackProfile::MoveUp << "b a c";
        QTest::newRow("down") << "a b c" << 1 << PackProfile::MoveDown << "a c b";
        QTest::newRow("last down") << "a b c" << 2 << PackProfile::MoveDown << "a b c";
        // Moving the first row up swaps it with the last one and does not rotate the list, which
        // would give "b c d a". The row "last down" shows that there is no such wrap in the other
        // direction.
        QTest::newRow("first up") << "a b c d" << 0 << PackProfile::MoveUp << "d b c a";
        // With two rows the wrapped target is also the direct neighbour, so both kinds of move
        // meet in one case.
        QTest::newRow("first of two up") << "a b" << 0 << PackProfile::MoveUp << "b a";
        QTest::newRow("only one") << "a" << 0 << PackProfile::MoveUp << "a";
        // Two components have rows 0 and 1, so row 2 is the first one out of range.
        QTest::newRow("row that is not there") << "a b" << 2 << PackProfile::MoveUp << "a b";
    }

    // Compares the result in the list itself, in a proxy model that depends on the signals, and in
    // the launch profile.
    void moves()
    {
        QFETCH(QString, before);
        QFETCH(int, row);
        QFETCH(PackProfile::MoveDirection, direction);
        QFETCH(QString, after);
        const QStringList names = before.split(' ');
        for (const QString& name : names)
            m_game->add(name);

        QSortFilterProxyModel view; // sees only changes that are signalled
        view.setSourceModel(&list());
        // Asking for the row count makes the proxy build its mapping now. Built only after the
        // move, it would read the new order directly and hide a missing signal.
        QCOMPARE(view.rowCount(), names.size());
        const auto profile = list().getProfile();
        list().move(row, direction);
        QCOMPARE(uids(), after);
        QStringList shown;
        for (int i = 0; i < view.rowCount(); ++i)
            shown << view.index(i, 0).data().toString();
        QCOMPARE(shown.join(' '), after);
        // The profile must be replaced exactly when the order changed. "up" turns "a b c" into "b
        // a c" and needs a new profile, while "last down" must keep the old one.
        QCOMPARE(list().getProfile() == profile, before == after);
    }

    void installsJarsAndRemovesThem()
    {
        // Both jars have the same file name, and makeFiles() gives each its own relative path as
        // content, so the copies can be told apart later.
        makeFiles(m_game->path(), {"new/My.Mod.jar", "other/My.Mod.jar"});
        const QStringList jars{m_game->path("new/My.Mod.jar"), "other/My.Mod.jar"};
        QVERIFY(list().installJarMods(jars));
        QVERIFY(list().installAgents({jars.first()}));
        QCOMPARE(list().rowCount(), 3);
        // Rows 0 and 1 are the jar mods in the order they were passed, and row 2 is the agent made
        // from the first jar again.
        for (int row = 0; row < 3; ++row) {
            const ComponentPtr component = list().getComponent(row);
            const bool isAgent = row == 2;
            QCOMPARE(component->getName(), isAgent ? "My.Mod (agent)" : "My.Mod (jar mod)");
            const QString prefix = isAgent ? "custom.agent" : "custom.jarmod";
            // The id is generated, so it is cut out of the uid. For "custom.jarmod" the prefix has
            // 13 characters and the id starts at 14, after the dot, which the next comparison
            // checks.
            const QString id = component->getID().mid(prefix.size() + 1);
            QCOMPARE(component->getID(), prefix + '.' + id);
            QCOMPARE(contentOf(folderOf(isAgent) + '/' + id + ".jar"),
                     row == 1 ? "other/My.Mod.jar" : "new/My.Mod.jar");

            const QJsonObject library{{"name", prefix + "s:" + id + ":1"},
                                      {"BWR-filename", id + ".jar"},
                                      {"BWR-displayname", "My.Mod"},
                                      {"BWR-hint", "local"}};
            // Comparing the whole object also catches keys that should not be there. Agents are
            // stored under "+agents", jar mods under "jarMods".
            const QJsonObject patch{{"formatVersion", 1},
                                    {"uid", component->getID()},
                                    {"name", component->getName()},
                                    {isAgent ? "+agents" : "jarMods", QJsonArray{library}}};
            QCOMPARE(patchOf(component->getID()), patch);
        }

        const QString gone = listingOf(folderOf(false)).first(); // as if deleted by the player
        QVERIFY(QFile::remove(folderOf(false) + "/" + gone));
        // Removing row 0 moves the rest up until the list is empty. One jar is already gone, and
        // its component must still be removable. A failed QVERIFY leaves the function, so the loop
        // cannot run forever.
        while (list().rowCount() > 0)
            QVERIFY(list().remove(0));
        QCOMPARE(listingOf(folderOf(false)), QStringList());
        QCOMPARE(listingOf(folderOf(true)).size(), 1); // agents stay
        QCOMPARE(listingOf(patches()), QStringList());
    }

    // The uid and the file name are fixed here, so a second installation replaces the first
    // instead of adding a component.
    void replacesTheGameJarOnlyWithAWholeCopy()
    {
        makeFiles(m_game->path(), {"first.jar", "second.jar"});
        QVERIFY(list().installCustomJar("first.jar"));
        const QString installed = folderOf(true) + "/customjar-1.jar";
        QCOMPARE(contentOf(installed), "first.jar");
        QCOMPARE(uids(), "customjar");
        QCOMPARE(patchOf("customjar")["mainJar"].toObject()["name"], "custom:customjar:1");

        // The source does not exist. The installed jar must survive, so it may not be deleted
        // before the new copy is complete.
        QVERIFY(!list().installCustomJar("missing.jar"));
        QCOMPARE(contentOf(installed), "first.jar");
        // Source and target are the same file, and deleting the target first would destroy the
        // source. Only the content matters here, not the returned value.
        list().installCustomJar(installed);
        QCOMPARE(contentOf(installed), "first.jar");
        QVERIFY(list().installCustomJar("second.jar"));
        QCOMPARE(contentOf(installed), "second.jar");
        // A temporary or backup copy left behind by one of the four calls would show up in this
        // listing.
        QCOMPARE(listingOf(folderOf(true)), QStringList("customjar-1.jar"));
    }

    void installsComponentFiles()
    {
        const auto write = [](const QString& file, const QString& uid) {
            FS::write(file, QJsonDocument(QJsonObject{{"uid", uid}, {"version", "2"}}).toJson());
        };
        write("a.json", "a");
        write("b.json", "b");
        // The uid, not the name of the file, decides where the patch goes. "../evil" would lead
        // from the patches folder to evil.json in the instance's root, which the last check of
        // this test looks for.
        write("evil.json", "../evil");
        write("nameless.json", "");
        QVERIFY(list().installComponents({"a.json"}));
        // The result is false because some files are refused, but the batch goes on: "b.json"
        // comes after them and is still installed. "a" stays in the list only once.
        QVERIFY(!list().installComponents({"a.json", "evil.json", "nameless.json", "missing.json", "b.json"}));
        QCOMPARE(uids(), "a b");
        QCOMPARE(list().getComponentVersion("b"), "2");
        QCOMPARE(FS::read(list().patchFilePathForUid("b")), FS::read("b.json"));

        QVERIFY(list().installEmpty("c", "C"));
        QCOMPARE(patchOf("c"), QJsonObject({{"formatVersion", 1}, {"uid", "c"}, {"name", "C"}, {"version", "1"}}));
        // Has to exist before the call whose message it should record. A backslash separates
        // folders on Windows, and the uid must be refused on other systems too.
        const LogCapture log;
        QVERIFY(!list().installEmpty("..\\evil", "Evil"));
        QVERIFY(log.contains("could not be copied to target"));
        QCOMPARE(uids(), "a b c");
        QCOMPARE(listingOf(patches()), QStringList({"a.json", "b.json", "c.json"}));
        QVERIFY(!QFile::exists(list().instance()->instanceRoot() + "/evil.json"));
    }

    void removesOnlyWhatMayGo()
    {
        m_game->add("important");
        list().getComponent(0)->setImportant(true);
        // A jar mod with natives has no jar that could be deleted.
        const QJsonObject natives{
            {"name", "a:b:1"}, {"BWR-hint", "local"}, {"natives", QJsonObject{{"linux", "x"}, {"osx", "x"}}}};
        m_game->add("natives", {{"jarMods", QJsonArray{natives}}});
        // This uid makes the patch path point at important.json in the instance's root, outside
        // the patches folder. Removing the component must succeed without touching that file.
        m_game->add("../important");
        const QString outside = list().instance()->instanceRoot() + "/important.json";
        FS::write(outside, "{}");
        // Written by hand, so that a refused removal which deletes the patch anyway would be
        // noticed.
        FS::write(list().patchFilePathForUid("important"), "{}");

        QVERIFY(!list().remove("important"));
        QVERIFY(QFile::exists(list().patchFilePathForUid("important")));
        QVERIFY(list().remove("natives"));
        QVERIFY(list().remove("../important"));
        QVERIFY(QFile::exists(outside));
        QVERIFY(!list().remove("missing"));
        QCOMPARE(uids(), "important");
    }

    /// The launcher may be killed at any time, so the list is saved at once.
    void savesTheListTogetherWithOtherFiles()
    {
        makeFiles(m_game->path(), {"mod.jar"});
        QVERIFY(list().installJarMods({"mod.jar"}) && list().installCustomJar("mod.jar") &&
                list().installEmpty("a", "A"));
        // The file is read right after the calls, with no event loop in between, so a save put off
        // by a timer would fail here.
        QCOMPARE(savedUids(), uids());
        QVERIFY(list().remove(0));
        QCOMPARE(savedUids(), "customjar a");
        QVERIFY(list().setComponentVersion("a", "2"));
        QVERIFY(FS::read(list().componentsFilePath()).contains("\"version\": \"2\""));

        const QString patch = list().patchFilePathForUid("customjar");
        {
            // Row 0 is now "customjar". If the shorter list cannot be saved, its patch must stay,
            // or the saved list would name a component whose patch is gone. The block ends the
            // full disk before the next case.
            const FullDisk disk;
            QVERIFY(!list().remove(0));
            QVERIFY(QFile::exists(patch));
        }
        QVERIFY(QFile::remove(patch) && QDir().mkpath(patch + "/kept")); // deleting this folder as a file fails
        // Now the disk has room, but the patch cannot be deleted. The component must then remain
        // both in memory and in the saved list.
        QVERIFY(!list().remove(0));
        QCOMPARE(uids(), "customjar a");
        QCOMPARE(savedUids(), "customjar a");
    }

    void customizesAndReverts()
    {
        const auto version = std::make_shared<Meta::Version>("a", "1");
        version->setData(std::make_shared<VersionFile>());
        // Called for its side effect: the index knows "a" from now on, which reverting row 0 needs
        // later.
        m_game->services().metadataIndex()->get("a");
        const auto component = makeShared<Component>(&list(), "a");
        component->setVersion("1");
        component->setMetaVersion(version);
        list().appendComponent(component);
        m_game->add("b");

        // Row 0 has not been customized yet, so there is nothing to revert.
        QVERIFY(!list().revertToBase(0) && !list().revertToBase(1)); // the index does not know "b"
        QVERIFY(!list().customize(1));
        const auto profile = list().getProfile();
        QVERIFY(list().customize(0));
        // Customizing writes the patch file and also makes the list build a new profile.
        QVERIFY(QFile::exists(component->getFilename()) && list().getProfile() != profile);
        QVERIFY(list().revertToBase(0));
        QVERIFY(!QFile::exists(component->getFilename()));
    }

    void setsVersions()
    {
        HttpServer server;
        // The request for the index stays open, so a task that resolves components is still
        // running when the test looks for it.
        server.on("/index.json", Answer::never());
        m_game->set("MetaURLOverride", server.url("/").toString());

        // The uid is not in the list yet, so this call adds the component. The third argument
        // marks it as important.
        QVERIFY(list().setComponentVersion("a", "1", true));
        QCOMPARE(uids(), "a");
        QCOMPARE(list().getComponent(0)->data().version, "1");
        QVERIFY(list().getComponent(0)->data().important);
        QVERIFY(!list().getCurrentTask()); // nothing changed, so nothing is resolved

        QVERIFY(list().installEmpty("b", "B"));
        QVERIFY(list().setComponentVersion("b", "2"));
        // installEmpty() made "b" custom. Choosing a version drops the patch, so the component
        // follows the metadata again.
        QVERIFY(!list().getComponent(1)->isCustom() && !QFile::exists(list().patchFilePathForUid("b")));
        QCOMPARE(list().getComponentVersion("b"), "2");
        QVERIFY(!list().getCurrentTask());

        // Unlike the call with version "2", this one also turns on the important flag. That starts
        // a task and leaves the matching update action on the component.
        QVERIFY(list().setComponentVersion("b", "3", true));
        QVERIFY(list().getCurrentTask());
        const auto action = list().getComponent(1)->getUpdateAction();
        QVERIFY(std::holds_alternative<UpdateActionImportantChanged>(action));
    }

    void knowsItsModLoaders_data()
    {
        QTest::addColumn<QString>("game");
        QTest::addColumn<QStringList>("loaders"); // disabled loaders begin with "-"
        QTest::addColumn<ModLoaderTypes>("present");
        QTest::addColumn<QList<ModLoaderType>>("supported");

        using namespace ModPlatform;
        const QString neo = "net.neoforged", quilt = "org.quiltmc.quilt-loader", fabric = "net.fabricmc.fabric-loader";
        // Braced lists cannot be streamed into a test row, so the parameter types turn them into
        // flags and lists first.
        const auto row = [](const char* name, const QString& game, const QStringList& loaders, ModLoaderTypes present,
                            const QList<ModLoaderType>& supported) {
            QTest::newRow(name) << game << loaders << present << supported;
        };
        row("none", "1.20.1", {"other"}, {}, {});
        row("disabled", "1.20.1", {'-' + neo}, {}, {});
        // NeoForge counts as able to load Forge mods for 1.20.1 but not for 1.20.2, so the game
        // version changes the result for the same loader.
        row("NeoForge at first", "1.20.1", {neo}, NeoForge, {NeoForge, Forge});
        row("NeoForge later", "1.20.2", {neo}, NeoForge, {NeoForge});
        row("Quilt", "1.18", {quilt}, Quilt, {Quilt, Fabric});
        // Quilt already brings Fabric with it, so an installed Fabric must not appear a second
        // time.
        row("both", "1.18", {quilt, fabric}, Quilt | Fabric, {Quilt, Fabric});
        row("another order", "1.5", {"com.mumfrey.liteloader", "net.minecraftforge"}, LiteLoader | Forge,
            {LiteLoader, Forge});
    }

    void knowsItsModLoaders()
    {
        QFETCH(QString, game);
        QFETCH(QStringList, loaders);
        QFETCH(ModLoaderTypes, present);
        QFETCH(QList<ModLoaderType>, supported);
        m_game->add("net.minecraft", {{"version", game}});
        for (const QString& loader : loaders) {
            // Only a leading "-" is the marker for a disabled loader. The anchor keeps the hyphen
            // inside "org.quiltmc.quilt-loader".
            m_game->add(QString(loader).remove(QRegularExpression("^-")));
            list().components().last()->setEnabled(!loader.startsWith('-'));
        }

        // Without an enabled loader the result is an empty optional, not an empty set of flags.
        // value_or() then lets both cases share one comparison.
        QCOMPARE(list().getModLoaders().has_value(), bool(present));
        QCOMPARE(list().getModLoaders().value_or(ModLoaderTypes()), present);
        QCOMPARE(list().getModLoadersList(), supported);
        // The flags must be the union of the list, so {Quilt, Fabric} becomes Quilt | Fabric.
        ModLoaderTypes all;
        for (const ModLoaderType loader : supported)
            all |= loader;
        QCOMPARE(list().getSupportedModLoaders().has_value(), bool(all));
        QCOMPARE(list().getSupportedModLoaders().value_or(ModLoaderTypes()), all);
    }

private:
    PackProfile& list() { return m_game->components(); }
    QString uids()
    {
        QStringList uids;
        for (const ComponentPtr& component : list().components())
            uids << component->getID();
        return uids.join(' ');
    }
    QString savedUids()
    {
        QStringList uids;
        for (const auto& entry : QJsonDocument::fromJson(FS::read(list().componentsFilePath()))["components"].toArray())
            uids << entry.toObject()["uid"].toString();
        return uids.join(' ');
    }
    QString patches() { return list().instance()->instanceRoot() + "/patches"; }
    // Agents and the custom game jar live in the local library folder, jar mods in a folder of
    // their own.
    QString folderOf(bool isLibrary)
    {
        return isLibrary ? list().instance()->getLocalLibraryPath() : list().instance()->jarModsDir();
    }
    QJsonObject patchOf(const QString& uid)
    {
        return QJsonDocument::fromJson(FS::read(list().patchFilePathForUid(uid))).object();
    }

    std::unique_ptr<TestGame> m_game;
    // Declared after the game, so it is destroyed before the model it watches.
    std::unique_ptr<QAbstractItemModelTester> m_tester;
};

QTEST_GUILESS_MAIN(tst_PackProfileEdits)
#include "tst_PackProfileEdits.moc"
