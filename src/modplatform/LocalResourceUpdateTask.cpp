// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/LocalResourceUpdateTask.h"

#include "core/FileSystem.h"
#include "modplatform/Packwiz.h"

using namespace Packwiz;

LocalResourceUpdateTask::LocalResourceUpdateTask(const QDir& indexFolder, const ModPlatform::IndexedPack& project,
                                                 const ModPlatform::IndexedVersion& version)
    : m_indexFolder(indexFolder), m_project(project), m_version(version)
{
    setAbortable(true);
}

void LocalResourceUpdateTask::executeTask()
{
    setStatus(tr("Updating index for resource:\n%1").arg(m_project.name));
    if (!FS::ensureFolderPathExists(m_indexFolder.absolutePath())) {
        emitFailed(tr("Unable to create index directory at %1!").arg(m_indexFolder.absolutePath()));
        return;
    }

    const V1::Mod old = V1::getIndexForMod(m_indexFolder, m_project.projectId);
    if (old.isValid() && m_project.slug.isEmpty())
        m_project.slug = old.slug;
    const V1::Mod mod = V1::createModFormat(m_project, m_version);
    if (!mod.isValid()) {
        qCritical() << "Tried to update an invalid resource!";
        emitFailed(tr("Invalid metadata"));
        return;
    }
    const bool isWritten = V1::updateModIndex(m_indexFolder, mod);
    if (isWritten && old.isValid() && !V1::isSameRecord(old.slug, mod.slug))
        V1::deleteModIndex(m_indexFolder, old.slug);
    emitSucceeded();
}
