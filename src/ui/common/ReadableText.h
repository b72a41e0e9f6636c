// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

class QColor;
class QStyleOptionViewItem;

/// Makes the text colour of a row readable in the player's theme, which models do not know, by mixing in as much of the
/// `usual` colour as needed. Delegates call this after `initStyleOption`.
void makeTextReadable(QStyleOptionViewItem& row, const QColor& usual);
