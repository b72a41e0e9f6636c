// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/GZip.h"

#include <QFile>
#include <QObject>

#include <algorithm>
#include <array>
#include <limits>

#include <zlib.h>

namespace {

// Converts between gzip and plain data with zlib, either whole in memory or piece by piece.
// `unzip` and `zip` share one loop that grows the output until zlib reports the end of the stream.
// `Unzipper` keeps the zlib state between calls of `add`, so the zipped data may be cut anywhere,
// and hands out blocks of at most 16384 bytes. `readGzFileByBlocks` feeds it from a file until the
// stream ends, the handler stops or an error occurs.
constexpr int gzipWindowBits = 15 + 16; // the largest window, with the gzip wrapper
constexpr int gzipBlockSize = 16384;

/// Runs `inflate` or `deflate` over the whole input.
bool runZlib(int (*step)(z_streamp, int), int flush, z_stream& stream, const QByteArray& input, QByteArray& output)
{
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(input.data()));
    stream.avail_in = uInt(input.size());
    // The input must not be empty, as doubling a size of 0 gives no room. For 100 bytes of input,
    // the output has 100 bytes, then 200, then 400.
    output.resize(input.size());

    int status = Z_OK;
    while (status == Z_OK) {
        const auto written = qsizetype(stream.total_out);
        if (written == output.size())
            output.resize(output.size() * 2);
        const qsizetype space = output.size() - written;
        // `resize` may have moved the buffer, so the pointer is taken anew in each round.
        stream.next_out = reinterpret_cast<Bytef*>(output.data()) + written;
        stream.avail_out = uInt(std::min<qsizetype>(space, std::numeric_limits<uInt>::max()));
        status = step(&stream, flush);
    }
    output.truncate(qsizetype(stream.total_out));
    // Truncated input ends the loop with Z_BUF_ERROR, as zlib can make no more progress, and so
    // counts as a failure.
    return status == Z_STREAM_END;
}

/// zlib has a 32-bit size for the input, and would truncate longer input without an error.
bool fitsZlib(const QByteArray& input)
{
    return input.size() <= qsizetype(std::numeric_limits<uInt>::max());
}

QString zlibErrorText(int status)
{
    switch (status) {
    case Z_ERRNO:
        return QObject::tr("error handling file");
    case Z_STREAM_ERROR:
        return QObject::tr("invalid compression level");
    case Z_DATA_ERROR:
        return QObject::tr("invalid or incomplete deflate data");
    case Z_MEM_ERROR:
        return QObject::tr("out of memory");
    case Z_VERSION_ERROR:
        return QObject::tr("zlib version mismatch!");
    default:
        return {};
    }
}

} // namespace

bool GZip::unzip(const QByteArray& compressed, QByteArray& result)
{
    if (compressed.isEmpty()) {
        result = compressed;
        return true;
    }
    z_stream stream{};
    if (!fitsZlib(compressed) || inflateInit2(&stream, gzipWindowBits) != Z_OK)
        return false;
    QByteArray output;
    // With Z_FINISH, `inflate` would return Z_BUF_ERROR whenever the output is full, and end the
    // loop too early.
    const bool complete = runZlib(inflate, Z_SYNC_FLUSH, stream, compressed, output);
    result = output;
    // `inflateEnd` stands first so that it also frees the state of damaged data. `result` then
    // holds what was unzipped until the failure.
    return inflateEnd(&stream) == Z_OK && complete;
}

bool GZip::zip(const QByteArray& data, QByteArray& result)
{
    if (data.isEmpty()) {
        result = data;
        return true;
    }
    z_stream stream{};
    constexpr int memLevel = 8;
    if (!fitsZlib(data) ||
        deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, gzipWindowBits, memLevel, Z_DEFAULT_STRATEGY) != Z_OK)
        return false;
    QByteArray output;
    // With Z_FINISH, `deflate` returns Z_OK as long as it needs more room, and Z_STREAM_END once
    // all is written.
    const bool complete = runZlib(deflate, Z_FINISH, stream, data, output);
    result = output;
    return deflateEnd(&stream) == Z_OK && complete;
}

// A failed initialization stays in `m_status`, so `add` skips its loop and returns the error text.
GZip::Unzipper::Unzipper(Members members)
    : m_members(members), m_stream(std::make_unique<z_stream>()), m_status(inflateInit2(m_stream.get(), gzipWindowBits))
{
}

GZip::Unzipper::~Unzipper()
{
    inflateEnd(m_stream.get());
}

bool GZip::Unzipper::isComplete() const
{
    return m_status == Z_STREAM_END;
}

/// Whether another gzip member follows. Other data, such as padding, is ignored.
bool GZip::Unzipper::isMemberNext() const
{
    // Checks just the first byte of the gzip mark, as the second may come with the next piece.
    return m_members == AllMembers && isComplete() && m_stream->avail_in > 0 && *m_stream->next_in == 0x1f;
}

QString GZip::Unzipper::add(QByteArrayView piece, const BlockHandler& handleBlock)
{
    std::array<char, gzipBlockSize> output;
    m_stream->next_in = reinterpret_cast<Bytef*>(const_cast<char*>(piece.data()));
    m_stream->avail_in = uInt(piece.size());
    // Lets the loop start. Later, 0 means that the block was filled and zlib may hold more output,
    // while free space means that this piece is used up.
    m_stream->avail_out = 0;
    while (isMemberNext() || (m_status == Z_OK && m_stream->avail_out == 0)) {
        if (isComplete())
            inflateReset(m_stream.get());
        m_stream->next_out = reinterpret_cast<Bytef*>(output.data());
        m_stream->avail_out = gzipBlockSize;
        m_status = inflate(m_stream.get(), Z_NO_FLUSH);
        if (m_status == Z_BUF_ERROR) // zlib needs more input
            m_status = Z_OK;
        else if (m_status == Z_NEED_DICT)
            m_status = Z_DATA_ERROR;
        const qsizetype size = gzipBlockSize - qsizetype(m_stream->avail_out);
        // Comes before the status is evaluated, so that the handler also gets the data in front of
        // an error.
        if (size > 0 && !handleBlock(QByteArray(output.data(), size)))
            return {};
    }
    return zlibErrorText(m_status);
}

QString GZip::readGzFileByBlocks(QFile* file, const BlockHandler& handleBlock)
{
    Unzipper unzipper;
    bool wantsMore = true;
    const auto handle = [&](const QByteArray& block) { return wantsMore = handleBlock(block); };
    while (wantsMore && !unzipper.isComplete()) {
        std::array<char, gzipBlockSize> input;
        const qint64 count = file->read(input.data(), gzipBlockSize);
        if (count < 0 || file->error() != QFile::NoError)
            return zlibErrorText(Z_ERRNO);
        // The file ended before the zipped data did. This includes an empty file, which `unzip`
        // would accept.
        if (count == 0)
            return zlibErrorText(Z_DATA_ERROR);
        if (const QString error = unzipper.add({input.data(), count}, handle); !error.isEmpty())
            return error;
    }
    return {};
}
