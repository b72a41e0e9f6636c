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

/// Whether the link's target is missing. Such links are no part of a tree.
bool leadsNowhere(std::error_code linkError)
{
    return linkError == std::errc::no_such_file_or_directory || linkError == std::errc::not_a_directory ||
           linkError == std::errc::too_many_symbolic_link_levels;
}

void listFolder(const fs::path& folder, const QString& relativePath, LinkedFolders links, Tree& tree)
{
    std::error_code listing;
    std::error_code unknown;
    for (fs::directory_iterator entry(folder, listing), end; entry != end; entry.increment(listing)) {
        const QString path = PathCombine(relativePath, decodeName(entry->path().filename()));
        if (entry->is_regular_file(unknown)) {
            tree.files.append(path);
        } else if (entry->is_directory(unknown)) {
            if (entry->is_symlink(unknown) && (links == LinkedFolders::Skip || leadsBack(decodeName(entry->path()))))
                continue;
            tree.folders.append(path);
            listFolder(entry->path(), path, links, tree);
        } else if (unknown && !leadsNowhere(unknown)) {
            tree.files.append(path); // a link to a place that cannot be looked at, like the folder below
        }
    }
    if (listing)
        tree.files.append(relativePath); // the folder itself, so that the run fails there and says why
}

std::error_code makeParent(const QString& path)
{
    std::error_code error;
    fs::create_directories(nativePath(path).parent_path(), error);
    return error;
}

/// `statFS` reads the mount table each time, so one run asks only once per folder.
class VolumesOfRun
{
public:
    FilesystemInfo holding(const QString& file)
    {
        const QString folder = QFileInfo(file).path();
        if (!m_known.contains(folder))
            m_known.insert(folder, statFS(folder));
        return m_known.value(folder);
    }

private:
    QHash<QString, FilesystemInfo> m_known;
};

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
    if (!macos_bsd_clonefile(nativePath(from).c_str(), nativePath(to).c_str(), error))
        qDebug() << "failed macos_bsd_clonefile:";
    return error;
}

bool takesPart(const QString& relativePath, const Filter& filter, bool whitelist)
{
    return !filter || filter(relativePath) == whitelist;
}

struct Entry
{
    QString relativePath;
    QString source;
    QString destination;
};

QList<Entry> listEntries(const QString& source, const QString& destination, LinkedFolders links, const Filter& filter,
                         bool whitelist)
{
    QList<Entry> entries;
    for (const QString& path : listTree(source, links).files) {
        if (takesPart(path, filter, whitelist))
            entries.append({path, PathCombine(source, path), PathCombine(destination, path)});
    }
    return entries;
}

} // namespace

/// Lists before anything is written, so that a destination inside the source cannot feed the walk for ever.
Tree listTree(const QString& root, LinkedFolders links)
{
    Tree tree;
    if (QFileInfo(root).isDir())
        listFolder(nativePath(root), {}, links, tree);
    else
        tree.files.append(QString());
    return tree;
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

copy& copy::setAbort(std::function<bool()> isAborted)
{
    m_isAborted = std::move(isAborted);
    return *this;
}

bool copy::run(const QString& offset, bool dryRun)
{
    m_copied = 0;
    m_osError = {};
    const QString source = PathCombine(m_source.absolutePath(), offset);
    const QString destination = PathCombine(m_destination.absolutePath(), offset);
    const CopyOptions options{.followLinks = m_followSymlinks, .overwrite = m_overwrite, .isAborted = m_isAborted};
    const auto isAborted = [this] { return m_isAborted && m_isAborted(); };

    bool allCopied = true;
    for (const auto& [relativePath, from, to] :
         listEntries(source, destination, m_linkedFolders, m_filter, m_whitelist)) {
        if (m_stopped || isAborted())
            return false;
        std::error_code error;
        if (!dryRun) {
            error = copyFile(from, to, options);
            if (error == std::errc::no_such_file_or_directory && !makeParent(to)) // rarely missing
                error = copyFile(from, to, options);
            if (error == std::errc::operation_canceled)
                return false;
        }
        if (error) {
            m_osError = error;
            qWarning() << "Failed to copy files:" << error.message().c_str();
            qDebug() << "Source file:" << from;
            qDebug() << "Destination file:" << to;
            allCopied = false;
            emit copyFailed(relativePath);
        } else {
            ++m_copied;
            emit fileCopied(relativePath);
        }
    }
    return allCopied && !isAborted(); // perhaps during the last file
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
    m_recursive = m_recursive || m_useHardLinks;
    for (const LinkPair& pair : m_pairs)
        plan(PathCombine(QDir(pair.src).absolutePath(), offset), PathCombine(QDir(pair.dst).absolutePath(), offset));
    return dryRun || makeLinks();
}

void create_link::plan(const QString& source, const QString& destination)
{
    if (!m_recursive || !QFileInfo(source).isDir()) {
        planEntry({source, destination}, {});
        return;
    }

    QSet<QString> linkedFolders;
    for (QString relativePath : listTree(source, m_linkedFolders).files) {
        if (m_maxDepth >= 0 && pathDepth(relativePath) > m_maxDepth) {
            relativePath = pathTruncate(relativePath, m_maxDepth);
            if (linkedFolders.contains(relativePath))
                continue;
            linkedFolders.insert(relativePath);
        }
        planEntry({PathCombine(source, relativePath), PathCombine(destination, relativePath)}, relativePath);
    }
}

void create_link::planEntry(const LinkPair& link, const QString& relativePath)
{
    if (takesPart(relativePath, m_filter, m_whitelist))
        m_planned.append(link);
    else
        qDebug() << "path" << relativePath << "in black list or not in whitelist";
}

bool create_link::makeLinks()
{
    for (const auto& [source, link] : std::as_const(m_planned)) {
        if (m_stopped)
            return false;
        makeParent(link);
        if (m_useHardLinks) {
            // Links the file itself: another name for a symbolic link to it would not keep it.
            const bool linked = ::linkat(AT_FDCWD, nativePath(source).c_str(), AT_FDCWD, nativePath(link).c_str(),
                                         AT_SYMLINK_FOLLOW) == 0;
            m_osError = linked ? std::error_code() : std::error_code(errno, std::generic_category());
        } else {
            const fs::path place = nativePath(link);
            const fs::path target = nativePath(source);
            fs::create_symlink(m_relative ? target.lexically_relative(place.parent_path()) : target, place, m_osError);
        }
        if (m_osError) {
            const QString message = QString::fromStdString(m_osError.message());
            qWarning() << "Failed to link files:" << qUtf8Printable(message);
            qDebug() << "Source file:" << source;
            qDebug() << "Destination file:" << link;
            qDebug() << "Error category:" << m_osError.category().name();
            qDebug() << "Error code:" << m_osError.value();
            emit linkFailed(source, link, message, m_osError.value());
            return false;
        }
        emit fileLinked(source, link);
    }
    return true;
}

clone::clone(const QString& source, const QString& destination, QObject* parent)
    : TreeOperation(parent), m_source(source), m_destination(destination)
{
}

bool clone::run(const QString& offset, bool dryRun)
{
    const QString sourceRoot = m_source.absolutePath();
    const QString destinationRoot = m_destination.absolutePath();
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
    VolumesOfRun volumes;
    bool allCloned = true;
    for (const auto& [relativePath, from, to] :
         listEntries(source, destination, m_linkedFolders, m_filter, m_whitelist)) {
        if (m_stopped)
            return false;
        std::error_code error;
        if (!dryRun) {
            makeParent(to);
            error = cloneFile(from, to, volumes);
        }
        if (error) {
            m_osError = error;
            qDebug() << "Failed to clone files: error" << error.value() << "message" << error.message().c_str();
            qDebug() << "Source file:" << from;
            qDebug() << "Destination file:" << to;
            allCloned = false;
            emit cloneFailed(from, to);
        } else {
            ++m_cloned;
            emit fileCloned(from, to);
        }
    }
    return allCloned;
}

bool clone_file(const QString& source, const QString& destination, std::error_code& error)
{
    VolumesOfRun volumes;
    const std::error_code failure = cloneFile(source, destination, volumes);
    if (failure)
        error = failure;
    return !failure;
}

bool leadsBack(const QString& link)
{
    std::error_code error;
    const fs::path target = fs::canonical(nativePath(link), error);
    if (error)
        return false;
    fs::path folder = fs::absolute(nativePath(link), error);
    while (folder.has_relative_path()) {
        folder = folder.parent_path();
        const fs::path around = fs::canonical(folder, error);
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
    return int(folders.size() - folders.count(".") - 2 * folders.count(".."));
}

QString pathTruncate(const QString& path, int depth)
{
    if (depth < 0 || path.isEmpty())
        return {};
    const QString folder = QFileInfo(path).path();
    if (pathDepth(folder) > depth)
        return pathTruncate(folder, depth);

    QStringList parts = folder.split('/', Qt::SkipEmptyParts);
    if (!parts.isEmpty() && parts.first() == "." && !path.startsWith('.'))
        parts.removeFirst();
    if (path.startsWith('/'))
        parts.prepend(QString());
    return parts.join('/');
}

bool isLinkedBelow(const QString& folder, const QFileInfo& file)
{
    if (file.isSymLink())
        return true;
    const QString path = file.absoluteFilePath();
    const QString realPath = file.canonicalFilePath();
    if (!isInside(folder, path))
        return path != realPath;
    return QDir(folder).relativeFilePath(path) != QDir(QDir(folder).canonicalPath()).relativeFilePath(realPath);
}

void removeStrayLinks(const QString& folder)
{
    std::error_code error;
    std::error_code ignored;
    for (fs::recursive_directory_iterator entry(nativePath(folder), error), end; entry != end; entry.increment(error)) {
        if (!entry->is_symlink(ignored))
            continue;
        const fs::path target = fs::read_symlink(entry->path(), ignored);
        if (target.is_relative() && isInside(folder, decodeName(entry->path().parent_path() / target)))
            continue;
        qWarning() << "Removing" << entry->path().c_str() << "that leads out of" << folder;
        fs::remove(entry->path(), ignored);
    }
}

int hardLinkCount(const QString& path)
{
    std::error_code error;
    const auto count = fs::hard_link_count(nativePath(path), error);
    if (!error)
        return int(count);
    qWarning() << "Failed to count hard links for" << path << ":" << error.message().c_str();
    return 0;
}

bool overrideFolder(const QString& target, const QString& overrides, bool useHardLinks)
{
    if (!ensureFolderPathExists(target))
        return false;

    const Tree tree = listTree(overrides, LinkedFolders::Enter);
    const CopyOptions options{.overwrite = true, .hardLink = useHardLinks};
    std::error_code error;
    for (auto folder = tree.folders.begin(); !error && folder != tree.folders.end(); ++folder)
        fs::create_directories(nativePath(PathCombine(target, *folder)), error);
    for (auto file = tree.files.begin(); !error && file != tree.files.end(); ++file)
        error = copyFile(PathCombine(overrides, *file), PathCombine(target, *file), options);

    if (error) {
        qCritical().noquote() << QStringLiteral("Failed to apply override from %1 to %2").arg(overrides, target);
        qCritical() << "Reason:" << error.message().c_str();
    }
    return !error;
}

} // namespace FS
