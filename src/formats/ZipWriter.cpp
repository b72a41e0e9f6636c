// SPDX-License-Identifier: GPL-3.0-or-later
#include "formats/ZipWriter.h"

#include "core/FileCopy.h"
#include "formats/ArchiveWriter.h"

#include <QDateTime>
#include <QtConcurrentRun>
#include <QtEndian>

#include <fcntl.h>
#include <sys/stat.h>
#include <zlib.h>

namespace BWRZip {

namespace {

// Builds a zip archive by compressing file contents on worker threads while the calling thread
// does the reading and writing. An added entry goes into m_entries and its content, cut into
// parts, into m_batch; full batches move to workers and wait in m_packedBatches. They are written
// in the order they were queued, so m_written is enough to match parts with entries. Closing
// drains that queue before it writes the directory, which needs the final offset, sizes and
// checksum of each entry.
constexpr qint64 partSize = 1024 * 1024;
constexpr int maxPackedBatches = 32;

constexpr qint64 maxZip32Count = 0xffff;
constexpr qint64 maxZip32Size = 0xffffffff;     ///< also means that a 64-bit number follows
constexpr qint64 safeZip32Size = 4'000'000'000; ///< fits even if compression makes it a little larger

// constData() does not detach, so writing through this pointer is valid just for an unshared
// array, like the new buffer in pack().
Bytef* toZlibPointer(const QByteArray& data)
{
    return reinterpret_cast<Bytef*>(const_cast<char*>(data.constData()));
}

template <typename... Numbers>
QByteArray littleEndian(Numbers... numbers)
{
    QByteArray bytes;
    // Each number takes as many bytes as its type, so callers must cast literals: quint16(5) gives
    // 05 00, while a plain 5 would give four bytes.
    const auto append = [&bytes](auto number) {
        number = qToLittleEndian(number);
        bytes.append(reinterpret_cast<const char*>(&number), sizeof(number));
    };
    (append(numbers), ...);
    return bytes;
}

/// Local date and time in the DOS format of zip files.
quint32 toDosTime(const QDateTime& time)
{
    const QDate date = time.date();
    const QTime clock = time.time();
    // The year has 7 bits, hence the clamp to 1980 + 127, and the seconds have 5, so they are
    // halved: 31 is stored as 15.
    return quint32(std::clamp(date.year(), 1980, 2107) - 1980) << 25 | date.month() << 21 | date.day() << 16 |
           clock.hour() << 11 | clock.minute() << 5 | clock.second() / 2;
}

} // namespace

bool ZipWriter::addFile(const QString& path, const QString& entryName)
{
    QFile file;
    struct stat status;
    const int descriptor = ::open(FS::toFilesystemPath(path).c_str(), O_RDONLY | O_CLOEXEC);
    m_wasSourceMissing = descriptor < 0 && errno == ENOENT;
    if (descriptor < 0 || !file.open(descriptor, QFile::ReadOnly | QFile::Unbuffered, QFile::AutoCloseHandle) ||
        ::fstat(descriptor, &status) != 0 || !S_ISREG(status.st_mode))
        return false;

    m_entries.append({entryName, status.st_mode, status.st_mtime, status.st_size > safeZip32Size});
    // Reading stops at the size from fstat, so a growing file cannot exceed the size that decided
    // needsZip64. An empty file still adds one empty part, because write() finishes an entry on
    // its last part.
    qint64 left = status.st_size;
    for (bool isLast = false; !isLast;) {
        const QByteArray content = file.read(std::min(left, partSize));
        if (file.error() != QFile::NoError)
            return false;
        left -= content.size();
        isLast = left == 0 || content.isEmpty(); // the file may have become shorter
        if (!add({content, isLast}))
            return false;
    }
    return true;
}

bool ZipWriter::addData(const QString& entryName, const QByteArray& data)
{
    m_entries.append({entryName, S_IFREG | 0644, QDateTime::currentSecsSinceEpoch()});
    return add({data});
}

bool ZipWriter::addLink(const QFileInfo& link, const QString& entryName)
{
    m_entries.append({entryName, S_IFLNK | 0777, link.lastModified().toSecsSinceEpoch()});
    return add({link.symLinkTarget().toUtf8()});
}

bool ZipWriter::close()
{
    startPackingBatch();
    while (!m_packedBatches.isEmpty()) {
        if (!writeBatch())
            return false;
    }
    if (!writeCentralDirectory())
        return false;
    m_syncError = m_file.sync().result(); // players may delete the packed files next
    return m_syncError.isEmpty() && !m_isAborted() && m_file.commitAlreadySynced();
}

bool ZipWriter::add(const Part& part)
{
    // With this, 128 empty files fill a batch: 128 * 8 KiB = 1 MiB.
    constexpr qint64 ownWork = 8 * 1024; // the overhead of each file, in bytes of content
    m_batch.append(part);
    m_batchSize += part.content.size() + ownWork;
    if (m_batchSize >= partSize)
        startPackingBatch();
    // With 32 batches waiting, this blocks until the oldest is packed and written, which limits
    // how much waits in memory. A write error can thus show up in a later call than the one that
    // added the part.
    return !m_isAborted() && (m_packedBatches.size() < maxPackedBatches || writeBatch());
}

void ZipWriter::startPackingBatch()
{
    // The worker owns the moved batch and pack() is static, so it shares no member with this
    // thread.
    m_packedBatches.enqueue(QtConcurrent::run([batch = std::exchange(m_batch, {})] {
        QList<PackedPart> packed;
        for (const Part& part : batch)
            packed.append(pack(part));
        return packed;
    }));
    m_batchSize = 0;
}

/// Compresses a part independently, so that it need not wait for the parts before it.
ZipWriter::PackedPart ZipWriter::pack(const Part& part)
{
    const auto size = part.content.size();
    z_stream stream{};
    if (deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, -MAX_WBITS, MAX_MEM_LEVEL - 1, Z_DEFAULT_STRATEGY) !=
        Z_OK)
        throw std::bad_alloc();
    // deflate() is called once, so the buffer must hold all of its output. deflateBound() does not
    // allow for a sync flush, hence the extra bytes.
    QByteArray packed(qsizetype(deflateBound(&stream, uLong(size))) + 64, Qt::Uninitialized);
    stream.next_in = toZlibPointer(part.content);
    stream.avail_in = uInt(size);
    stream.next_out = toZlibPointer(packed);
    stream.avail_out = uInt(packed.size());
    // A sync flush ends at a byte boundary without a final block, so the parts of a file can be
    // joined into one deflate stream, which Z_FINISH ends.
    deflate(&stream, part.isLast ? Z_FINISH : Z_SYNC_FLUSH);
    packed.truncate(qsizetype(stream.total_out));
    packed.squeeze(); // to save memory while it waits to be written
    deflateEnd(&stream);
    return {packed, part.isLast, quint32(crc32_z(0, toZlibPointer(part.content), size_t(size))), size};
}

bool ZipWriter::writeBatch()
{
    const QList<PackedPart> parts = m_packedBatches.dequeue().result();
    return std::ranges::all_of(parts, [this](const PackedPart& part) { return write(part); });
}

bool ZipWriter::write(const PackedPart& part)
{
    Entry& entry = m_entries[m_written];
    // Packed content is never empty, even for empty input, so zero means that nothing was written
    // yet.
    const bool isFirst = entry.packedSize == 0;
    if (isFirst)
        entry.offset = m_file.pos();
    entry.checksum = quint32(crc32_combine(entry.checksum, part.checksum, part.size));
    entry.size += part.size;
    entry.packedSize += part.content.size();
    if ((isFirst && !FS::writeAll(m_file, header(entry, false))) || !FS::writeAll(m_file, part.content))
        return false;
    if (!part.isLast)
        return true;

    m_written++;
    if (isFirst)
        return true;
    const qint64 end = m_file.pos(); // the sizes are known only now
    // The new header has the same length, as the name and needsZip64 are unchanged, so it
    // overwrites the first one exactly.
    return m_file.seek(entry.offset) && FS::writeAll(m_file, header(entry, false)) && m_file.seek(end);
}

/// The header in front of the file, or the one in the directory at the end.
QByteArray ZipWriter::header(const Entry& entry, bool isInDirectory)
{
    const bool needsLongNumbers = entry.needsZip64 || (isInDirectory && entry.offset >= maxZip32Size);
    const auto shortNumber = [needsLongNumbers](qint64 number) {
        return quint32(needsLongNumbers ? maxZip32Size : number);
    };
    QByteArray extra = littleEndian(quint16(0x5455), quint16(5), quint8(1), quint32(entry.modified));
    if (needsLongNumbers) {
        // The lengths stand for two or three numbers of 8 bytes. Here the full size precedes the
        // packed one, the reverse of their order in `common`.
        extra += littleEndian(quint16(1), quint16(isInDirectory ? 24 : 16), entry.size, entry.packedSize);
        if (isInDirectory)
            extra += littleEndian(entry.offset);
    }

    const QByteArray name = nameInArchive(entry.name);
    const quint16 version = needsLongNumbers ? 45 : 20;
    constexpr quint16 nameIsUtf8 = 0x800;
    const QByteArray common =
        littleEndian(version, nameIsUtf8, quint16(Z_DEFLATED), toDosTime(QDateTime::fromSecsSinceEpoch(entry.modified)),
                     entry.checksum, shortNumber(entry.packedSize), shortNumber(entry.size), quint16(name.size()),
                     quint16(extra.size()));
    if (!isInDirectory)
        return "PK\3\4" + common + name + extra;
    constexpr quint16 madeOnUnix = 3 << 8;
    return "PK\1\2" + littleEndian(quint16(madeOnUnix | version)) + common +
           littleEndian(quint16(0), quint16(0), quint16(0), entry.mode << 16, shortNumber(entry.offset)) + name + extra;
}

bool ZipWriter::writeCentralDirectory()
{
    const qint64 start = m_file.pos();
    for (const Entry& entry : std::as_const(m_entries)) {
        if (!FS::writeAll(m_file, header(entry, true)))
            return false;
    }
    const qint64 end = m_file.pos();
    const qint64 count = m_entries.size();
    QByteArray ending;
    // `end` is at least as large as `start` and as the size of the directory, so one check covers
    // both.
    if (count >= maxZip32Count || end >= maxZip32Size) {
        constexpr quint16 version = 45;
        // 44 is the number of bytes that follow it in this record: 2 + 2 + 4 + 4 + 4 * 8.
        ending = "PK\6\6" +
                 littleEndian(qint64(44), version, version, quint32(0), quint32(0), count, count, end - start, start) +
                 "PK\6\7" + littleEndian(quint32(0), end, quint32(1));
    }
    const auto shortCount = quint16(std::min(count, maxZip32Count));
    ending += "PK\5\6" + littleEndian(quint32(0), shortCount, shortCount, quint32(std::min(end - start, maxZip32Size)),
                                      quint32(std::min(start, maxZip32Size)), quint16(0));
    return FS::writeAll(m_file, ending);
}

} // namespace BWRZip
