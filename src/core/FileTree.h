// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/Filter.h"

#include <QDir>
#include <QObject>

#include <functional>
#include <system_error>

/// Operations on whole trees, file by file, so that each file can be left out, counted and reported.
///
/// Folders appear only as parents of files. Links to folders are not taken along.
/// A filter sees paths relative to the source, and the empty text when the source is a single file.
/// `offset` narrows a run to that part of the tree, which comes to the same place under the destination.
/// A receiver of the signals can call `stop`: the run then ends where it is, as a failed one.
namespace FS {

/// Whether what lies in a linked folder belongs to the tree. Links that lead back are never entered.
enum class LinkedFolders { Skip, Enter };

/// A file that fails does not stop the run; it makes the result false.
class copy : public QObject
{
    Q_OBJECT

public:
    copy(const QString& source, const QString& destination, QObject* parent = nullptr);

    /// Off: links to files are copied as links.
    copy& setFollowSymlinks(bool follow);
    copy& setFilter(Filter filter);

    /// On: only what the filter matches is copied. Off: all but that.
    copy& setWhitelistMode(bool whitelist);
    copy& setLinkedFolders(LinkedFolders links);
    copy& setOverwrite(bool overwrite);
    /// Asked again and again, also within a large file. The run ends as a failed one when it says so.
    copy& setAbort(std::function<bool()> isAborted);

    bool operator()(const QString& offset, bool dryRun);
    bool operator()(bool dryRun = false) { return operator()(QString(), dryRun); }
    bool operator()(const char* offset) = delete; // it would count as "dry run: yes"
    void stop() { m_stopped = true; }

    /// Files copied by the last run, or that a dry run would have copied.
    qint64 copiedCount() const { return m_copied; }
    /// Of the last file that failed.
    std::error_code osError() const { return m_osError; }

signals:
    void fileCopied(const QString& relativePath);
    void copyFailed(const QString& relativePath);

private:
    bool m_followSymlinks = true;
    Filter m_filter;
    bool m_whitelist = false;
    LinkedFolders m_linkedFolders = LinkedFolders::Skip;
    bool m_stopped = false;
    bool m_overwrite = false;
    std::function<bool()> m_isAborted;
    QDir m_source;
    QDir m_destination;
    qint64 m_copied = 0;
    std::error_code m_osError;
};

struct LinkPair
{
    QString src;
    QString dst;
};

/// Makes links instead of copies: plans all of them first, and stops at the first that fails.
class create_link : public QObject
{
    Q_OBJECT

public:
    create_link(const QString& source, const QString& destination, QObject* parent = nullptr);
    explicit create_link(const QList<LinkPair>& pairs, QObject* parent = nullptr);

    /// Folders have no hard links, so this also turns `setRecursive` on for good.
    create_link& setUseHardLinks(bool useHardLinks);
    create_link& setFilter(Filter filter);
    create_link& setWhitelistMode(bool whitelist);
    create_link& setLinkedFolders(LinkedFolders links);

    /// On: symbolic links say how to get from their own folder to the source, so that both can move together.
    /// Off: they hold absolute paths.
    create_link& setRelative(bool relative);

    /// Off: a source folder becomes one link.
    create_link& setRecursive(bool recursive);

    /// Folders below this level become one link each; 0 for those in the source itself, negative for no limit.
    /// The filter then sees the path of such a folder, not of the files in it.
    create_link& setMaxDepth(int depth);

    bool operator()(const QString& offset, bool dryRun);
    bool operator()(bool dryRun = false) { return operator()(QString(), dryRun); }
    bool operator()(const char* offset) = delete; // it would count as "dry run: yes"
    void stop() { m_stopped = true; }

    int plannedCount() const { return int(m_planned.size()); }

    /// Of the last link that was tried.
    std::error_code osError() const { return m_osError; }

signals:
    void fileLinked(const QString& source, const QString& link);
    void linkFailed(const QString& source, const QString& link, const QString& message, int error);

private:
    void plan(const QString& source, const QString& destination);
    void planEntry(const LinkPair& link, const QString& relativePath);
    bool makeLinks();

    bool m_useHardLinks = false;
    bool m_relative = false;
    Filter m_filter;
    bool m_whitelist = false;
    LinkedFolders m_linkedFolders = LinkedFolders::Skip;
    bool m_stopped = false;
    bool m_recursive = true;
    int m_maxDepth = -1;
    QList<LinkPair> m_pairs;
    QList<LinkPair> m_planned;
    std::error_code m_osError;
};

/// Makes files that share their storage with the source until one of them changes. Refuses the whole run, dry or not,
/// where the file system cannot do that. A file that fails does not stop the run; it makes the result false.
class clone : public QObject
{
    Q_OBJECT

public:
    clone(const QString& source, const QString& destination, QObject* parent = nullptr);

    clone& setFilter(Filter filter);
    clone& setWhitelistMode(bool whitelist);
    clone& setLinkedFolders(LinkedFolders links);

    bool operator()(const QString& offset, bool dryRun);
    bool operator()(bool dryRun = false) { return operator()(QString(), dryRun); }
    bool operator()(const char* offset) = delete; // it would count as "dry run: yes"
    void stop() { m_stopped = true; }

    qint64 clonedCount() const { return m_cloned; }
    /// Of the last file that failed, or of the whole run.
    std::error_code osError() const { return m_osError; }

signals:
    void fileCloned(const QString& source, const QString& destination);

    /// With the two roots when the whole run is refused.
    void cloneFailed(const QString& source, const QString& destination);

private:
    Filter m_filter;
    bool m_whitelist = false;
    LinkedFolders m_linkedFolders = LinkedFolders::Skip;
    bool m_stopped = false;
    QDir m_source;
    QDir m_destination;
    qint64 m_cloned = 0;
    std::error_code m_osError;
};

bool clone_file(const QString& source, const QString& destination, std::error_code& error);

/// Whether entering this link to a folder would list one of the folders around it once more, and so on for ever.
bool leadsBack(const QString& link);

/// The number of folder levels above the last part of a relative path.
int pathDepth(const QString& path);

/// The folder at level `depth` on the way to a path that lies deeper.
QString pathTruncate(const QString& path, int depth);

/// Whether a link lies on the way from the folder to the file, or is the file.
bool isLinkedBelow(const QString& folder, const QFileInfo& file);

/// How many names a file has; 0 when that cannot be read.
int hardLinkCount(const QString& path);

/// Lays the content of `overrides` over `target`. Unlike `copy` this takes empty folders and the content of
/// linked folders along. With hard links no content is copied, and the files of both folders are the same ones: for
/// overrides that nobody needs afterwards.
bool overrideFolder(const QString& target, const QString& overrides, bool useHardLinks = false);

} // namespace FS
