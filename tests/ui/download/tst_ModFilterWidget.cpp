// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/ModFilterWidget.h"

#include "kit/HttpServer.h"
#include "kit/MarkingTranslator.h"
#include "kit/MetadataTree.h"
#include "kit/TestGame.h"
#include "kit/Widgets.h"
#include "meta/Version.h"
#include "meta/VersionList.h"
#include "ui/download/CheckComboBox.h"

#include <QCheckBox>
#include <QGroupBox>
#include <QSignalSpy>
#include <QTest>

using ModPlatform::ModLoaderTypes;
using Type = ModPlatform::IndexedVersionType;

// Tests ModFilterWidget with a TestGame whose metadata comes from a local HttpServer. init()
// prepares both, a test adds the game version it needs, and open() then creates the panel and
// keeps its filter. That filter is the object the panel itself goes on changing, so tests read it
// again after each click without fetching it. The versions arrive from the server later, which is
// why checks on the lists are repeated until they hold.
class tst_ModFilterWidget : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        m_server = std::make_unique<HttpServer>();
        m_game = std::make_unique<TestGame>();
        // The server and the game are created anew, but the tree is a plain member and would still
        // hold the versions of the previous test.
        m_tree = {};
        for (const char* release : {"1.9", "1.20.1", "1.21"})
            m_tree.add("net.minecraft", release);
        // The one version that is not a release. It makes the difference between three and four
        // entries when all versions are shown.
        m_tree.add("net.minecraft", "24w14a", {{"type", "snapshot"}});
        m_game->set("MetaURLOverride", m_tree.serve(*m_server).toString());
    }

    // The panel goes first, as it may hold the instance that belongs to the game, and the server
    // goes last, as the game's metadata address points to it.
    void cleanup()
    {
        m_panel.reset();
        m_game.reset();
        m_server.reset();
    }

    void startsWithWhatFitsTheInstance_data()
    {
        QTest::addColumn<QString>("chosenLoaders");
        QTest::addColumn<ModLoaderTypes>("loaders");
        QTest::addColumn<QStringList>("ticked");
        const auto row = [](const char* name, const QString& chosen, ModLoaderTypes loaders,
                            const QStringList& ticked) { QTest::newRow(name) << chosen << loaders << ticked; };
        // No chosen loaders means that the settings stay untouched and the instance decides. Its
        // Quilt component allows Fabric mods as well.
        row("its own", {}, ModPlatform::Fabric | ModPlatform::Quilt, {"fabric", "quilt"});
        // The unknown name is ignored. The ticked boxes are listed in the order of the panel, not
        // in that of the setting.
        row("chosen", R"(["rift", "forge", "no such"])", ModPlatform::Rift | ModPlatform::Forge, {"forge", "rift"});
        // A loader without a box of its own still has to reach the filter.
        row("without a box", R"(["cauldron"])", ModPlatform::Cauldron, {});
    }
    void startsWithWhatFitsTheInstance()
    {
        QFETCH(QString, chosenLoaders);
        QFETCH(QStringList, ticked);
        addGame("1.20.1");
        m_game->add("org.quiltmc.quilt-loader");
        if (!chosenLoaders.isEmpty()) {
            m_game->instance().settings()->set("OverrideModDownloadLoaders", true);
            m_game->instance().settings()->set("ModDownloadLoaders", chosenLoaders);
        }
        for (const bool isExtended : {false, true}) {
            open(&m_game->instance(), isExtended);
            QTEST(m_filter->loaders, "loaders");
            QCOMPARE(tickedBoxes(), ticked);
            QCOMPARE(gameVersions(), QStringList("1.20.1"));
            // The rift box normally waits behind "Show More", but a ticked one must be seen at
            // once. The simple panel never shows it.
            QCOMPARE(box("rift")->isVisibleTo(m_panel.get()), isExtended && ticked.contains("rift"));
        }
    }

    void offersWhatThePlatformCanFilter_data()
    {
        QTest::addColumn<bool>("hasInstance");
        QTest::addColumn<bool>("isExtended");
        QTest::addColumn<QStringList>("offered");
        QTest::newRow("CurseForge, pack") << false << false << QStringList{"version"};
        QTest::newRow("CurseForge, mod") << true << false << QStringList{"version", "hideInstalled"};
        const QStringList extended{"showMoreButton", "showAllVersions", "versions", "openSource"};
        QTest::newRow("Modrinth, pack") << false << true << extended;
        QTest::newRow("Modrinth, mod") << true << true << extended + QStringList{"environmentGroup", "hideInstalled"};
    }
    void offersWhatThePlatformCanFilter()
    {
        QFETCH(bool, hasInstance);
        QFETCH(bool, isExtended);
        QFETCH(QStringList, offered);
        addGame("1.20.1");
        open(hasInstance ? &m_game->instance() : nullptr, isExtended);
        // The panel starts hidden, so isVisible() would be false for everything in it.
        // isVisibleTo() tells what would appear if the panel were shown.
        QVERIFY(m_panel->isHidden());
        // No row offers "rift" or "categoryGroup", so these two have to be hidden each time: one
        // is behind "Show More", the other has no categories yet.
        for (const char* name : {"version", "versions", "showAllVersions", "hideInstalled", "openSource",
                                 "environmentGroup", "showMoreButton", "rift", "categoryGroup"})
            QVERIFY2(find<QWidget>(name)->isVisibleTo(m_panel.get()) == offered.contains(name), name);
        QCOMPARE(gameVersions(), hasInstance ? QStringList("1.20.1") : QStringList());
        if (isExtended) {
            findButton(*m_panel, "Show More")->click();
            QVERIFY(box("rift")->isVisibleTo(m_panel.get()));
        }
    }

    void followsTheLanguage()
    {
        open(nullptr, true);
        // Created after the panel, whose texts are therefore still unmarked. The "~" can appear
        // only if the panel sets its texts again on the event.
        const MarkingTranslator language("ModFilterWidget");
        QEvent change(QEvent::LanguageChange);
        QCoreApplication::sendEvent(m_panel.get(), &change);
        QCOMPARE(box("fabric")->text(), "~Fabric");
        QCOMPARE(box("btaBabric")->text(), "~BTA (Babric)");
    }

    void tellsOfEachChange()
    {
        addGame("1.20.1");
        open(&m_game->instance(), true);
        QVERIFY(!m_panel->changeMark());
        QSignalSpy changes(m_panel.get(), &ModFilterWidget::filterChanged);
        // True if one click gives exactly one signal and sets the change mark. Reading the mark
        // also clears it, so the second call has to return false. The panel must also still use
        // the same filter object, or m_filter would be out of date.
        const auto click = [&](const char* name) {
            changes.clear();
            box(name)->click();
            const bool isTold = changes.size() == 1 && m_panel->changeMark();
            return m_panel->getFilter() == m_filter && isTold && !m_panel->changeMark();
        };
        QVERIFY(click("alphaCb"));
        QVERIFY(click("releaseCb"));
        // Alpha was clicked first, but the types are listed in a fixed order and not in that of
        // the clicks.
        QCOMPARE(m_filter->releaseTypes, QList<Type>({Type::Release, Type::Alpha}));
        QVERIFY(click("serverSide"));
        QCOMPARE(m_filter->side, ModPlatform::Side::Server);
        QVERIFY(click("clientSide"));
        // The server side is still ticked from the step before, and both together become one
        // value.
        QCOMPARE(m_filter->side, ModPlatform::Side::Both);
        QVERIFY(click("forge"));
        QVERIFY(click("ornithe"));
        // The instance has no mod loader, so the filter starts without one and holds just the two
        // clicked here.
        QCOMPARE(m_filter->loaders, ModPlatform::Forge | ModPlatform::Ornithe);
        QVERIFY(click("hideInstalled"));
        QVERIFY(m_filter->hideInstalled);
        QVERIFY(click("openSource"));
        QVERIFY(m_filter->openSourceOnly);
    }

    void listsCategoriesByTheirNames()
    {
        open(nullptr, false);
        // The first and the last category share an id but get a box each.
        m_panel->setCategories({{"world-gen", "1"}, {"<b>Ores</b> & more", "2"}, {"again", "1"}});
        const auto boxes = find<QGroupBox>("categoryGroup")->findChildren<QCheckBox*>();
        QCOMPARE(boxes.size(), 3);
        QCOMPARE(boxes[0]->text(), "world gen");
        // A single & in the text of a check box would mark a shortcut key, so it is doubled to be
        // shown. The tags stay as they are.
        QCOMPARE(boxes[1]->text(), "<b>Ores</b> && more");
        // Box 1 adds id 2 and box 0 adds id 1. Box 2 has id 1 as well, so when box 0 is cleared
        // again, the id has to stay, and only once.
        for (const int i : {1, 0, 2, 0})
            boxes[i]->click();
        QCOMPARE(m_filter->categoryIds, QStringList({"2", "1"}));
        QVERIFY(m_panel->changeMark());
    }

    void choosesSeveralVersions()
    {
        addGame("1.9");
        open(&m_game->instance(), true);
        auto* versions = find<CheckComboBox>("versions");
        QCOMPARE(versions->checkedItems(), QStringList("1.9"));
        // Newest first and without the snapshot, once the server has answered.
        QTRY_COMPARE(rowsOf(*versions->model()), QStringList({"1.21", "1.20.1", "1.9"}));
        versions->toggleCheckState(1);
        QCOMPARE(gameVersions(), QStringList({"1.20.1", "1.9"})); // sorted as texts

        QSignalSpy changes(m_panel.get(), &ModFilterWidget::filterChanged);
        // Changes which versions are offered, not which are chosen, so the filter must not report
        // a change.
        box("showAllVersions")->click();
        QCOMPARE(versions->count(), 4);
        box("showAllVersions")->click();
        QCOMPARE(versions->count(), 3);
        QCOMPARE(changes.size(), 0);
    }

    void choosesOneVersion()
    {
        addGame("1.20.1");
        open(&m_game->instance(), false);
        auto* version = find<QComboBox>("version");
        QTRY_COMPARE(rowsOf(*version->model()), QStringList({"All Versions", "1.21", "1.20.1", "1.9"}));
        QCOMPARE(version->currentText(), "1.20.1");
        // Filling the list from the server moves the entries, but this is no choice by the player
        // and must not start a new search.
        QVERIFY(!m_panel->changeMark());

        version->setCurrentIndex(1);
        QCOMPARE(gameVersions(), QStringList("1.21"));
        // A combo box loses its current entry when its model is reset, so the panel has to select
        // 1.21 again without changing the filter.
        versionList().sortVersions(); // resets the list, as a reload does
        QCOMPARE(version->currentText(), "1.21");
        QCOMPARE(gameVersions(), QStringList("1.21"));

        version->setCurrentIndex(0);
        // No versions in the filter means no limit, which is what "All Versions" stands for.
        QCOMPARE(gameVersions(), QStringList());
    }

    /// Finds nothing until the player selects one version or all. The first search uses the cached list.
    void findsNoOneVersionForASnapshot()
    {
        addGame("24w14a");
        // Puts the same metadata into the game's own folder, so the list can be filled while the
        // server keeps its answer back.
        m_tree.write(m_game->path("meta"));
        m_server->holdBack("/meta/index.json");
        open(&m_game->instance(), false);
        QCOMPARE(gameVersions(), QStringList(""));
        auto* version = find<QComboBox>("version");
        QCOMPARE(version->count(), 4);
        // The four entries are "All Versions" and the three releases. The snapshot is not among
        // them, so none is selected, and choosing the first one counts as a change.
        QCOMPARE(version->currentIndex(), -1);
        version->setCurrentIndex(0);
        QCOMPARE(gameVersions(), QStringList());
    }

    void waitsForNoVersions()
    {
        addGame("1.20.1");
        versionList().getVersion("1.9")->setType("release"); // the type is known from another instance
        m_server->holdBack("/meta/net.minecraft/index.json");
        open(&m_game->instance(), false);
        // Waits until the request is really under way, so that the panel is destroyed in the
        // middle of it.
        QTRY_COMPARE(m_server->hits("/meta/net.minecraft/index.json"), 1);
        QCOMPARE(gameVersions(), QStringList("1.20.1"));
        m_panel.reset(); // destroyed before the versions arrive
        // The answer now arrives with its first panel gone, and must neither crash nor keep a
        // later panel from getting its versions.
        m_server->release();
        open(&m_game->instance(), true);
        QTRY_COMPARE(find<CheckComboBox>("versions")->count(), 3);
    }

    void offersNothingThatCannotBeHad()
    {
        const Answer broken(500);
        m_server->on("/meta/net.minecraft/index.json", broken);
        m_server->on("/categories", broken);
        // Lets the requests fail at once instead of being tried again.
        m_game->set("NumberOfManualRetries", 0);
        open(nullptr, true);
        // The function ignores the document and returns a fixed category, so any valid JSON will
        // do as an answer later.
        m_panel->loadCategories(Net::JsonRequest::get("Categories", m_server->url("/categories")),
                                [](const QJsonDocument&) { return QList<ModPlatform::Category>{{"magic", "1"}}; });
        QTRY_VERIFY(!find<QWidget>("versions")->isEnabled());
        QVERIFY(!box("showAllVersions")->isEnabled());
        // The loaders need nothing from the server and stay usable.
        QVERIFY(box("forge")->isEnabled());

        // Serving the tree again replaces the broken answer for the versions.
        m_tree.serve(*m_server);
        m_server->on("/categories", Answer("{}"));
        // Showing the panel makes it ask again for what it failed to get, so hiding and showing it
        // is repeated until both lists are there.
        const auto showAgain = [this] {
            m_panel->hide();
            m_panel->show();
            return findButton(*m_panel, "magic") && find<CheckComboBox>("versions")->count() == 3;
        };
        QTRY_VERIFY(showAgain());
        QVERIFY(find<QWidget>("versions")->isEnabled() && box("showAllVersions")->isEnabled());
        const int asked = m_server->hits("/categories");
        showAgain();
        // Leaves time for a needless request to reach the server. Categories that have been loaded
        // must not be fetched again.
        QTest::qWait(50);
        QCOMPARE(m_server->hits("/categories"), asked);
    }

private:
    void addGame(const QString& version) { m_game->add("net.minecraft", {{"version", version}}); }
    Meta::VersionList& versionList() { return *m_game->services().metadataIndex()->get("net.minecraft"); }

    // Null stands for choosing a pack, where no instance exists yet. The panel of an earlier call
    // is destroyed here.
    void open(MinecraftInstance* instance, bool isExtended)
    {
        m_panel = ModFilterWidget::create(instance, isExtended);
        m_filter = m_panel->getFilter();
    }

    template <typename Widget>
    Widget* find(const char* name) const
    {
        return findOne<Widget>(*m_panel, name);
    }
    QCheckBox* box(const char* name) const { return find<QCheckBox>(name); }

    // Includes ticked boxes that are not visible, and follows the order in which findChildren()
    // visits them.
    QStringList tickedBoxes() const
    {
        QStringList names;
        for (const auto* box : m_panel->findChildren<QCheckBox*>()) {
            if (box->isChecked())
                names.append(box->objectName());
        }
        return names;
    }

    QStringList gameVersions() const
    {
        QStringList texts;
        for (const Version& version : m_filter->gameVersions)
            texts.append(version.toString());
        return texts;
    }

    std::unique_ptr<HttpServer> m_server;
    std::unique_ptr<TestGame> m_game;
    MetadataTree m_tree;
    std::unique_ptr<ModFilterWidget> m_panel;
    // Shared with the panel and const here, so tests can watch the panel's changes but not make
    // any.
    std::shared_ptr<const SearchFilter> m_filter;
};

QTEST_MAIN(tst_ModFilterWidget)
#include "tst_ModFilterWidget.moc"
