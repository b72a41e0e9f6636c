// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QMap>
#include <QString>

#include <utility>

/// A major and a minor number; 0 stands for none.
using PackFormat = std::pair<int, int>;

struct GameVersions
{
    QString first;
    QString last;
};

/// Which versions of the game use a format. The same number means different versions to data and to resource packs.
using PackFormats = QMap<PackFormat, GameVersions>;

const PackFormats& dataPackFormats();
const PackFormats& resourcePackFormats();
