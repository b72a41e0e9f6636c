// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "resources/Resource.h"
#include "tasks/WorkerTask.h"

#include <map>

/// Creates a `Resource`. Called on a worker thread.
using ResourceFactory = std::unique_ptr<Resource> (*)(const QFileInfo& file);
using ResourceMap = std::map<QString, std::unique_ptr<Resource>>; ///< by internal id

/// Scans a folder of resources and their metadata files.
class ResourceFolderLoadTask : public WorkerTask<ResourceMap>
{
    Q_OBJECT

public:
    struct Folder ///< absolute paths
    {
        QString path;
        QString indexPath; ///< the folder of the metadata files
        bool deletesOrphans = false;
        bool isIndexed = true; ///< off: metadata files are ignored
    };

    /// Metadata without its file becomes a resource of unknown type, or is deleted if `deletesOrphans` is set.
    ResourceFolderLoadTask(const Folder& folder, ResourceFactory make);
};
