// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/Hashing.h"

#include "kit/TemporaryData.h"

#include <QBuffer>
#include <QSignalSpy>
#include <QTest>

using namespace Hashing;

namespace {

/// Fails while being read, like a file on a damaged disk.
class DamagedDevice : public QBuffer
{
protected:
    qint64 readData(char* data, qint64 maxSize) override
    {
        // The first read gives at most four bytes and the next one fails. Code that took the error
        // for the end of the file would return the hash of "a wh".
        return pos() >= 4 ? -1 : QBuffer::readData(data, std::min<qint64>(maxSize, 4));
    }
};

} // namespace

// Needed for the Algorithm column below. The tests go from plain data through a device to the
// Hasher task, and the same three letters "abc" give the same fingerprint each way.
Q_DECLARE_METATYPE(Algorithm)

class tst_Hashing : public QObject
{
    Q_OBJECT

private slots:
    void hashesAsThePlatformsDo_data()
    {
        QTest::addColumn<QString>("algorithm");
        QTest::addColumn<QByteArray>("data");
        QTest::addColumn<QString>("expected");
        QTest::newRow("md4") << "md4" << QByteArray("abc") << "a448017aaf21d8525fc10ae87aa6729d";
        QTest::newRow("md5") << "md5" << QByteArray("abc") << "900150983cd24fb0d6963f7d28e17f72";
        QTest::newRow("sha1") << "sha1" << QByteArray("abc") << "a9993e364706816aba3e25717850c26c9cd0d89d";
        QTest::newRow("sha1 of nothing") << "sha1" << QByteArray() << "da39a3ee5e6b4b0d3255bfef95601890afd80709";
        QTest::newRow("sha256") << "sha256" << QByteArray("abc")
                                << "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad";
        QTest::newRow("sha512") << "sha512" << QByteArray("abc")
                                << "ddaf35a193617abacc417349ae20413112e6fa4e89a97ea20a9eeee64b55d39a"
                                   "2192992a274fc1a836ba3c23a3feebbd454d4423643ce80e2a9ac94fa54ca49f";
        QTest::newRow("fingerprint") << "murmur2" << QByteArray("abc") << "1621425345";
        // Blanks, tabs and line ends are left out before hashing, so this is "abc" again. Data
        // made only of them still has a fingerprint, as the next row shows.
        QTest::newRow("fingerprint, no spaces") << "murmur2" << QByteArray("a b\tc\r\n") << "1621425345";
        QTest::newRow("fingerprint of spaces") << "murmur2" << QByteArray(" \n") << "1540447798";
        // Names of algorithms must be in lower case; an unknown one gives an empty hash.
        QTest::newRow("unknown") << "SHA1" << QByteArray("abc") << "";
    }
    void hashesAsThePlatformsDo()
    {
        QFETCH(const QString, algorithm);
        QFETCH(const QByteArray, data);
        QFETCH(const QString, expected);
        QCOMPARE(Hashing::hash(data, algorithmFromString(algorithm)), expected);
    }

    void takesNoPartOfAFileForTheWhole_data()
    {
        QTest::addColumn<Algorithm>("algorithm");
        QTest::newRow("digest") << Algorithm::Sha1;
        QTest::newRow("fingerprint") << Algorithm::Murmur2;
    }
    void takesNoPartOfAFileForTheWhole()
    {
        QFETCH(const Algorithm, algorithm);
        DamagedDevice device;
        device.setData("a whole file");
        // The device is passed in closed: hash() opens it and must close it again even after a
        // failed read.
        QCOMPARE(Hashing::hash(&device, algorithm), "");
        QVERIFY(!device.isOpen());
    }

    void hasherTellsTheHashBeforeItsEnd()
    {
        const TemporaryData data;
        QFile file(data.path("mod.jar"));
        QVERIFY(file.open(QFile::WriteOnly) && file.write("abc") == 3);
        // Closing writes out the buffered bytes, so the hasher finds all three on the disk.
        file.close();

        const auto hasher = createHasher(file.fileName(), ModPlatform::ResourceProvider::CurseForge);
        QStringList events;
        // Both handlers write to one list, which records the order: a listener to succeeded can
        // count on having the hash already.
        connect(hasher.get(), &Hasher::resultsReady, this, [&](const QString& hash) { events << hash; });
        connect(hasher.get(), &Task::succeeded, this, [&] { events << "succeeded"; });
        hasher->start();
        QTRY_VERIFY(hasher->isFinished());
        QCOMPARE(events, (QStringList{"1621425345", "succeeded"}));

        const auto forModrinth = createHasher(file.fileName(), ModPlatform::ResourceProvider::Modrinth);
        forModrinth->start();
        QTRY_VERIFY(forModrinth->wasSuccessful());
        // 128 hex digits are 64 bytes, the length of a sha512 hash, so Modrinth gets another
        // algorithm than CurseForge.
        QCOMPARE(forModrinth->result().size(), 128);
    }

    void hasherFailsWithoutAFile()
    {
        const auto hasher = createHasher("no such file", QString("sha1"));
        hasher->start();
        QTRY_VERIFY(hasher->isFinished());
        // A file that cannot be read shows up as an empty hash, and the task turns that into its
        // failure.
        QCOMPARE(hasher->failReason(), "Empty hash!");
        // For a provider outside the known ones there is no hasher but a null pointer, which
        // callers must check for.
        QVERIFY(!createHasher("file", ModPlatform::ResourceProvider(7)));
    }
};

QTEST_GUILESS_MAIN(tst_Hashing)
#include "tst_Hashing.moc"
