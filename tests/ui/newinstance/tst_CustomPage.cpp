// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/newinstance/CustomPage.h"

#include "NewInstanceServices.h"
#include "kit/FileListing.h"
#include "kit/Widgets.h"
#include "ui/common/VersionSelectWidget.h"

#include <QCheckBox>
#include <QRadioButton>
#include <QTest>

// Drives the page for a plain game instance through the real dialog. init() fills a metadata tree
// with game and loader versions; a test may add more, but before open(), which lets the dialog
// load them. After that the helpers click, type and select in the widgets, and the checks read the
// lists, the OK button, the suggested name or the pack file of the created instance. Loading runs
// in the event loop, so the first look at new data waits with QTRY, while a plain QCOMPARE states
// that a change must take effect at once.
class tst_CustomPage : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        // Qt Test calls init() before each data row too, so no clicks, request counts or extra
        // versions carry over from one row to the next.
        m_launcher = std::make_unique<NewInstanceServices>();
        MetadataTree& tree = m_launcher->m_tree;
        for (const char* release : {"1.12.2", "1.20.1"})
            tree.add("net.minecraft", release);
        // The shared early release time keeps these four behind the releases: the tests count on
        // 1.20.1 being selected when the dialog opens.
        for (const auto& [version, type] :
             {std::pair("b1.7", "old_beta"), {"a1.2", "old_alpha"}, {"24w14a", "snapshot"}, {"1.19_exp", "experiment"}})
            tree.add("net.minecraft", version, {{"type", type}, {"releaseTime", "2011-01-01T00:00:00+00:00"}});
        // Forge gets one version for each of the two releases, so switching the game has to change
        // its list. NeoForge gets two versions for one game, which shows which of them is picked
        // by default.
        addLoader("net.neoforged", {"47.1", "47.2"}, "1.20.1");
        addLoader("net.minecraftforge", {"14.23"}, "1.12.2");
        addLoader("net.minecraftforge", {"47.3"}, "1.20.1");
        // Added without "requires", so the metadata itself ties neither version to a game.
        for (const char* version : {"0.15", "0.16"})
            tree.add("net.fabricmc.fabric-loader", version);
    }
    // Without this reset the assignment in init() would build the next launcher while the old one
    // is still alive.
    void cleanup() { m_launcher.reset(); }

    void createsWhatIsChosen_data()
    {
        QTest::addColumn<QString>("game");
        QTest::addColumn<QStringList>("loaders"); ///< clicked in this order
        QTest::addColumn<QString>("components");
        const auto row = [](const char* name, const QString& version, const QStringList& loaders,
                            const QString& components) { QTest::newRow(name) << version << loaders << components; };
        row("game", "1.20.1", {}, "net.minecraft 1.20.1");
        // Both 47.1 and 47.2 fit the game; the expected 47.2 shows that the newer one is taken
        // without the player selecting it.
        row("loader", "1.20.1", {"neoForge"}, "net.minecraft 1.20.1, net.neoforged 47.2");
        // The last click wins: the components must hold no trace of forge.
        row("another after it", "1.20.1", {"forge", "neoForge"}, "net.minecraft 1.20.1, net.neoforged 47.2");
        row("none after it", "1.20.1", {"forge", "none"}, "net.minecraft 1.20.1");
        row("older game", "1.12.2", {"forge"}, "net.minecraft 1.12.2, net.minecraftforge 14.23");
        row("loader of many games", "1.20.1", {"fabric"}, "net.minecraft 1.20.1, net.fabricmc.fabric-loader 0.16");
    }
    void createsWhatIsChosen()
    {
        QFETCH(QString, game);
        QFETCH(QStringList, loaders);
        open();
        select(games(), game);
        for (const QString& loader : loaders) {
            choose(loader);
            // Lets an earlier loader finish loading and be selected, so that the next click has
            // something to replace. The comparison is by value, so a row that names one loader
            // twice would skip the wait. With an empty list the loop body does not run, and last()
            // is not called on it.
            if (loader != loaders.last())
                QTRY_VERIFY(m_launcher->ok().isEnabled());
        }
        QTRY_VERIFY(m_launcher->ok().isEnabled());
        // The name stays that of the game even when a loader is chosen, and it is also the folder
        // name used for the path below.
        QCOMPARE(m_launcher->suggestedName(), game);
        QCOMPARE(m_launcher->createInstance(), "");
        QStringList components;
        // If the text is no valid JSON, the array comes out empty and the comparison at the end
        // fails with an empty string instead of crashing.
        const auto pack = QJsonDocument::fromJson(contentOf("instances/" + game + "/bwr-pack.json").toUtf8());
        for (const QJsonValue component : pack["components"].toArray())
            components += component["uid"].toString() + ' ' + component["version"].toString();
        QTEST(components.join(", "), "components");
    }

    void waitsForTheLoaderThatIsChosen()
    {
        open();
        // Has to be set before the click that sends the request. As no answer comes, the page
        // stays in the middle of loading for the checks that follow.
        m_launcher->m_server.on("/meta/org.quiltmc.quilt-loader/index.json", Answer::never());
        choose("quilt");
        QTRY_COMPARE(m_launcher->m_server.hits("/meta/org.quiltmc.quilt-loader/index.json"), 1);
        QVERIFY(!m_launcher->ok().isEnabled()); // otherwise the instance would have no loader
        QCOMPARE(loaders().view()->currentEmptyString(), "Loading versions...");
        QCOMPARE(m_launcher->suggestedName(), "1.20.1");
        // Needs no wait: going back to no loader must enable OK although the request is still
        // open.
        choose("none");
        QVERIFY(m_launcher->ok().isEnabled());
    }

    void offersTheLoadersOfTheGame()
    {
        open();
        QCOMPARE(loaders().view()->currentEmptyString(), "No mod loader is selected.");
        m_launcher->find<QPushButton>("loaderRefreshBtn").click(); // has nothing to load
        choose("forge");
        // Version 14.23 is missing because it requires 1.12.2.
        QTRY_COMPARE(shown(loaders()), QStringList("47.3"));
        auto& search = *loaders().findChild<QLineEdit*>();
        QTest::keyClicks(&search, "48");
        QTRY_COMPARE(loaders().view()->currentEmptyString(), "No version matches the search."); // shown after loading
        QVERIFY(!m_launcher->ok().isEnabled());
        // The new game must also empty the loader search: with "48" still in it, 14.23 would be
        // filtered out. Forge is already loaded, so the list is compared without waiting.
        select(games(), "1.12.2");
        QCOMPARE(shown(loaders()), QStringList("14.23"));
        // selectedVersion() may be null; the fallback turns that into a failed comparison instead
        // of a crash.
        QCOMPARE(loaders().selectedVersion() ? loaders().selectedVersion()->descriptor() : "", "14.23");
        QCOMPARE(search.text(), "");

        choose("fabric");
        const QString none = "No versions are currently available for Minecraft 1.12.2";
        QTRY_COMPARE(loaders().view()->currentEmptyString(), none);
        QVERIFY(shown(loaders()).isEmpty());
        QVERIFY(!m_launcher->ok().isEnabled());

        search.clear();
        // The "x" takes the selected 1.12.2 out of the list. With no game left, the loader list
        // has to say so instead of keeping its message about 1.12.2.
        QTest::keyClicks(games().findChild<QLineEdit*>(), "x");
        QCOMPARE(loaders().view()->currentEmptyString(), "No Minecraft version is selected.");
        QVERIFY(!m_launcher->ok().isEnabled());
    }

    void fabricFitsGamesFromOneOn_data()
    {
        QTest::addColumn<bool>("fits");
        QTest::newRow("1.13.2") << false;
        // A pre-release of 1.14 counts as older than 1.14, so comparing just the leading "1.14"
        // would give the wrong answer.
        QTest::newRow("1.14 Pre-Release 5") << false;
        QTest::newRow("1.14") << true;
        QTest::newRow("18w43b") << true;
    }
    void fabricFitsGamesFromOneOn()
    {
        QFETCH(bool, fits);
        // The row name doubles as the game version, so a new row needs no column for it.
        const QString game = QTest::currentDataTag();
        m_launcher->m_tree.add("net.minecraft", game);
        // Version 0.1 requires exactly the chosen game and still must not be offered: a fitting
        // game shows 0.16 and 0.15, any other row an empty list.
        addLoader("net.fabricmc.fabric-loader", {"0.1"}, game); // only this version requires a version of the game
        open();
        QCOMPARE(m_launcher->suggestedName(), game);
        choose("fabric");
        QTRY_COMPARE(shown(loaders()), fits ? QStringList({"0.16", "0.15"}) : QStringList());
        QTRY_COMPARE(m_launcher->ok().isEnabled(), fits);
    }

    void filtersTheTypes_data()
    {
        QTest::addColumn<QStringList>("boxes");
        QTest::addColumn<QStringList>("versions");
        QTest::newRow("releases") << QStringList{"release"} << QStringList{"1.12.2", "1.20.1"};
        QTest::newRow("alphas") << QStringList{"alpha"} << QStringList{"a1.2"};
        QTest::newRow("two") << QStringList{"snapshot", "beta"} << QStringList{"24w14a", "b1.7"};
        QTest::newRow("experiments") << QStringList{"experiments"} << QStringList{"1.19_exp"};
        // With no box ticked nothing is filtered, so all six versions of init() are expected.
        QTest::newRow("none") << QStringList() << QStringList{"1.12.2", "1.19_exp", "1.20.1", "24w14a", "a1.2", "b1.7"};
    }
    void filtersTheTypes()
    {
        QFETCH(QStringList, boxes);
        open();
        // Sets all five boxes, ticked or not, so the result does not depend on which are ticked at
        // the start.
        for (const char* type : {"release", "snapshot", "beta", "alpha", "experiments"})
            m_launcher->find<QCheckBox>(qPrintable(QString(type) + "Filter")).setChecked(boxes.contains(type));
        QStringList versions = shown(games());
        // Sorted as text, digits before letters, so the expected lists do not depend on the order
        // of the page.
        versions.sort();
        QTEST(versions, "versions");
    }

    void keepsTheLoaderVersionWhenTheGamesAreLoadedAgain()
    {
        open();
        choose("neoForge");
        // The default choice has to be made first; otherwise it could come after the selection of
        // 47.1 and replace it.
        QTRY_COMPARE(loaders().selectedVersion() ? loaders().selectedVersion()->descriptor() : "", "47.2");
        select(loaders(), "47.1");
        // Created before the click so that the signal cannot be missed.
        QSignalSpy loadFinished(&games(), &VersionSelectWidget::loadFinished);
        m_launcher->find<QPushButton>("refreshBtn").click();
        QVERIFY(loadFinished.wait());
        // 47.1 is not the default, so a page that simply chose again after loading would end up
        // with 47.2 and fail here.
        QCOMPARE(loaders().selectedVersion()->descriptor(), "47.1");
    }

private:
    /// Opens the dialog, with the newest version of the game selected.
    void open() const
    {
        m_launcher->open();
        // A failure here leaves this helper but not the test that called it, which then goes on
        // with its next line.
        QTRY_VERIFY(m_launcher->ok().isEnabled());
    }

    void addLoader(const QString& uid, const QStringList& versions, const QString& game)
    {
        // For example, 47.1 and 47.2 with game 1.20.1 become two entries that both need
        // "net.minecraft == 1.20.1".
        for (const QString& version : versions)
            m_launcher->m_tree.add(uid, version, {{"requires", MetadataTree::needs({"net.minecraft == " + game})}});
    }

    VersionSelectWidget& games() const { return m_launcher->find<VersionSelectWidget>("versionList"); }
    VersionSelectWidget& loaders() const { return m_launcher->find<VersionSelectWidget>("loaderVersionList"); }
    // Maps a short name to its button, such as "forge" to "forgeFilter". The text behind
    // qPrintable() lives until the end of the statement.
    void choose(const QString& loader) const { m_launcher->find<QRadioButton>(qPrintable(loader + "Filter")).click(); }

    static QStringList shown(const VersionSelectWidget& list) { return rowsOf(*list.view()->model()); }
    static void select(const VersionSelectWidget& list, const QString& version)
    {
        // The row is looked up in the view's own model, so filters and searches are taken into
        // account. A version that is not shown gives row -1 and thus an invalid index, which
        // clears the current row instead of reporting an error.
        list.view()->setCurrentIndex(list.view()->model()->index(int(shown(list).indexOf(version)), 0));
    }

    std::unique_ptr<NewInstanceServices> m_launcher;
};

QTEST_MAIN(tst_CustomPage)
#include "tst_CustomPage.moc"
