// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/ModLoader.h"

#include <QWidget>

class QCheckBox;

/// A check box for each mod loader whose mods players can look for. Its text is translated by `retranslate`.
class ModLoaderBoxes : public QWidget
{
    Q_OBJECT

public:
    explicit ModLoaderBoxes(QWidget* parent);

    void setColumns(int columns);
    /// Removes the boxes of all other loaders.
    void offer(ModPlatform::ModLoaderTypes loaders);
    /// Translations have the names of the loaders under `context`, the class whose form the boxes are in.
    void retranslate(const char* context);

    ModPlatform::ModLoaderTypes chosen() const;
    /// Ticks the boxes of these loaders, and no others, without a signal.
    void choose(ModPlatform::ModLoaderTypes loaders);

signals:
    void changed();

private:
    QList<std::pair<QCheckBox*, ModPlatform::ModLoaderType>> m_boxes;
};
