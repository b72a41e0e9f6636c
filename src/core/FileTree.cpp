// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileTree.h"

#include "core/FileCopy.h"
#include "core/FileSystem.h"

#include <QDebug>

namespace FS {

namespace {

namespace fs = std::filesystem;

enum class LinkedFolders { Skip, Enter };

/// Paths relative to the root of a walk.
struct Tree
{
    QStringList files;
    QStringList folders;
};

/// Whether entering this link would list one of the folders around it once more, and so on for ever.
bool leadsBack(const fs::path& link)
{
    const QString target = QFileInfo(QFile::decodeName(link.c_str())).canonicalFilePath();
    fs::path folder = link;
    while (folder.has_relative_path()) {
        folder = folder.parent_path();
        const QString around = QFileInfo(QFile::decodeName(folder.c_str())).canonicalFilePath();
        if (around == target || isInside(target, around))
            return true;
    }
    return false;
}

void listFolder(const fs::path& folder, const QString& relativePath, LinkedFolders links, Tree& tree)
{
    std::error_code listing;
    std::error_code ignored;
    for (fs::directory_iterator entry(folder, listing), end; entry != end; entry.increment(listing)) {
        const QString path = PathCombine(relativePath, QFile::decodeName(entry->path().filename().c_str()));
        if (entry->is_regular_file(ignored)) {
            tree.files.append(path);
        } else if (entry->is_directory(ignored)) {
            if (entry->is_symlink(ignored) && (links == LinkedFolders::Skip || leadsBack(entry->path())))
                continue;
            tree.folders.append(path);
            listFolder(entry->path(), path, links, tree);
        }
    }
    if (listing)
        tree.files.append(relativePath); // stands for its content, so that the run fails there and says why
}

/// Lists before anything is written, so that a destination inside the source cannot feed the walk for ever.
/// A root that is no folder is listed as one file with an empty path.
Tree listTree(const QString& root, LinkedFolders links = LinkedFolders::Skip)
{
    Tree tree;
    if (QFileInfo(root).isDir())
        listFolder(nativePath(root), {}, links, tree);
    else
        tree.files.append(QString());
    return tree;
}

bool takesPart(const QString& relativePath, const Filter& filter, bool whitelist)
{
    return !filter || filter(relativePath) == whitelist;
}

} // namespace

copy::copy(const QString& source, const QString& destination, QObject* parent)
    : QObject(parent), m_source(source), m_destination(destination)
{
}

copy& copy::setFollowSymlinks(bool follow)
{
    m_followSymlinks = follow;
    return *this;
}

copy& copy::setFilter(Filter filter)
{
    m_filter = std::move(filter);
    return *this;
}

copy& copy::setWhitelistMode(bool whitelist)
{
    m_whitelist = whitelist;
    return *this;
}

copy& copy::setOverwrite(bool overwrite)
{
    m_overwrite = overwrite;
    return *this;
}

bool copy::operator()(const QString& offset, bool dryRun)
{
    m_copied = 0;
    const QString source = PathCombine(m_source.absolutePath(), offset);
    const QString destination = PathCombine(m_destination.absolutePath(), offset);
    const CopyOptions options{.followLinks = m_followSymlinks, .overwrite = m_overwrite};

    bool allCopied = true;
    for (const QString& relativePath : listTree(source).files) {
        if (!takesPart(relativePath, m_filter, m_whitelist))
            continue;
        if (!dryRun) {
            const QString from = PathCombine(source, relativePath);
            const QString to = PathCombine(destination, relativePath);
            ensureFilePathExists(to);
            if (const std::error_code error = copyFile(from, to, options)) {
                qWarning() << "Failed to copy files:" << error.message().c_str();
                qDebug() << "Source file:" << from;
                qDebug() << "Destination file:" << to;
                allCopied = false;
                emit copyFailed(relativePath);
                continue;
            }
        }
        ++m_copied;
        emit fileCopied(relativePath);
    }
    return allCopied;
}

bool overrideFolder(const QString& target, const QString& overrides)
{
    if (!ensureFolderPathExists(target))
        return false;

    const Tree tree = listTree(overrides, LinkedFolders::Enter);
    std::error_code error;
    for (auto folder = tree.folders.begin(); !error && folder != tree.folders.end(); ++folder)
        fs::create_directories(nativePath(PathCombine(target, *folder)), error);
    for (auto file = tree.files.begin(); !error && file != tree.files.end(); ++file)
        error = copyFile(PathCombine(overrides, *file), PathCombine(target, *file), {.overwrite = true});

    if (error) {
        qCritical().noquote() << QStringLiteral("Failed to apply override from %1 to %2").arg(overrides, target);
        qCritical() << "Reason:" << error.message().c_str();
    }
    return !error;
}

} // namespace FS
