// SPDX-License-Identifier: GPL-3.0-or-later
#include <QIcon>
#include <QTest>

// Checks that the icon themes in the resources can show the icons that are asked for by name or by
// path. initTestCase() first limits the icon search of the whole process to the resources; the
// other tests depend on that. One test then switches through the themes and draws a list of icons
// in each, which also accepts icons that a theme inherits. The other looks directly for files of
// the flat theme, where no such inheritance helps.
class tst_IconThemes : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase()
    {
        // Without this, the system's icon themes would hide missing icons.
        QIcon::setThemeSearchPaths({":/icons"});
        // Qt also looks for loose icon files in these folders when a theme lacks an icon, and such
        // a find would hide the gap as well.
        QIcon::setFallbackSearchPaths({});
    }

    // One row for each theme, so a failure names the theme and the remaining themes are still
    // checked.
    void showsEveryIcon_data()
    {
        QTest::addColumn<QString>("theme");
        for (const char* theme : {"pe_colored", "pe_light", "pe_dark", "pe_blue", "breeze_light", "breeze_dark", "OSX",
                                  "iOS", "flat", "flat_white", "bellweir"})
            QTest::newRow(theme) << theme;
    }
    void showsEveryIcon()
    {
        QFETCH(QString, theme);
        // The theme is a setting of the whole process, and the fromTheme() calls below use
        // whichever was set last.
        QIcon::setThemeName(theme);
        // An icon may also be found in a theme that this one inherits from or falls back on. The
        // file proves that the theme itself is in the resources, which the drawn icons alone would
        // not.
        QVERIFY(QFile::exists(":/icons/" + theme + "/scalable/settings.svg"));

        const char* const names[] = {"about",
                                     "accounts",
                                     "adoptium",
                                     "appearance",
                                     "atlauncher",
                                     "atlauncher-placeholder",
                                     "azul",
                                     "bug",
                                     "cat",
                                     "centralmods",
                                     "checkupdate",
                                     "copy",
                                     "coremods",
                                     "custom-commands",
                                     "datapacks",
                                     "delete",
                                     "dialog-cancel",
                                     "dialog-error",
                                     "dialog-information",
                                     "dialog-ok",
                                     "dialog-question",
                                     "dialog-warning",
                                     "discord",
                                     "emblem-symbolic-link",
                                     "export",
                                     "externaltools",
                                     "folder",
                                     "help",
                                     "instance-settings",
                                     "java",
                                     "language",
                                     "launch",
                                     "launcher",
                                     "loadermods",
                                     "log",
                                     "matrix",
                                     "minecraft",
                                     "mojang",
                                     "new",
                                     "news",
                                     "noaccount",
                                     "notes",
                                     "openj9_hex_custom",
                                     "packages",
                                     "proxy",
                                     "reddit-alien",
                                     "refresh",
                                     "rename",
                                     "resourcepacks",
                                     "screenshot-placeholder",
                                     "screenshots",
                                     "server",
                                     "settings",
                                     "shaderpacks",
                                     "shortcut",
                                     "star",
                                     "status-bad",
                                     "status-good",
                                     "status-running",
                                     "status-yellow",
                                     "tag",
                                     "technic",
                                     "text-x-generic",
                                     "unknown_server",
                                     "viewfolder",
                                     "window-close",
                                     "worlds"};
        // The first icon that fails ends the row, with its name as the message.
        for (const char* name : names) {
            // An unknown name gives an empty icon, whose pixmap turns into a null image. Drawing
            // the icon also shows whether its file can be read, which a check for existence would
            // not.
            const QImage picture = QIcon::fromTheme(name).pixmap(16).toImage();
            QVERIFY2(!picture.isNull(), name);
            // Takes the size and format from the picture itself, as the pixmap need not be exactly
            // 16 pixels wide, and images that differ in either would never be equal.
            QImage blank(picture.size(), picture.format());
            blank.fill(Qt::transparent);
            // An icon that is found but draws nothing leaves a fully transparent picture, which is
            // not null and so passes the check above.
            QVERIFY2(picture != blank, name);
        }
    }

    // All these names are also in the list of showsEveryIcon(), but there an inherited icon is
    // enough. Opening by path bypasses the lookup through themes, so each file must lie in the
    // flat folder itself.
    void holdsWhatTheNavigationOpensByPath()
    {
        for (const char* name :
             {"accounts", "appearance",  "externaltools", "instance-settings", "java",        "language",
              "launch",   "loadermods",  "log",           "minecraft",         "news",        "notes",
              "packages", "proxy",       "rename",        "resourcepacks",     "screenshots", "server",
              "settings", "shaderpacks", "worlds"})
            QVERIFY2(QFile::exists(QString(":/icons/flat/scalable/%1.svg").arg(name)), name);
    }
};

// Icons are drawn through QPixmap, which needs a GUI application.
QTEST_MAIN(tst_IconThemes)
#include "tst_IconThemes.moc"
