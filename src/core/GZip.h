// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QByteArray>
#include <QString>

#include <functional>

class QFile;

/// The gzip format, and no other that zlib knows. Only the first member of a file with several is read.
namespace GZip {

/// False for damaged or incomplete data. Empty data counts as zipped: it gives an empty result, and so does `zip`.
bool unzip(const QByteArray& compressed, QByteArray& result);
bool zip(const QByteArray& data, QByteArray& result);

/// Reads a large file without holding it in memory: hands out one small block after the other until the handler
/// answers false. Returns what went wrong, else an empty text. Blocks come before a later error is found.
QString readGzFileByBlocks(QFile* file, const std::function<bool(const QByteArray&)>& handleBlock);

} // namespace GZip
