// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

class QObject;

/// The end of the session and Ctrl+C close the launcher as its user would. A second signal ends it at once.
void quitOnSignals(QObject* context);
