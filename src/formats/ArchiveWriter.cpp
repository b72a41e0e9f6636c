// SPDX-License-Identifier: GPL-3.0-or-later
#include "formats/ArchiveWriter.h"

#include "core/FileCopy.h"

#include <QDebug>

#include <array>

#include <archive.h>
#include <archive_entry.h>
#include <fcntl.h>
#include <sys/stat.h>

namespace BWRZip {

namespace {

using NewEntry = std::unique_ptr<archive_entry, decltype(&archive_entry_free)>;

// Builds an uncompressed zip with libarchive on top of a `PSaveFile`, and sets up the disk writers
// that extract entries. `open` sets `m_archive` and `m_file` together, and `close` or `discard`
// resets both; entries can be added only in between. An entry is a header followed by its data,
// which comes from a file on disk or from an entry of another archive. The zip is stored only when
// `close` commits the file. As the destructor calls `close`, a writer that is given up after a
// failed add has to be discarded first, or the incomplete zip is committed like any other.
NewEntry newEntry(const QString& name)
{
    NewEntry entry(archive_entry_new(), archive_entry_free);
    if (entry)
        archive_entry_set_pathname_utf8(entry.get(), nameInArchive(name));
    else
        qCritical() << "Failed to create archive entry";
    return entry;
}

} // namespace

QByteArray nameInArchive(const QString& name)
{
    // The name's bytes on disk are kept if they are valid UTF-8, as the zip declares its names to
    // be UTF-8. A name with a lone byte 0xE9 is not, so its characters are encoded instead.
    const QByteArray bytes = FS::toFilesystemPath(name).c_str();
    return QUtf8StringView(bytes).isValidUtf8() ? bytes : name.toUtf8();
}

bool ArchiveWriter::open()
{
    if (m_filename.isEmpty()) {
        qCritical() << "Archive m_filename not set.";
        return false;
    }
    m_archive = archive_write_new();
    if (!m_archive) {
        qCritical() << "Archive not initialized.";
        return false;
    }
    // The format comes before the options, because the zip format is what handles them.
    archive_write_set_format_by_name(m_archive, "zip");
    m_file.emplace(m_filename);
    // libarchive writes directly to the descriptor, so `m_file` has to stay open as long as
    // `m_archive` exists.
    if (archive_write_set_options(m_archive, "hdrcharset=UTF-8,compression=store") == ARCHIVE_OK &&
        m_file->open(QIODevice::WriteOnly) && archive_write_open_fd(m_archive, m_file->handle()) == ARCHIVE_OK)
        return true;
    // Both messages are fetched before `discard` destroys the objects that hold them.
    m_error = m_file->errorString();
    const char* reason = archive_error_string(m_archive);
    qCritical() << "Failed to open archive file:" << m_filename << "-" << (reason ? reason : m_file->errorString());
    discard();
    return false;
}

bool ArchiveWriter::close()
{
    // Nothing is open after an earlier `close` or `discard`, so the destructor can call this
    // again.
    if (!m_archive)
        return true;
    // This writes the directory at the end of the zip, so a full disk may show only here.
    const bool closed = archive_write_close(m_archive) == ARCHIVE_OK;
    // The handle holds the error and is freed below, so the text has to be saved now.
    m_error = systemError(m_archive);
    if (!closed)
        qCritical() << "Failed to close archive" << m_filename << "-" << archive_error_string(m_archive);
    const bool freed = archive_write_free(std::exchange(m_archive, nullptr)) == ARCHIVE_OK;
    if (!freed)
        qCritical() << "Failed to free archive" << m_filename;
    // Only a completely written zip is committed. Otherwise the file object is destroyed below
    // without a commit.
    const bool stored = closed && freed && m_file->commitWithoutSync();
    if (closed && freed && !stored) {
        m_error = m_file->errorString();
        qCritical() << "Failed to store archive" << m_filename << "-" << m_error;
    }
    m_file.reset();
    return stored;
}

void ArchiveWriter::discard()
{
    // Freeing a writer also closes it, which can still write to the descriptor, so the archive has
    // to go before the file. Without an open archive this does nothing.
    archive_write_free(std::exchange(m_archive, nullptr));
    m_file.reset();
}

QString ArchiveWriter::error() const
{
    // A saved message comes first, as its source may be gone. Otherwise the open archive is asked,
    // which covers adding a file by path, where `m_error` is not set.
    return m_error.isEmpty() && m_archive ? systemError(m_archive) : m_error;
}

bool ArchiveWriter::writeHeader(archive_entry* entry, const QString& entryName)
{
    // A mere warning from libarchive counts as a failure, too.
    if (archive_write_header(m_archive, entry) == ARCHIVE_OK)
        return true;
    qCritical() << "Failed to write header for:" << entryName << "-" << archive_error_string(m_archive);
    return false;
}

bool ArchiveWriter::addFile(const QString& path, const QString& entryName)
{
    const std::filesystem::path nativePath = FS::toFilesystemPath(path);
    struct stat status;
    // `stat` follows links, so this is the status of the target, and a link without an existing
    // target is refused here.
    if (::stat(nativePath.c_str(), &status) != 0) {
        qCritical() << (QFileInfo::exists(path) ? "Failed to stat file:" : "File does not exist:") << path;
        return false;
    }
    const NewEntry entry = newEntry(entryName);
    if (!entry)
        return false;
    archive_entry_copy_stat(entry.get(), &status);

    const QFileInfo info(path);
    if (info.isSymLink()) {
        // The copied status describes the target. For a link to a file of 5000 bytes, the header
        // would announce 5000 bytes of data that never follow, so type and size are replaced.
        archive_entry_set_filetype(entry.get(), AE_IFLNK);
        archive_entry_set_symlink_utf8(entry.get(), info.symLinkTarget().toUtf8());
        archive_entry_set_size(entry.get(), 0);
        return writeHeader(entry.get(), entryName);
    }
    // Folders are refused here as well, but a link to a folder has already been stored above.
    if (!S_ISREG(status.st_mode)) {
        qCritical() << "Unsupported file type:" << path;
        return false;
    }

    if (!writeHeader(entry.get(), entryName))
        return false;
    QFile file;
    // `O_CLOEXEC` keeps the descriptor out of child programs, and `AutoCloseHandle` lets `file`
    // close it on every later return.
    const int descriptor = ::open(nativePath.c_str(), O_RDONLY | O_CLOEXEC);
    if (descriptor < 0 || !file.open(descriptor, QIODevice::ReadOnly | QIODevice::Unbuffered, QFile::AutoCloseHandle)) {
        qCritical() << "Failed to open file:" << path << "error:" << qt_error_string(errno);
        return false;
    }
    std::array<char, 8192> buffer;
    for (;;) {
        // A file of 10,000 bytes comes as 8192 bytes, then 1808, then 0 for the end. Errors are
        // negative.
        const qint64 size = file.read(buffer.data(), buffer.size());
        if (size == 0)
            return true;
        if (size < 0) {
            qCritical() << "Read error in file:" << path;
            return false;
        }
        if (archive_write_data(m_archive, buffer.data(), size_t(size)) < 0) {
            qCritical() << "Write error in archive for:" << entryName;
            return false;
        }
    }
}

bool ArchiveWriter::addFile(ArchiveReader::File* file)
{
    const bool added = file->writeFile(m_archive, {}, true);
    // The entry does the writing, so its reason is copied for `error` to return.
    m_error = file->lastWriteError();
    return added;
}

void ArchiveWriter::CloseAndFree::operator()(archive* handle) const
{
    archive_write_close(handle);
    archive_write_free(handle);
}

ArchiveWriter::DiskWriter ArchiveWriter::createDiskWriter()
{
    const QMutexLocker lock(&umaskMutex);
    DiskWriter writer(archive_write_disk_new());
    setSkipLinkCheck(writer.get(), false);
    return writer;
}

void ArchiveWriter::setSkipLinkCheck(archive* diskWriter, bool skip)
{
    // Setting options replaces all flags, so those for times and ".." are passed in both cases.
    constexpr int flags = ARCHIVE_EXTRACT_TIME | ARCHIVE_EXTRACT_SECURE_NODOTDOT;
    archive_write_disk_set_options(diskWriter, skip ? flags : flags | ARCHIVE_EXTRACT_SECURE_SYMLINKS);
}

} // namespace BWRZip
