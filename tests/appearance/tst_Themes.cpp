// SPDX-License-Identifier: GPL-3.0-or-later
#include "appearance/ITheme.h"

#include "core/Rainbow.h"

#include <QApplication>
#include <QDir>
#include <QLabel>
#include <QStyleFactory>
#include <QTest>
#include <QToolBar>

// Tests the colours of the bright theme, the helpers that fade a palette and choose log colours,
// and the style that overrides a few hints. The first tests compare returned values only. The
// later ones call apply(), which changes the style, palette, style sheet and search paths of the
// whole application, then disturb these and see whether the theme holds. Since that state outlives
// a test, each test that depends on the theme applies it first.
class tst_Themes : public QObject
{
    Q_OBJECT

private slots:
    void paintsBright()
    {
        const QPalette palette = BrightTheme().colorScheme();
        const QMap<QPalette::ColorRole, QString> colors{
            {QPalette::Window, "#ffffff"},
            {QPalette::WindowText, "#111111"},
            {QPalette::Base, "#ffffff"},
            {QPalette::AlternateBase, "#f0f0f0"},
            {QPalette::ToolTipBase, "#ffffff"},
            {QPalette::ToolTipText, "#111111"},
            {QPalette::PlaceholderText, "#5a626a"},
            {QPalette::Text, "#000000"},
            {QPalette::Button, "#f9f9f9"},
            {QPalette::ButtonText, "#000000"},
            {QPalette::BrightText, "#ff0000"},
            {QPalette::Link, "#2589a4"},
            {QPalette::Highlight, "#89cf54"},
            {QPalette::HighlightedText, "#000000"},
        };
        for (const auto& [role, color] : colors.asKeyValueRange()) {
            QCOMPARE(palette.color(QPalette::Active, role).name(), color);
            QCOMPARE(palette.color(QPalette::Inactive, role).name(), color);
        }
        // In the disabled group the window text and the base get other colours, while the
        // placeholder text keeps its own.
        QCOMPARE(palette.color(QPalette::Disabled, QPalette::WindowText), QColor(136, 136, 136));
        QCOMPARE(palette.color(QPalette::Disabled, QPalette::PlaceholderText), QColor("#5a626a"));
        QVERIFY(palette.color(QPalette::Disabled, QPalette::Base) != palette.color(QPalette::Base));
    }

    void fadesIntoTheDisabledGroup()
    {
        // Each group gets a different colour, so the result shows which group was the source and
        // which ones were left alone.
        QPalette palette;
        for (int role = 0; role < QPalette::NColorRoles; ++role) {
            palette.setColor(QPalette::Active, QPalette::ColorRole(role), Qt::black);
            palette.setColor(QPalette::Inactive, QPalette::ColorRole(role), Qt::green);
            palette.setColor(QPalette::Disabled, QPalette::ColorRole(role), Qt::blue);
        }
        const QPalette faded = ITheme::fadeInactive(palette, 0.2, Qt::white);

        int fadedRoles = 0;
        for (int role = 0; role < QPalette::NColorRoles; ++role) {
            QCOMPARE(faded.color(QPalette::Active, QPalette::ColorRole(role)), QColor(Qt::black));
            QCOMPARE(faded.color(QPalette::Inactive, QPalette::ColorRole(role)), QColor(Qt::green));
            // The source is the black of the active group: with 0.2 of white it becomes 0.2 * 255
            // = 51 per channel. The comparison adds 1 for each role that was faded.
            fadedRoles += faded.color(QPalette::Disabled, QPalette::ColorRole(role)) == QColor(51, 51, 51);
        }
        // Just 13 roles are faded. The others, such as Mid, keep the blue they had in the disabled
        // group.
        QCOMPARE(fadedRoles, 13);
        QCOMPARE(faded.color(QPalette::Disabled, QPalette::Mid), QColor(Qt::blue));
    }

    void colorsLogLines()
    {
        const LogColors bright = BrightTheme().logColors();
        const QMap<MessageLevel, QColor> plain{{MessageLevel::Launcher, "#800080"},
                                               {MessageLevel::Debug, "#008000"},
                                               {MessageLevel::Warning, "#ffa500"},
                                               {MessageLevel::Error, "#ff0000"},
                                               {MessageLevel::Fatal, "#ff0000"}};
        QVERIFY(bright.foreground == plain);
        // The extra parentheses keep the commas inside the braces from splitting the macro's
        // argument.
        QVERIFY((bright.background == QMap<MessageLevel, QColor>{{MessageLevel::Fatal, Qt::black}}));

        QPalette dark;
        dark.setColor(QPalette::Base, "#202020");
        dark.setColor(QPalette::Text, "#eeeeee");
        // For a dark palette the same levels get colours, but each is expected to lean towards the
        // text colour; Debug is compared as an example. The background of fatal lines does not
        // change.
        const LogColors onDark = ITheme::defaultLogColors(dark);
        QCOMPARE(onDark.foreground.keys(), plain.keys());
        QCOMPARE(onDark.foreground[MessageLevel::Debug], Rainbow::tint("#eeeeee", "#008000", 0.5));
        QVERIFY(onDark.background == bright.background);
    }

    void appliesAgainAndAgain()
    {
        // Leftovers of another theme: apply() must clear both the style sheet and the search path.
        qApp->setStyleSheet("QLabel { color: red }");
        QDir::setSearchPaths("theme", {"/somewhere"});
        // The second round shows that applying again does not wrap the old wrapper. The base style
        // must be Fusion itself and not another proxy.
        for (int time = 0; time < 2; ++time) {
            BrightTheme().apply(true);
            const auto* style = dynamic_cast<HintOverrideProxyStyle*>(QApplication::style());
            QVERIFY(style);
            QCOMPARE(style->objectName(), "fusion");
            QCOMPARE(style->baseStyle()->metaObject()->className(), "QFusionStyle");
            QCOMPARE(QApplication::palette().color(QPalette::Highlight), QColor("#89cf54"));
            QCOMPARE(qApp->styleSheet(), "");
            QCOMPARE(QDir::searchPaths("theme"), QStringList());
        }
    }

    void keepsItsColorsWhenTheDesktopChanges()
    {
        // The theme is a temporary that is gone after this line, so whatever guards the colours
        // must not depend on it.
        BrightTheme().apply(true);
        const QPalette bright = QApplication::palette();
        const QLabel label;
        QApplication::setPalette(Qt::black);
        // The palette is back as soon as setPalette() returns, with no event loop in between.
        // Widgets such as the label must follow too.
        QCOMPARE(QApplication::palette(), bright);
        QCOMPARE(label.palette().color(QPalette::Window), QColor(Qt::white));

        // KDE also replaces the style when the player switches the global theme, and its style colours tool bars.
        QToolBar toolBar;
        // Twice, because the guard must still be in place after it has restored the theme once.
        for (int time = 0; time < 2; ++time) {
            QApplication::setStyle(QStyleFactory::create("Windows"));
            QApplication::setPalette(Qt::black);
            // The tool bar now has a palette of its own, which a new application palette alone
            // would not replace.
            toolBar.setPalette(Qt::black);
            // The style comes back later, through the event loop, so this has to wait. Palette and
            // tool bar are compared only after that.
            QTRY_COMPARE(QApplication::style()->objectName(), "fusion");
            QCOMPARE(QApplication::palette(), bright);
            QCOMPARE(toolBar.palette().color(QPalette::Window), QColor(Qt::white));
            QCOMPARE(QApplication::style()->styleHint(QStyle::SH_ItemView_ActivateItemOnSingleClick), 0);
        }
    }

    void leavesSelectedPicturesTheirColors()
    {
        BrightTheme().apply(true);
        QPixmap face(8, 8);
        face.fill(Qt::red);
        // QIcon lets the application's style draw the selected and disabled forms. Styles usually
        // tint a selected picture with the highlight colour; this one must leave it alone, yet
        // still change a disabled picture.
        QCOMPARE(QIcon(face).pixmap(face.size(), QIcon::Selected).toImage().pixelColor(4, 4), QColor(Qt::red));
        QVERIFY(QIcon(face).pixmap(face.size(), QIcon::Disabled).toImage().pixelColor(4, 4) != QColor(Qt::red));
    }

    void changesThreeHints()
    {
        // Without a given style, QProxyStyle falls back to a default one, whose name the wrapper
        // must take over.
        HintOverrideProxyStyle style(nullptr);
        QCOMPARE(style.objectName(), style.baseStyle()->objectName());
        // 0 means that a single click does not activate an item.
        QCOMPARE(style.styleHint(QStyle::SH_ItemView_ActivateItemOnSingleClick, nullptr, nullptr, nullptr), 0);
        // The number is a set of mouse buttons: left (1) and middle (4) make 5, and they move a
        // slider straight to the click. The right button (2) below moves it by pages.
        QCOMPARE(style.styleHint(QStyle::SH_Slider_AbsoluteSetButtons, nullptr, nullptr, nullptr), 5);
        QCOMPARE(style.styleHint(QStyle::SH_Slider_PageSetButtons, nullptr, nullptr, nullptr), 2);
        // A hint that is not overridden must come unchanged from the base style.
        QCOMPARE(style.styleHint(QStyle::SH_ToolTip_Mask, nullptr, nullptr, nullptr),
                 style.baseStyle()->styleHint(QStyle::SH_ToolTip_Mask));
    }
};

QTEST_MAIN(tst_Themes)
#include "tst_Themes.moc"
