// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QMap>

/// Translations for the main window and the settings: enough to see that the language changes.
QMap<QByteArray, QString> frenchTexts();
