// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

class QColor;
class QStyleOptionViewItem;

/// For delegates, after `initStyleOption`: models choose colours of texts without knowing the player's theme. Mixes as
/// much of the `usual` colour into that of the row as it needs to be read.
void makeTextReadable(QStyleOptionViewItem& row, const QColor& usual);
