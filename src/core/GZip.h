// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QByteArray>
#include <QString>

#include <functional>
#include <memory>

class QFile;
struct z_stream_s;

/// The gzip format, and no other that zlib knows. Only the first member of a file with several is read, unless asked.
namespace GZip {

/// False for damaged or incomplete data. Empty data counts as zipped: it gives an empty result, and so does `zip`.
bool unzip(const QByteArray& compressed, QByteArray& result);
bool zip(const QByteArray& data, QByteArray& result);

/// Gets a small block of what was unzipped, and answers whether it wants more.
using BlockHandler = std::function<bool(const QByteArray&)>;

/// Unzips what comes piece by piece.
class Unzipper
{
public:
    enum Members { FirstMember, AllMembers };

    explicit Unzipper(Members members = FirstMember);
    ~Unzipper();

    /// Returns what went wrong, else an empty text. Blocks come before a later error is found.
    QString add(QByteArrayView piece, const BlockHandler& handleBlock);
    /// Whether the end has come; what follows it does not count.
    bool isComplete() const;

private:
    bool isMemberNext() const;

    const Members m_members;
    const std::unique_ptr<z_stream_s> m_stream;
    int m_status;
};

/// Reads a large file without holding it in memory: hands out one small block after the other until the handler
/// answers false. Returns what went wrong, else an empty text. Blocks come before a later error is found.
QString readGzFileByBlocks(QFile* file, const BlockHandler& handleBlock);

} // namespace GZip
