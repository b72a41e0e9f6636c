// SPDX-License-Identifier: GPL-3.0-or-later
#include "instances/InstanceTask.h"

#include "core/INIFile.h"
#include "instances/BaseInstance.h"

bool InstanceTask::saveSettings(BaseInstance& instance)
{
    instance.settings()->resumeSave();
    INIFile written;
    // The file is read back, as it must load and hold this instance's uuid to count as saved.
    return written.loadFile(instance.instanceRoot() + "/instance.cfg") && written.get("uuid", {}) == instance.uuid();
}

// The flag changes even with an empty id.
void InstanceTask::setOverridesExisting(bool overrides, const QString& instanceId)
{
    m_overridesExisting = overrides;
    if (!instanceId.isEmpty())
        m_existingInstanceId = instanceId;
}
