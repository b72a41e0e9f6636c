// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "tasks/WorkerTask.h"

#include <QStringList>

/// Puts the next version of an instance over the old one: all of it or nothing. Meanwhile the old files wait under
/// other names, and a record beside the staging folder tells which they are.
///
/// The three steps follow each other. The first and the last take long, and use nothing but files. In between, the
/// launcher may go on to save the settings of the instance: only `finish` touches that file.
namespace InstanceUpdate {

struct Placement
{
    bool isDone = false;
    QString blocker; ///< what did not come with the old version and is in the way, so that another try is of no use
};

/// Puts everything but the settings in place. `obsolete` are the files of the old version that the next one has no
/// more. What fails or is aborted leaves the old version.
Placement place(const QString& stagingFolder, const QString& instanceRoot, const QStringList& obsolete,
                const IsAborted& isAborted, const ReportProgress& report);

/// Puts the settings in place. From then on, the next version is the one to keep.
bool finish(const QString& stagingFolder, const QString& instanceRoot);

/// Deletes the old files. An update that was not finished ends here, too, also that of a killed launcher: the old
/// version comes back, as a world loses what its mods made when it is opened without them. False while that fails: it
/// needs the staging folder to try again.
bool settle(const QString& stagingFolder);

} // namespace InstanceUpdate
