// SPDX-License-Identifier: GPL-3.0-or-later
#include "appearance/ThemeManager.h"

#include "appearance/CatPack.h"
#include "core/FileSystem.h"
#include "core/SettingsObject.h"
#include "kit/LogCapture.h"
#include "kit/TemporaryData.h"
#include "kit/TestServices.h"

#include <QApplication>
#include <QIcon>
#include <QTest>

namespace {

// Keeps the manager's order, so a comparison with a list also checks the sorting.
QStringList themeIds(const ThemeManager& manager)
{
    QStringList ids;
    for (const IconTheme* theme : manager.getValidIconThemes())
        ids << theme->id;
    return ids;
}

QStringList packIds(const ThemeManager& manager)
{
    QStringList ids;
    for (const CatPack* pack : manager.getValidCatPacks())
        ids << pack->id();
    return ids;
}

// The section header is added here; the given text starts with the keys of that section and may
// open further ones.
void addIconTheme(const QString& id, const QByteArray& index)
{
    FS::write("iconthemes/" + id + "/index.theme", "[Icon Theme]\n" + index);
}

} // namespace

// Each test runs with a data folder and services of its own. The icon theme, search paths, palette
// and settings of QIcon and QApplication belong to the process, however, and only the search paths
// are put back between tests.
class tst_ThemeManager : public QObject
{
    Q_OBJECT

private slots:
    // Taken once, before a ThemeManager exists, so that init() can restore the untouched paths.
    void initTestCase() { m_searchPaths = QIcon::themeSearchPaths(); }

    void init()
    {
        m_data = std::make_unique<TemporaryData>();
        m_services = std::make_unique<TestServices>();
        QIcon::setThemeSearchPaths(m_searchPaths);
    }

    // Goes in the reverse order of init(), so the data folder is still there while the services
    // shut down.
    void cleanup()
    {
        m_services.reset();
        m_data.reset();
    }

    void offersWhatIsCompiledIn()
    {
        const ThemeManager manager;
        // The ids are sorted with regard to case, which puts "OSX" in front of the lower-case
        // ones.
        QCOMPARE(themeIds(manager), QStringList({"OSX", "bellweir", "breeze_dark", "breeze_light", "flat", "flat_white",
                                                 "iOS", "pe_blue", "pe_colored", "pe_dark", "pe_light"}));
        QCOMPARE(manager.getValidIconThemes().last()->name, "Simple (Light)");
        QCOMPARE(packIds(manager), QStringList({"nimsel", "nimsel-flat", "pumbrel", "wuffet"}));
        for (const CatPack* pack : manager.getValidCatPacks())
            QVERIFY(QFile::exists(pack->path()));
        QVERIFY(!manager.isValidIconTheme(""));
        // Nothing in the test creates these two folders, so constructing the manager must have
        // done it.
        QVERIFY(manager.getIconThemesFolder().exists());
        QVERIFY(manager.getCatPacksFolder().exists());
    }

    void takesMissingIconsFromTheDesktop()
    {
        // The fallback is the desktop's theme without its dark part, wherever that stands:
        // "Mint-Y-Dark-Aqua" loses its middle and "elementary-xfce-darker" its end. A name without
        // such a part is kept.
        for (const auto& [desktop, fallback] : {std::pair("Papirus", "Papirus"),
                                                {"breeze-dark", "breeze"},
                                                {"Mint-Y-Dark-Aqua", "Mint-Y-Aqua"},
                                                {"elementary-xfce-darker", "elementary-xfce"}}) {
            // The desktop's theme must be set before the manager is constructed, since no later
            // call would pick it up here.
            QIcon::setThemeName(desktop);
            const ThemeManager manager;
            QCOMPARE(QIcon::fallbackThemeName(), fallback);
        }
    }

    void paintsWindowsWithNewIcons()
    {
        struct : QWidget
        {
            void paintEvent(QPaintEvent*) override { ++m_paintings; }
            int m_paintings = 0;
        } window;
        window.show();
        // The first painting has to be over before the counter is reset; otherwise it could be
        // mistaken for the one caused by the new icons.
        QTRY_VERIFY(window.m_paintings > 0);
        window.m_paintings = 0;
        ThemeManager().setIconTheme("flat");
        QTRY_VERIFY(window.m_paintings > 0);
    }

    void findsIconThemesOfPlayers()
    {
        // The comma belongs to the name, which must come back whole and not cut off or split.
        addIconTheme("mine", "Name=Mine, all mine\nDirectories=scalable\n[scalable]\nSize=48\nType=Scalable\n");
        FS::write("iconthemes/mine/scalable/mine.svg", "<svg xmlns='http://www.w3.org/2000/svg'/>");
        // This id is already taken by a compiled-in theme, which stays, and the newcomer is
        // reported. The theme without a name and the folder without an index are left out with no
        // warning, so the 11 compiled-in themes grow to 12.
        addIconTheme("pe_dark", "Name=Stolen\n");
        addIconTheme("nameless", "Comment=Nothing\n");
        QVERIFY(QDir().mkpath("iconthemes/empty"));

        LogCapture log;
        ThemeManager manager;
        QCOMPARE(manager.getValidIconThemes().size(), 12);
        QCOMPARE(log.texts(QtWarningMsg),
                 QStringList("[Theme] IconTheme( \"pe_dark\" ) not added to prevent id duplication"));
        for (const IconTheme* theme : manager.getValidIconThemes()) {
            if (theme->id == "mine") {
                QCOMPARE(theme->path, "iconthemes/mine");
                QCOMPARE(theme->name, "Mine, all mine");
            }
            QVERIFY(theme->name != "Stolen");
        }

        manager.setIconTheme("mine");
        QVERIFY(QIcon::hasThemeIcon("mine"));
        // An invalid id is logged and changes nothing, so "mine" stays in use.
        manager.setIconTheme("nameless");
        QCOMPARE(QIcon::themeName(), "mine");
        QVERIFY(log.contains("[Theme] Tried to set invalid icon theme: \"nameless\""));

        QVERIFY(FS::deletePath("iconthemes/mine"));
        manager.refresh();
        QVERIFY(!manager.isValidIconTheme("mine"));
        // Refreshing drops the deleted theme from the list but does not choose another one for
        // QIcon.
        QCOMPARE(QIcon::themeName(), "mine");
    }

    void findsCatPacksOfPlayers()
    {
        // The id of a picture ends at its first dot, so "night.sky.gif" and "night.png" clash and
        // one is refused. Without a catpack.json, the pictures in "winter" become packs of their
        // own, but not those one folder deeper. Text files and hidden folders are passed over.
        for (const char* file : {"night.sky.gif", "night.png", "notes.txt", "pumbrel.png", "winter/a.png",
                                 "winter/b.png", "winter/deeper/c.png", "broken/d.png", ".hidden/e.png"})
            FS::write(QString("catpacks/") + file, {});
        // This json has no name, so the folder gives no pack, and its picture d.png is not offered
        // singly either.
        FS::write("catpacks/broken/catpack.json", "{}");
        FS::write("catpacks/summer/catpack.json", "{\"name\": \"Summer\", \"default\": \"sun.png\"}");

        LogCapture log;
        ThemeManager manager;
        QCOMPARE(packIds(manager),
                 QStringList({"a", "b", "night", "nimsel", "nimsel-flat", "pumbrel", "summer", "wuffet"}));
        // sun.png was never written: the path comes from the json, with no check that the picture
        // exists.
        QCOMPARE(manager.getCatPack("summer"), m_data->path("catpacks/summer/sun.png"));
        // A path in the resources shows that the compiled-in pack won over the player's file of
        // the same id.
        QVERIFY(manager.getCatPack("pumbrel").startsWith(":/"));
        QVERIFY(log.contains("[Theme] CatPack( \"night\" ) not added to prevent id duplication"));
        QVERIFY(log.contains("[Theme] Couldn't load catpack json: Catpack name"));
    }

    void choosesTheCat()
    {
        FS::write("catpacks/sky.png", {});
        ThemeManager manager;
        m_services->settings()->set("BackgroundCat", "sky");
        // Without an argument the pack comes from the BackgroundCat setting; an id passed in, as
        // below, takes precedence over it.
        QCOMPARE(manager.getCatPack(), m_data->path("catpacks/sky.png"));
        QVERIFY(manager.getCatPack("wuffet").startsWith(":/backgrounds/wuffet"));

        QVERIFY(FS::deletePath("catpacks/sky.png"));
        manager.refresh();
        LogCapture log;
        // The setting still names the deleted pack, so a compiled-in one steps in. Only the start
        // of the path is compared.
        QVERIFY(manager.getCatPack().startsWith(":/backgrounds/nimsel"));
        QCOMPARE(log.texts(QtWarningMsg), QStringList("[Theme] Tried to get invalid catPack: \"\""));
    }

    void appliesTheAppearance()
    {
        ThemeManager manager;
        QVERIFY(manager.logColors().foreground.isEmpty());
        manager.applyAppearance(true);
        QCOMPARE(QIcon::themeName(), "pe_colored");
        QCOMPARE(manager.logColors().foreground.value(MessageLevel::Error), QColor(Qt::red));

        // Spoils the palette and the icon setting together, to show that an unknown icon theme is
        // only logged: the previous icons stay, and the colours are applied all the same.
        QApplication::setPalette(Qt::black);
        m_services->settings()->set("IconTheme", "gone");
        LogCapture log;
        manager.applyAppearance(true);
        QCOMPARE(QIcon::themeName(), "pe_colored");
        QCOMPARE(QApplication::palette().color(QPalette::Window), QColor(Qt::white));
        QCOMPARE(log.texts(QtWarningMsg), QStringList("[Theme] Tried to set invalid icon theme: \"gone\""));
        QVERIFY(log.contains("[Theme] Applied light theme with window color \"#ffffff\""));
    }

    void livesWithoutFolders()
    {
        // Plain files take the names of both folders, so these can't be created. That costs two
        // warnings, while the compiled-in themes and packs remain available.
        FS::write("iconthemes", {});
        FS::write("catpacks", {});
        LogCapture log;
        const ThemeManager manager;
        QCOMPARE(log.texts(QtWarningMsg),
                 QStringList({"[Theme] Couldn't create icon theme folder", "[Theme] Couldn't create catpacks folder"}));
        QCOMPARE(manager.getValidIconThemes().size(), 11);
        QCOMPARE(manager.getValidCatPacks().size(), 4);
    }

private:
    std::unique_ptr<TemporaryData> m_data;
    std::unique_ptr<TestServices> m_services;
    // Filled by initTestCase() and only read after that.
    QStringList m_searchPaths;
};

QTEST_MAIN(tst_ThemeManager)
#include "tst_ThemeManager.moc"
