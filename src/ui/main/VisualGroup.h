// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

#include <vector>

class QPainter;
class QPalette;
class QPoint;
class QRect;

/// A group of the instance view: a header, and below it the tiles unless it is collapsed.
struct VisualGroup
{
    static int headerHeight();
    /// Whether a click at this point collapses or expands the group.
    bool isOnToggle(const QPoint& point) const;
    void drawHeader(QPainter& painter, const QRect& area, const QPalette& palette) const;

    QString name; ///< empty for the instances without a group
    bool isCollapsed = false;
    std::vector<int> items = {}; ///< rows of the model
    // Relative to the content of the view, not to the viewport
    int top = 0;
    int bottom = 0; ///< the first pixel below the group
};
