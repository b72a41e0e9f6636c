// SPDX-License-Identifier: GPL-3.0-or-later
#include "formats/MurmurHash2.h"

#include <QtEndian>

#include <algorithm>
#include <array>
#include <memory>

namespace Murmur2 {

// Hashes the bytes of a reader that the filter keeps. `hash` first counts them, as their number is
// part of the initial state, then rewinds, packs them at the front of the buffer and passes them
// on in groups of four. `remainingBytes` counts down across these calls and decides when a call
// completes the hash, so both passes have to deliver the same bytes.
void FourBytes_MurmurHash2(const quint8* group, IncrementalHashInfo& state)
{
    constexpr quint32 multiplier = 0x5bd1e995;
    quint32& hash = state.hash;

    if (state.remainingBytes >= 4) {
        quint32 word = qFromLittleEndian<quint32>(group) * multiplier;
        word ^= word >> 24;
        word *= multiplier;
        hash = (hash * multiplier) ^ word;
        state.remainingBytes -= 4;
        return;
    }

    // The checks build on each other: with 3 bytes left all of them apply, and each byte lands
    // where a little-endian word has it.
    if (state.remainingBytes == 3)
        hash ^= group[2] << 16;
    if (state.remainingBytes >= 2)
        hash ^= group[1] << 8;
    if (state.remainingBytes >= 1) {
        hash ^= group[0];
        hash *= multiplier;
    }
    hash ^= hash >> 13;
    hash *= multiplier;
    hash ^= hash >> 15;
    state.remainingBytes = 0;
}

quint32 hash(Reader& reader, int bufferSize, const std::function<bool(quint8)>& leaveOut)
{
    std::array<quint32, 256> kept; // 1 or 0: to add is quicker than to branch
    for (int byte = 0; byte < 256; ++byte)
        kept[byte] = leaveOut(quint8(byte)) ? 0 : 1;

    // Has room for a block after up to three bytes that the last block left over.
    const auto buffer = std::make_unique_for_overwrite<quint8[]>(3 + size_t(bufferSize));
    // The last call then has defined bytes to read, even if the second pass delivers fewer than
    // were counted.
    std::fill_n(buffer.get(), 4, quint8(0));
    // A negative result would put `end` before the start, and the loops would run past the buffer.
    const auto read = [&](quint8* to) { return std::max(0, reader.read(reinterpret_cast<char*>(to), bufferSize)); };

    quint32 length = 0;
    do {
        const quint8* const end = buffer.get() + read(buffer.get());
        for (const quint8* byte = buffer.get(); byte != end; ++byte)
            length += kept[*byte];
    } while (!reader.atEnd());

    reader.rewind();
    IncrementalHashInfo state{.hash = 1 ^ length, .remainingBytes = length};
    quint8* rest = buffer.get(); // the end of the bytes left over
    do {
        const quint8* const end = rest + read(rest);
        for (const quint8* byte = rest; byte != end; ++byte) {
            const quint8 value = *byte;
            *rest = value;
            rest += kept[value];
        }
        quint8* group = buffer.get();
        for (; rest - group >= 4; group += 4)
            FourBytes_MurmurHash2(group, state);
        // Of 10 bytes, two groups are hashed and the last 2 move to the front. The next block is
        // read behind them.
        rest = std::shift_left(buffer.get(), rest, group - buffer.get());
    } while (!reader.atEnd());
    // This is needed without leftover bytes, too, as it does the final mixing.
    FourBytes_MurmurHash2(buffer.get(), state);
    return state.hash;
}

} // namespace Murmur2
