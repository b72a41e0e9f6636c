// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

class QString;

/// Creates a link to a program in a folder of the PATH, so that terminals find it. Creates a missing folder, and
/// replaces an existing `target`. May ask for an administrator's password, and blocks meanwhile.
bool createProgramLinkAt(const QString& program, const QString& target);
