// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QtGlobal>

#include <functional>

/// The fingerprint of files on CurseForge: MurmurHash2 with seed 1, without certain bytes. The hash begins with the
/// number of the other bytes, so the file is read twice.
namespace Murmur2 {

/// The source of the bytes. `atEnd` must return true after an error, too, or hashing never ends.
class Reader
{
public:
    virtual ~Reader() = default;

    /// Returns how many bytes it read, 0 or less when there are none at the moment.
    virtual int read(char* buffer, int maxCount) = 0;
    virtual bool atEnd() = 0;
    virtual void rewind() = 0;
    virtual void close() = 0;
};

struct IncrementalHashInfo
{
    quint32 hash;
    quint32 remainingBytes;
};

/// Adds the next four bytes to the hash. If fewer are left, adds these and completes the hash.
void FourBytes_MurmurHash2(const quint8* group, IncrementalHashInfo& state);

/// Leaves the reader open, at its end. `leaveOut` is called once for each possible value of a byte.
quint32 hash(Reader& reader, int bufferSize, const std::function<bool(quint8)>& leaveOut);

} // namespace Murmur2
