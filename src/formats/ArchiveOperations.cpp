// SPDX-License-Identifier: GPL-3.0-or-later
#include "formats/ArchiveOperations.h"

#include "core/FileCopy.h"
#include "core/FileSystem.h"
#include "core/FileTree.h"
#include "formats/ArchiveWriter.h"
#include "formats/Extraction.h"

#include <QDebug>

namespace BWRZip {

namespace {

namespace fs = std::filesystem;

/// A zip without entries consists only of its end record.
bool isEmptyZip(const QString& archive)
{
    return QFileInfo(archive).size() == 22;
}

bool addFolder(ArchiveWriter* jar, const QFileInfo& folder, const QSet<QString>& added)
{
    // Applies to files only, as `collectFileListRecursively` does not ask about folders: a visible
    // file in a hidden folder is still added.
    const auto isHidden = [](const QFileInfo& file) { return file.fileName().startsWith('.'); }; // ".DS_Store"
    QList<QFileInfo> files;
    collectFileListRecursively(folder.absoluteFilePath(), {}, &files, isHidden);
    // Names are relative to the parent, so that the entries keep the name of the folder: "a.txt"
    // in the folder "mod" becomes "mod/a.txt".
    const QDir parent = folder.absoluteDir();
    files.removeIf([&](const QFileInfo& file) { return added.contains(parent.relativeFilePath(file.filePath())); });
    if (!compressDirFiles(jar, parent.path(), files))
        return false;
    qDebug() << "Adding folder" << folder.fileName() << "from" << folder.absoluteFilePath();
    return true;
}

bool addMod(ArchiveWriter* jar, const JarMod& mod, QSet<QString>* added)
{
    const QString name = mod.file.fileName();
    bool done = false;
    switch (mod.kind) {
    case JarMod::Kind::ZipFile:
        done = mergeZipFiles(jar, mod.file, added);
        break;
    case JarMod::Kind::SingleFile:
        // A single file lands at the top level of the jar, whatever folder it came from.
        done = jar->addFile(mod.file.filePath(), name);
        added->insert(name);
        break;
    case JarMod::Kind::Folder:
        done = addFolder(jar, mod.file, *added);
        break;
    case JarMod::Kind::Other:
        qCritical() << "Failed to add unknown mod type" << name << "to the jar.";
        return false;
    }
    if (!done)
        qCritical() << "Failed to add" << name << "to the jar.";
    return done;
}

bool fillJar(ArchiveWriter* jar, const QString& sourceJar, const QList<JarMod>& mods)
{
    QSet<QString> added;
    // Goes backwards, because `mergeZipFiles` keeps the first entry of a name. If the zip mods A
    // and B, in this order, both hold "x.class", B is merged first and the one from A is skipped.
    for (auto mod = mods.crbegin(); mod != mods.crend(); ++mod) {
        if (mod->enabled && !addMod(jar, *mod, &added))
            return false;
    }
    // The signatures cover the original classes, so Java would reject the changed jar if they
    // stayed. The whole folder is left out, including the manifest.
    const auto isUnsigned = [](const QString& name) { return !name.contains("META-INF"); };
    // The game's own jar comes last, so that its entries do not replace those merged from the
    // mods.
    if (!mergeZipFiles(jar, QFileInfo(sourceJar), &added, isUnsigned)) {
        qCritical() << "Failed to insert minecraft.jar contents.";
        return false;
    }
    if (!jar->close()) {
        qCritical() << "Failed to finalize minecraft.jar!";
        return false;
    }
    return true;
}

} // namespace

bool createModdedJar(const QString& sourceJar, const QString& targetJar, const QList<JarMod>& mods, QString* reason)
{
    ArchiveWriter jar(targetJar);
    const bool opened = jar.open();
    if (!opened)
        qCritical() << "Failed to open the minecraft.jar for modding";
    const bool filled = opened && fillJar(&jar, sourceJar, mods);
    if (!filled && reason)
        *reason = jar.error();
    // Reached after a failed `open` as well as after a jar that was filled only in part, so that
    // neither leaves a target behind.
    if (!filled)
        jar.discard();
    return filled;
}

bool mergeZipFiles(ArchiveWriter* into, const QFileInfo& from, QSet<QString>* added, const Filter& filter)
{
    ArchiveReader reader(from.absoluteFilePath());
    const bool merged = reader.parse([&](ArchiveReader::File* file) {
        const QString name = file->filename();
        // A filtered name is not put into `added`, so another archive may still supply it.
        if (filter && !filter(name)) {
            qDebug() << "Skipping file" << name << "from" << from.fileName() << "- filtered";
            return true;
        }
        if (added->contains(name)) {
            qDebug() << "Skipping already contained file" << name << "from" << from.fileName();
            return true;
        }
        // Recorded before the copy, so that a name that occurs twice within one archive is also
        // added only once.
        added->insert(name);
        if (into->addFile(file))
            return true;
        qCritical() << "Failed to copy data of" << name << "into the jar";
        return false;
    });
    // `parse` returns true even if it stopped at a damaged entry, so `endedEarly` must be asked as
    // well. Otherwise a truncated archive would pass as merged.
    return merged && !reader.endedEarly();
}

bool compressDirFiles(ArchiveWriter* into, const QString& folder, const QList<QFileInfo>& files)
{
    const QDir base(folder);
    // Stops at the first file that fails. An empty list succeeds if the folder exists.
    return base.exists() && std::all_of(files.begin(), files.end(), [&](const QFileInfo& file) {
               const QString path = file.absoluteFilePath();
               return into->addFile(path, base.relativeFilePath(path));
           });
}

bool collectFileListRecursively(const QString& root, const QString& subFolder, QList<QFileInfo>* files,
                                const std::function<bool(const QFileInfo&)>& exclude)
{
    const QDir base(root);
    const QString folder = QDir(subFolder.isEmpty() ? root : subFolder).absolutePath();
    QStringList folderPaths;
    QStringList filePaths;
    std::error_code error;
    std::error_code ignored;
    // Qt skips file names that are not valid UTF-8.
    for (fs::directory_iterator entry(FS::toFilesystemPath(folder), error), end; entry != end; entry.increment(error)) {
        const QString name = FS::decodeName(entry->path().filename());
        const QString path = folder + '/' + name;
        // Both queries follow links, so a link to a folder is walked like the folder itself. One
        // that leads back to a folder above would make the recursion endless.
        if (entry->is_regular_file(ignored))
            filePaths += path;
        else if (entry->is_directory(ignored) && !(entry->is_symlink(ignored) && FS::isCyclicLink(path)))
            folderPaths += path;
    }
    if (error || !base.exists()) {
        qWarning() << "Could not list" << folder << ":" << error.message().c_str();
        return false;
    }

    // The file system returns entries in no particular order; sorting keeps the result the same
    // between runs.
    folderPaths.sort(Qt::CaseInsensitive);
    for (const QString& path : std::as_const(folderPaths)) {
        // `root` is passed on unchanged, and only the subfolder moves down. On failure, `files`
        // keeps what was appended so far.
        if (!collectFileListRecursively(root, path, files, exclude))
            return false;
    }
    filePaths.sort(Qt::CaseInsensitive);
    for (const QString& path : std::as_const(filePaths)) {
        const QFileInfo file(path);
        if (exclude && exclude(file))
            qDebug() << "Skipping file" << base.relativeFilePath(path);
        else
            files->append(file);
    }
    return true;
}

std::optional<QStringList> extractSubDir(ArchiveReader* reader, const QString& prefix, const QString& target)
{
    qDebug() << "Extracting subdir" << prefix << "from" << reader->getZipName() << "to" << target;
    // A complete first pass over the archive, so damage that it meets is found before anything is
    // written to the target.
    if (!reader->collectFiles(true)) {
        qWarning() << "Failed to enumerate files in archive";
        return {};
    }
    // Only regular files were collected, so an archive that holds nothing but folders also ends
    // here, and none of them is created.
    if (reader->getFiles().isEmpty()) {
        qDebug() << "Extracting empty archives seems odd...";
        return QStringList();
    }

    Extraction extraction(prefix, target, Extraction::Names::WithoutInvalidChars);
    const bool extracted = reader->parse([&](ArchiveReader::File* file) {
        const auto place = extraction.placeOf(file->filename());
        // An entry without a place is passed over, and extraction goes on.
        if (!place)
            return true;
        if (!extraction.isInTarget(*place)) {
            qWarning() << "Extracting" << place->fileName
                       << "was cancelled, because it was effectively outside of the target path" << target;
            // Returning false ends `parse` with a failure, which leads to the removal of the
            // written files below.
            return false;
        }
        if (!extraction.write(file, *place)) {
            qWarning() << "Failed to extract file" << place->entry << "to" << place->path;
            return false;
        }
        return true;
    });
    if (extracted && !reader->endedEarly())
        return extraction.written();
    qWarning() << "Failed to parse file" << reader->getZipName();
    FS::removeFiles(extraction.written());
    return {};
}

std::optional<QStringList> extractDir(const QString& archive, const QString& target)
{
    return extractDir(archive, {}, target);
}

std::optional<QStringList> extractDir(const QString& archive, const QString& prefix, const QString& target)
{
    if (isEmptyZip(archive))
        return QStringList();
    ArchiveReader reader(archive);
    return extractSubDir(&reader, prefix, target);
}

bool extractFile(const QString& archive, const QString& entryName, const QString& targetPath)
{
    if (isEmptyZip(archive))
        return true;
    // The reader is gone after this statement. The returned file still works, as it owns its
    // source and its libarchive handle.
    const auto file = ArchiveReader(archive).goToFile(entryName);
    const QFileInfo target(targetPath);
    // The folder has to exist before its canonical path is taken, as Qt returns an empty path for
    // a missing one.
    if (!file || !QDir().mkpath(target.absolutePath()))
        return false;
    // The disk writer refuses paths with links, even above the target.
    const QDir folder(QFileInfo(target.absolutePath()).canonicalFilePath());
    const auto disk = ArchiveWriter::createDiskWriter();
    // The last argument selects writing by offset, as fits a disk, and lets `writeFile` remove an
    // incomplete file.
    return file->writeFile(disk.get(), folder.filePath(target.fileName()), folder, false);
}

} // namespace BWRZip
