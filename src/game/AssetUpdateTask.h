// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

class AssetUpdateTask
{
public:
    /// What the addresses of all assets begin with.
    static QString resourceUrl();
};
