// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/ModLoader.h"

#include <QWidget>

class QCheckBox;

/// A check box for each mod loader whose mods players can look for.
class ModLoaderBoxes : public QWidget
{
    Q_OBJECT

public:
    explicit ModLoaderBoxes(QWidget* parent);

    void setColumns(int columns);
    /// Hides the boxes of all other loaders.
    void offer(ModPlatform::ModLoaderTypes loaders);

    ModPlatform::ModLoaderTypes chosen() const;
    /// Ticks the boxes of these loaders, and no others, without a signal.
    void choose(ModPlatform::ModLoaderTypes loaders);

signals:
    void changed();

private:
    QList<std::pair<QCheckBox*, ModPlatform::ModLoaderType>> m_boxes;
};
