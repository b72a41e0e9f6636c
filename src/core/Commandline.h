// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QStringList>

namespace Commandline {

/// Splits a command line at its spaces, except within double or single quotes. A backslash escapes only within quotes,
/// so that unquoted paths keep theirs. Empty arguments are dropped, even quoted ones.
QStringList splitArgs(const QString& text);

} // namespace Commandline
