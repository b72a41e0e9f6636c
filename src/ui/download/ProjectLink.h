// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

#include <optional>

class QUrl;

namespace ResourceDownload {

/// The URL paths under which the platforms' web sites have the projects of one kind.
struct SiteFolders
{
    QString modrinth;
    QString flame;
};

/// A project that a page of the download dialog can show.
struct ProjectLink
{
    QString pageId;
    QString slug;
};

/// Returns nothing for any other link, such as one to a file of a project.
std::optional<ProjectLink> findProjectLink(const QUrl& link, const SiteFolders& folders);

/// CurseForge redirects the links of descriptions through an address of its own. Returns the target of such a link.
QUrl unwrappedFlameLink(const QUrl& link);

} // namespace ResourceDownload
