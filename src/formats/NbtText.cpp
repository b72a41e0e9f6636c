// SPDX-License-Identifier: GPL-3.0-or-later
#include "formats/NbtText.h"

namespace nbt {

/// Modified UTF-8 encodes both surrogates of a character separately.
QString decodeText(const std::string& bytes)
{
    constexpr char leadOfHalf = '\xed';
    const QByteArrayView all(bytes);
    QString text;
    qsizetype start = 0;
    for (qsizetype i = all.indexOf(leadOfHalf); i >= 0 && i + 2 < all.size(); i = all.indexOf(leadOfHalf, i + 1)) {
        // After ed, a second byte from a0 to bf means a surrogate, while 80 to 9f belongs to a
        // whole character below U+D800, left for fromUtf8.
        if ((all[i + 1] & 0xe0) != 0xa0 || (all[i + 2] & 0xc0) != 0x80) // a whole character, or damaged
            continue;
        text += QString::fromUtf8(all.sliced(start, i - start));
        // The bytes ed a0 bd give d000 | 800 | 3d = d83d, and ed b8 80 gives de00. Together they
        // are U+1F600.
        text += QChar(0xd000 | (all[i + 1] & 0x3f) << 6 | (all[i + 2] & 0x3f));
        start = i + 3;
    }
    return text + QString::fromUtf8(all.sliced(start));
}

std::string encodeText(const QString& text)
{
    std::string bytes;
    // Goes by UTF-16 units, so each surrogate gets three bytes of its own.
    for (const QChar character : text) {
        const int code = character.unicode();
        if (code < 0x80) {
            bytes += char(code);
        } else if (code < 0x800) {
            bytes += {char(0xc0 | code >> 6), char(0x80 | (code & 0x3f))};
        } else {
            bytes += {char(0xe0 | code >> 12), char(0x80 | (code >> 6 & 0x3f)), char(0x80 | (code & 0x3f))};
        }
    }
    return bytes;
}

} // namespace nbt
