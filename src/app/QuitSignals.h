// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

class QObject;

/// The end of the session and Ctrl+C close the launcher as its user would, but abort what keeps a window open. A second
/// signal ends it at once.
/// For the event loop: until that runs there is nothing to close.
void quitOnSignals(QObject* context);
