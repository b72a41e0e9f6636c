// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/FlameManifest.h"
#include "tasks/Task.h"

namespace Flame {

/// Asks what the files of a CurseForge modpack are and where they lie, in at most three requests. For those that
/// CurseForge gives no address for, Modrinth may have one.
class FileResolvingTask : public Task
{
    Q_OBJECT

public:
    explicit FileResolvingTask(const Manifest& manifest) : m_manifest(manifest) {}

    /// Complete when this task has succeeded. A file without a valid address is blocked: only people get it.
    const Manifest& resolvedManifest() const { return m_manifest; }
    static bool isBlocked(const ManifestFile& file) { return !QUrl(file.version.downloadUrl).isValid(); }

protected:
    void executeTask() override;

private:
    Manifest m_manifest;
};

} // namespace Flame
