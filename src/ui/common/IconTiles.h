// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

class QListView;

/// Shows the rows of a list as tiles of one size, each a picture with one line for the name. Files can be dropped
/// there.
void showAsTiles(QListView* view);
