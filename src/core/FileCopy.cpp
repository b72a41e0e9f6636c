// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileCopy.h"

#include "core/FileSystem.h"
#include "core/FileTree.h"

#include <QDateTime>
#include <QDebug>
#include <QUuid>

#include <array>

#include <fcntl.h>
#include <linux/fs.h>
#include <sys/ioctl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace FS {

namespace {

namespace fs = std::filesystem;

/// Added to an invalid byte, this gives the private-use character that stands for the byte.
constexpr char32_t escapedByteBase = 0x10FF00;
constexpr QChar escapedByteSurrogate(QChar::highSurrogate(escapedByteBase));

/// Accepts only bytes from 0x80 on, as an untrusted name may contain these characters, and must not decode to a "/".
bool isEscapedByte(const QString& text, qsizetype highSurrogate)
{
    const QChar other = highSurrogate + 1 < text.size() ? text.at(highSurrogate + 1) : QChar();
    return other.isLowSurrogate() && QChar::surrogateToUcs4(escapedByteSurrogate, other) >= escapedByteBase + 0x80;
}

class OpenFile
{
public:
    OpenFile(const fs::path& path, int flags) : m_descriptor(::open(path.c_str(), flags | O_CLOEXEC, S_IRUSR | S_IWUSR))
    {
    }
    ~OpenFile() { close(); }
    Q_DISABLE_COPY(OpenFile)

    explicit operator bool() const { return m_descriptor >= 0; }
    int descriptor() const { return m_descriptor; }

    /// Returns false on errors, as some file systems report a full disk only now.
    bool close() { return m_descriptor < 0 || ::close(std::exchange(m_descriptor, -1)) == 0; }

private:
    int m_descriptor;
};

std::error_code lastSystemError()
{
    return {errno, std::generic_category()};
}

/// Copies in the kernel. If that stops early, copies the rest through a buffer, which works between all file systems
/// and reports the error, such as a full disk.
bool copyContent(int from, int to, const std::function<bool()>& isAborted)
{
    const auto isStopped = [&isAborted] {
        if (!isAborted || !isAborted())
            return false;
        errno = ECANCELED;
        return true;
    };
    const size_t step = isAborted ? 1 << 24 : 1 << 30;
    while (::copy_file_range(from, nullptr, to, nullptr, step, 0) > 0) {
        if (isStopped())
            return false;
    }

    std::array<char, 128 * 1024> buffer;
    for (;;) {
        const ssize_t size = ::read(from, buffer.data(), buffer.size());
        if (size <= 0)
            return size == 0;
        for (ssize_t done = 0; done < size;) {
            const ssize_t written = ::write(to, buffer.data() + done, size - done);
            if (written < 0)
                return false;
            done += written;
        }
        if (isStopped())
            return false;
    }
}

/// Creates a new file with the source's permissions, and has `fill` copy the content. Removes the file on errors.
template <typename Fill>
std::error_code makeFile(const fs::path& source, const fs::path& destination, Fill fill)
{
    const OpenFile from(source, O_RDONLY);
    struct stat status = {};
    if (!from || ::fstat(from.descriptor(), &status) != 0)
        return lastSystemError();
    if (!S_ISREG(status.st_mode))
        return std::make_error_code(std::errc::invalid_argument);

    OpenFile to(destination, O_WRONLY | O_CREAT | O_EXCL);
    if (!to)
        return lastSystemError();
    ::fchmod(to.descriptor(), status.st_mode); // fails on file systems without permissions, such as FAT
    if (fill(from.descriptor(), to.descriptor()) && to.close())
        return {};
    const std::error_code error = lastSystemError();
    ::unlink(destination.c_str());
    return error;
}

} // namespace

fs::path toFilesystemPath(const QString& path)
{
    std::string bytes;
    qsizetype start = 0;
    for (qsizetype i = path.indexOf(escapedByteSurrogate); i >= 0; i = path.indexOf(escapedByteSurrogate, i + 1)) {
        if (!isEscapedByte(path, i))
            continue;
        bytes += path.sliced(start, i - start).toStdString() + char(path.at(i + 1).unicode());
        start = i + 2;
    }
    return bytes + path.sliced(start).toStdString();
}

QString decodeName(const fs::path& name)
{
    const std::string& bytes = name.native();
    QString text = QString::fromStdString(bytes);
    if (text.toStdString() == bytes && !text.contains(escapedByteSurrogate))
        return text;
    text.clear();
    for (const char byte : bytes)
        text += QChar::fromUcs4(byte < 0 ? escapedByteBase + uchar(byte) : byte);
    return text;
}

QString temporaryCopyName()
{
    return ".copy-" + QUuid::createUuid().toString(QUuid::Id128);
}

void deleteStaleCopies(const QString& folder)
{
    const auto hiddenEntries = QDir::Files | QDir::Dirs | QDir::Hidden | QDir::NoSymLinks;
    for (const QFileInfo& copy : QDir(folder).entryInfoList({".copy-*"}, hiddenEntries)) {
        const bool isOld = copy.lastModified().daysTo(QDateTime::currentDateTime()) > 1;
        if (isOld && (copy.isDir() || hardLinkCount(copy.filePath()) == 1)) // a new hard link has the original's time
            deletePath(copy.filePath());
    }
}

std::error_code copyFile(const QString& source, const QString& destination, CopyOptions options)
{
    const fs::path from = toFilesystemPath(source);
    const fs::path to = toFilesystemPath(destination);
    std::error_code error;
    const bool isLink = (!options.followLinks || options.hardLink) && fs::is_symlink(from, error);
    const auto copyTo = [&](const fs::path& path) {
        std::error_code linkError;
        if (isLink && !options.followLinks) {
            fs::copy_symlink(from, path, linkError);
            return linkError;
        }
        if (options.hardLink && !isLink) {
            fs::create_hard_link(from, path, linkError);
            if (!linkError || linkError == std::errc::file_exists)
                return linkError;
        }
        return makeFile(from, path, [&](int in, int out) { return copyContent(in, out, options.isAborted); });
    };

    if (!options.overwrite)
        return copyTo(to);
    if (options.hardLink && !isLink && ::link(from.c_str(), to.c_str()) == 0) // a hard link is created atomically
        return {};

    const fs::path beside = to.parent_path() / toFilesystemPath(temporaryCopyName());
    error = copyTo(beside);
    if (!error && ::rename(beside.c_str(), to.c_str()) != 0)
        error = lastSystemError();
    ::unlink(beside.c_str()); // `rename` does nothing when both are hard links to one file
    return error;
}

bool haveSameContent(const QString& path, const QString& otherPath)
{
    const QFileInfo info(path);
    const QFileInfo otherInfo(otherPath);
    QFile file(path);
    QFile other(otherPath);
    if (info.size() != otherInfo.size() || !info.isFile() || !otherInfo.isFile() || !file.open(QFile::ReadOnly) ||
        !other.open(QFile::ReadOnly))
        return false;
    constexpr qint64 blockSize = 256 * 1024;
    QByteArray block;
    do {
        block = file.read(blockSize);
        if (block != other.read(blockSize))
            return false;
    } while (!block.isEmpty());
    return file.atEnd() && other.atEnd();
}

bool macos_bsd_clonefile(const QByteArray& source, const QByteArray& destination, std::error_code& error)
{
    qDebug() << "attempting file clone via clonefile" << source << "to" << destination;
    const std::error_code failure = makeFile(source.toStdString(), destination.toStdString(),
                                             [](int from, int to) { return ::ioctl(to, FICLONE, from) == 0; });
    if (!failure)
        return true;
    qDebug() << "Failed to clone file:" << source << "to" << destination;
    qDebug() << "Error:" << failure.message().c_str();
    error = failure;
    return false;
}

} // namespace FS
