// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/ExternalResourcesPage.h"

#include "core/FileSystem.h"
#include "kit/FileListing.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/TestGame.h"
#include "kit/TestPack.h"
#include "kit/Widgets.h"
#include "resources/ModFolderModel.h"
#include "ui/common/ModListView.h"

#include <QDesktopServices>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QTest>

namespace {

class ThingsPage : public ExternalResourcesPage
{
public:
    ThingsPage(BaseInstance* instance, ResourceFolderModel* model) : ExternalResourcesPage(instance, model) {}

    QString id() const override { return "things"; }
    QString displayName() const override { return "Things"; }
    QIcon icon() const override { return {}; }
    QString helpPage() const override { return "Help"; }
};

} // namespace

class tst_ExternalResourcesPage : public QObject
{
    Q_OBJECT

    std::unique_ptr<TestGame> m_game;
    std::unique_ptr<ModFolderModel> m_model;
    std::unique_ptr<ThingsPage> m_page;
    QString m_headerInfo;
    QStringList m_opened;

    QString file(const QString& name = {}) const { return m_game->path("things/" + name); }
    QStringList files() const { return QDir(file()).entryList(QDir::Files | QDir::Dirs | QDir::NoDotAndDotDot); }
    void makeMods(const QStringList& names) const
    {
        for (const QString& name : names) {
            const QString text = R"({"schemaVersion":1,"id":"%1","version":"1","contact":{"homepage":"%2"}})";
            const QString homepage = name.startsWith('x') ? QString() : "https://example.org/" + name;
            writeArchive(m_game->path(name + ".jar"), {{"fabric.mod.json", text.arg(name, homepage).toUtf8()}});
            if (!QFile::rename(m_game->path(name + ".jar"), file(name + ".jar")))
                qFatal("Cannot make a mod");
        }
    }
    void openPage()
    {
        m_model = std::make_unique<ModFolderModel>(QDir(file()), &m_game->instance(), false, true);
        m_page = std::make_unique<ThingsPage>(&m_game->instance(), m_model.get());
        m_page->headerInfoHandler = [this](const QString& id, const QString& text) { m_headerInfo = id + text; };
        m_page->show();
        QSignalSpy updates(m_model.get(), &ResourceFolderModel::updateFinished);
        m_page->opened();
        QVERIFY(updates.wait());
        QTRY_VERIFY(!m_model->hasPendingParseTasks());
    }

    ModListView* list() const { return m_page->findChild<ModListView*>(); }
    QStringList shown() const
    {
        QStringList names;
        for (int row = 0; row < list()->model()->rowCount(); ++row)
            names.append(list()->model()->index(row, 2).data().toString());
        return names;
    }
    QModelIndex row(const QString& name) const { return list()->model()->index(int(shown().indexOf(name)), 2); }
    void select(const QStringList& names) const
    {
        list()->clearSelection();
        for (const QString& name : names)
            list()->selectionModel()->select(row(name), QItemSelectionModel::Select | QItemSelectionModel::Rows);
    }
    QStringList selected() const
    {
        QStringList names;
        for (const QModelIndex& index : list()->selectionModel()->selectedRows(2))
            names.append(index.data().toString());
        names.sort();
        return names;
    }
    QAction* action(const char* name) const { return m_page->findChild<QAction*>(name); }
    void type(const QString& filter) const { m_page->findChild<QLineEdit*>("filterEdit")->setText(filter); }

public slots:
    void takeUrl(const QUrl& url) { m_opened.append(url.toString()); }

private slots:
    void initTestCase()
    {
        for (const char* scheme : {"https", "file"})
            QDesktopServices::setUrlHandler(scheme, this, "takeUrl");
    }
    void init()
    {
        m_game = std::make_unique<TestGame>();
        m_game->services().settings()->registerSetting("CentralModsDir", m_game->path("central"));
        m_game->services().settings()->registerSetting("ShowModIncompat", false);
        for (const char* variable : {"HOME", "XDG_DATA_HOME"}) // for the trash
            qputenv(variable, m_game->path("home").toUtf8());
        QDir().mkdir(file());
        m_opened.clear();
    }
    void cleanup()
    {
        m_page.reset();
        m_model.reset();
        m_game.reset();
    }

    void offersWhatFitsTheSelection()
    {
        openPage();
        QCOMPARE(m_headerInfo, "things (0 installed)");
        const auto enabled = [this] {
            QStringList names;
            for (const char* name : {"actionUpdateItem", "actionExportMetadata", "actionRemoveItem", "actionEnableItem",
                                     "actionDisableItem", "actionViewHomepage"}) {
                if (action(name)->isEnabled())
                    names.append(QString(name).mid(6));
            }
            return names.join(' ');
        };
        QCOMPARE(enabled(), "");
        makeMods({"b", "a", "x"});
        QTRY_COMPARE(shown(), QStringList({"a", "b", "x"}));
        QTRY_COMPARE(m_headerInfo, "things (3 installed)");
        QCOMPARE(enabled(), "UpdateItem ExportMetadata");
        select({"x"});
        QCOMPARE(enabled(), "UpdateItem ExportMetadata RemoveItem EnableItem DisableItem");
        select({"a", "b", "x"});
        QCOMPARE(m_headerInfo, "things (3 installed, 3 selected)");
        action("actionViewHomepage")->trigger();
        action("actionViewFolder")->trigger();
        QCOMPARE(m_opened,
                 QStringList({"https://example.org/a", "https://example.org/b", "file://" + file().chopped(1)}));
    }

    void filters()
    {
        makeMods({"Sodium", "sodium-extra", "lithium"});
        openPage();
        type("^SOD");
        QCOMPARE(shown(), QStringList({"Sodium", "sodium-extra"}));
        QCOMPARE(m_page->extraHeaderInfoString(), " (3 installed)");
        type("sodium (");
        QCOMPARE(shown(), QStringList());
        type("");
        QCOMPARE(shown().size(), 3);
    }
};

QTEST_MAIN(tst_ExternalResourcesPage)
#include "tst_ExternalResourcesPage.moc"
