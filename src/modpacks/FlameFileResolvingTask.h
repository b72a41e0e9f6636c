// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/BlockedMod.h"
#include "modpacks/FlameManifest.h"
#include "net/JsonRequest.h"

#include <QUrl>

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
    /// For the player, who is to fetch it.
    static BlockedMod toBlockedMod(const ManifestFile& file);

    bool canAbort() const override { return true; }

public slots:
    bool abort() override;

protected:
    void executeTask() override;

private:
    void ask(const Net::JsonRequest::Ptr& request, void (FileResolvingTask::*read)(const Net::JsonRequest& answered));
    void readFiles(const Net::JsonRequest& answered);
    void readAlternatives(const Net::JsonRequest& answered);
    void askForProjects();
    void readProjects(const Net::JsonRequest& answered);
    void readProject(const QJsonObject& project);

    QStringList idsOfFiles(int ManifestFile::*id) const;

    Manifest m_manifest;
    Net::JsonRequest::Ptr m_request; ///< while it runs
};

} // namespace Flame
