// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

/// Masks private data in a log: user names in home folders, session ids, refresh tokens and device codes. Every log
/// that leaves this machine or goes to the clipboard passes through here.
void anonymizeLog(QString& log);
