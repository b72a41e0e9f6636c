// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/ModLoader.h"

#include <QWidget>

class QCheckBox;

/// A check box for each mod loader that players can search by. `retranslate` translates their texts.
class ModLoaderBoxes : public QWidget
{
    Q_OBJECT

public:
    explicit ModLoaderBoxes(QWidget* parent);

    void setColumns(int columns);
    /// Removes the boxes of all other loaders.
    void offer(ModPlatform::ModLoaderTypes loaders);
    /// `context` is the translation context of the loaders' names: the class whose form contains the boxes.
    void retranslate(const char* context);

    ModPlatform::ModLoaderTypes chosen() const;
    /// Checks the boxes of only these loaders. Emits no signal.
    void choose(ModPlatform::ModLoaderTypes loaders);

signals:
    void changed();

private:
    QList<std::pair<QCheckBox*, ModPlatform::ModLoaderType>> m_boxes;
};
