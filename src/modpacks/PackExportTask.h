// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "tasks/Task.h"

#include <QFileInfo>

/// Packs an instance as a modpack of one platform. The archive only lists what the platform knows, and has all other
/// files of the game folder under "overrides".
class PackExportTask : public Task
{
    Q_OBJECT

public:
    /// Whether a file is left out.
    using FileFilter = std::function<bool(const QFileInfo&)>;
};
