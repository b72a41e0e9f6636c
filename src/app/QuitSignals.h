// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

class QObject;

/// Closes all windows at the end of the session and on Ctrl+C, and aborts tasks that would keep a window open. A second
/// signal ends the launcher at once.
/// Signals are handled in the event loop.
void quitOnSignals(QObject* context);
