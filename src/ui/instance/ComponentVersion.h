// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

class PackProfile;
class QWidget;

/// Whether the player gives up the changes to a component of that name.
bool confirmReversion(QWidget* parent, const QString& name);

/// Adds a component, or gives it another version, and begins to resolve the list. Asks before that drops changes of the
/// player's, and tells of a failure. False when the component is as it was.
bool changeComponentVersion(QWidget* parent, PackProfile* components, const QString& uid, const QString& version);
