// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QMap>

/// Enough of the settings window to see it change its language.
QMap<QByteArray, QString> germanTexts();
