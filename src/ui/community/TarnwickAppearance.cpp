// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/TarnwickAppearance.h"

#include <QApplication>
#include <QEvent>
#include <QPalette>
#include <QUrl>
#include <QWidget>

namespace {

// Turns style sheets with colour tokens into ones Qt can read, using the light or dark column of a
// single table. The column follows from the application's palette at the moment of the call, so
// resolved text becomes outdated when the palette changes. PaletteWatcher closes that gap: its
// callback is the place to resolve and set the style sheets again.
struct PaletteToken
{
    const char* name;
    const char* light;
    const char* dark;
};

constexpr PaletteToken paletteTokens[] = {
    {"@surface", "#ffffff", "#1c2026"},
    {"@text", "#1f2328", "#ebeff4"},
    {"@muted", "#57606a", "#b0bccb"},
    {"@border", "#d0d7de", "#414a56"},
    {"@controlBorder", "#8c959f", "#697888"},
    {"@panel", "#f6f8fa", "#262d36"},
    {"@hover", "#eef1f4", "#333d49"},
    {"@link", "#0969da", "#91c6ff"},
    {"@selected", "#ddf4ff", "#264567"},
    {"@greenText", "#1a7f37", "#86db9f"},
    {"@greenPanel", "#dafbe1", "#1f3b2b"},
    {"@greenButton", "#1a7f37", "#1e713c"},
    {"@greenButtonHover", "#176d30", "#236f42"},
    {"@alertRow", "#fff8e5", "#342d21"},
    {"@alertPanel", "#fff1c2", "#49391f"},
    {"@alertText", "#7d4e00", "#f0ca82"},
    {"@errorPanel", "#ffebe9", "#482731"},
    {"@errorText", "#a40e26", "#ffa8ba"},
    {"@navErrorBorder", "#eab9bf", "#95505e"},
    {"@navErrorHover", "#ffdde1", "#633240"},
    {"@navPendingBorder", "#e2c983", "#876a35"},
    {"@navGreenBorder", "#a6d5b2", "#437859"},
    {"@navGreenHover", "#c8f1d1", "#2b503a"},
    {"@navCommunityBorder", "#b8d2ea", "#45647e"},
    {"@navGameHover", "#f2eaf9", "#463751"},
    {"@disabledPanel", "#eaeef2", "#303741"},
    {"@disabledText", "#6e7781", "#92a0ae"},
};

} // namespace

// Contains `@controlBorder;`, so it has to go through `applyStyleSheet` or `resolveStyleSheet`
// before Qt can use it.
const char* const TarnwickAppearance::slimScrollBars = R"(
    QScrollBar {background: transparent;}
    QScrollBar:horizontal {height: 7px;}
    QScrollBar:vertical {width: 7px;}
    QScrollBar::handle {background: @controlBorder; border-radius: 3px; min-width: 30px; min-height: 30px;}
    QScrollBar::add-line, QScrollBar::sub-line {width: 0; height: 0;}
)";

bool TarnwickAppearance::isDark()
{
    // A window darker than its text counts as dark, and equal lightness counts as light.
    const QPalette palette = QGuiApplication::palette();
    return palette.color(QPalette::Window).lightness() < palette.color(QPalette::WindowText).lightness();
}

QString TarnwickAppearance::resolveStyleSheet(QString text)
{
    const bool dark = isDark();
    // The semicolon is part of the search because some names begin with another one. Without it,
    // `@greenButton` would also match inside `@greenButtonHover;` and leave `#1a7f37Hover;`
    // behind.
    for (const PaletteToken& token : paletteTokens)
        text.replace(QString(token.name) + ';', QString(dark ? token.dark : token.light) + ';');
    return text;
}

QString TarnwickAppearance::linkTo(const QUrl& page)
{
    // The single `arg` call fills both places. `@link;` stays in the result, so the caller can
    // resolve it again for another palette.
    return QString("<a style='color:@link;' href='%1'>%1</a>").arg(page.toString(QUrl::FullyEncoded).toHtmlEscaped());
}

void TarnwickAppearance::applyStyleSheet(QWidget* widget, const QString& text)
{
    const QString resolved = resolveStyleSheet(text);
    // Qt styles a widget and its children anew whenever a style sheet is set, which is wasted work
    // for an equal text.
    if (widget->styleSheet() != resolved)
        widget->setStyleSheet(resolved);
}

TarnwickAppearance::PaletteWatcher::PaletteWatcher(QObject* parent, std::function<void()> callback)
    : QObject(parent), m_callback(std::move(callback))
{
    // Runs inside the constructor, so whatever the callback uses must exist before the watcher is
    // created.
    m_callback();
    qApp->installEventFilter(this);
}

bool TarnwickAppearance::PaletteWatcher::eventFilter(QObject* watched, QEvent* event)
{
    // A filter on the application sees the events of its other objects too, hence the check of
    // `watched`. The queued call runs after the event has been handled, and is dropped if the
    // watcher is deleted first.
    if (watched == qApp && event->type() == QEvent::ApplicationPaletteChange)
        QMetaObject::invokeMethod(this, m_callback, Qt::QueuedConnection);
    return false;
}
