// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/AddedComponents.h"

#include "core/FileSystem.h"
#include "kit/FileListing.h"
#include "kit/HttpServer.h"
#include "kit/JsonText.h"
#include "kit/MetadataTree.h"
#include "kit/TestGame.h"
#include "meta/VersionList.h"

#include <QTest>

namespace {

const QString forge = "net.minecraftforge";
const QString fabric = "net.fabricmc.fabric-loader";

/// The components as text, such as "net.minecraft 2; mine 1 off".
QString contentsOf(const PackProfile& list)
{
    // A component without a version leaves two spaces before " off"; simplified() reduces them to
    // one, as in "mine (jar mod) off".
    QStringList components;
    for (const ComponentPtr& component : list.components())
        components += (component->getName() + ' ' + component->getVersion() + (component->isEnabled() ? "" : " off"))
                          .simplified();
    return components.join("; ");
}

} // namespace

/// Tests updates of a modpack after the player has added components.
class tst_AddedComponents : public QObject
{
    Q_OBJECT

private slots:
    // Prepares two instances: the old one with version 1 of the game, and an empty one in the
    // staging folder that stands for the next version of the pack.
    void init()
    {
        m_game = std::make_unique<TestGame>("old");
        m_game->components().setComponentVersion("net.minecraft", "1", true);

        const QString staging = m_game->path("staging");
        QDir().mkpath(staging);
        auto settings = std::make_unique<INISettingsObject>(staging + "/instance.cfg");
        m_next = std::make_unique<MinecraftInstance>(m_game->services().settings(), std::move(settings), staging);
        next().buildingFromScratch();
    }

    // The next instance was built with the settings of the game's services, so it has to go before
    // the game.
    void cleanup()
    {
        m_next.reset();
        m_game.reset();
    }

    void keepsWhatThePlayerHasAdded()
    {
        makeFiles("jars", {"a.jar", "b.jar", "gone.jar", "new.jar", "mine.jar", "agent.jar"});
        PackProfile& old = m_game->components();
        old.setComponentVersion(forge, "1");
        // The same jar is given twice on purpose: the first "a" will count as the pack's and the
        // second as the player's.
        QVERIFY(old.installJarMods({"jars/a.jar", "jars/gone.jar", "jars/b.jar", "jars/mine.jar", "jars/a.jar"}));
        QVERIFY(old.installEmpty("first", "First"));
        QVERIFY(old.installAgents({"jars/agent.jar"}));
        // "First" is installed at row 7, after the game, the loader and five jar mods. Seven
        // moves, each starting where the last one ended, bring it to row 0.
        for (int row = 7; row > 0; --row)
            old.move(row, PackProfile::MoveUp);
        old.move(6, PackProfile::MoveUp); // moves "mine" before "b"
        // After the moves, row 5 is "mine" and row 6 is "b": one component of the player and one
        // of the pack, both switched off.
        for (const int row : {5, 6})
            old.getComponent(row)->setEnabled(false);
        old.saveNow();
        QCOMPARE(contentsOf(old), "First 1; net.minecraft 1; net.minecraftforge 1; a (jar mod); gone (jar mod); "
                                  "mine (jar mod) off; b (jar mod) off; a (jar mod); agent (agent)");

        next().setComponentVersion("net.minecraft", "2", true);
        next().setComponentVersion(forge, "2");
        QVERIFY(next().installJarMods({"jars/a.jar", "jars/b.jar", "jars/new.jar"}));
        // Names what the old version of the pack had brought: the loader by its ID, the jar mods
        // by their names. Whatever else the old list has counts as added by the player.
        AddedComponents added(m_game->instance(), {{forge}, {"", "a", "b", "gone"}});
        added.addTo(next());
        // "gone" is dropped because the next version no longer has it. "mine" keeps its place
        // between "a" and "b", and "b" stays off although the pack brings it anew. The second "a"
        // survives because the pack had brought just one.
        QCOMPARE(contentsOf(next()), "First 1; net.minecraft 2; net.minecraftforge 2; a (jar mod); mine (jar mod) off; "
                                     "b (jar mod) off; new (jar mod); a (jar mod); agent (agent)");
        QCOMPARE(added.skippedComponents(), QStringList());

        // All files are in the staging folder. From the old instance, only files that the pack had brought are removed.
        for (const QString& file : added.obsoleteFiles())
            QVERIFY2(QFile::remove(file), qPrintable(file));
        const QString root = m_game->instance().instanceRoot();
        // Four patches are left, those of "First", "mine", the second "a" and the agent; two of
        // these are jar mods with a jar each, and the agent has one too.
        for (const auto& [folder, count] : {std::pair("patches", 4), {"jarmods", 2}, {"libraries", 1}}) {
            const QStringList left = filesOf(root + '/' + folder);
            QCOMPARE(left.size(), count);
            for (const QString& file : left)
                QCOMPARE(contentOf(m_game->path("staging/") + folder + '/' + file),
                         contentOf(root + '/' + folder + '/' + file));
        }
    }

    // `added` and `next` hold components as "ID version", the latter joined by "; ". `file` holds
    // the fields of a patch file in single quotes; when it is empty, the component comes from the
    // metadata.
    void keepsOnlyWhatFits_data()
    {
        QTest::addColumn<QString>("added");
        QTest::addColumn<QByteArray>("file");
        QTest::addColumn<QString>("next");
        QTest::addColumn<QString>("result");
        QTest::addColumn<bool>("fits");
        const auto fits = [](const char* name, const QString& added, const QByteArray& file, const QString& next,
                             const QString& result) { QTest::newRow(name) << added << file << next << result << true; };
        // Nothing is added in these cases, so the expected result is the next list itself.
        const auto isLeftOut = [](const char* name, const QString& added, const QByteArray& file, const QString& next) {
            QTest::newRow(name) << added << file << next << next << false;
        };
        const QString game = "net.minecraft ";
        fits("loader", forge + " 1", {}, game + "1", game + "1; " + forge + " 1");
        // Version 1 of the loader needs game 1, so version 2, which needs game 2, has to take its
        // place.
        fits("loader for the next game", forge + " 1", {}, game + "2", game + "2; " + forge + " 2");
        // The metadata has loader versions for games 1 and 2, but none for 3.
        isLeftOut("loader not yet for the next game", forge + " 1", {}, game + "3");
        isLeftOut("loader beside another", forge + " 1", {}, game + "1; " + fabric + " 1");
        // Fabric itself names no game; it needs the intermediary, which exists for games 1 and 2.
        // That is why its version 1 is kept here but left out in the next row.
        fits("loader for all games", fabric + " 1", {}, game + "2", game + "2; " + fabric + " 1");
        isLeftOut("loader for all games but the next", fabric + " 1", {}, game + "3");
        // Version 9 is not in the metadata, so the version that fits game 1 replaces it.
        fits("loader of a version that is gone", forge + " 9", {}, game + "1", game + "1; " + forge + " 1");
        isLeftOut("component that is gone", "x 9", {}, game + "1");
        fits("file", "x 1", "{'+traits': ['x']}", game + "2", game + "2; x 1");
        isLeftOut("file for the game", "x 1", "{'requires': [{'uid': 'net.minecraft', 'equals': '1'}]}", game + "2");
        fits("file of the same game", game + "1", "{'+traits': ['x']}", game + "1", game + "1");
        isLeftOut("file of the old game", game + "1", "{'+traits': ['x']}", game + "2");
        isLeftOut("file of the old loader", fabric + " 1", "{'+traits': ['x']}", game + "1; " + fabric + " 2");
        isLeftOut("jar of the old game", "x 1", "{'mainJar': {'name': 'x:x:1'}}", game + "2");
        // The requirements have to be a list, so this patch can't be read.
        isLeftOut("damaged file", "x 1", "{'requires': 1}", game + "1");
    }
    void keepsOnlyWhatFits()
    {
        QFETCH(QString, added);
        QFETCH(QByteArray, file);
        QFETCH(QString, next);
        QFETCH(bool, fits);
        HttpServer server;
        MetadataTree tree;
        // Each version of the loader and of the intermediary is tied to the game version of the
        // same number, which is what the rows about the next game rely on.
        for (const char* version : {"1", "2"}) {
            const QString game = QString("net.minecraft == ") + version;
            tree.add(forge, version, {{"requires", MetadataTree::needs({game})}});
            tree.add("net.fabricmc.intermediary", version, {{"requires", MetadataTree::needs({game})}});
        }
        tree.add("net.minecraft", "1");
        tree.add(fabric, "1", {{"requires", MetadataTree::needs({"net.fabricmc.intermediary"})}});
        m_game->set("MetaURLOverride", tree.serve(server).toString());

        const QString uid = added.section(' ', 0, 0);
        PackProfile& old = m_game->components();
        // The game is already in the list since init(), so it is not set again.
        if (uid != "net.minecraft")
            old.setComponentVersion(uid, added.section(' ', 1));
        const QString path = old.patchFilePathForUid(uid);
        if (file.isEmpty()) {
            // A version ending in 9 is missing from the metadata, so resolving has to report
            // something in these rows and nothing in the others.
            QCOMPARE(m_game->resolve(Net::Mode::Online).isEmpty(), !added.endsWith('9'));
        } else {
            // The fields of the row are put on top of this minimal patch, so a row gives only what
            // matters to it.
            const QJsonObject patch{{"formatVersion", 1}, {"uid", uid}, {"name", uid}, {"version", "1"}};
            makeFiles(m_game->instance().instanceRoot(), {"patches/x"});
            FS::write(path, QJsonDocument(with(patch, jsonObject(file))).toJson());
        }
        old.saveNow();

        for (const QString& component : next.split("; "))
            this->next().setComponentVersion(component.section(' ', 0, 0), component.section(' ', 1));
        // Both conditions hold only in the row "file of the old loader", so only there does Fabric
        // count as brought by the pack.
        AddedComponents components(m_game->instance(), {{fabric == uid && !file.isEmpty() ? fabric : ""}, {}});
        // The lists of versions are loaded first, since addTo() may have to choose another version
        // from them, such as loader 2 for game 2.
        for (const QString& package : components.packages())
            m_game->services().metadataIndex()->get(package)->waitToLoad();
        components.addTo(this->next());
        QTEST(contentsOf(this->next()), "result");
        QCOMPARE(components.skippedComponents().size(), fits ? 0 : 1);
        // Only a patch file that was left out is obsolete in the old instance.
        QCOMPARE(components.obsoleteFiles(), fits || file.isEmpty() ? QStringList() : QStringList(path));
        // The staging folder gets the file in either case. One that does not fit is named
        // ".json.old", so the player's work is not lost.
        if (!file.isEmpty())
            QCOMPARE(contentOf("staging/patches/" + uid + (fits ? ".json" : ".json.old")), contentOf(path));
    }

private:
    // A local variable of a test has the same name, hence the `this->next()` there.
    PackProfile& next() { return *m_next->getPackProfile(); }

    std::unique_ptr<TestGame> m_game;
    std::unique_ptr<MinecraftInstance> m_next;
};

QTEST_GUILESS_MAIN(tst_AddedComponents)
#include "tst_AddedComponents.moc"
