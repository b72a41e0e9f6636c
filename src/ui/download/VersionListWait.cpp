// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/VersionListWait.h"

#include "core/AppServices.h"
#include "meta/Index.h"
#include "meta/VersionList.h"
#include "tasks/RunToEnd.h"

#include <QPointer>

// Starts at most one load of the metadata list at a time: a call that finds the list loaded or a
// load running returns at once, without waiting.
bool waitOnVersionListLoad(std::chrono::milliseconds timeout)
{
    // Becomes null when the task is deleted, so a load that is gone is not touched.
    static QPointer<Task> s_load;
    const auto list = AppServices::instance()->metadataIndex()->get("net.minecraft");
    if (list->isLoaded() || (s_load && s_load->isRunning()))
        return list->isLoaded();

    const Task::Ptr load = list->getLoadTask(false);
    s_load = load.get();
    // The connection keeps the task alive until it has ended.
    QObject::connect(load.get(), &Task::finished, list.get(), [load] {}, Qt::SingleShotConnection);
    startAndWaitAtMost(timeout, *load);
    return list->isLoaded();
}
