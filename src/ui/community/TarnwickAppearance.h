// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QObject>

#include <functional>

/// The colours of the community's widgets. Their style sheets contain tokens such as "@panel;", each of which stands
/// for a light and a dark colour.
namespace TarnwickAppearance {

/// Whether the application has a dark palette.
bool isDark();
/// Replaces the tokens by colours. A token without ";" after it is not replaced.
QString resolveStyleSheet(QString text);
/// An HTML link with the address as its text. Its colour is a token.
QString linkTo(const QUrl& page);
/// Sets the style sheet with its tokens replaced, unless the widget already has it.
void applyStyleSheet(QWidget* widget, const QString& text);

/// A style sheet for narrow scroll bars.
extern const char* const slimScrollBars;

/// Calls `callback` at once, and after each change of the application's palette.
class PaletteWatcher : public QObject
{
public:
    PaletteWatcher(QObject* parent, std::function<void()> callback);

    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    const std::function<void()> m_callback;
};

} // namespace TarnwickAppearance
