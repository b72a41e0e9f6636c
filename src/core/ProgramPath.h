// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

class QString;

/// Makes a program known to terminals by a link in one of their folders, which is created when it is missing. What lies
/// at `target` is replaced. May ask the player for the password of an administrator, and waits for it.
bool linkIntoProgramPath(const QString& program, const QString& target);
