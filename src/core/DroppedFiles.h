// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QStringList>

#include <functional>

class QMimeData;

/// For the `dropMimeData` of a list that takes files: hands over those of the drop, if any. Links to anything else are
/// left out. False when the list has no use for such a drop.
bool takeDroppedFiles(const QMimeData* data, Qt::DropAction action, Qt::DropActions supported,
                      const std::function<void(const QStringList&)>& take);
