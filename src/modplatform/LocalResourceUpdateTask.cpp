// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/LocalResourceUpdateTask.h"

#include "modplatform/ResourceRecords.h"

// Brings one metadata record from a project and its version to the index folder. The folder must
// exist before the record is written, and a missing slug must be filled in before the record is
// built from the project.
LocalResourceUpdateTask::LocalResourceUpdateTask(const QDir& indexFolder, const ModPlatform::IndexedPack& project,
                                                 const ModPlatform::IndexedVersion& version)
    : m_indexFolder(indexFolder), m_project(project), m_version(version)
{
    setAbortable(true);
}

void LocalResourceUpdateTask::executeTask()
{
    setStatus(tr("Updating index for resource:\n%1").arg(m_project.name));
    // Don't create the parent folders: when they are missing, the instance was deleted.
    const QString path = m_indexFolder.absolutePath();
    // `mkdir` also returns false for a folder that exists, so the second check decides.
    if (!QDir().mkdir(path) && !QFileInfo(path).isDir()) {
        emitFailed(tr("Unable to create index directory at %1!").arg(path));
        return;
    }
    const ResourceRecords records(m_indexFolder);
    // Reuses the slug of the project's first known record, if there is one.
    if (m_project.slug.isEmpty()) {
        const auto known = records.recordsOfProject(m_project.provider, m_project.projectId);
        m_project.slug = known.isEmpty() ? QString() : known.first().slug;
    }
    m_record = Packwiz::V1::createModFormat(m_project, m_version);
    const QString failure = records.write(m_record);
    failure.isEmpty() ? emitSucceeded() : emitFailed(failure);
}
