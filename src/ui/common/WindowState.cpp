// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/WindowState.h"

#include "core/AppServices.h"
#include "core/SettingsObject.h"

QByteArray WindowState::stored(const QString& setting)
{
    return QByteArray::fromBase64(AppServices::instance()->settings()->get(setting).toByteArray());
}

void WindowState::store(const QString& setting, const QByteArray& state)
{
    AppServices::instance()->settings()->set(setting, QString::fromLatin1(state.toBase64()));
}
