// SPDX-License-Identifier: GPL-3.0-or-later
#include "formats/MurmurHash2.h"

#include <QTest>

namespace {

/// Returns the bytes in pieces, with an empty read before each.
class PiecewiseReader : public Murmur2::Reader
{
public:
    PiecewiseReader(const QByteArray& bytes, int pieceSize) : m_bytes(bytes), m_pieceSize(pieceSize) {}

    // The flag flips before it is tested, so the calls alternate between -1 and data. "abcd" in
    // pieces of 3 is read as -1, 3, -1, 1. The caller must therefore go on after -1 until atEnd().
    int read(char* buffer, int maxCount) override
    {
        m_pause = !m_pause;
        if (m_pause)
            return -1;
        const QByteArray piece = m_bytes.mid(m_position, std::min(maxCount, m_pieceSize));
        std::copy(piece.begin(), piece.end(), buffer);
        m_position += piece.size();
        return int(piece.size());
    }
    bool atEnd() override { return m_position == m_bytes.size(); }
    void rewind() override { m_position = 0; }
    // Fails the test if the hash function closes a reader that it was only lent.
    void close() override { QFAIL("The caller closes it"); }

private:
    QByteArray m_bytes;
    int m_pieceSize;
    qsizetype m_position = 0;
    bool m_pause = false;
};

// Bytes for which this returns true are left out of the hash, so "a b\tc\r\n" has the fingerprint
// of "abc".
bool isWhitespace(quint8 byte)
{
    return byte == '\t' || byte == '\n' || byte == '\r' || byte == ' ';
}

} // namespace

// Hashes each row's bytes through PiecewiseReader and compares the result with a known
// fingerprint.
class tst_MurmurHash2 : public QObject
{
    Q_OBJECT

private slots:
    void fingerprints_data()
    {
        QTest::addColumn<QByteArray>("bytes");
        QTest::addColumn<quint32>("fingerprint");

        // 10,240 bytes: the cast keeps the low eight bits of the counter, so each byte value
        // occurs 40 times.
        QByteArray all;
        for (int i = 0; i < 40 * 256; ++i)
            all += char(i);

        QTest::newRow("nothing") << QByteArray() << 1540447798u;
        QTest::newRow("only white space") << QByteArray(" \t\r\n \n") << 1540447798u;
        QTest::newRow("less than a group") << QByteArray("abc") << 1621425345u;
        QTest::newRow("white space between") << QByteArray("a b\tc\r\n") << 1621425345u;
        QTest::newRow("one group") << QByteArray("abcd") << 3376380438u;
        QTest::newRow("and one byte") << QByteArray("abcde") << 3469237630u;
        QTest::newRow("and two bytes") << QByteArray("abcdef") << 455443312u;
        QTest::newRow("and three bytes") << QByteArray("abc  d ef\ng") << 184182053u;
        QTest::newRow("vertical tab counts") << QByteArray("ab\vcd") << 3276799796u;
        QTest::newRow("form feed counts") << QByteArray("ab\fcd") << 566614098u;
        QTest::newRow("hard space counts") << QByteArray("ab\240cd") << 1864686827u;
        QTest::newRow("every byte") << all << 3748309112u;
    }
    void fingerprints()
    {
        QFETCH(QByteArray, bytes);
        QFETCH(quint32, fingerprint);
        // Neither size may change the result. Buffers of 1, 2 and 5 bytes and pieces of 1 and 3
        // make the groups of four bytes straddle the reads.
        for (const int bufferSize : {1, 2, 5, 64, 1 << 20}) {
            for (const int pieceSize : {1, 3, 50, 1 << 20}) {
                PiecewiseReader reader(bytes, pieceSize);
                QCOMPARE(Murmur2::hash(reader, bufferSize, isWhitespace), fingerprint);
            }
        }
    }
};

QTEST_GUILESS_MAIN(tst_MurmurHash2)
#include "tst_MurmurHash2.moc"
