// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/Filter.h"

#include <QDir>
#include <QObject>

#include <functional>
#include <system_error>
#include <utility>

/// Copies, links or clones whole trees file by file, so that each file can be filtered, counted and reported.
///
/// Folders are created only as parents of files. Links to folders are skipped by default. Filters get paths relative to
/// the source, or an empty string when the source is a single file. `offset` limits a run to a subfolder of the source,
/// which keeps its relative path. Slots may call `stop`, which ends the run as failed.
namespace FS {

/// Whether to descend into linked folders. Links to a folder around them are never followed.
enum class LinkedFolders { Skip, Enter };

/// Paths relative to the root of a walk.
struct Tree
{
    QStringList files;
    QStringList folders; ///< parents before their subfolders
};

/// A root that is no folder is listed as one file with an empty path. Ends early when `isAborted` returns true.
Tree listTree(const QString& root, LinkedFolders links, const std::function<bool()>& isAborted = {});

/// A file to copy, link or clone, or a folder to link.
struct TreeEntry
{
    QString relativePath; ///< to the root of the source
    QString source;
    QString destination;
};

/// CRTP base class of the operations below.
template <typename Operation>
class TreeOperation : public QObject
{
public:
    Operation& setFilter(Filter filter)
    {
        m_filter = std::move(filter);
        return self();
    }

    /// On: processes only what the filter matches. Off: all but that.
    Operation& setWhitelistMode(bool whitelist)
    {
        m_whitelist = whitelist;
        return self();
    }

    Operation& setLinkedFolderHandling(LinkedFolders links)
    {
        m_linkedFolders = links;
        return self();
    }

    /// `isAborted` is polled, even while listing files and within a large one. When it returns true, the run fails.
    Operation& setAbort(std::function<bool()> isAborted)
    {
        m_isAborted = std::move(isAborted);
        return self();
    }

    /// On: skips files that are deleted meanwhile, as by a running game. Still fails when the whole source is deleted.
    Operation& setFilesMayVanish(bool mayVanish)
    {
        m_filesMayVanish = mayVanish;
        return self();
    }

    bool operator()(const QString& offset, bool dryRun)
    {
        m_stopped = false;
        return run(offset, dryRun);
    }
    bool operator()(bool dryRun = false) { return operator()(QString(), dryRun); }
    bool operator()(const char* offset) = delete; // would convert to `dryRun = true`
    void stop() { m_stopped = true; }

    /// The error of the last failed file, or of the whole run. For `create_link`, the result of the last link.
    std::error_code osError() const { return m_osError; }

protected:
    using QObject::QObject;

    bool isStopped() const { return m_stopped || (m_isAborted && m_isAborted()); }

    QList<TreeEntry> listEntries(const TreeEntry& root) const;

    /// Calls `make` for each entry and passes its error to `report`, until `report` returns false.
    template <typename Make, typename Report>
    bool processEntries(QList<TreeEntry> entries, const Make& make, const Report& report);

    Filter m_filter;
    bool m_whitelist = false;
    LinkedFolders m_linkedFolders = LinkedFolders::Skip;
    bool m_filesMayVanish = false;
    std::error_code m_osError;

private:
    virtual bool run(const QString& offset, bool dryRun) = 0;
    Operation& self() { return static_cast<Operation&>(*this); }

    bool m_stopped = false;
    std::function<bool()> m_isAborted;
};

/// Copies a tree. A failed file does not stop the run, but makes it return false.
class copy : public TreeOperation<copy>
{
    Q_OBJECT

public:
    copy(const QString& source, const QString& destination, QObject* parent = nullptr);

    /// Off: links to files are copied as links.
    copy& setFollowSymlinks(bool follow);
    copy& setOverwrite(bool overwrite);

    /// Files copied by the last run, or that a dry run would have copied.
    qint64 copiedCount() const { return m_copied; }

signals:
    void fileCopied(const QString& relativePath);
    void copyFailed(const QString& relativePath);

private:
    bool run(const QString& offset, bool dryRun) override;

    bool m_followSymlinks = true;
    bool m_overwrite = false;
    QDir m_source;
    QDir m_destination;
    qint64 m_copied = 0;
};

struct LinkPair
{
    QString src;
    QString dst;
};

/// Makes links instead of copies: plans all of them first, and stops at the first that fails.
class create_link : public TreeOperation<create_link>
{
    Q_OBJECT

public:
    create_link(const QString& source, const QString& destination, QObject* parent = nullptr);
    explicit create_link(const QList<LinkPair>& pairs, QObject* parent = nullptr);

    /// Also turns on `setRecursive`, permanently, as folders cannot have hard links.
    create_link& setUseHardLinks(bool useHardLinks);

    /// On: symbolic links are relative, so that they can be moved together with the source. Off: they are absolute.
    create_link& setRelative(bool relative);

    /// Off: a source folder becomes one link.
    create_link& setRecursive(bool recursive);

    /// Folders at this depth become one link each: 0 for those directly in the source, negative for no limit. The
    /// filter then gets the path of such a folder, not of the files in it.
    create_link& setMaxDepth(int depth);

    int plannedCount() const { return int(m_planned.size()); }

signals:
    void fileLinked(const QString& source, const QString& link);
    void linkFailed(const QString& source, const QString& link, const QString& message, int error);

private:
    bool run(const QString& offset, bool dryRun) override;
    void plan(const QString& source, const QString& destination);
    void planEntry(const TreeEntry& entry);
    std::error_code makeLink(const TreeEntry& entry) const;
    bool reportLink(const TreeEntry& entry, std::error_code error);

    bool m_useHardLinks = false;
    bool m_relative = false;
    bool m_recursive = true;
    int m_maxDepth = -1;
    QList<LinkPair> m_pairs;
    QList<TreeEntry> m_planned;
};

/// Creates copy-on-write clones of files. The whole run fails, even a dry one, where the file system does not support
/// that. A failed file does not stop the run, but makes it return false.
class clone : public TreeOperation<clone>
{
    Q_OBJECT

public:
    clone(const QString& source, const QString& destination, QObject* parent = nullptr);

    qint64 clonedCount() const { return m_cloned; }

signals:
    void fileCloned(const QString& source, const QString& destination);

    /// When the whole run is refused, the arguments are the two root folders.
    void cloneFailed(const QString& source, const QString& destination);

private:
    bool run(const QString& offset, bool dryRun) override;

    QDir m_source;
    QDir m_destination;
    qint64 m_cloned = 0;
};

bool clone_file(const QString& source, const QString& destination, std::error_code& error);

/// Whether a link leads to a folder that contains it, so that following links would never end.
bool isCyclicLink(const QString& link);

/// The number of folder levels above the last part of a relative path.
int pathDepth(const QString& path);

/// Returns the parent folder at level `depth`, counted from 0: for "a/b/c/file" and 1, this is "a/b".
QString pathTruncate(const QString& path, int depth);

/// Whether the file, or any folder between `folder` and the file, is a symbolic link.
bool hasSymLinkBetween(const QString& folder, const QFileInfo& file);

/// Removes symbolic links below the folder that lead out of it or are absolute, as the folder may move. Expects targets
/// as an extraction leaves them, with ".." only at the beginning.
void removeLinksToOutside(const QString& folder);

/// The number of hard links to a file; 0 on errors.
int hardLinkCount(const QString& path);

/// Copies the content of `overrides` over `target`. Unlike `copy`, includes empty folders and the content of linked
/// folders. With `useHardLinks`, both folders then share the same files, so `overrides` should be deleted afterwards.
bool overrideFolder(const QString& target, const QString& overrides, bool useHardLinks = false);

} // namespace FS
