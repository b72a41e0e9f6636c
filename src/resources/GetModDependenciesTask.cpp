// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/GetModDependenciesTask.h"

GetModDependenciesTask::GetModDependenciesTask(BaseInstance*, ModFolderModel*,
                                               const QList<PackDependency::Ptr>& selected)
    : SequentialTask(tr("Get dependencies")), m_selected(selected)
{
}

QHash<QString, GetModDependenciesTask::ExtraInfo> GetModDependenciesTask::getExtraInfo() const
{
    return {};
}
