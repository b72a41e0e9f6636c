// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QStringList>

namespace Commandline {

/// Splits what a user typed at its spaces. Double quotes and apostrophes keep spaces together; only between
/// them does a backslash escape, so that unquoted paths keep theirs. Empty arguments are dropped, quoted ones too.
QStringList splitArgs(const QString& text);

} // namespace Commandline
