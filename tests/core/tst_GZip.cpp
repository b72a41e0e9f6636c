// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/GZip.h"

#include <QFile>
#include <QRandomGenerator>
#include <QTemporaryDir>
#include <QTest>

namespace {

// Checks GZip in memory and on files. The in-memory tests zip and unzip byte arrays and hand in
// damaged ones; the file tests write zipped data to a temporary file, rewind it and let
// readGzFileByBlocks pass the unpacked bytes to a callback. That callback decides by its return
// value whether reading goes on, and the returned text is empty unless an error occurred. The
// noise here comes from a fixed seed, so it is the same in each run, and it hardly gets shorter
// when zipped.
QByteArray noise(int size)
{
    QRandomGenerator generator(1);
    QByteArray data;
    while (data.size() < size)
        data += char(generator.bounded(256));
    return data;
}

QByteArray zipped(const QByteArray& data)
{
    QByteArray result;
    return GZip::zip(data, result) ? result : QByteArray();
}

} // namespace

class tst_GZip : public QObject
{
    Q_OBJECT

private slots:
    void givesBackWhatWasZipped_data()
    {
        QTest::addColumn<QByteArray>("data");
        QTest::newRow("empty") << QByteArray();
        QTest::newRow("one byte, longer when zipped") << QByteArray("x");
        QTest::newRow("much shorter when zipped") << QByteArray(1'000'000, 'x');
        QTest::newRow("noise") << noise(100'000);
    }
    void givesBackWhatWasZipped()
    {
        QFETCH(QByteArray, data);
        QByteArray buffer = data;
        // Source and target are the same array on purpose, here and when unzipping: the functions
        // must not clear the result before they have read the input.
        QVERIFY(GZip::zip(buffer, buffer));
        // Empty data is the exception: zipping succeeds, but the result has no gzip header, and
        // unzip must still turn it back into nothing.
        QCOMPARE(buffer.startsWith("\x1f\x8b"), !data.isEmpty());
        QVERIFY(GZip::unzip(buffer, buffer));
        QCOMPARE(buffer, data);
    }

    void refusesDamagedData()
    {
        const QByteArray whole = zipped("some text that is long enough");
        QByteArray result;
        QVERIFY(!GZip::unzip("no gzip", result));
        // qCompress puts a length of four bytes in front of a zlib stream. Without them a valid
        // zlib stream is left, which has no gzip header.
        QVERIFY(!GZip::unzip(qCompress("another format").mid(4), result));
        // Even one byte less is an error: a gzip file ends with eight bytes that hold checksum and
        // length. The next line cuts much earlier, two bytes after the header of ten.
        QVERIFY(!GZip::unzip(whole.chopped(1), result));
        QVERIFY(!GZip::unzip(whole.first(12), result));
        // Bytes after a complete stream are no error, but they don't get into the result.
        QVERIFY(GZip::unzip(whole + "behind the end", result));
        QCOMPARE(result, "some text that is long enough");
    }

    void readsFilesByBlocks_data()
    {
        QTest::addColumn<QByteArray>("content");
        QTest::addColumn<QByteArray>("read");
        QTest::addColumn<QString>("error");

        const QString incomplete = "invalid or incomplete deflate data";
        const QByteArray text(40'000, 'x');
        const QByteArray data = noise(40'000);
        QTest::newRow("more out than in") << zipped(text) << text << "";
        QTest::newRow("several blocks in") << zipped(data) << data << "";
        // 32,768 is twice the largest block of 16,384, so the output ends just where a block is
        // full.
        QTest::newRow("whole blocks") << zipped(text.first(32'768)) << text.first(32'768) << "";
        // Only the checksum and the length are cut off. The whole text has reached the callback by
        // the time the error is known, so a caller must be ready to have used data that turns out
        // to be incomplete.
        QTest::newRow("end is missing") << zipped(text).chopped(8) << text << incomplete;
        QTest::newRow("empty file") << QByteArray() << QByteArray() << incomplete;
        QTest::newRow("no gzip") << text << QByteArray() << incomplete;
    }
    void readsFilesByBlocks()
    {
        QFETCH(QByteArray, content);
        QFETCH(QByteArray, read);
        QFETCH(QString, error);

        QTemporaryDir folder;
        QFile file(folder.filePath("log.gz"));
        QVERIFY(file.open(QFile::ReadWrite));
        file.write(content);
        // Writing leaves the position at the end, and the function reads from the position where
        // the device stands.
        file.seek(0);

        QByteArray received;
        qsizetype largest = 0;
        const auto collect = [&](const QByteArray& block) {
            received += block;
            largest = std::max(largest, block.size());
            return true;
        };
        QCOMPARE(GZip::readGzFileByBlocks(&file, collect), error);
        QCOMPARE(received, read);
        QVERIFY(largest <= 16384);
    }

    void stopsReadingWhenAsked()
    {
        QTemporaryDir folder;
        QFile file(folder.filePath("log.gz"));
        QVERIFY(file.open(QFile::ReadWrite));
        // 40,000 bytes need at least three blocks of 16,384, so a count of one proves that the
        // callback's false ended the reading.
        file.write(zipped(QByteArray(40'000, 'x')));
        file.seek(0);

        int blocks = 0;
        const auto stop = [&](const QByteArray&) {
            ++blocks;
            return false;
        };
        // Stopping early is the caller's wish and not an error, hence the empty text.
        QCOMPARE(GZip::readGzFileByBlocks(&file, stop), "");
        QCOMPARE(blocks, 1);

        file.close();
        // Must be announced before the call. It also makes the test fail if the warning doesn't
        // come, so the read on the closed file is really attempted.
        QTest::ignoreMessage(QtWarningMsg,
                             "QIODevice::read (QFile, \"" + file.fileName().toUtf8() + "\"): device not open");
        QCOMPARE(GZip::readGzFileByBlocks(&file, stop), "error handling file");
    }
};

QTEST_GUILESS_MAIN(tst_GZip)
#include "tst_GZip.moc"
