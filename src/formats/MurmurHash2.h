// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QtGlobal>

#include <functional>

/// The fingerprint by which CurseForge knows files: MurmurHash2 with seed 1 over the bytes that are not left out.
/// How many those are goes into the hash before the first of them, so the bytes are read twice.
namespace Murmur2 {

/// Where the bytes come from. After an error too a reader must say that it is at its end, or hashing never ends.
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
    quint32 unmixed; ///< how many bytes are still to come
};

/// Mixes in the next four bytes, or the rest when fewer are to come, and with the rest completes the hash.
void FourBytes_MurmurHash2(const quint8* group, IncrementalHashInfo& state);

/// Leaves the reader open, at its end. `leaveOut` is asked once for each value that a byte can have.
quint32 hash(Reader& reader, int bufferSize, const std::function<bool(quint8)>& leaveOut);

} // namespace Murmur2
