// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/Filter.h"

#include <QDir>
#include <QObject>

#include <functional>
#include <system_error>
#include <utility>

/// Operations on whole trees, file by file, so that each file can be left out, counted and reported.
///
/// Folders appear only as parents of files. Links to folders are not taken along.
/// A filter sees paths relative to the source, and the empty text when the source is a single file.
/// `offset` narrows a run to that part of the tree, which comes to the same place under the destination.
/// A receiver of the signals can call `stop`: the run then ends where it is, as a failed one.
namespace FS {

/// Whether what lies in a linked folder belongs to the tree. Links that lead back are never entered.
enum class LinkedFolders { Skip, Enter };

/// Paths relative to the root of a walk.
struct Tree
{
    QStringList files;
    QStringList folders; ///< each behind the one that it lies in
};

/// A root that is no folder is listed as one file with an empty path. Ends early when `isAborted` returns true.
Tree listTree(const QString& root, LinkedFolders links, const std::function<bool()>& isAborted = {});

/// What a run makes of one file, or of a folder that becomes one link.
struct TreeEntry
{
    QString relativePath; ///< to the root of the source
    QString source;
    QString destination;
};

/// What the classes below have in common; `Operation` is the one that derives from it.
template <typename Operation>
class TreeOperation : public QObject
{
public:
    Operation& setFilter(Filter filter)
    {
        m_filter = std::move(filter);
        return self();
    }

    /// On: only what the filter matches takes part. Off: all but that.
    Operation& setWhitelistMode(bool whitelist)
    {
        m_whitelist = whitelist;
        return self();
    }

    Operation& setLinkedFolders(LinkedFolders links)
    {
        m_linkedFolders = links;
        return self();
    }

    /// Asked again and again, also while the files are listed and within a large one. The run ends as a failed one when
    /// `isAborted` returns true.
    Operation& setAbort(std::function<bool()> isAborted)
    {
        m_isAborted = std::move(isAborted);
        return self();
    }

    /// On: what others delete before its turn is left out, as where a game runs. A source that goes as a whole fails.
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
    bool operator()(const char* offset) = delete; // it would count as "dry run: yes"
    void stop() { m_stopped = true; }

    /// Why the last failed file, or the whole run, has failed. `create_link`: what became of the last link.
    std::error_code osError() const { return m_osError; }

protected:
    using QObject::QObject;

    bool isStopped() const { return m_stopped || (m_isAborted && m_isAborted()); }

    QList<TreeEntry> listEntries(const QString& source, const QString& destination) const;

    /// Calls `make` for one entry after the other, and then `report` with its error, until that returns false.
    template <typename Make, typename Report>
    bool makeEach(QList<TreeEntry> entries, const Make& make, const Report& report);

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

/// A file that fails does not stop the run; it makes the result false.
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

    /// Folders have no hard links, so this also turns `setRecursive` on for good.
    create_link& setUseHardLinks(bool useHardLinks);

    /// On: symbolic links say how to get from their own folder to the source, so that both can move together.
    /// Off: they hold absolute paths.
    create_link& setRelative(bool relative);

    /// Off: a source folder becomes one link.
    create_link& setRecursive(bool recursive);

    /// Folders below this level become one link each; 0 for those in the source itself, negative for no limit.
    /// The filter then sees the path of such a folder, not of the files in it.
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

/// Makes files that share their storage with the source until one of them changes. Refuses the whole run, dry or not,
/// where the file system cannot do that. A file that fails does not stop the run; it makes the result false.
class clone : public TreeOperation<clone>
{
    Q_OBJECT

public:
    clone(const QString& source, const QString& destination, QObject* parent = nullptr);

    qint64 clonedCount() const { return m_cloned; }

signals:
    void fileCloned(const QString& source, const QString& destination);

    /// With the two roots when the whole run is refused.
    void cloneFailed(const QString& source, const QString& destination);

private:
    bool run(const QString& offset, bool dryRun) override;

    QDir m_source;
    QDir m_destination;
    qint64 m_cloned = 0;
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

/// Removes the links below the folder that lead out of it, and those with absolute targets, as the folder may move. The
/// targets have to be as an extraction leaves them, with ".." only at the beginning.
void removeStrayLinks(const QString& folder);

/// How many names a file has; 0 when that cannot be read.
int hardLinkCount(const QString& path);

/// Lays the content of `overrides` over `target`. Unlike `copy` this takes empty folders and the content of
/// linked folders along. With hard links no content is copied, and the files of both folders are the same ones: for
/// overrides that nobody needs afterwards.
bool overrideFolder(const QString& target, const QString& overrides, bool useHardLinks = false);

} // namespace FS
