// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QMap>

/// Enough of the main window and the settings to see them change their language.
QMap<QByteArray, QString> frenchTexts();
