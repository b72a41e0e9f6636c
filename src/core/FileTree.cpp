// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileTree.h"

#include "core/FileCopy.h"
#include "core/FileSystem.h"
#include "core/FileSystemType.h"

#include <QDebug>
#include <QHash>
#include <QSet>

#include <fcntl.h>
#include <unistd.h>

namespace FS {

namespace {

namespace fs = std::filesystem;

/// Whether the error means a dangling link. Such links are skipped.
bool isDanglingLinkError(std::error_code linkError)
{
    // The last two arise when a part of the target path is a file, and when links lead to each
    // other in a circle. Other errors, such as denied access, do not count as dangling.
    return linkError == std::errc::no_such_file_or_directory || linkError == std::errc::not_a_directory ||
           linkError == std::errc::too_many_symbolic_link_levels;
}

// Adds the entries of one folder to `tree` and calls itself for subfolders. `relativePath` is
// empty at the root. An abort leaves a partial tree, so the caller has to check for a stop before
// it relies on the result.
void listFolder(const fs::path& folder, const QString& relativePath, LinkedFolders links,
                const std::function<bool()>& isAborted, Tree& tree)
{
    // `listing` takes failures of the iteration itself, which make the iterator equal to `end` and
    // are handled after the loop. `unknown` takes failures to query a single entry, which must not
    // end the loop.
    std::error_code listing;
    std::error_code unknown;
    for (fs::directory_iterator entry(folder, listing), end; entry != end; entry.increment(listing)) {
        if (isAborted && isAborted())
            return;
        const QString path = PathCombine(relativePath, decodeName(entry->path().filename()));
        // This check and `is_directory` follow links, so a link to a file is listed as a file, and
        // a link to a folder reaches the branch below.
        if (entry->is_regular_file(unknown)) {
            tree.files.append(path);
        } else if (entry->is_directory(unknown)) {
            // The cycle check matters only when links are entered: without it, a link to a folder
            // above would recurse again and again.
            if (entry->is_symlink(unknown) && (links == LinkedFolders::Skip || isCyclicLink(decodeName(entry->path()))))
                continue;
            // Added before the recursion, which keeps parents ahead of their subfolders.
            tree.folders.append(path);
            listFolder(entry->path(), path, links, isAborted, tree);
        } else if (unknown && !isDanglingLinkError(unknown)) {
            tree.files.append(path); // a link to an inaccessible target, listed so that the run fails there
        }
    }
    // Entries read before the failure stay listed. At the root, the added path is empty and stands
    // for the source itself, a case that `processEntries` detects.
    if (listing)
        tree.files.append(relativePath); // the folder itself, so that the run fails there and says why
}

std::error_code makeParent(const QString& path)
{
    std::error_code error;
    fs::create_directories(toFilesystemPath(path).parent_path(), error);
    return error;
}

/// True also for dangling links, but not for inaccessible files.
bool isMissing(const QString& path)
{
    std::error_code error;
    return !fs::exists(toFilesystemPath(path), error) && !error;
}

/// Whether the whole source is missing, and not only this file.
bool isWholeSourceMissing(const TreeEntry& entry)
{
    // Cuts the relative path off the end: "/data/mods/a.txt" with the relative path "mods/a.txt"
    // leaves "/data/". For a single file the relative path is empty, and the file itself is
    // checked.
    return isMissing(entry.source.chopped(entry.relativePath.size()));
}

/// Caches the result of `statFS` for each folder during one run, as each call reads the mount table.
class VolumesOfRun
{
public:
    FilesystemInfo holding(const QString& file)
    {
        // The key is the parent folder, so files in the same folder share one lookup, and a
        // destination file need not exist yet.
        const QString folder = QFileInfo(file).path();
        if (!m_known.contains(folder))
            m_known.insert(folder, statFS(folder));
        return m_known.value(folder);
    }

private:
    QHash<QString, FilesystemInfo> m_known;
};

// Clones one file without creating its parent folder. Returns `not_supported`, before trying, when
// the two volumes differ in root path or type.
std::error_code cloneFile(const QString& source, const QString& destination, VolumesOfRun& volumes)
{
    const QString from = QFileInfo(source).absoluteFilePath();
    const QString to = QFileInfo(destination).absoluteFilePath();
    const FilesystemInfo fromVolume = volumes.holding(from);
    const FilesystemInfo toVolume = volumes.holding(to);
    if (fromVolume.rootPath != toVolume.rootPath || fromVolume.fsType != toVolume.fsType) {
        qWarning()
            << "reflink/clone must be to the same device and filesystem! src and dst root filesystems do not match.";
        return std::make_error_code(std::errc::not_supported);
    }
    std::error_code error;
    if (!macos_bsd_clonefile(toFilesystemPath(from).c_str(), toFilesystemPath(to).c_str(), error))
        qDebug() << "failed macos_bsd_clonefile:";
    return error;
}

// Without a filter everything passes. Otherwise the result of the filter has to equal the mode:
// with the whitelist off, a path that matches gives true, which differs from false, so it is left
// out.
bool passesFilter(const QString& relativePath, const Filter& filter, bool whitelist)
{
    return !filter || filter(relativePath) == whitelist;
}

} // namespace

// `isDir` follows links, so a root that is itself a link to a folder is entered even with `Skip`.
// A missing root is listed as a file too, which lets the operation fail on it and report the
// error.
Tree listTree(const QString& root, LinkedFolders links, const std::function<bool()>& isAborted)
{
    Tree tree;
    if (QFileInfo(root).isDir())
        listFolder(toFilesystemPath(root), {}, links, isAborted, tree);
    else
        tree.files.append(QString());
    return tree;
}

/// Lists all files before any is written, as the destination may lie inside the source.
template <typename Operation>
QList<TreeEntry> TreeOperation<Operation>::listEntries(const TreeEntry& root) const
{
    QList<TreeEntry> entries;
    // `processEntries` also calls this for a folder deeper in the tree. Putting the relative path
    // of `root` in front keeps the filter's view relative to the original source.
    for (const QString& path : listTree(root.source, m_linkedFolders, [this] { return isStopped(); }).files) {
        const QString relativePath = PathCombine(root.relativePath, path);
        if (passesFilter(relativePath, m_filter, m_whitelist))
            entries.append({relativePath, PathCombine(root.source, path), PathCombine(root.destination, path)});
    }
    return entries;
}

// Works through a queue that can grow: vanished files are appended for another try, and folders
// that reappeared are replaced by their files. Returns false when stopped, cancelled or ended by
// `report`; whether single failures make the run fail is up to `report` and the caller.
template <typename Operation>
template <typename Make, typename Report>
bool TreeOperation<Operation>::processEntries(QList<TreeEntry> entries, const Make& make, const Report& report)
{
    // Entries from this index on were appended during the loop. A vanished file among them is not
    // appended again, which limits it to one retry.
    const qsizetype listed = entries.size();
    for (qsizetype i = 0; i < entries.size(); ++i) {
        if (isStopped())
            return false;
        // A copy, as appending to `entries` below may reallocate the list and would leave a
        // reference dangling.
        const TreeEntry entry = entries.at(i);
        std::error_code error = make(entry);
        const auto isNotFound = [&error] { return error == std::errc::no_such_file_or_directory; };
        // "Not found" can mean the source or the parent folder of the destination. Unless the
        // source is known to have vanished, the parent is created and `make` runs again.
        // Destination folders thus appear only when a file needs them.
        bool hasVanished = isNotFound() && m_filesMayVanish && isMissing(entry.source);
        if (isNotFound() && !hasVanished) {
            error = makeParent(entry.destination);
            if (!error) {
                error = make(entry);
                hasVanished = isNotFound() && m_filesMayVanish; // even if the source exists again by now
            }
        }
        // Cancelled work ends the run without a report, so the entry is not signalled as failed.
        if (error == std::errc::operation_canceled)
            return false;
        // Copies and hard links of a folder fail with these errors.
        const bool mayBeFolder = error == std::errc::invalid_argument || error == std::errc::operation_not_permitted;
        if (m_filesMayVanish && mayBeFolder && QFileInfo(entry.source).isDir()) {
            // The folder was missing while the tree was listed, and exists again.
            const QList<TreeEntry> found = listEntries(entry);
            // An empty result means that the folder has no files or the filter rejects them, so
            // nothing is left to do. An entry for the folder itself must not be queued, as it
            // would fail the same way again.
            if (found.isEmpty() || found.last().source != entry.source) { // otherwise the folder could not be listed
                entries += found;
                continue;
            }
            // Tells a folder that was deleted once more from one that cannot be read. The latter
            // is reported with the error from `make`.
            hasVanished = isMissing(entry.source);
        }

        // When the whole source is gone, the entry goes to `report` as a failure instead of being
        // skipped.
        const bool isLeftOut = hasVanished && !isWholeSourceMissing(entry);
        if (isLeftOut && i < listed)
            entries.append(entry); // retried at the end: games delete some files just before they replace them
        if (!isLeftOut && !report(entry, error))
            return false;
    }
    return !isStopped(); // may have been stopped during the last file
}

copy::copy(const QString& source, const QString& destination, QObject* parent)
    : TreeOperation(parent), m_source(source), m_destination(destination)
{
}

copy& copy::setFollowSymlinks(bool follow)
{
    m_followSymlinks = follow;
    return *this;
}

copy& copy::setOverwrite(bool overwrite)
{
    m_overwrite = overwrite;
    return *this;
}

// Continues after failed files, as `reportEntry` returns true for them too. The last error stays
// in `m_osError` and turns the final result into false. A source folder without files counts as
// success.
bool copy::run(const QString& offset, bool dryRun)
{
    m_copied = 0;
    m_osError = {};
    const QString source = PathCombine(m_source.absolutePath(), offset);
    const QString destination = PathCombine(m_destination.absolutePath(), offset);
    const CopyOptions options{
        .followLinks = m_followSymlinks, .overwrite = m_overwrite, .isAborted = [this] { return isStopped(); }};
    const auto copyEntry = [&](const TreeEntry& entry) {
        // A dry run reports success for each entry, so `fileCopied` is emitted and the count rises
        // although nothing is written.
        return dryRun ? std::error_code() : copyFile(entry.source, entry.destination, options);
    };
    const auto reportEntry = [this](const TreeEntry& entry, std::error_code error) {
        if (error) {
            m_osError = error;
            qWarning() << "Failed to copy files:" << error.message().c_str();
            qDebug() << "Source file:" << entry.source;
            qDebug() << "Destination file:" << entry.destination;
            emit copyFailed(entry.relativePath);
        } else {
            ++m_copied;
            emit fileCopied(entry.relativePath);
        }
        return true;
    };
    return processEntries(listEntries({{}, source, destination}), copyEntry, reportEntry) && !m_osError;
}

create_link::create_link(const QString& source, const QString& destination, QObject* parent)
    : create_link({{source, destination}}, parent)
{
}

create_link::create_link(const QList<LinkPair>& pairs, QObject* parent) : TreeOperation(parent), m_pairs(pairs) {}

create_link& create_link::setUseHardLinks(bool useHardLinks)
{
    m_useHardLinks = useHardLinks;
    return *this;
}

create_link& create_link::setRelative(bool relative)
{
    m_relative = relative;
    return *this;
}

create_link& create_link::setRecursive(bool recursive)
{
    m_recursive = recursive;
    return *this;
}

create_link& create_link::setMaxDepth(int depth)
{
    m_maxDepth = depth;
    return *this;
}

bool create_link::run(const QString& offset, bool dryRun)
{
    m_planned.clear();
    // Applied here and not in the setter, so hard links win even if `setRecursive(false)` is
    // called after `setUseHardLinks(true)`.
    m_recursive = m_recursive || m_useHardLinks;
    for (const LinkPair& pair : m_pairs)
        plan(PathCombine(QDir(pair.src).absolutePath(), offset), PathCombine(QDir(pair.dst).absolutePath(), offset));
    const auto make = [this](const TreeEntry& entry) { return makeLink(entry); };
    const auto report = [this](const TreeEntry& entry, std::error_code error) { return reportLink(entry, error); };
    // A dry run ends after planning and emits no signals; `plannedCount` holds its result.
    // `processEntries` gets its own copy of the list, so retries do not change that count.
    return dryRun || processEntries(m_planned, make, report);
}

void create_link::plan(const QString& source, const QString& destination)
{
    // The single entry has an empty relative path, and that is what the filter gets.
    if (!m_recursive || !QFileInfo(source).isDir()) {
        planEntry({{}, source, destination});
        return;
    }

    // Many files can shorten to the same folder, which must be linked only once.
    QSet<QString> linkedFolders;
    for (QString relativePath : listTree(source, m_linkedFolders, [this] { return isStopped(); }).files) {
        // With a limit of 0, "options.txt" has depth 0 and gets its own link. "mods/a/b.jar" has
        // depth 2 and is shortened to "mods", and later files below "mods" are skipped.
        if (m_maxDepth >= 0 && pathDepth(relativePath) > m_maxDepth) {
            relativePath = pathTruncate(relativePath, m_maxDepth);
            if (linkedFolders.contains(relativePath))
                continue;
            linkedFolders.insert(relativePath);
        }
        planEntry({relativePath, PathCombine(source, relativePath), PathCombine(destination, relativePath)});
    }
}

void create_link::planEntry(const TreeEntry& entry)
{
    if (passesFilter(entry.relativePath, m_filter, m_whitelist))
        m_planned.append(entry);
    else
        qDebug() << "path" << entry.relativePath << "in black list or not in whitelist";
}

std::error_code create_link::makeLink(const TreeEntry& entry) const
{
    const fs::path target = toFilesystemPath(entry.source);
    const fs::path place = toFilesystemPath(entry.destination);
    std::error_code error;
    if (m_useHardLinks) {
        // Follows a symbolic link, as a hard link to the link itself would not keep the file.
        if (::linkat(AT_FDCWD, target.c_str(), AT_FDCWD, place.c_str(), AT_SYMLINK_FOLLOW) != 0)
            error.assign(errno, std::generic_category());
        return error;
    }
    // The relative form is computed from the text of the paths, starting at the folder that holds
    // the link, as the system resolves it from there: a link "/games/one/mods" to
    // "/games/shared/mods" gets the target "../shared/mods".
    fs::create_symlink(m_relative ? target.lexically_relative(place.parent_path()) : target, place, error);
    // Removes the new link and returns the error that a hard link would give, so that
    // `processEntries` can treat the file as vanished.
    if (!error && m_filesMayVanish && isMissing(entry.source)) { // symbolic links can be created without a target
        ::unlink(place.c_str());
        return std::make_error_code(std::errc::no_such_file_or_directory);
    }
    return error;
}

bool create_link::reportLink(const TreeEntry& entry, std::error_code error)
{
    m_osError = error;
    if (!error) {
        emit fileLinked(entry.source, entry.destination);
        return true;
    }
    const QString message = QString::fromStdString(error.message());
    qWarning() << "Failed to link files:" << qUtf8Printable(message);
    qDebug() << "Source file:" << entry.source;
    qDebug() << "Destination file:" << entry.destination;
    qDebug() << "Error category:" << error.category().name();
    qDebug() << "Error code:" << error.value();
    emit linkFailed(entry.source, entry.destination, message, error.value());
    // Ends `processEntries`. Links made before this one stay in place.
    return false;
}

clone::clone(const QString& source, const QString& destination, QObject* parent)
    : TreeOperation(parent), m_source(source), m_destination(destination)
{
}

bool clone::run(const QString& offset, bool dryRun)
{
    const QString sourceRoot = m_source.absolutePath();
    const QString destinationRoot = m_destination.absolutePath();
    // Checked once for the roots before any file is listed. `cloneFile` still compares the volumes
    // of each file, as another volume may be mounted further down.
    if (!canClone(sourceRoot, destinationRoot)) {
        qWarning() << "Can not clone: not same device or not clone/reflink filesystem";
        qDebug() << "Source path:" << sourceRoot;
        qDebug() << "Destination path:" << destinationRoot;
        m_osError = std::make_error_code(std::errc::not_supported);
        emit cloneFailed(sourceRoot, destinationRoot);
        return false;
    }

    m_cloned = 0;
    m_osError = {};
    const QString source = PathCombine(sourceRoot, offset);
    const QString destination = PathCombine(destinationRoot, offset);
    // Lives for this run only, so a later run sees changed mounts.
    VolumesOfRun volumes;
    const auto cloneEntry = [&](const TreeEntry& entry) {
        if (dryRun)
            return std::error_code();
        std::error_code error;
        // The parent is created before the first try. For a source that has already vanished this
        // is skipped, so that no empty folder is left behind.
        if (!m_filesMayVanish || !isMissing(entry.source))
            error = makeParent(entry.destination);
        return error ? error : cloneFile(entry.source, entry.destination, volumes);
    };
    const auto reportEntry = [this](const TreeEntry& entry, std::error_code error) {
        if (error) {
            m_osError = error;
            qDebug() << "Failed to clone files: error" << error.value() << "message" << error.message().c_str();
            qDebug() << "Source file:" << entry.source;
            qDebug() << "Destination file:" << entry.destination;
            emit cloneFailed(entry.source, entry.destination);
        } else {
            ++m_cloned;
            emit fileCloned(entry.source, entry.destination);
        }
        return true;
    };
    return processEntries(listEntries({{}, source, destination}), cloneEntry, reportEntry) && !m_osError;
}

// Writes `error` only on failure; on success it keeps the caller's value. The parent folder of the
// destination has to exist.
bool clone_file(const QString& source, const QString& destination, std::error_code& error)
{
    VolumesOfRun volumes;
    const std::error_code failure = cloneFile(source, destination, volumes);
    if (failure)
        error = failure;
    return !failure;
}

// Compares the real target with the real path of each folder above the link, as written. Checking
// only the nearest one is not enough: if "/a/x" leads to "/b" and "/b/y" to "/a", then "/a/x/y"
// lies in "/b", and only the next step up, "/a", reveals the cycle. A link that cannot be resolved
// is not cyclic.
bool isCyclicLink(const QString& link)
{
    std::error_code error;
    const fs::path target = fs::canonical(toFilesystemPath(link), error);
    if (error)
        return false;
    fs::path folder = fs::absolute(toFilesystemPath(link), error);
    while (folder.has_relative_path()) {
        folder = folder.parent_path();
        const fs::path around = fs::canonical(folder, error);
        // True when all parts of the target are the first parts of `around`. Comparing parts and
        // not characters keeps "/a/b" from matching "/a/bc".
        if (std::mismatch(target.begin(), target.end(), around.begin(), around.end()).first == target.end())
            return true;
    }
    return false;
}

int pathDepth(const QString& path)
{
    if (path.isEmpty())
        return 0;
    const QStringList folders = QFileInfo(path).path().split('/', Qt::SkipEmptyParts);
    // "." adds no level and ".." takes one back, so its own part is subtracted as well:
    // "a/../b/file" has 3 - 2 = 1. A bare file name has the folder "." and gives 0; "../file"
    // gives -1.
    return int(folders.size() - folders.count(".") - 2 * folders.count(".."));
}

QString pathTruncate(const QString& path, int depth)
{
    if (depth < 0 || path.isEmpty())
        return {};
    const QString folder = QFileInfo(path).path();
    // Drops the last part until the folder fits: for "a/b/c/file" and 1, "a/b/c" has depth 2, so
    // the next call gets "a/b/c", whose folder "a/b" has depth 1.
    if (pathDepth(folder) > depth)
        return pathTruncate(folder, depth);

    QStringList parts = folder.split('/', Qt::SkipEmptyParts);
    // `QFileInfo::path` returns "." for a bare name. It is removed here, so a file directly in the
    // root gives an empty string.
    if (!parts.isEmpty() && parts.first() == "." && !path.startsWith('.'))
        parts.removeFirst();
    // Splitting loses the leading slash; an empty first part brings it back when joined.
    if (path.startsWith('/'))
        parts.prepend(QString());
    return parts.join('/');
}

bool hasSymLinkBetween(const QString& folder, const QFileInfo& file)
{
    if (file.isSymLink())
        return true;
    const QString path = file.absoluteFilePath();
    const QString realPath = file.canonicalFilePath();
    // Outside `folder`, a link anywhere in the path counts. A missing file has an empty real path
    // and gives true here.
    if (!isInside(folder, path))
        return path != realPath;
    // Both sides start at the same folder, once as written and once resolved, so links above
    // `folder` cancel out and only those below it make a difference.
    return QDir(folder).relativeFilePath(path) != QDir(QDir(folder).canonicalPath()).relativeFilePath(realPath);
}

void removeLinksToOutside(const QString& folder)
{
    std::error_code error;
    std::error_code ignored;
    // The iterator does not descend into linked folders, so only links in the folder's own tree
    // are examined.
    for (fs::recursive_directory_iterator entry(toFilesystemPath(folder), error), end; entry != end;
         entry.increment(error)) {
        if (!entry->is_symlink(ignored))
            continue;
        const fs::path target = fs::read_symlink(entry->path(), ignored);
        // A relative target counts from the folder that holds the link, so it is joined to that
        // before the check.
        if (target.is_relative() && isInside(folder, decodeName(entry->path().parent_path() / target)))
            continue;
        qWarning() << "Removing" << entry->path().c_str() << "that leads out of" << folder;
        // Removes the link itself and leaves its target alone.
        fs::remove(entry->path(), ignored);
    }
}

int hardLinkCount(const QString& path)
{
    std::error_code error;
    const auto count = fs::hard_link_count(toFilesystemPath(path), error);
    if (!error)
        return int(count);
    qWarning() << "Failed to count hard links for" << path << ":" << error.message().c_str();
    return 0;
}

// Stops at the first error and leaves what was already applied in `target`.
bool overrideFolder(const QString& target, const QString& overrides, bool useHardLinks)
{
    if (!ensureFolderPathExists(target))
        return false;

    const Tree tree = listTree(overrides, LinkedFolders::Enter);
    const CopyOptions options{.overwrite = true, .hardLink = useHardLinks};
    std::error_code error;
    // Folders come before files, so that each file finds its parent and empty folders are created
    // too.
    for (auto folder = tree.folders.begin(); !error && folder != tree.folders.end(); ++folder)
        fs::create_directories(toFilesystemPath(PathCombine(target, *folder)), error);
    for (auto file = tree.files.begin(); !error && file != tree.files.end(); ++file)
        error = copyFile(PathCombine(overrides, *file), PathCombine(target, *file), options);

    if (error) {
        qCritical().noquote() << QStringLiteral("Failed to apply override from %1 to %2").arg(overrides, target);
        qCritical() << "Reason:" << error.message().c_str();
    }
    return !error;
}

} // namespace FS
