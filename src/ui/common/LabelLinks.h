// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

class QLabel;

/// Opens what is clicked in the label with `DesktopServices::openLink`, as the links may come from outside. Its own
/// property `openExternalLinks` opens links of every kind.
void openLinksOf(QLabel* label);
