// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "resources/Resource.h"
#include "tasks/WorkerTask.h"

#include <map>

/// Runs on the thread pool.
using ResourceFactory = std::unique_ptr<Resource> (*)(const QFileInfo& file);
using ResourceMap = std::map<QString, std::unique_ptr<Resource>>; ///< by internal id

/// Looks through a folder of resources and the records of where they came from.
class ResourceFolderLoadTask : public WorkerTask<ResourceMap>
{
    Q_OBJECT

public:
    struct Folder ///< absolute paths
    {
        QString path;
        QString indexPath; ///< of the records
        bool forgetsMissing = false;
        bool isIndexed = true; ///< else the records are passed over
    };

    /// A record without its file gives a resource of unknown type, unless the folder forgets those: then the record is
    /// deleted.
    ResourceFolderLoadTask(const Folder& folder, ResourceFactory make);
};
