// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "resources/PackDependency.h"
#include "tasks/ConcurrentTask.h"

class BaseInstance;
class ModFolderModel;

/// Finds out what mods need that are about to be installed, and what that needs in turn. It leaves out what is chosen
/// or installed already. Each platform is asked only about its own mods.
class GetModDependenciesTask : public SequentialTask
{
    Q_OBJECT

public:
    using PackDependency = ::PackDependency;

    struct ExtraInfo
    {
        bool mayBeInstalled = false; ///< in another version, to judge by the names of the files
        QStringList requiredBy;      ///< names of the projects
    };

    /// The instance is a `ModTarget`.
    GetModDependenciesTask(BaseInstance* instance, ModFolderModel* folder, const QList<PackDependency::Ptr>& selected);

    // Once it has succeeded.

    const QList<PackDependency::Ptr>& getDependencies() const { return m_found; }
    /// Of those and of the chosen ones, by the id of the project as text.
    QHash<QString, ExtraInfo> getExtraInfo() const;

private:
    const QList<PackDependency::Ptr> m_selected;
    QList<PackDependency::Ptr> m_found;
};
