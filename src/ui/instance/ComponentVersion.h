// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

class PackProfile;
class QWidget;

/// Asks whether to discard the player's changes to the component called `name`.
bool confirmReversion(QWidget* parent, const QString& name);

/// Adds a component or changes its version, and starts resolving the components. Asks before the player's changes are
/// lost, and shows an error on failure. Returns false if nothing was changed.
bool changeComponentVersion(QWidget* parent, PackProfile* components, const QString& uid, const QString& version);
