// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/ChoiceView.h"

/// A list of tiles of the same size, each with a picture and one line for its name. Files can be dropped into the list.
class TileView : public ChoiceView
{
public:
    explicit TileView(QWidget* parent = nullptr);
};
