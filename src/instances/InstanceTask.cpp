// SPDX-License-Identifier: GPL-3.0-or-later
#include "instances/InstanceTask.h"

#include "core/INIFile.h"
#include "instances/BaseInstance.h"
#include "net/HttpMetaCache.h"

bool InstanceTask::saveSettings(BaseInstance& instance)
{
    instance.settings()->resumeSave();
    INIFile written;
    return written.loadFile(instance.instanceRoot() + "/instance.cfg") && written.get("uuid", {}) == instance.uuid();
}

void InstanceTask::deleteWhenCommitted(const std::shared_ptr<PassingDownload>& download)
{
    connect(this, &InstanceTask::committed, this, [use = download]() mutable {
        if (use) // it may be told twice
            use->setInstalled();
        use.reset();
    });
}

void InstanceTask::setOverridesExisting(bool overrides, const QString& instanceId)
{
    m_overridesExisting = overrides;
    if (!instanceId.isEmpty())
        m_existingInstanceId = instanceId;
}
