// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/ChoiceView.h"

/// A list as tiles of one size, each a picture with one line for its name. Files can be dropped there.
class TileView : public ChoiceView
{
public:
    explicit TileView(QWidget* parent = nullptr);
};
