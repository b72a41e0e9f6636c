// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

#include <optional>

class QUrl;

namespace ResourceDownload {

/// The folders in which the web sites of the platforms have the projects of one kind.
struct SiteFolders
{
    QString modrinth;
    QString flame;
};

/// Leads to a project that a page of the download dialog can show.
struct ProjectLink
{
    QString pageId;
    QString slug;
};

/// Nothing for all other links, also for those that lead deeper into a project.
std::optional<ProjectLink> findProjectLink(const QUrl& link, const SiteFolders& folders);

/// Descriptions on CurseForge lead to other sites through an address of its own. This is where such a link ends.
QUrl unwrappedFlameLink(const QUrl& link);

} // namespace ResourceDownload
