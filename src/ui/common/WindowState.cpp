// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/WindowState.h"

#include "core/AppServices.h"
#include "core/SettingsObject.h"

#include <QScreen>
#include <QWidget>

QByteArray WindowState::stored(const QString& setting)
{
    return QByteArray::fromBase64(AppServices::instance()->settings()->get(setting).toByteArray());
}

void WindowState::store(const QString& setting, const QByteArray& state)
{
    AppServices::instance()->settings()->set(setting, QString::fromLatin1(state.toBase64()));
}

QSize WindowState::roomFor(const QWidget& window)
{
    constexpr int titleBar = 36; // nobody knows how high it is before the window shows
    return window.screen()->availableSize() - QSize(0, titleBar);
}
