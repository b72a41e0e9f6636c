// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QByteArray>
#include <QString>

#include <functional>
#include <memory>

class QFile;
struct z_stream_s;

/// Reads and writes only gzip. Of several members in a file, only the first is read by default.
namespace GZip {

/// Returns false for damaged or incomplete data. For empty data, both functions return an empty result.
bool unzip(const QByteArray& compressed, QByteArray& result);
bool zip(const QByteArray& data, QByteArray& result);

/// Receives a small block of unzipped data, and returns whether to continue.
using BlockHandler = std::function<bool(const QByteArray&)>;

/// Unzips data that arrives in pieces.
class Unzipper
{
public:
    enum Members { FirstMember, AllMembers };

    explicit Unzipper(Members members = FirstMember);
    ~Unzipper();

    /// Returns the error, or an empty string. The handler still gets all blocks before an error.
    QString add(QByteArrayView piece, const BlockHandler& handleBlock);
    /// Whether the end of the zipped data was reached. Anything after that is ignored.
    bool isComplete() const;

private:
    bool isMemberNext() const;

    const Members m_members;
    const std::unique_ptr<z_stream_s> m_stream;
    int m_status;
};

/// Unzips a large file block by block, without holding it in memory, until the handler returns false. Returns the
/// error, or an empty string. The handler still gets all blocks before an error.
QString readGzFileByBlocks(QFile* file, const BlockHandler& handleBlock);

} // namespace GZip
