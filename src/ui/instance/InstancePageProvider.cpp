// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/InstancePageProvider.h"

#include "ui/instance/LogPage.h"
#include "ui/instance/NotesPage.h"
#include "ui/instance/OtherLogsPage.h"

QList<BasePage*> InstancePageProvider::getPages()
{
    return {
        new LogPage(m_instance),
        new NotesPage(m_instance),
        new OtherLogsPage("logs", tr("Other Logs"), "Other-Logs", m_instance),
    };
}

QString InstancePageProvider::dialogTitle()
{
    return tr("Edit Instance (%1)").arg(m_instance->name());
}
