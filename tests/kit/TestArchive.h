// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QFile>
#include <QList>

#include <archive.h>
#include <archive_entry.h>

/// An archive entry whose names are raw bytes, so that tests can use names that ordinary tools do not write.
struct ArchivedEntry
{
    QByteArray name; ///< a folder when it ends in "/"
    QByteArray data = {};
    QByteArray symbolicLink = {};
    QByteArray hardLink = {};
    bool sizeIsKnown = true; ///< false: written as a stream, with the size behind the data
    unsigned mode = 0;       ///< type and permissions, where they are unusual
    qsizetype hole = 0;      ///< number of leading zeros to leave out of the file; for ".tar" only
};

/// Writes the entries and closes the archive.
inline void writeEntries(archive* out, const QList<ArchivedEntry>& entries)
{
    for (const auto& [name, data, symbolicLink, hardLink, sizeIsKnown, mode, hole] : entries) {
        archive_entry* const entry = archive_entry_new();
        archive_entry_copy_pathname(entry, name);
        archive_entry_set_filetype(entry, name.endsWith('/') ? AE_IFDIR : AE_IFREG);
        archive_entry_set_perm(entry, name.endsWith('/') ? 0755 : 0644);
        if (mode)
            archive_entry_set_mode(entry, mode);
        archive_entry_set_mtime(entry, 1'600'000'000, 0);
        if (sizeIsKnown)
            archive_entry_set_size(entry, data.size());
        if (hole > 0)
            archive_entry_sparse_add_entry(entry, hole, data.size() - hole);
        if (!symbolicLink.isEmpty()) {
            archive_entry_set_filetype(entry, AE_IFLNK);
            archive_entry_copy_symlink(entry, symbolicLink);
        }
        if (!hardLink.isEmpty())
            archive_entry_copy_hardlink(entry, hardLink);
        if (archive_write_header(out, entry) < ARCHIVE_WARN ||
            archive_write_data(out, data.data(), size_t(data.size())) != data.size())
            qFatal("Cannot write %s: %s", name.data(), archive_error_string(out));
        archive_entry_free(entry);
    }
    archive_write_free(out);
}

/// The end of the name chooses the format: ".zip", ".jar", ".tar", ".tar.gz" and others. Zips are not compressed, so
/// that a test finds its bytes in them.
inline void writeArchive(const QString& path, const QList<ArchivedEntry>& entries)
{
    archive* const out = archive_write_new();
    archive_write_set_format_filter_by_ext(out, QFile::encodeName(path));
    archive_write_set_options(out, "compression=store");
    if (archive_write_open_filename(out, QFile::encodeName(path)) != ARCHIVE_OK)
        qFatal("Cannot write %s", qUtf8Printable(path));
    writeEntries(out, entries);
}

/// Returns the bytes of an uncompressed zip with these entries.
inline QByteArray archiveOf(const QList<ArchivedEntry>& entries)
{
    QByteArray content;
    archive* const out = archive_write_new();
    archive_write_set_format_zip(out);
    archive_write_set_options(out, "compression=store");
    archive_write_set_bytes_in_last_block(out, 1);
    const auto append = [](archive*, void* to, const void* bytes, size_t size) {
        static_cast<QByteArray*>(to)->append(static_cast<const char*>(bytes), qsizetype(size));
        return la_ssize_t(size);
    };
    archive_write_open(out, &content, nullptr, append, nullptr);
    writeEntries(out, entries);
    return content;
}

/// Overwrites the first occurrence of `bytes` in the file.
inline void damage(const QString& path, const QByteArray& bytes, const QByteArray& replacement)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadWrite))
        qFatal("Cannot damage %s", qUtf8Printable(path));
    const qint64 place = file.readAll().indexOf(bytes);
    if (place < 0 || !file.seek(place) || file.write(replacement) < 0)
        qFatal("Cannot damage %s", qUtf8Printable(path));
}
