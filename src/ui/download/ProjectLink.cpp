// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/ProjectLink.h"

#include "core/BuildConfig.h"

#include <QRegularExpression>
#include <QUrl>

namespace ResourceDownload {

// Compares a link's host and path with a pattern for each site address and returns the captured
// slug with its page id, while `unwrappedFlameLink` takes the target out of a redirect's query, a
// part that the comparison ignores.
std::optional<ProjectLink> findProjectLink(const QUrl& link, const ProjectUrlFolders& folders)
{
    const auto pattern = [](const QString& site, const QString& folder) {
        static const QRegularExpression www("^www\\.");
        return "(?:www\\.)?" + QRegularExpression::escape(QUrl(site).host().remove(www) + folder) + "([^/]+)/?";
    };
    const std::pair<QString, QString> sites[] = {
        {"modrinth", pattern(BuildConfig.modrinthSiteBaseURL, "/" + folders.modrinth + "/")},
        {"curseforge", pattern(BuildConfig.flameSiteBaseURL, "/minecraft/" + folders.flame + "/")},
        {"curseforge", pattern(BuildConfig.flameFormerSiteBaseURL, "/projects/")},
    };
    const QString address = link.host(QUrl::FullyDecoded) + link.path(QUrl::FullyDecoded);
    for (const auto& [pageId, project] : sites) {
        // The whole address has to match. With the folder `mod`, the path `/mod/sodium/` gives
        // `sodium`, but `/mod/sodium/versions` gives nothing.
        const auto match = QRegularExpression(QRegularExpression::anchoredPattern(project)).match(address);
        if (match.hasMatch())
            return ProjectLink{.pageId = pageId, .slug = match.captured(1)};
    }
    return {};
}

QUrl unwrappedFlameLink(const QUrl& link)
{
    static const QString key = "remoteUrl=";
    const QString query = link.query(QUrl::FullyDecoded);
    if (!link.scheme().isEmpty() || !query.startsWith(key))
        return link;
    // Removes a second layer of encoding: `%253A` has become `%3A` in `query` and becomes `:`
    // here.
    return QUrl(QUrl::fromPercentEncoding(query.mid(key.size()).toUtf8()));
}

} // namespace ResourceDownload
