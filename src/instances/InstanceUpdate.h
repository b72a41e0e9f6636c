// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "tasks/WorkerTask.h"

#include <QStringList>

/// Replaces the files of an instance by those of the next version: all or none. Meanwhile, the old files have temporary
/// names, and a record next to the staging folder lists them.
///
/// Call the three functions in this order. `place` and `cleanUpOrRestore` are slow, and only use files, so they can run
/// on a worker thread. The launcher may save the settings of the instance until `finish`, which replaces them.
namespace InstanceUpdate {

struct Placement
{
    bool isDone = false;
    QString blocker; ///< a file or folder in the way that is not from the old version, so that retrying is useless
};

/// Replaces everything but the settings. `obsolete` are the files of the old version that the next one lacks. Restores
/// the old version after an error or abort.
Placement place(const QString& stagingFolder, const QString& instanceRoot, const QStringList& obsolete,
                const IsAborted& isAborted, const ReportProgress& report);

/// Replaces the settings. From then on, `cleanUpOrRestore` keeps the next version.
bool finish(const QString& stagingFolder, const QString& instanceRoot);

/// Deletes the old files. Restores them if the update was not finished, as after a crash of the launcher: a world that
/// is opened without its mods loses their blocks. Returns false on errors, and needs the staging folder to try again.
bool cleanUpOrRestore(const QString& stagingFolder);

} // namespace InstanceUpdate
