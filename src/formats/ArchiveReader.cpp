// SPDX-License-Identifier: GPL-3.0-or-later
#include "formats/ArchiveReader.h"

#include "core/FileSystem.h"
#include "formats/ArchiveWriter.h"
#include "tasks/WorkerTask.h"

#include <QCoreApplication>
#include <QDebug>

#include <climits>

#include <archive.h>
#include <archive_entry.h>

namespace BWRZip {

namespace {

/// The characters for the bytes from 0x80 on, in zip files without another encoding.
constexpr char16_t codePage437[] = u"ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜ¢£¥₧ƒáíóúñÑªº¿⌐¬½¼¡«»░▒▓│┤╡╢╖╕╣║╗╝╜╛┐"
                                   u"└┴┬├─┼╞╟╚╔╩╦╠═╬╧╨╤╥╙╘╒╓╫╪┘┌█▄▌▐▀αßΓπΣσµτΦΘΩδ∞φε∩≡±≥≤⌠⌡÷≈°∙·√ⁿ²■\u00a0";
// Bytes from 0x80 to 0xFF give the indices 0 to 127; the extra element is the terminator. A
// missing character would shift all names after it.
static_assert(std::size(codePage437) == 128 + 1);

/// The limit for data, and for all names, as a small archive can hold enough to fill the memory.
constexpr qsizetype maxSizeInMemory = 64 * 1024 * 1024;

using EntryText = const char* (*)(archive_entry*);

/// Decodes names that are not UTF-8 with one character for each byte, so that they stay different.
QString textOf(archive_entry* entry, EntryText utf8, EntryText plain)
{
    // libarchive returns null if it cannot convert the name, which becomes an empty text here and
    // leads to the fallback.
    QString text = QString::fromUtf8(utf8(entry));
    if (!text.isEmpty())
        return text;
    text = QString::fromLatin1(plain(entry));
    for (QChar& c : text) {
        // Latin-1 maps each byte to the character of the same number, so the byte can be read back
        // from it: 0x81 has the index 1 and becomes "ü".
        if (c.unicode() >= 0x80)
            c = codePage437[c.unicode() - 0x80];
    }
    return text;
}

int writeHeader(archive* out, archive_entry* entry)
{
    // The umask belongs to the whole process, and the disk writer can read it only by changing it
    // for a moment. The mutex keeps that moment apart from other code that locks it.
    const QMutexLocker lock(&umaskMutex);
    return archive_write_header(out, entry);
}

/// Whether the entry, and what it links to, lies inside the root. Links are rewritten to the paths that were checked.
bool checkInsideRoot(archive_entry* entry, const QString& path, const QDir& root)
{
    const QString rootPath = root.absolutePath();
    const bool inside = FS::isInside(rootPath, path);

    const QString hardLink = textOf(entry, archive_entry_hardlink_utf8, archive_entry_hardlink);
    if (!hardLink.isEmpty()) { // checked first, as by the disk writer: an entry can name both kinds of link
        // The disk writer would look for a relative target in the working directory.
        const QString target = QDir::cleanPath(root.absoluteFilePath(hardLink));
        archive_entry_set_hardlink_utf8(entry, target.toUtf8());
        // A hard link to a symbolic link would lead elsewhere from its own folder.
        return inside && FS::isInside(rootPath, target) && !QFileInfo(target).isSymLink();
    }

    const QString symbolicLink = textOf(entry, archive_entry_symlink_utf8, archive_entry_symlink);
    if (!symbolicLink.isEmpty()) {
        // Without `cleanPath`, "a/.." would lead elsewhere when "a" is a link itself.
        archive_entry_set_symlink_utf8(entry, QDir::cleanPath(symbolicLink).toUtf8());
        // A symbolic link counts from the folder of its entry, not from the root as a hard link
        // does: for "/t/a/link", the target "../b" means "/t/b".
        return inside && FS::isInside(rootPath, QFileInfo(path).dir().absoluteFilePath(symbolicLink));
    }
    // An entry such as "./" stands for the root itself, which is accepted unless it is a link.
    return inside || path == rootPath;
}

/// Changes the entry so that it can safely be written below the root. Returns an error, or null.
const char* sanitizeEntry(archive_entry* entry, const QDir& root)
{
    const auto type = archive_entry_filetype(entry);
    if (type == AE_IFIFO || type == AE_IFCHR || type == AE_IFBLK)
        return "special file"; // opening it may block for ever

    const QString name = textOf(entry, archive_entry_pathname_utf8, archive_entry_pathname);
    // Resolves ".." before the check, and leaves an absolute name as it is. Below the root "/t",
    // the name "a/../../x" becomes "/x" and is refused.
    const QString path = QDir::cleanPath(root.absoluteFilePath(name));
    // Counts encoded bytes rather than characters. `PATH_MAX` includes the terminating null, so a
    // path of exactly that size is already too long.
    if (QFile::encodeName(path).size() >= PATH_MAX)
        return "path too long"; // the disk writer would change the working directory for this path

    // Of the permissions in the archive, only the one to execute is kept.
    const bool isRunnable = type == AE_IFDIR || (archive_entry_perm(entry) & 0111) != 0;
    archive_entry_set_perm(entry, isRunnable ? 0777 : 0666); // less the umask
    return checkInsideRoot(entry, path, root) ? nullptr : "file outside root";
}

} // namespace

QString passwordNeededText()
{
    return QCoreApplication::translate("BWRZip::ArchiveReader",
                                       "The archive needs a password. Please unpack it with another program, and pack "
                                       "its files again without one.");
}

QString whyUnreadable(const QString& archivePath)
{
    bool isLocked = false;
    ArchiveReader reader(archivePath);
    // Stops at the first locked entry. Without one, it walks through all headers, so that `error`
    // can tell where the archive is damaged; it is empty if no problem was met.
    reader.parse([&isLocked](ArchiveReader::File* file, bool& stop) {
        stop = isLocked = file->isLocked();
        return true;
    });
    return isLocked ? passwordNeededText() : reader.error();
}

QString systemError(archive* handle)
{
    // Positive codes are those of the system. Others, such as libarchive's general -1, have no
    // text there and give an empty string.
    const int code = archive_errno(handle);
    return code > 0 ? qt_error_string(code) : QString();
}

/// The file that libarchive reads, a block at a time.
struct ArchiveReader::File::Source
{
    QFile file;
    // libarchive reads directly from this buffer until it asks for the next block, so the buffer
    // must live as long as the handle.
    QByteArray block;

    static la_ssize_t read(archive* handle, void* data, const void** block)
    {
        auto* const source = static_cast<Source*>(data);
        // Asked for each block, so that an abort also ends the reading of one very large entry.
        if (isWorkAborted()) {
            archive_set_error(handle, ECANCELED, "Nobody waits for it any more");
            return ARCHIVE_FATAL;
        }
        // A size of 0 tells libarchive that the file has ended, and a negative one that reading
        // failed.
        const qint64 size = source->file.read(source->block.data(), source->block.size());
        if (size < 0)
            archive_set_error(handle, EIO, "%s", qUtf8Printable(source->file.errorString()));
        *block = source->block.constData();
        return size;
    }

    static la_int64_t seek(archive*, void* data, la_int64_t offset, int whence)
    {
        QFile& file = static_cast<Source*>(data)->file;
        // The position is worked out from the start, as `QFile` knows no other way. In a file of
        // 1000 bytes, an offset of -22 from the end gives 978.
        const qint64 start = whence == SEEK_SET ? 0 : whence == SEEK_CUR ? file.pos() : file.size();
        return file.seek(start + offset) ? start + offset : ARCHIVE_FATAL;
    }
};

ArchiveReader::ArchiveReader(const QString& archivePath, qint64 blockSize)
    : m_archivePath(archivePath), m_blockSize(blockSize)
{
}

std::unique_ptr<ArchiveReader::File> ArchiveReader::open()
{
    // Each pass opens the archive anew, so the state left from the pass before must not remain.
    m_endedEarly = false;
    m_error.clear();
    if (isWorkAborted())
        return nullptr;
    auto file = std::make_unique<File>();
    if (file->open(m_archivePath, m_blockSize))
        return file;
    m_error = file->error();
    qCritical() << "Failed to open archive file:" << m_archivePath << "-" << file->error();
    return nullptr;
}

/// Accepts entries with only a warning, such as one about the encoding of the name.
bool ArchiveReader::goToNext(File& file)
{
    // An abort is treated like a fatal error, so that the loops end and `endedEarly` is set, but
    // no error text is stored for it.
    const int status = isWorkAborted() ? ARCHIVE_FATAL : file.readNextHeader();
    // A warning without a readable name is not accepted, as callers choose entries by their names.
    if (status == ARCHIVE_OK || (status == ARCHIVE_WARN && !file.filename().isEmpty()))
        return true;
    m_endedEarly = status != ARCHIVE_EOF;
    if (m_endedEarly && !isWorkAborted()) {
        m_error = file.error();
        qCritical() << "Archive is damaged:" << m_archivePath << "-" << file.error();
    }
    return false;
}

bool ArchiveReader::parse(const std::function<bool(File*, bool&)>& callback)
{
    const auto file = open();
    if (!file)
        return false;
    // There are two ways to end early: setting `stop` is a success, and returning false is a
    // failure. Running out of headers returns true even for a damaged archive, so callers that
    // need all entries must also check `endedEarly`.
    bool stop = false;
    while (!stop && goToNext(*file)) {
        if (!callback(file.get(), stop)) {
            m_error = file->error();
            qCritical() << "Failed to parse file:" << file->filename() << "-" << file->error();
            return false;
        }
    }
    return true;
}

bool ArchiveReader::parse(const std::function<bool(File*)>& callback)
{
    return parse([&callback](File* file, bool&) { return callback(file); });
}

// The returned file stands at the entry, with its data still unread. Null can mean that the name
// is missing as well as that reading failed; `m_endedEarly` and `m_error` tell these cases apart.
std::unique_ptr<ArchiveReader::File> ArchiveReader::goToFile(const QString& name)
{
    auto file = open();
    while (file && goToNext(*file)) {
        if (file->filename() == name)
            return file;
    }
    return nullptr;
}

bool ArchiveReader::collectFiles(bool onlyFiles)
{
    qsizetype size = 0;
    const bool parsed = parse([this, onlyFiles, &size](File* file) {
        if (!onlyFiles || file->isFile()) {
            m_files.append(file->filename());
            // The size of the string object is counted too, so that a flood of very short names
            // also reaches the limit.
            size += m_files.last().size() + qsizetype(sizeof(QString));
        }
        // Returning false at the limit makes the whole call fail, rather than leaving a list that
        // looks complete.
        return size <= maxSizeInMemory && file->skip();
    });
    return parsed && !m_endedEarly;
}

bool ArchiveReader::exists(const QString& path) const
{
    // Turns "/mods/" into "mods", the form in which archives usually store names.
    QString wanted = QDir::cleanPath(path);
    if (wanted.startsWith('/'))
        wanted.remove(0, 1);
    if (wanted.isEmpty() || wanted == ".")
        return true;
    // Searches only the names that `collectFiles` has gathered. A folder exists if something lies
    // in it: "mods" matches "mods/a.jar", but not "modsOld/a.jar", as the character after the
    // match has to be a slash.
    return wanted != ".." && std::ranges::any_of(m_files, [&wanted](const QString& name) {
               return name.startsWith(wanted, Qt::CaseInsensitive) &&
                      (name.size() == wanted.size() || name[wanted.size()] == '/');
           });
}

ArchiveReader::File::File() : m_source(std::make_unique<Source>()), m_archive(archive_read_new()) {}

// Defined here because `Source` is an incomplete type in the header, and the smart pointer needs
// the full type to delete it.
ArchiveReader::File::~File() = default;

bool ArchiveReader::File::open(const QString& path, qint64 blockSize)
{
    archive* const handle = m_archive.get();
    m_source->file.setFileName(path);
    if (!m_source->file.open(QIODevice::ReadOnly | QIODevice::Unbuffered)) {
        // Stored in the handle, so that `error` reports a file that cannot be opened in the same
        // way as a damaged archive.
        archive_set_error(handle, EIO, "%s", qUtf8Printable(m_source->file.errorString()));
        return false;
    }
    m_source->block.resize(blockSize);

    archive_read_support_format_tar(handle);
    // By default, libarchive accepts any number of nested compressions, and starts programs for some.
    const QByteArray start = m_source->file.peek(6);
    // At most one filter is appended, so a compression inside another is not unpacked. Zip is only
    // enabled without a filter, which means that compressed data has to contain a tar.
    if (start.startsWith("\037\213"))
        archive_read_append_filter(handle, ARCHIVE_FILTER_GZIP);
    else if (start.startsWith("\3757zXZ"))
        archive_read_append_filter(handle, ARCHIVE_FILTER_XZ);
    else
        archive_read_support_format_zip(handle);

    // libarchive keeps this raw pointer for its callbacks; the source stays at its address on the
    // heap until the file is destroyed.
    archive_read_set_callback_data(handle, m_source.get());
    archive_read_set_read_callback(handle, &Source::read);
    archive_read_set_seek_callback(handle, &Source::seek);
    return archive_read_open1(handle) == ARCHIVE_OK;
}

void ArchiveReader::File::Release::operator()(archive* handle) const
{
    archive_read_free(handle);
}

QString ArchiveReader::File::filename() const
{
    return textOf(m_entry, archive_entry_pathname_utf8, archive_entry_pathname);
}

bool ArchiveReader::File::isFile() const
{
    return archive_entry_filetype(m_entry) == AE_IFREG;
}

bool ArchiveReader::File::isLocked() const
{
    return archive_entry_is_encrypted(m_entry);
}

QDateTime ArchiveReader::File::dateTime() const
{
    // Nanoseconds are cut to whole milliseconds: 123,456,789 becomes 123.
    return QDateTime::fromSecsSinceEpoch(archive_entry_mtime(m_entry))
        .addMSecs(archive_entry_mtime_nsec(m_entry) / 1'000'000);
}

const char* ArchiveReader::File::error() const
{
    // The text belongs to the handle and can change with its next error, so it has to be copied if
    // it is kept. It is null if there was no error.
    return archive_error_string(m_archive.get());
}

QString ArchiveReader::File::hardLink() const
{
    return textOf(m_entry, archive_entry_hardlink_utf8, archive_entry_hardlink);
}

void ArchiveReader::File::setHardLink(const QString& name)
{
    // Changes the current entry, from which `writeFile` makes its copy, so it has to be called
    // before that.
    archive_entry_set_hardlink_utf8(m_entry, name.toUtf8());
}

int ArchiveReader::File::readNextHeader()
{
    // Has to succeed before the entry is used. libarchive reuses the entry, so its name and times
    // are replaced with each header.
    return archive_read_next_header(m_archive.get(), &m_entry);
}

bool ArchiveReader::File::skip()
{
    return archive_read_data_skip(m_archive.get()) == ARCHIVE_OK;
}

QByteArray ArchiveReader::File::readAll(int* status)
{
    QByteArray data;
    const void* block = nullptr;
    size_t size = 0;
    la_int64_t offset = 0;
    int answer = ARCHIVE_OK;
    // At the limit, the loop ends with `answer` still at `ARCHIVE_OK`, which marks data that is
    // too large. Only `ARCHIVE_EOF` means that everything was read, so callers have to check the
    // status before they trust the returned bytes.
    while (data.size() < maxSizeInMemory &&
           (answer = archive_read_data_block(m_archive.get(), &block, &size, &offset)) == ARCHIVE_OK) {
        // Sparse files omit runs of zeros. With 100 bytes read and a block at the offset 160, 60
        // zeros are filled in. The clamp ignores a block that lies further back, and keeps a huge
        // offset from claiming the memory.
        const la_int64_t hole = offset - data.size();
        data.append(qsizetype(std::clamp<la_int64_t>(hole, 0, maxSizeInMemory)), '\0');
        data.append(static_cast<const char*>(block), qsizetype(size));
    }
    if (answer != ARCHIVE_EOF)
        qWarning() << "libarchive read error:" << (answer == ARCHIVE_OK ? "too large" : error());
    if (status)
        *status = answer;
    return data;
}

bool ArchiveReader::File::writeFile(archive* out, const QString& targetName, const std::optional<QDir>& root,
                                    bool sequential)
{
    m_lastWriteError.clear();
    // Name, permissions and links are changed only in a copy, as `m_entry` is still needed for its
    // size and for the log.
    const std::unique_ptr<archive_entry, decltype(&archive_entry_free)> copy(archive_entry_clone(m_entry),
                                                                             archive_entry_free);
    archive_entry* const entry = copy.get();
    if (!targetName.isEmpty())
        archive_entry_set_pathname_utf8(entry, targetName.toUtf8());
    // Runs after the new name was set, so that the final path is checked. Without a root, as for
    // copying between archives, the entry is written unchanged.
    if (const char* const refusal = root ? sanitizeEntry(entry, *root) : nullptr) {
        qCritical() << "Failed to write header to entry:" << filename() << "-" << refusal;
        return false;
    }

    int status = writeHeader(out, entry);
    // libarchive's results are negative, and lower means worse. A warning is logged and writing
    // goes on; anything below it ends here.
    if (status < ARCHIVE_WARN)
        m_lastWriteError = systemError(out);
    if (status < 0)
        qCritical() << "Failed to write header to entry:" << filename() << "-" << archive_error_string(out)
                    << targetName;
    if (status < ARCHIVE_WARN)
        return false;

    // In a streamed archive, the sizes follow the data.
    const bool hasData = archive_entry_size(m_entry) > 0 || !archive_entry_size_is_set(m_entry);
    const bool copied = !hasData || copyData(out, sequential);
    // Called even after a failed copy, so that the writer closes this entry; `copied` keeps the
    // failure for the result.
    status = archive_write_finish_entry(out);
    if (status < 0)
        qCritical() << "Failed to finish writing entry:" << archive_error_string(out);
    if (copied && status >= ARCHIVE_WARN)
        return true;
    // Only for the disk is the name a path to a file. In a sequential archive, it would be looked
    // up in the working directory and might hit an unrelated file.
    if (!sequential && isFile())
        QFile::remove(textOf(entry, archive_entry_pathname_utf8, archive_entry_pathname)); // incomplete
    return false;
}

bool ArchiveReader::File::copyData(archive* out, bool sequential)
{
    const void* block = nullptr;
    size_t size = 0;
    la_int64_t offset = 0;
    la_int64_t end = 0;
    for (;;) {
        const int status = archive_read_data_block(m_archive.get(), &block, &size, &offset);
        if (status == ARCHIVE_EOF)
            return true;
        if (status < 0) { // includes warnings, such as for a wrong checksum
            qCritical() << "Failed reading data block:" << error();
            m_lastWriteError = error();
            return false;
        }
        // Sequential writing takes no offset, so everything after a gap would move forward. If the
        // last block ended at 512 and the next begins at 1024, the entry is refused; the disk
        // writer puts it at its offset instead.
        if (sequential && offset > end) {
            qCritical() << "Failed reading data block:" << filename() << "has holes";
            return false;
        }
        end = offset + la_int64_t(size);
        const la_ssize_t written =
            sequential ? archive_write_data(out, block, size) : archive_write_data_block(out, block, size, offset);
        if (written < 0) { // includes warnings, such as for a full disk
            qCritical() << "Failed writing data block:" << archive_error_string(out);
            m_lastWriteError = systemError(out);
            return false;
        }
    }
}

} // namespace BWRZip
