// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/ModLoaderBoxes.h"

#include <QCheckBox>
#include <QCoreApplication>
#include <QGridLayout>

ModLoaderBoxes::ModLoaderBoxes(QWidget* parent) : QWidget(parent)
{
    for (const ModPlatform::ModLoader& loader : ModPlatform::modLoaders) {
        // Loaders without a title get no box, so the other methods never see them.
        if (!loader.title)
            continue;
        auto* const box = new QCheckBox(loader.title, this);
        box->setObjectName(loader.control);
        connect(box, &QCheckBox::toggled, this, &ModLoaderBoxes::changed);
        m_boxes.append({box, loader.type});
    }
    setColumns(1);
}

// Expects at least one column. With 3 columns, the box at position 4 goes to row 1, column 1.
void ModLoaderBoxes::setColumns(int columns)
{
    // A widget takes no second layout. The boxes survive this, as they belong to the widget.
    delete layout();
    auto* const grid = new QGridLayout(this);
    grid->setContentsMargins({});
    // The last column takes the spare width, which keeps the columns together at the start.
    grid->setColumnStretch(columns - 1, 1);
    for (int i = 0; i < m_boxes.size(); ++i)
        grid->addWidget(m_boxes[i].first, i / columns, i % columns);
}

void ModLoaderBoxes::offer(ModPlatform::ModLoaderTypes loaders)
{
    m_boxes.removeIf([loaders](const auto& entry) {
        if (loaders.testFlag(entry.second))
            return false;
        // Deleting the box also takes it out of the layout. The others keep their cells until
        // `setColumns` runs again.
        delete entry.first;
        return true;
    });
}

void ModLoaderBoxes::retranslate(const char* context)
{
    for (const auto& [box, loader] : m_boxes)
        box->setText(QCoreApplication::translate(context, findModLoader(loader)->title));
}

ModPlatform::ModLoaderTypes ModLoaderBoxes::chosen() const
{
    ModPlatform::ModLoaderTypes loaders;
    for (const auto& [box, loader] : m_boxes)
        loaders.setFlag(loader, box->isChecked());
    return loaders;
}

void ModLoaderBoxes::choose(ModPlatform::ModLoaderTypes loaders)
{
    // The boxes still emit `toggled`, but `changed`, which it is connected to, is held back.
    const QSignalBlocker blocker(this);
    for (const auto& [box, loader] : m_boxes)
        box->setChecked(loaders.testFlag(loader));
}
