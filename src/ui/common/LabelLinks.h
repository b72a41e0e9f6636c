// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

class QLabel;

/// Opens the label's links with `DesktopServices::openLink`, as they may come from outside. The label's own property
/// `openExternalLinks` would open links of every scheme.
void enableLinks(QLabel* label);
