// SPDX-License-Identifier: GPL-3.0-or-later
#include "FakeGame.h"
#include "NoteList.h"
#include "core/FileSystem.h"
#include "core/Json.h"
#include "kit/TemporaryData.h"
#include "kit/TestServices.h"
#include "kit/WriteRecord.h"

#include <QMenu>
#include <QMimeData>
#include <QSortFilterProxyModel>
#include <QTreeView>

namespace {

/// An instance with a list, and a view of the list as on a page.
struct Shown
{
    // Members are built in declaration order, so the tree already exists when this body runs,
    // although the initialiser list names only the game and the list. The resize handler captures
    // this, so a Shown has to stay where it was built.
    explicit Shown(const QString& id)
        : game(std::make_unique<FakeGame>(id)), list(std::make_unique<NoteList>("notes", game.get(), true))
    {
        proxy = list->createFilterProxyModel(tree.get());
        proxy->setSourceModel(list.get());
        tree->setModel(proxy);
        // A header has no sections until its view has a model, so the columns are loaded after
        // setModel(). The resize handler is connected later still, which keeps it from saving
        // widths that are only being loaded.
        list->loadColumns(tree.get());
        QObject::connect(tree->header(), &QHeaderView::sectionResized, list.get(),
                         [this] { list->saveColumns(tree.get()); });
    }

    QStringList columns() const
    {
        QStringList titles;
        for (int i = 0; i < proxy->columnCount(); ++i) {
            if (!tree->isColumnHidden(i))
                titles += proxy->headerData(i, Qt::Horizontal).toString();
        }
        return titles;
    }

    void choose(const QString& text)
    {
        QCoreApplication::processEvents(); // after this, the header reports each changed width at once
        const std::unique_ptr<QMenu> menu(list->createHeaderContextMenu(tree.get()));
        for (QAction* action : menu->actions()) {
            if (action->text() == text)
                return action->trigger();
        }
        QFAIL("no such action");
    }

    // Destruction runs from the bottom up, so the list goes before the tree and before the game it
    // was given a pointer to.
    std::unique_ptr<FakeGame> game;
    std::unique_ptr<QTreeView> tree = std::make_unique<QTreeView>();
    std::unique_ptr<NoteList> list;
    QSortFilterProxyModel* proxy = nullptr;
};

} // namespace

// Tests build lists over one small notes folder, call settle() so that a list catches up with the
// disk, and then read cells from the model or through a Shown. A choice of columns made in one
// view reaches another through the settings of m_services.
class tst_ResourceFolderView : public QObject
{
    Q_OBJECT

private slots:
    // Qt Test calls this before each test function, so files changed by one test do not reach the
    // next. The temporary folder comes first because the relative paths lie in it.
    void init()
    {
        m_data = std::make_unique<TemporaryData>();
        m_services = std::make_unique<TestServices>();
        makeFiles(".", {"notes/The beta", "notes/alpha.zip.disabled", "notes/gamma", "outside"});
        QDir().mkdir("one");
        QDir().mkdir("two");
    }
    void cleanup()
    {
        m_services.reset();
        m_data.reset();
    }

    void showsWhatIsKnownOfAFile()
    {
        QDir().mkdir("notes/.index");
        auto record = recordNamed("Gamma", "gamma");
        record.mcVersions = {"1.20"};
        writeRecord(QDir("notes/.index"), record);
        Shown shown("one");
        shown.game->m_version = "1.20";
        shown.list->settle();
        QSignalSpy changes(shown.list.get(), &QAbstractItemModel::dataChanged);
        shown.game->m_version = "1.21";
        shown.list->settle();
        // Neither the file nor its record changed between the two calls of settle(), only the
        // game's version, and that has to reach the views as a single change.
        QCOMPARE(changes.size(), 1);
        const auto cell = [&](int column, int role = Qt::DisplayRole) {
            return shown.list->indexOf("gamma").siblingAtColumn(column).data(role);
        };
        QCOMPARE(cell(0), QVariant());
        QCOMPARE(cell(0, Qt::CheckStateRole), QVariant(2));
        QCOMPARE(shown.list->indexOf("alpha.zip.disabled").data(Qt::CheckStateRole), QVariant(0));
        QCOMPARE(cell(1), "Gamma");
        QCOMPARE(cell(2), QFileInfo("notes/gamma").lastModified());
        QCOMPARE(cell(3), "Modrinth");
        QCOMPARE(cell(4), "0.01 KB");
        QCOMPARE(cell(1, Qt::ToolTipRole), "gamma");
        QCOMPARE(cell(1, Qt::BackgroundRole), QBrush());
        // The new setting has to show without another settle(). The text is added in the name
        // column and not in column 2, while the colour also shows in column 4.
        m_services->settings()->set("ShowModIncompat", true);
        QCOMPARE(cell(1, Qt::ToolTipRole), "gamma\nNot marked as compatible with the instance's game version.");
        QCOMPARE(cell(2, Qt::ToolTipRole), "gamma");
        QCOMPARE(cell(4, Qt::BackgroundRole), QBrush(QColor(255, 0, 0, 40)));

        // Without its record the file falls back to its own name and an unknown provider. The red
        // background goes too, although the setting is still on, because no versions are left to
        // compare.
        shown.list->deleteMetadata({shown.list->indexOf("gamma")});
        shown.list->settle();
        QCOMPARE(cell(1), "gamma");
        QCOMPARE(cell(3), "Unknown");
        QCOMPARE(cell(4, Qt::BackgroundRole), QBrush());
        QCOMPARE(shown.list->find("gamma")->status(), ResourceStatus::NO_METADATA);

        QCOMPARE(shown.list->headerData(1, Qt::Horizontal, Qt::ToolTipRole), "The name of the resource.");
        QCOMPARE(shown.list->headerData(5, Qt::Horizontal), QVariant());
        QCOMPARE(shown.list->data({}), QVariant());
    }

    void warnsOfSharedFiles()
    {
        QVERIFY(QFile::link(m_data->path("outside"), "notes/linked"));
        std::filesystem::create_hard_link("outside", "notes/twin");
        NoteList list("notes");
        list.settle();
        const auto toolTip = [&list](const QString& id) {
            return list.indexOf(id).siblingAtColumn(1).data(Qt::ToolTipRole).toString();
        };
        const QString linked = "\nWarning: This resource is symbolically linked from elsewhere. Editing it will also "
                               "change the original.\nCanonical Path: " +
                               QFileInfo("outside").canonicalFilePath();
        const QString twin =
            "\nWarning: This resource is hard linked elsewhere. Editing it will also change the original.";
        QCOMPARE(toolTip("gamma"), "gamma");
        QCOMPARE(toolTip("twin"), "twin" + twin);
        // Both warnings apply: following the link leads to the file outside, which has had two
        // names on disk since notes/twin was made.
        QCOMPARE(toolTip("linked"), "linked" + linked + twin);

        // The whole folder of an instance may be a link.
        QVERIFY(QFile::link(m_data->path("notes"), "one/notes"));
        FakeGame game("one");
        NoteList shared("one/notes", &game);
        shared.settle();
        QVERIFY(shared.indexOf("gamma").siblingAtColumn(1).data(Qt::ToolTipRole).toString().contains("Canonical"));
    }

    void sortsAndFiltersAsResourcesDo()
    {
        const Shown shown("one");
        shown.list->settle();
        writeRecord(QDir("notes/.index"), recordNamed("A failed download", "missing"));
        shown.list->settle();
        // These are three files and one record whose file is missing. The proxy leaves that record
        // out, so names() gives three.
        QCOMPARE(shown.list->size(), 4);
        const auto names = [&shown] {
            QStringList names;
            for (int row = 0; row < shown.proxy->rowCount(); ++row)
                names += shown.proxy->index(row, 1).data().toString();
            return names;
        };
        shown.proxy->sort(1);
        // A leading "The" is passed over: the order is by alpha, beta, gamma, where plain text
        // would put "The beta" first or last.
        QCOMPARE(names(), QStringList({"alpha", "The beta", "gamma"}));
        shown.proxy->sort(0, Qt::DescendingOrder);
        QCOMPARE(names().last(), "alpha");
        shown.proxy->setFilterRegularExpression("^[ag]");
        QCOMPARE(names(), QStringList({"gamma", "alpha"}));
    }

    void togglesByAnyChangeOfTheCheckBox()
    {
        const Shown shown("one");
        shown.list->settle();
        // gamma is enabled already, and setting Checked still disables it: the call toggles the
        // file and the value does not choose the state.
        QVERIFY(shown.list->setData(shown.list->indexOf("gamma"), Qt::Checked, Qt::CheckStateRole));
        QVERIFY(QFile::exists("notes/gamma")); // the question is asked later, so that the view does not block
        QTRY_VERIFY(QFile::exists("notes/gamma.disabled"));
        QVERIFY(!shown.list->setData(shown.list->indexOf("gamma.disabled"), Qt::Checked));
        QVERIFY(!shown.list->setData({}, Qt::Checked, Qt::CheckStateRole));
    }

    void takesWhatIsDropped()
    {
        NoteList list("notes");
        QSignalSpy drops(&list, &ResourceFolderModel::filesDropped);
        QMimeData data;
        QVERIFY(!list.dropMimeData(&data, Qt::CopyAction, -1, -1, {}));
        data.setUrls({QUrl("https://example.org/a"), QUrl::fromLocalFile(m_data->path("outside")), QUrl("file:///no")});
        QVERIFY(list.dropMimeData(&data, Qt::IgnoreAction, -1, -1, {}));
        QCOMPARE(drops.size(), 0);
        QVERIFY(list.dropMimeData(&data, Qt::MoveAction, 0, 0, list.index(0)));
        // The web address is left out, but /no is passed on although no such file exists, so a
        // receiver of the signal cannot rely on existence.
        QCOMPARE(drops.value(0).value(0).toStringList(), QStringList({m_data->path("outside"), "/no"}));
    }

    void sharesWhichColumnsAreShown()
    {
        // Foreign is no column of this list. It must survive when the list writes its own choice
        // back to the shared value.
        m_services->settings()->registerSetting("UI/notes_Page/ColumnsVisibility",
                                                R"({"Provider":true,"Size":true,"Foreign":true})");
        Shown one("one");
        Shown two("two");
        // Last Modified is not in the stored value and stays hidden, while Enable and Name show
        // without being named there.
        QCOMPARE(one.columns(), QStringList({"Enable", "Name", "Provider", "Size"}));
        one.choose("Provider");
        QCOMPARE(one.columns(), QStringList({"Enable", "Name", "Size"}));
        QCOMPARE(two.columns(), one.columns());
        const QString stored = m_services->settings()->get("UI/notes_Page/ColumnsVisibility").toString();
        QCOMPARE(Json::toMap(stored).value("Foreign"), QVariant(true));

        // From here on the first view keeps its own choice, starting with Size. Provider then goes
        // to the shared value, and Last Modified to the first view only.
        one.choose("Override Columns Visibility");
        two.choose("Provider");
        one.choose("Last Modified");
        QCOMPARE(two.columns(), QStringList({"Enable", "Name", "Provider", "Size"}));
        const QStringList own = {"Enable", "Name", "Last Modified", "Size"};
        QCOMPARE(one.columns(), own);
        QCOMPARE(Shown("one").columns(), own); // after a restart
        // Ending the override does not bring back the shared columns. It makes those of this
        // instance the shared ones, so the second view changes and the first does not.
        one.choose("Override Columns Visibility");
        QCOMPARE(two.columns(), own);
        QCOMPARE(one.columns(), own);
        m_services->settings()->set("UI/notes_Page/ColumnsVisibility", "damaged");
        QCOMPARE(two.columns(), QStringList({"Enable", "Name"}));
    }

    void keepsWidthsForEachInstance()
    {
        const Shown one("one");
        one.tree->setColumnWidth(3, 321);
        one.list->saveColumns(one.tree.get());
        QCOMPARE(Shown("one").tree->columnWidth(3), 321);

        const Shown two("two");
        QVERIFY(two.tree->columnWidth(3) != 321);
        two.list->settle();
        const int dateWidth = two.tree->columnWidth(2); // set before the column had any dates
        two.tree->resizeColumnToContents(2);
        // Fitting to the contents gives the width that the dates need. The width chosen while the
        // column was empty must be at least that, or dates would be cut off.
        QVERIFY(two.tree->columnWidth(2) <= dateWidth);
    }

    void letsAnyOfThemGoFirst()
    {
        const auto changeColumns = [this](const QString& text) {
            m_services->settings()->set("UI/notes_Page/ColumnsVisibility", text);
        };
        Shown noTree("one");
        Shown noList("one");
        Shown noGame("one");
        noTree.tree.reset();
        noList.list.reset();
        noGame.game.reset();
        // Each of the three has lost a different part by now. The change is announced to whatever
        // is left of them, so a pointer kept to a lost part would be used here.
        changeColumns(R"({"Size":true})");
        QCOMPARE(noGame.columns(), QStringList({"Enable", "Name", "Size"}));
        noGame.choose("Provider");
        noGame.list->settle();
        QCOMPARE(noGame.list->size(), 3);
        QCOMPARE(noGame.columns(), QStringList({"Enable", "Name", "Provider", "Size"}));
    }

private:
    std::unique_ptr<TemporaryData> m_data;
    std::unique_ptr<TestServices> m_services;
};

QTEST_MAIN(tst_ResourceFolderView)
#include "tst_ResourceFolderView.moc"
