// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileSystem.h"
#include "formats/FileHash.h"
#include "kit/TemporaryData.h"

#include <QCryptographicHash>
#include <QTest>

// Compares the hex digests of FileHash with those that Qt computes from the same bytes, for an
// empty file and one of 3,000,000 bytes.
class tst_FileHash : public QObject
{
    Q_OBJECT

private slots:
    void readsWholeFiles()
    {
        const TemporaryData data;
        for (const QByteArray& content : {QByteArray(), QByteArray("mod").repeated(1'000'000)}) {
            FS::write("file", content);
            const auto digest = [&](auto algorithm) { return QCryptographicHash::hash(content, algorithm).toHex(); };
            QCOMPARE(FileHash::of("file", FileHash::Sha256), digest(QCryptographicHash::Sha256));
            // The digests come back in the order in which the algorithms are asked for, here
            // Sha512 before Sha1.
            QCOMPARE(FileHash::of("file", {FileHash::Sha512, FileHash::Sha1}),
                     QByteArrayList({digest(QCryptographicHash::Sha512), digest(QCryptographicHash::Sha1)}));
        }
        // A failure gives an empty string, which cannot be mistaken for an empty file, as that has
        // a digest of its own.
        QCOMPARE(FileHash::of("missing", FileHash::Sha256), "");
        QCOMPARE(FileHash::of(data.path(), FileHash::Sha256), "");
        QCOMPARE(FileHash::of("/proc/self/mem", FileHash::Sha256), ""); // fails while being read, like a damaged disk
    }
};

QTEST_GUILESS_MAIN(tst_FileHash)
#include "tst_FileHash.moc"
