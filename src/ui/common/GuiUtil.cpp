// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/GuiUtil.h"

#include <QLayout>
#include <QWidget>

// Helps windows in two ways: a dialog is detached when its parent is destroyed, which is signaled
// before the parent deletes its children, and a window's height is raised to what its layout needs
// at the current width. The window to grow must have a layout.
void GuiUtil::outliveParent(QWidget* dialog)
{
    if (const QWidget* parent = dialog->parentWidget())
        QObject::connect(parent, &QObject::destroyed, dialog, [dialog] { dialog->setParent(nullptr); });
}

void GuiUtil::growToFit(QWidget* window)
{
    window->layout()->activate(); // new texts count at once
    window->resize(window->width(), std::max(window->height(), window->layout()->totalHeightForWidth(window->width())));
}
