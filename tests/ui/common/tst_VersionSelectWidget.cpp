// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/VersionSelectWidget.h"

#include "TestVersionList.h"
#include "core/SettingsObject.h"
#include "kit/HttpServer.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/MetadataTree.h"
#include "kit/ScriptedTask.h"
#include "kit/TemporaryData.h"
#include "kit/TestServices.h"
#include "kit/Widgets.h"
#include "meta/Index.h"
#include "meta/VersionList.h"
#include "net/HttpMetaCache.h"

#include <QHeaderView>
#include <QLineEdit>
#include <QProgressBar>
#include <QPushButton>
#include <QSignalSpy>
#include <QTest>

using List = BaseVersionList;

// Checks what VersionSelectWidget selects, and when, as its list is loaded, replaced, filtered or
// exchanged. Most tests fill a TestVersionList, hand it over with initialize() and compare the
// outcome through selected(). Loads are played by a ScriptedTask placed in m_loadTask, so a test
// decides when a load progresses, succeeds, fails or is aborted, and m_loads records the flag of
// each request. One test uses a real metadata index and a local HTTP server instead, and the last
// one checks VersionListView alone.
class tst_VersionSelectWidget : public QObject
{
    Q_OBJECT

    static TestVersionList::Roles version(const QString& name, bool recommended = false, const QString& path = {})
    {
        return {{List::VersionRole, name}, {List::RecommendedRole, recommended}, {List::PathRole, path}};
    }

    // Besides naming the version, this checks that the current row and the selected row agree. If
    // they differ, it returns a sentence that no test expects, so the comparison fails and shows
    // the reason.
    static QString selected(const VersionSelectWidget& widget)
    {
        const auto version = widget.selectedVersion();
        const auto rows = widget.view()->selectionModel()->selectedRows();
        if (!version)
            return rows.isEmpty() ? "" : "selected without being current";
        // value(0) gives an invalid index when nothing is selected, so that case needs no check of
        // its own.
        return rows.value(0) == widget.view()->currentIndex() ? version->name() : "current without being selected";
    }

    static bool showsProgress(const VersionSelectWidget& widget)
    {
        // isVisible() would be false for every child of a widget that was never shown, as in most
        // tests here. isHidden() tells whether the bar itself was hidden.
        return !widget.findChild<QProgressBar*>()->isHidden();
    }

private slots:
    // The rows show the order of preference: the current version if it is listed, then a
    // recommended one, then the first row. Versions that are filtered out do not count at any
    // step.
    void preselects_data()
    {
        QTest::addColumn<QString>("current");
        QTest::addColumn<QString>("hidden");
        QTest::addColumn<QString>("selected");
        QTest::newRow("recommended") << ""
                                     << ""
                                     << "b";
        QTest::newRow("current") << "c"
                                 << ""
                                 << "c";
        QTest::newRow("no longer there") << "d"
                                         << ""
                                         << "b";
        QTest::newRow("recommended is filtered out") << ""
                                                     << "b"
                                                     << "a";
        QTest::newRow("none") << "a"
                              << "abc"
                              << "";
    }

    void preselects()
    {
        QFETCH(QString, current);
        QFETCH(QString, hidden);
        TestVersionList list({version("a"), version("b", true), version("c")}, {List::RecommendedRole});
        VersionSelectWidget widget;
        QSignalSpy changes(&widget, &VersionSelectWidget::selectedVersionChanged);
        widget.setCurrentVersion(current);
        // The names are single letters, so "abc" hides all three versions and an empty string
        // hides none.
        widget.setFilter(List::VersionRole, [hidden](const QString& name) { return !hidden.contains(name); });
        widget.initialize(&list);
        QTEST(selected(widget), "selected");
        // Current version, filter and list are set one after the other, yet at most one change is
        // announced, and none if nothing could be selected.
        QCOMPARE(changes.size(), widget.hasVersions() ? 1 : 0);
        // A list that is already loaded is not loaded again unless initialize() is told to.
        QVERIFY(list.m_loads.isEmpty());
        QVERIFY(!showsProgress(widget));
    }

    void loadsTheList()
    {
        TestVersionList list;
        list.m_loaded = false;
        const auto task = makeShared<ScriptedTask>();
        list.m_loadTask = task;
        VersionSelectWidget widget;
        widget.initialize(&list);
        QCOMPARE(list.m_loads, QList<bool>({false}));
        QVERIFY(showsProgress(widget));

        // The list may return the task that is already running.
        widget.loadList(true);
        QCOMPARE(list.m_loads, QList<bool>({false, true}));
        // Asking again returns the same running task, which must not be started a second time.
        QCOMPARE(task->m_runs, 1);
        task->setProgress(3, 7);
        QCOMPARE(widget.findChild<QProgressBar*>()->value(), 3);
        QCOMPARE(widget.findChild<QProgressBar*>()->maximum(), 7);

        QSignalSpy changes(&widget, &VersionSelectWidget::selectedVersionChanged);
        // The versions arrive while the task is still running. Filling the list and finishing the
        // load must together announce only one change.
        list.setVersions({version("a"), version("b")});
        task->emitSucceeded();
        QVERIFY(!showsProgress(widget));
        QCOMPARE(selected(widget), "a");
        QCOMPARE(changes.size(), 1);
    }

    void waitsForListsThatFillThemselvesLast()
    {
        const auto task = makeShared<ScriptedTask>();
        TestVersionList list;
        list.m_loadTask = task;
        // The list gets its version only from a slot on the task's finished signal, and the widget
        // still has to select it.
        connect(task.get(), &Task::finished, &list, [&list] { list.setVersions({version("a")}); });
        VersionSelectWidget widget;
        widget.loadList(); // has no effect before a list is set
        widget.initialize(nullptr);
        // The second argument requests a load even though the list counts as loaded.
        widget.initialize(&list, true);
        task->emitSucceeded();
        QCOMPARE(selected(widget), "a");
    }

    void keepsWhatThePlayerSelectsDuringTheLoad()
    {
        const auto task = makeShared<ScriptedTask>();
        TestVersionList list({version("a"), version("b"), version("c")});
        list.m_loadTask = task;
        VersionSelectWidget widget;
        widget.initialize(&list, true);
        // Nothing is preselected while the load runs, although the old versions are already on
        // show.
        QCOMPARE(selected(widget), "");
        // Row 1 is "b". Without regard for this choice, the end of the load would select the first
        // row, "a".
        widget.view()->setCurrentIndex(widget.view()->model()->index(1, 0));
        task->emitSucceeded();
        QCOMPARE(selected(widget), "b");
    }

    // In each of these cases the load is over by the time initialize() returns: the task succeeds
    // when started, there is no task at all, or it is aborted.
    void endsEveryLoad_data()
    {
        QTest::addColumn<Task::Ptr>("task");
        QTest::newRow("at once") << Task::Ptr(succeedingTask());
        QTest::newRow("before it was handed out") << Task::Ptr();
        QTest::newRow("aborted") << Task::Ptr(makeShared<ScriptedTask>([](ScriptedTask& task) { task.emitAborted(); }));
    }

    void endsEveryLoad()
    {
        QFETCH(Task::Ptr, task);
        TestVersionList list({version("a")});
        list.m_loadTask = task;
        VersionSelectWidget widget;
        widget.initialize(&list, true);
        // One request only: a load that was aborted or gave no task is not repeated, and the
        // versions already there are still offered.
        QCOMPARE(list.m_loads, QList<bool>({false}));
        QVERIFY(!showsProgress(widget));
        QCOMPARE(selected(widget), "a");
    }

    void tellsThatALoadFailed()
    {
        MessageBoxAnswerer player;
        player.expect("Error", QMessageBox::Ok);
        TestVersionList list({version("a")});
        list.m_loadTask = failingTask("<b>No</b> network");
        VersionSelectWidget widget;
        widget.initialize(&list, true);
        // The box is a child of the widget and does not block, so initialize() returns while it is
        // still open and it can be examined here.
        const auto* box = widget.findChild<QMessageBox*>();
        QVERIFY(!box->isModal());
        // Error texts can contain markup characters. As plain text, "<b>No</b>" appears literally
        // instead of being rendered.
        QCOMPARE(box->textFormat(), Qt::PlainText);
        QVERIFY(!showsProgress(widget));
        QCOMPARE(selected(widget), "a");
        // The box is answered from the event loop, so its text may arrive only after a while.
        QTRY_COMPARE(player.texts(), QStringList("List update failed:\n<b>No</b> network"));
    }

    void leadsToTheServerThatIsMissing()
    {
        const TemporaryData data;
        TestServices services;
        HttpMetaCache cache;
        cache.addBase("meta", data.path("meta"));
        services.m_metacache = &cache;
        Meta::Index index;
        services.m_metadataIndex = &index;
        MessageBoxAnswerer player; // fails if a message box opens

        index.get("game", "0.9"); // known from an instance
        VersionSelectWidget games;
        games.setExactFilter(BaseVersionList::TypeRole, "release");
        VersionSelectWidget loaders; // in another window
        games.initialize(index.get("game").get());
        loaders.initialize(index.get("loader").get());
        for (const VersionSelectWidget* list : {&games, &loaders}) {
            // The view gives this description only while it has no rows, so the version "0.9"
            // known above must not appear in the filtered view.
            QTRY_VERIFY(list->view()->accessibleDescription().startsWith("No metadata server is set."));
            QVERIFY(!findOne<QPushButton>(*list, "serverButton")->isHidden());
        }
        findOne<QPushButton>(games, "serverButton")->click();
        QCOMPARE(services.m_settingsPagesAsked, QStringList("apis metaURL"));

        HttpServer server;
        // This server accepts the request and never answers, which keeps a load running while the
        // address changes again below.
        server.on("/silent/index.json", Answer::never());
        services.settings()->set("MetaURLOverride", server.url("/silent/").toString());
        // Two widgets wait for their lists, but the index behind both is requested once.
        QTRY_COMPARE(server.hits("/silent/index.json"), 1);
        // Each widget reports the failure in its own box. The abandoned request to the silent
        // server must not add a third.
        for (int list = 0; list < 2; ++list)
            player.expect("Error", QMessageBox::Ok);
        // The answer arrives but is not an index, so the load fails on its content and not on the
        // connection.
        server.on("/page/index.json", Answer("<html>"));
        const QString page = server.url("/page/").toString();
        services.settings()->set("MetaURLOverride", page);
        QTRY_COMPARE(player.texts().size(), 2);
        QVERIFY(player.texts().first().endsWith(page)); // the player may have to correct this address
        QVERIFY(!findOne<QPushButton>(games, "serverButton")->isHidden());
        MetadataTree tree;
        tree.add("game", "1.0");
        tree.add("loader", "0.1");
        // Changing the setting is enough: both widgets load again and select a version without any
        // call on them.
        services.settings()->set("MetaURLOverride", tree.serve(server).toString());
        QTRY_VERIFY(games.selectedVersion() && loaders.selectedVersion());
        QCOMPARE(games.selectedVersion()->descriptor(), "1.0");
        QCOMPARE(loaders.selectedVersion()->descriptor(), "0.1");
        QVERIFY(findOne<QPushButton>(games, "serverButton")->isHidden());
    }

    void keepsTheChoiceWhenTheListIsLoadedAgain()
    {
        // All three share the name "17", so only the path can tell which of them was selected.
        const QList<TestVersionList::Roles> javas{version("17", false, "/a"), version("17", false, "/b"),
                                                  version("17", false, "/c")};
        TestVersionList list(javas, {List::PathRole});
        VersionSelectWidget widget;
        widget.initialize(&list);
        widget.view()->setCurrentIndex(widget.view()->model()->index(1, 0));
        const auto path = [&widget] { return widget.view()->currentIndex().data(List::PathRole).toString(); };

        QSignalSpy changes(&widget, &VersionSelectWidget::selectedVersionChanged);
        list.setVersions(javas);
        QCOMPARE(path(), "/b");
        // The path is the same, but a change is announced because the signal has to deliver the
        // version object that the widget now returns.
        QCOMPARE(changes.size(), 1);
        QCOMPARE(changes.takeFirst().first().value<BaseVersion::Ptr>(), widget.selectedVersion());

        // "/b" is gone after the list was replaced. The widget then selects nothing and announces
        // a null version instead of moving to another one.
        list.setVersions({javas.first()});
        QCOMPARE(changes.size(), 1);
        QCOMPARE(changes.takeFirst().first().value<BaseVersion::Ptr>(), nullptr);
        // Setting the same list again does not preselect anew; only the explicit
        // selectRecommended() does. As no version is recommended, it takes the first row.
        widget.initialize(&list);
        QCOMPARE(selected(widget), "");
        widget.selectRecommended();
        QCOMPARE(path(), "/a");
    }

    void selectsTheNextInPlaceOfOneThatGoes()
    {
        TestVersionList list({version("a"), version("b"), version("c")});
        VersionSelectWidget widget;
        widget.initialize(&list);
        // "a" was preselected as the first row. When a single row is removed, unlike when the list
        // is replaced, the selection moves on to the next one.
        list.remove(0);
        QCOMPARE(selected(widget), "b");
    }

    void keepsTheChoiceAmongMajorVersions()
    {
        TestVersionList list({version("java8"), version("java17"), version("java21")});
        // This replaces the whole set of reported roles, so neither PathRole nor VersionRole is
        // among them.
        list.m_providedRoles = {List::JavaMajorRole, List::RecommendedRole, List::VersionPointerRole};
        VersionSelectWidget widget;
        widget.initialize(&list);
        widget.view()->setCurrentIndex(widget.view()->model()->index(1, 0));
        // Row 1 now holds "java11" and "java17" has moved to row 2, so the choice has to be found
        // by version and not by position.
        list.setVersions({version("java8"), version("java11"), version("java17")});
        QCOMPARE(selected(widget), "java17");
    }

    void selectsAnewInAnotherList()
    {
        TestVersionList forge({version("1"), version("2")});
        TestVersionList fabric({version("2"), version("3")});
        VersionSelectWidget widget;
        widget.setCurrentVersion("2");
        widget.initialize(&forge);
        QCOMPARE(selected(widget), "2");

        fabric.m_loaded = false;
        const auto task = makeShared<ScriptedTask>();
        fabric.m_loadTask = task;
        widget.initialize(&fabric);
        // Until the load ends nothing is selected, although the other list also has a "2".
        QCOMPARE(selected(widget), "");
        widget.setCurrentVersion("3");
        // The widget returns to the first list while the other load is still running. That list
        // has no "3", so its first row is selected.
        widget.initialize(&forge);
        QVERIFY(!showsProgress(widget));
        QCOMPARE(selected(widget), "1");
        // The end of a load that belongs to a former list must not touch the selection.
        task->emitFailed("of no interest any more");
        // The current version is still "3", which this list lacks, so the selection stays as it
        // is.
        widget.selectCurrent();
        QCOMPARE(selected(widget), "1");

        const auto secondTask = makeShared<ScriptedTask>();
        fabric.m_loadTask = secondTask;
        widget.initialize(&fabric);
        // The current version set earlier has outlasted both changes of list and is selected now
        // that its list is loaded.
        secondTask->emitSucceeded();
        QCOMPARE(selected(widget), "3");
    }

    void searches()
    {
        TestVersionList list({version("1.0"), version("1.1"), version("1.2-beta"), version("2.0-beta")});
        VersionSelectWidget widget;
        widget.initialize(&list);
        // Keyboard input and focus need a widget that is shown.
        widget.show();
        widget.selectSearch();
        auto* search = widget.findChild<QLineEdit*>();
        QCOMPARE(widget.focusWidget(), search);

        // Arrow keys typed into the search field move the selection in the list. At the first row
        // Up changes nothing, and at the last row Down does not wrap around.
        QTest::keyClick(search, Qt::Key_Up);
        QCOMPARE(selected(widget), "1.0");
        QTest::keyClicks(search, "BETA");
        // The search hides the selected "1.0", so the first version that still matches takes its
        // place.
        QCOMPARE(selected(widget), "1.2-beta");
        QTest::keyClick(search, Qt::Key_Down);
        QCOMPARE(selected(widget), "2.0-beta");
        QTest::keyClick(search, Qt::Key_Down);
        QCOMPARE(selected(widget), "2.0-beta");

        search->selectAll();
        QTest::keyClick(search, Qt::Key_Delete);
        QCOMPARE(widget.view()->model()->rowCount(), 4);
        // Emptying the search brings back all rows but keeps a selection that was visible
        // throughout.
        QCOMPARE(selected(widget), "2.0-beta");
        QTest::keyClicks(search, "x");
        QCOMPARE(selected(widget), "");
        // hasVersions() counts what passes the search, not what the list holds.
        QVERIFY(!widget.hasVersions());
        QTest::keyClick(search, Qt::Key_Backspace);
        // Once nothing was selected, the earlier "2.0-beta" is not remembered; the first row is
        // chosen.
        QCOMPARE(selected(widget), "1.0");
    }

    void filters()
    {
        TestVersionList list;
        // The negated count gives sort values 0, -1, -2 and -3, so the proxy, which puts the
        // highest first, keeps the order of this loop.
        for (const QString type : {"", "old beta", "beta", "Beta"})
            list.append({{List::VersionRole, "v"}, {List::TypeRole, type}, {List::SortRole, -list.count()}});
        VersionSelectWidget widget;
        widget.initialize(&list);
        const auto types = [&widget] { return rowsOf(*widget.view()->model(), List::TypeRole); };
        // The fuzzy filter accepts any type that contains the text but respects case, so "Beta" is
        // left out.
        widget.setFuzzyFilter(List::TypeRole, "beta");
        QCOMPARE(types(), QStringList({"old beta", "beta"}));
        widget.setExactFilter(List::TypeRole, "beta");
        QCOMPARE(types(), QStringList({"beta"}));
        // An empty type also passes this filter, while a type that is present must match exactly.
        widget.setExactIfPresentFilter(List::TypeRole, "beta");
        QCOMPARE(types(), QStringList({"", "beta"}));
    }

    void resizesTheColumnThatTheListHas()
    {
        TestVersionList list({version("1")});
        VersionSelectWidget widget;
        const auto* header = widget.view()->header();
        // No column exists yet. The wish is kept and applied when the list brings its columns.
        widget.setResizeOn(1);
        widget.initialize(&list);
        QCOMPARE(header->sectionResizeMode(0), QHeaderView::ResizeToContents);
        QCOMPARE(header->sectionResizeMode(1), QHeaderView::Stretch);
        // With a list in place the change takes effect at once, and the column stretched before
        // returns to the size of its contents.
        widget.setResizeOn(0);
        QCOMPARE(header->sectionResizeMode(0), QHeaderView::Stretch);
        QCOMPARE(header->sectionResizeMode(1), QHeaderView::ResizeToContents);
    }

    void tellsWhyItIsEmpty()
    {
        VersionListView view;
        TestVersionList list({version("1"), version("2")});
        view.setModel(&list);
        QCOMPARE(view.accessibleDescription(), "");
        view.resize(400, 300);
        const auto isDarkInTheMiddle = [&view] {
            // The two rows at the top do not reach the centre of a 400 by 300 view, so this pixel
            // shows whether something is painted for an empty list.
            const QImage picture = view.viewport()->grab().toImage();
            return picture.pixelColor(picture.rect().center()).lightness() < 128;
        };
        QVERIFY(!isDarkInTheMiddle());

        list.remove(0);
        QCOMPARE(view.accessibleDescription(), "");
        list.remove(0);
        QCOMPARE(view.accessibleDescription(), "No versions are currently available.");
        // Line breaks draw no glyphs, so a dark centre must come from what is painted behind the
        // text, whatever the font.
        view.setEmptyString("\n\n");
        QVERIFY(isDarkInTheMiddle());
        // The error text alone changes nothing; it is used once the mode is switched to ErrorText.
        view.setEmptyErrorString("No network");
        QCOMPARE(view.accessibleDescription(), "\n\n");
        view.setEmptyMode(VersionListView::ErrorText);
        QCOMPARE(view.accessibleDescription(), "No network");

        // Any row hides the message again, even though the view is still in the error mode.
        list.append(version("3"));
        QCOMPARE(view.accessibleDescription(), "");
        QVERIFY(!isDarkInTheMiddle());
    }
};

QTEST_MAIN(tst_VersionSelectWidget)
#include "tst_VersionSelectWidget.moc"
