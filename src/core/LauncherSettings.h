// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

class SettingsObject;

/// Registers the settings of the whole launcher, with the ids under which earlier versions stored them.
void registerLauncherSettings(SettingsObject& settings, const QString& consoleFont);
