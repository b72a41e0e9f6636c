// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/ResourceDownloadTask.h"

ResourceDownloadTask::ResourceDownloadTask(ModPlatform::IndexedPack::Ptr pack,
                                           const ModPlatform::IndexedVersion& version, ResourceFolderModel* folder,
                                           bool, const QString&)
    : SequentialTask({}), m_pack(std::move(pack)), m_version(version), m_folder(folder)
{
}
