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

/// The game versions that use each format. Data packs and resource packs have separate numbers.
using PackFormats = QMap<PackFormat, GameVersions>;

const PackFormats& dataPackFormats();
const PackFormats& resourcePackFormats();
