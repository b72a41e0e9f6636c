// SPDX-License-Identifier: GPL-3.0-or-later
#include "instances/InstanceTask.h"

void InstanceTask::setOverridesExisting(bool overrides, const QString& instanceId)
{
    m_overridesExisting = overrides;
    if (!instanceId.isEmpty())
        m_existingInstanceId = instanceId;
}
