// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/BlockedMod.h"
#include "modpacks/FlameManifest.h"
#include "net/JsonRequest.h"

#include <QUrl>

namespace Flame {

/// Requests the names and URLs of the files of a CurseForge modpack, in at most three requests. If CurseForge has no
/// URL for a file, Modrinth may have one.
class FileResolvingTask : public Task
{
    Q_OBJECT

public:
    explicit FileResolvingTask(const Manifest& manifest) : m_manifest(manifest) {}

    /// Complete after success. A file without a valid URL is blocked: it can only be downloaded in a browser.
    const Manifest& resolvedManifest() const { return m_manifest; }
    static bool isBlocked(const ManifestFile& file) { return !QUrl(file.version.downloadUrl).isValid(); }
    /// Describes the file for the player, who has to download it.
    static BlockedMod toBlockedMod(const ManifestFile& file);

    bool canAbort() const override { return true; }

public slots:
    bool abort() override;

protected:
    void executeTask() override;

private:
    void ask(const Net::JsonRequest::Ptr& request, void (FileResolvingTask::*onFinished)(const Net::JsonRequest&));
    void onFilesRequestFinished(const Net::JsonRequest& request);
    void onAlternativesRequestFinished(const Net::JsonRequest& request);
    void requestProjects();
    void onProjectsRequestFinished(const Net::JsonRequest& request);
    void readProject(const QJsonObject& project);

    QStringList idsOfFiles(int ManifestFile::* id) const;

    Manifest m_manifest;
    Net::JsonRequest::Ptr m_request; ///< null unless one is running
};

} // namespace Flame
