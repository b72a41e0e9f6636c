// SPDX-License-Identifier: GPL-3.0-or-later
#include "appearance/ITheme.h"

#include "core/Rainbow.h"

#include <QApplication>
#include <QDir>
#include <QMenuBar>
#include <QPointer>
#include <QStyleFactory>
#include <QToolBar>

namespace {

/// Restores the colours of a theme when the desktop replaces them, as KDE does after any change of its own colours.
class PaletteKeeper : public QObject
{
public:
    // The style in use is the parent, so the filter disappears along with it and cannot bring back
    // the colours of an earlier theme.
    PaletteKeeper(const QPalette& palette, QObject* parent) : QObject(parent), m_palette(palette)
    {
        qApp->installEventFilter(this);
    }

    bool eventFilter(QObject* watched, QEvent* event) override
    {
        // A filter on the application object sees the events of all objects in the main thread,
        // hence the test of `watched`.
        if (watched == qApp && event->type() == QEvent::ApplicationPaletteChange)
            QApplication::setPalette(m_palette); // sends no event when the palette stays the same
        return false;
    }

private:
    const QPalette m_palette;
};

// Installs the style and prepares to install it again if something other than this function
// replaces it. QApplication owns the style and deletes the previous one.
void applyStyle(const QString& name, const QPalette& palette)
{
    // Shared by all calls, and null as soon as the style it points to is destroyed.
    static QPointer<QStyle> style;
    // Must point to the new style before `setStyle` deletes the old one, so that the `restore` of
    // the old one finds a style and gives up.
    style = new HintOverrideProxyStyle(QStyleFactory::create(name));
    QApplication::setStyle(style);
    QApplication::setPalette(palette);
    new PaletteKeeper(palette, style);
    // KDE replaces the style when the player switches the global theme.
    const auto restore = [=] {
        // When theme B follows theme A, the end of A's style leads here, but the pointer already
        // holds B's. When the desktop removes B's style, the pointer is null, and B is applied
        // again.
        if (style) // of a theme that was applied later
            return;
        applyStyle(name, palette);
        // An empty palette makes these bars inherit the colours of the application again.
        for (QWidget* widget : QApplication::allWidgets()) { // KDE's style has given these their own colours
            if (qobject_cast<QToolBar*>(widget) || qobject_cast<QMenuBar*>(widget))
                widget->setPalette({});
        }
    };
    // Queued, so that the foreign change of style is complete before ours is set, instead of
    // interrupting it while the old style is being destroyed.
    QObject::connect(style, &QObject::destroyed, qApp, restore, Qt::QueuedConnection);
}

} // namespace

void ITheme::apply(bool)
{
    // Remove the old style sheet first, as Qt would wrap the new style in a proxy for it.
    qApp->setStyleSheet({});
    applyStyle(qtTheme(), colorScheme());
    qApp->setStyleSheet(appStyleSheet());
    // Replaces the whole list, so nothing is found in the folders of the previous theme any more.
    QDir::setSearchPaths("theme", resourceSearchPaths());
}

// Reads the active colours and writes only the disabled ones, so a second call does not fade them
// further. The active colours must be final before the call.
QPalette ITheme::fadeInactive(QPalette palette, double amount, const QColor& color)
{
    for (const QPalette::ColorRole role :
         {QPalette::Window, QPalette::WindowText, QPalette::Base, QPalette::AlternateBase, QPalette::ToolTipBase,
          QPalette::ToolTipText, QPalette::Text, QPalette::Button, QPalette::ButtonText, QPalette::BrightText,
          QPalette::Link, QPalette::Highlight, QPalette::HighlightedText})
        palette.setColor(QPalette::Disabled, role, Rainbow::mix(palette.color(QPalette::Active, role), color, amount));
    return palette;
}

LogColors ITheme::defaultLogColors(const QPalette& palette)
{
    const QColor background = palette.color(QPalette::Base);
    const QColor text = palette.color(QPalette::Text);
    // Compares the brightness of text and background, so a dark theme is recognised by its colours
    // and needs no flag.
    const bool lightOnDark = Rainbow::luma(text) > Rainbow::luma(background);

    LogColors colors;
    colors.background = {{MessageLevel::Fatal, Qt::black}};
    colors.foreground = {{MessageLevel::Launcher, QColorConstants::Svg::purple},
                         {MessageLevel::Debug, QColorConstants::Svg::green},
                         {MessageLevel::Warning, QColorConstants::Svg::orange},
                         {MessageLevel::Error, QColorConstants::Svg::red},
                         {MessageLevel::Fatal, QColorConstants::Svg::red}};
    // Plain colours such as purple are hard to read on a dark background, so they are tinted with
    // the text colour.
    if (lightOnDark) {
        for (QColor& color : colors.foreground)
            color = Rainbow::tint(text, color, 0.5);
    }
    return colors;
}

QString BrightTheme::name() const
{
    return QObject::tr("Bright");
}

QPalette BrightTheme::colorScheme() const
{
    const QColor text(0x11, 0x11, 0x11);
    const QColor button(0xf9, 0xf9, 0xf9);

    // From these two colours Qt derives the roles that are not set below, such as the light and
    // dark edges of frames.
    QPalette palette(button, Qt::white);
    palette.setColor(QPalette::Window, Qt::white);
    palette.setColor(QPalette::WindowText, text);
    palette.setColor(QPalette::Base, Qt::white);
    palette.setColor(QPalette::AlternateBase, {0xf0, 0xf0, 0xf0});
    palette.setColor(QPalette::ToolTipBase, Qt::white);
    palette.setColor(QPalette::ToolTipText, text);
    palette.setColor(QPalette::PlaceholderText, {0x5a, 0x62, 0x6a});
    palette.setColor(QPalette::Text, Qt::black);
    palette.setColor(QPalette::Button, button);
    palette.setColor(QPalette::ButtonText, Qt::black);
    palette.setColor(QPalette::BrightText, Qt::red);
    palette.setColor(QPalette::Link, {0x25, 0x89, 0xa4});
    palette.setColor(QPalette::Highlight, {0x89, 0xcf, 0x54});
    palette.setColor(QPalette::HighlightedText, Qt::black);
    // Has to follow the active colours, which it reads, and precede the next line, whose colour it
    // would overwrite.
    palette = fadeInactive(palette, fadeAmount(), fadeColor());
    palette.setColor(QPalette::Disabled, QPalette::Base, {0xf0, 0xf0, 0xf0}); // otherwise an empty field looks enabled
    return palette;
}

HintOverrideProxyStyle::HintOverrideProxyStyle(QStyle* base) : QProxyStyle(base)
{
    // Takes the name from `baseStyle()`, as `base` may be null. With it, the proxy goes by the
    // same name as the style it wraps.
    setObjectName(baseStyle()->objectName());
}

int HintOverrideProxyStyle::styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                                      QStyleHintReturn* returnData) const
{
    switch (hint) {
    case SH_ItemView_ActivateItemOnSingleClick:
        // Keeps a single click for selecting, even on desktops where it would open the item.
        return 0;
    case SH_Slider_AbsoluteSetButtons: // a click into the groove moves the handle there
        // The result is a set of buttons. The right one is left out, as it moves the slider by
        // pages instead.
        return Qt::LeftButton | Qt::MiddleButton;
    case SH_Slider_PageSetButtons:
        return Qt::RightButton;
    default:
        return QProxyStyle::styleHint(hint, option, widget, returnData);
    }
}

QPixmap HintOverrideProxyStyle::generatedIconPixmap(QIcon::Mode mode, const QPixmap& picture,
                                                    const QStyleOption* option) const
{
    // Only the selected state is left untouched. Disabled pictures still get their usual look from
    // the base style.
    return mode == QIcon::Selected ? picture : QProxyStyle::generatedIconPixmap(mode, picture, option);
}
