// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/GZip.h"

#include <QFile>
#include <QObject>

#include <algorithm>
#include <array>
#include <limits>

#include <zlib.h>

namespace {

constexpr int gzipOnly = 15 + 16; // the largest window, with the gzip wrapper
constexpr int gzipBlockSize = 16384;

/// Runs `inflate` or `deflate` over the whole input.
bool runZlib(int (*step)(z_streamp, int), int flush, z_stream& stream, const QByteArray& input, QByteArray& output)
{
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(input.data()));
    stream.avail_in = uInt(input.size());
    output.resize(input.size());

    int status = Z_OK;
    while (status == Z_OK) {
        const auto written = qsizetype(stream.total_out);
        if (written == output.size())
            output.resize(output.size() * 2);
        const qsizetype space = output.size() - written;
        stream.next_out = reinterpret_cast<Bytef*>(output.data()) + written;
        stream.avail_out = uInt(std::min<qsizetype>(space, std::numeric_limits<uInt>::max()));
        status = step(&stream, flush);
    }
    output.truncate(qsizetype(stream.total_out));
    return status == Z_STREAM_END;
}

/// zlib counts the input in 32 bits. What is longer would lose its end without an error.
bool fitsZlib(const QByteArray& input)
{
    return input.size() <= qsizetype(std::numeric_limits<uInt>::max());
}

int inflateFile(z_stream& stream, QFile& file, const std::function<bool(const QByteArray&)>& handleBlock)
{
    std::array<char, gzipBlockSize> input;
    std::array<char, gzipBlockSize> output;

    int status = Z_OK;
    while (status != Z_STREAM_END) {
        const qint64 count = file.read(input.data(), gzipBlockSize);
        if (count < 0 || file.error() != QFile::NoError)
            return Z_ERRNO;
        if (count == 0)
            return Z_DATA_ERROR;
        stream.next_in = reinterpret_cast<Bytef*>(input.data());
        stream.avail_in = uInt(count);

        do {
            stream.next_out = reinterpret_cast<Bytef*>(output.data());
            stream.avail_out = gzipBlockSize;
            status = inflate(&stream, Z_NO_FLUSH);
            if (status == Z_NEED_DICT)
                return Z_DATA_ERROR;
            if (status == Z_DATA_ERROR || status == Z_MEM_ERROR)
                return status;
            if (!handleBlock(QByteArray(output.data(), gzipBlockSize - qsizetype(stream.avail_out))))
                return Z_OK;
        } while (stream.avail_out == 0);
    }
    return Z_OK;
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
    if (!fitsZlib(compressed) || inflateInit2(&stream, gzipOnly) != Z_OK)
        return false;
    QByteArray output;
    const bool complete = runZlib(inflate, Z_SYNC_FLUSH, stream, compressed, output);
    result = output;
    return inflateEnd(&stream) == Z_OK && complete;
}

bool GZip::zip(const QByteArray& data, QByteArray& result)
{
    if (data.isEmpty()) {
        result = data;
        return true;
    }
    z_stream stream{};
    constexpr int memoryLevel = 8;
    if (!fitsZlib(data) ||
        deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, gzipOnly, memoryLevel, Z_DEFAULT_STRATEGY) != Z_OK)
        return false;
    QByteArray output;
    const bool complete = runZlib(deflate, Z_FINISH, stream, data, output);
    result = output;
    return deflateEnd(&stream) == Z_OK && complete;
}

QString GZip::readGzFileByBlocks(QFile* file, const std::function<bool(const QByteArray&)>& handleBlock)
{
    z_stream stream{};
    int status = inflateInit2(&stream, gzipOnly);
    if (status == Z_OK) {
        status = inflateFile(stream, *file, handleBlock);
        inflateEnd(&stream);
    }
    return zlibErrorText(status);
}
