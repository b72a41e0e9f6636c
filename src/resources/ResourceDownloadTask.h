// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "resources/ResourceFolderModel.h"
#include "tasks/ConcurrentTask.h"

/// Downloads one version of a project into a folder of an instance, and notes there where it came from. The version
/// that was installed before goes when the new one is there; until then it stays as it was.
class ResourceDownloadTask : public SequentialTask
{
    Q_OBJECT

public:
    using Ptr = shared_qobject_ptr<ResourceDownloadTask>;

    /// Without a record, an older version stays beside the new one. The platforms count by the `reason`: "standalone"
    /// for the player's own choice, "dependency" or "update".
    ResourceDownloadTask(ModPlatform::IndexedPack::Ptr pack, const ModPlatform::IndexedVersion& version,
                         ResourceFolderModel* folder, bool isIndexed, const QString& reason);

    const ModPlatform::IndexedPack::Ptr& pack() const { return m_pack; }
    const ModPlatform::IndexedVersion& version() const { return m_version; }

private:
    const ModPlatform::IndexedPack::Ptr m_pack;
    const ModPlatform::IndexedVersion m_version;
    const QPointer<ResourceFolderModel> m_folder;
};
