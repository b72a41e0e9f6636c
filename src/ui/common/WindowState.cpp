// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/WindowState.h"

#include "core/AppServices.h"
#include "core/SettingsObject.h"

#include <QScreen>
#include <QWidget>

namespace {

// Keeps window states in the settings as Base64 text, since they are binary. A restored window
// that no longer fits its screen is shrunk first and then moved, leaving this height free at the
// top.
constexpr int titleBarHeight = 36; // an estimate, as the real height is unknown before the window is shown

} // namespace

QByteArray WindowState::stored(const QString& setting)
{
    return QByteArray::fromBase64(AppServices::instance()->settings()->get(setting).toByteArray());
}

void WindowState::store(const QString& setting, const QByteArray& state)
{
    AppServices::instance()->settings()->set(setting, QString::fromLatin1(state.toBase64()));
}

void WindowState::restoreGeometry(QWidget& window, const QString& setting)
{
    const bool isRestored = window.restoreGeometry(stored(setting));
    QRect place = window.geometry();
    const QSize size = place.size().boundedTo(maxWindowSize(window));
    // The virtual geometry covers all screens of the desktop, so a window that spans two of them
    // is left alone.
    const bool isInside = size == place.size() && window.screen()->availableVirtualGeometry().contains(place);
    if (!isRestored || isInside || window.isMaximized() || window.isFullScreen())
        return;
    const QRect room = window.screen()->availableGeometry().adjusted(0, titleBarHeight, 0, 0);
    place.setSize(size);
    // The top left corner is corrected last, so it wins. In a room from 0 to 1919, a window at
    // 1500 with width 800 ends at 2299; it is moved to end at 1919, and so starts at 1120.
    place.moveBottomRight({std::min(place.right(), room.right()), std::min(place.bottom(), room.bottom())});
    place.moveTopLeft({std::max(place.left(), room.left()), std::max(place.top(), room.top())});
    window.setGeometry(place);
}

QSize WindowState::maxWindowSize(const QWidget& window)
{
    return window.screen()->availableSize() - QSize(0, titleBarHeight);
}
