// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/LocalModParseTask.h"

#include "resources/Mod.h"
#include "resources/ModUtils.h"

// Reads the file into a fresh `Mod` made from the path alone, so parsing does not touch the
// displayed one until `applyTo()` hands over the details.
LocalModParseTask::LocalModParseTask(const Mod& mod)
    : ParseTask([path = mod.fileInfo().absoluteFilePath()]() -> std::shared_ptr<Resource> {
        auto read = std::make_shared<Mod>(QFileInfo(path));
        ModUtils::process(*read);
        return read;
    })
{
}

void LocalModParseTask::applyTo(Resource& shown)
{
    // The cast holds because the function given to `ParseTask` creates a `Mod`.
    const auto& read = static_cast<const Mod&>(*result());
    static_cast<Mod&>(shown).finishResolvingWithDetails(read.details());
}
