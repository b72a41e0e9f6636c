// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

#include <optional>

class QUrl;

namespace ResourceDownload {

/// The URL paths under which the platforms' web sites have the projects of one kind.
struct ProjectUrlFolders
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

/// Returns the project that the link leads to, or nothing for any other link, such as one to a file.
std::optional<ProjectLink> findProjectLink(const QUrl& link, const ProjectUrlFolders& folders);

/// CurseForge redirects the links of descriptions through an address of its own. Returns the target of such a link.
QUrl unwrappedFlameLink(const QUrl& link);

} // namespace ResourceDownload
