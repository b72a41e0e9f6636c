// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QObject>

#include <functional>

/// The colours of the community's widgets. Their style sheets name tokens such as "@panel;", which stand for one colour
/// on a light and for another one on a dark palette.
namespace TarnwickAppearance {

/// Whether windows are darker than their texts.
bool isDark();
/// Replaces the tokens. Each has to end with ";".
QString resolveStyleSheet(QString text);
/// A link that shows its address, with a token for its colour.
QString linkTo(const QUrl& page);
/// Does nothing when the widget has this style sheet already.
void applyStyleSheet(QWidget* widget, const QString& text);

/// A style sheet for what scrolls in little room.
extern const char* const slimScrollBars;

/// Calls back at once, and again after each change of the application's palette.
class PaletteWatcher : public QObject
{
public:
    PaletteWatcher(QObject* parent, std::function<void()> callback);

    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    const std::function<void()> m_callback;
};

} // namespace TarnwickAppearance
