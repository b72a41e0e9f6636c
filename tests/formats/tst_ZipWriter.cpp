// SPDX-License-Identifier: GPL-3.0-or-later
#include "formats/ZipWriter.h"

#include "kit/TemporaryData.h"

#include <QTest>

#include <archive.h>
#include <archive_entry.h>
#include <sys/syscall.h>
#include <unistd.h>

using BWRZip::ZipWriter;

namespace {

/// Called at each read of a file after `readsBeforeAccident` reads. False makes the read fail, like a damaged disk.
std::function<bool()> accident;
// Counts down in read() and goes on below zero, so once it is used up, each further read calls
// `accident` again. It stays as it is while `accident` is unset.
int readsBeforeAccident = 0;

const auto isNeverAborted = [] { return false; };

/// The contents of all files; empty when the local headers differ from the directory at the end.
QByteArrayList contentsOf(const char* path)
{
    const std::unique_ptr<archive, decltype(&archive_read_free)> reader(archive_read_new(), archive_read_free);
    archive_read_support_format_zip_seekable(reader.get());
    archive_read_open_filename(reader.get(), path, 10'240);
    QByteArrayList contents;
    archive_entry* entry = nullptr;
    int status = ARCHIVE_OK;
    while ((status = archive_read_next_header(reader.get(), &entry)) == ARCHIVE_OK) {
        QByteArray content(archive_entry_size(entry), Qt::Uninitialized);
        // A short or failed read leaves the loop with the status still ARCHIVE_OK, so the code
        // below reports it and returns no contents at all.
        if (archive_read_data(reader.get(), content.data(), size_t(content.size())) != content.size())
            break;
        contents += content;
    }
    if (status == ARCHIVE_EOF)
        return contents;
    qWarning() << archive_error_string(reader.get());
    return {};
}

} // namespace

/// Replaces the system's function, also for Qt.
extern "C" ssize_t read(int file, void* data, size_t size)
{
    // The direct system call is needed because calling read() here would call this function again.
    if (!accident)
        return ::syscall(SYS_read, file, data, size);
    // The limit of 700,000 bytes splits a file of 3,000,000 bytes into at least five reads, so a
    // change after the first one hits a file that is partly read.
    if (readsBeforeAccident-- > 0 || accident())
        return ::syscall(SYS_read, file, data, std::min<size_t>(size, 700'000));
    errno = EIO;
    return -1;
}

class tst_ZipWriter : public QObject
{
    Q_OBJECT

    std::optional<TemporaryData> m_data;

private slots:
    void init() { m_data.emplace(); }
    // A failed check returns from its test early, so the accident is reset here as well to keep it
    // from spoiling the next test.
    void cleanup() { accident = {}; }

    /// A running game may change its files meanwhile.
    void packsOneStateOfAFileThatChanges_data()
    {
        QTest::addColumn<int>("packed"); // size of the old content packed, or -1
        QTest::addColumn<std::function<bool()>>("change");
        const auto addRow = [](const char* name, int packed, const std::function<bool()>& change) {
            QTest::newRow(name) << packed << change;
        };
        // The expected content consists of 'o' alone, so no byte of the new file may get into the
        // archive.
        addRow("replaced", 3'000'000, [] {
            FS::write("file", QByteArray(3'000'000, 'n'));
            return true;
        });
        // The packed size stays at the 3,000,000 bytes the file had at first; what is appended
        // later is left out.
        addRow("longer", 3'000'000, [] { return QFile::resize("file", 4'000'000); });
        // At most 700,000 bytes are read before the cut, so the entry can still end cleanly at
        // 1,500,000.
        addRow("shorter", 1'500'000, [] { return QFile::resize("file", 1'500'000); });
        addRow("unreadable", -1, [] { return false; });
    }
    void packsOneStateOfAFileThatChanges()
    {
        QFETCH(int, packed);
        QFETCH(std::function<bool()>, change);
        FS::write("file", QByteArray(3'000'000, 'o'));
        ZipWriter writer("a.zip", isNeverAborted);
        QVERIFY(writer.open());
        readsBeforeAccident = 1;
        // Set after open() and unset before the archive is read back, so that it concerns the
        // reads of addFile().
        accident = change;
        QCOMPARE(writer.addFile("file", "file"), packed >= 0);
        accident = {};
        // A file that can't be read makes addFile() return false but is no error of the writer.
        QCOMPARE(writer.error(), "");
        if (packed >= 0) {
            QVERIFY(writer.close());
            QVERIFY(contentsOf("a.zip") == QByteArrayList{QByteArray(packed, 'o')});
        }
    }

    void writesLongNumbers()
    {
        FS::write("file", {});
        // This size does not fit into 32 bits, whose limit is 4,294,967,295.
        QVERIFY(QFile::resize("file", 5'000'000'000));
        accident = [] { return QFile::resize("file", 5); }; // saves the time for packing the whole file
        readsBeforeAccident = 0;
        ZipWriter writer("a.zip", isNeverAborted);
        QVERIFY(writer.open() && writer.addFile("file", "file"));
        accident = {};
        // Together with "file" these are 65,536 entries, one more than a 16-bit count can hold.
        for (int i = 1; i <= 0xffff; ++i)
            QVERIFY(writer.addData(QString::number(i), QByteArray::number(i)));
        QVERIFY(writer.close());

        const QByteArrayList contents = contentsOf("a.zip");
        QCOMPARE(contents.size(), 0x10000);
        QCOMPARE(contents.first(), QByteArray(5, '\0'));
        QCOMPARE(contents.last(), "65535");
        const QByteArray archive = FS::read("a.zip"); // other programs need these fields, `contentsOf` does not
        // In both patterns sizeof includes the closing zero of the literal, which serves as the
        // last byte searched for: 12 bytes here, 16 in `count`.
        constexpr char sizes[] = "\1\0\x18\0\5\0\0\0\0\0\0";
        constexpr char count[] = "\0\0\1\0\0\0\0\0\0\0\1\0\0\0\0";
        QVERIFY(archive.contains({sizes, sizeof(sizes)}) && archive.contains({count, sizeof(count)}));
    }
};

QTEST_GUILESS_MAIN(tst_ZipWriter)
#include "tst_ZipWriter.moc"
