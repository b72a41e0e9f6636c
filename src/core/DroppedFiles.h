// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QStringList>

#include <functional>

class QMimeData;

/// Implements `dropMimeData` for a list that takes files: passes the dropped local files to `take`, if there are any.
/// Returns false when the list does not accept the drop.
bool takeDroppedFiles(const QMimeData* data, Qt::DropAction action, Qt::DropActions supported,
                      const std::function<void(const QStringList&)>& take);
