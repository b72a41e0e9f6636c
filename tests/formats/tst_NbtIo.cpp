// SPDX-License-Identifier: GPL-3.0-or-later
#include "formats/NbtIo.h"

#include <QTest>

#include <numeric>
#include <sstream>

using namespace nbt;

namespace {

// QByteArray::fromHex skips characters that are not hex digits, so the tests can put spaces
// between the fields.
std::string bytes(const char* hex)
{
    return QByteArray::fromHex(hex).toStdString();
}

// Reads big-endian data and drops the root's name. Errors leave it as exceptions.
std::unique_ptr<tag_compound> read(const std::string& data)
{
    std::istringstream stream(data);
    return io::read_compound(stream, endian::big).second;
}

std::string written(const tag& tag, const std::string& name = "", endian::endian order = endian::big)
{
    std::ostringstream stream;
    io::write_tag(name, tag, stream, order);
    return stream.str();
}

/// A root with this many levels of nested compounds.
std::string nested(int levels)
{
    // The bytes are the type of a compound and a name of length 0. Each level adds them once more,
    // and each compound, the root included, needs a zero byte as its end: nested(1) is 0a0000
    // 0a0000 00 00.
    std::string data = bytes("0a0000");
    for (int level = 0; level < levels; ++level)
        data += bytes("0a0000");
    return data + std::string(levels + 1, '\0');
}

} // namespace

// Checks the binary form of NBT in both directions. Expected bytes are spelled out in hex, and
// many tests write what they have read, or read what they have written, to compare the two.
// Damaged input must end in io::input_error, and tags that cannot be represented in
// std::logic_error.
class tst_NbtIo : public QObject
{
    Q_OBJECT

private slots:
    void writesEveryType_data()
    {
        QTest::addColumn<endian::endian>("order");
        // Each line is a member: its type, the length of its name, the name and the content. The
        // last 00 ends the root.
        QTest::addColumn<QByteArray>("hex");
        // clang-format off
        QTest::newRow("big") << endian::big << QByteArray(
            "0a 0002 c3a9"
            "01 0001 61 ff"
            "02 0001 62 0102"
            "03 0001 63 01020304"
            "04 0001 64 0102030405060708"
            "05 0001 65 3f800000"
            "06 0001 66 3ff0000000000000"
            "07 0001 67 00000002 01ff"
            "08 0001 68 0002 6800"
            "09 0001 69 08 00000002 0001 78 0000"
            "09 0001 6a 00 00000000"
            "0a 0001 6b 03 0000 00000001 00"
            "0b 0001 6c 00000002 00000001 ffffffff"
            "0c 0001 6d 00000001 0000000000000001"
            "00");
        // Only the order within numbers of several bytes changes, lengths included: 0x01020304
        // becomes 04030201. Types, text and the elements of byte arrays stay as they are.
        QTest::newRow("little") << endian::little << QByteArray(
            "0a 0200 c3a9"
            "01 0100 61 ff"
            "02 0100 62 0201"
            "03 0100 63 04030201"
            "04 0100 64 0807060504030201"
            "05 0100 65 0000803f"
            "06 0100 66 000000000000f03f"
            "07 0100 67 02000000 01ff"
            "08 0100 68 0200 6800"
            "09 0100 69 08 02000000 0100 78 0000"
            "09 0100 6a 00 00000000"
            "0a 0100 6b 03 0000 01000000 00"
            "0b 0100 6c 02000000 01000000 ffffffff"
            "0c 0100 6d 01000000 0100000000000000"
            "00");
        // clang-format on
    }
    void writesEveryType()
    {
        QFETCH(endian::endian, order);
        QFETCH(QByteArray, hex);
        const std::string data = bytes(hex);

        tag_list texts;
        texts.push_back("x");
        texts.push_back("");
        tag_compound inner;
        inner.put("", 1);

        tag_compound root;
        // Added from "m" to "a", but expected from "a" to "m", since a compound orders its members
        // by name.
        root.put("m", tag_long_array({1}));
        root.put("l", tag_int_array({1, -1}));
        root.put("k", std::move(inner));
        // An empty list without a content type is written as type 0 with count 0.
        root.put("j", tag_list());
        root.put("i", std::move(texts));
        // The explicit length keeps the null byte, which belongs to the text and is expected as
        // 6800.
        root.put("h", std::string("h\0", 2));
        root.put("g", tag_byte_array({1, -1}));
        root.put("f", 1.0);
        root.put("e", 1.0f);
        root.put("d", std::int64_t(0x0102030405060708));
        root.put("c", 0x01020304);
        root.put("b", std::int16_t(0x0102));
        root.put("a", std::int8_t(-1));
        QCOMPARE(QByteArray::fromStdString(written(root, "é", order)).toHex(' '),
                 QByteArray::fromStdString(data).toHex(' '));

        // The reader must stop right after the root's end, so that the next character of the
        // stream is the "b" of "behind".
        std::istringstream stream(data + "behind");
        const auto [name, read] = io::read_compound(stream, order);
        QCOMPARE(name, "é");
        QVERIFY(*read == root);
        QCOMPARE(stream.get(), 'b');
    }

    void reportsDamage_data()
    {
        QTest::addColumn<QByteArray>("hex");
        QTest::addColumn<QByteArray>("error");
        const auto row = [](const char* name, const char* hex, const char* error) {
            QTest::newRow(name) << QByteArray(hex) << QByteArray(error);
        };

        row("nothing", "", "Error reading tag type");
        row("end as root", "00", "Invalid tag type: 0");
        row("int as root", "03", "Tag is not a compound");
        // The type is reported as an unsigned byte, so c8 gives 200 and not -56.
        row("unknown root", "c8", "Invalid tag type: 200");
        row("root's name", "0a 0002 61", "Error reading string");
        row("no end", "0a 0000", "Error reading tag type");
        row("unknown member", "0a 0000 0d", "Invalid tag type: 13");
        row("member's name", "0a 0000 03 0002 61", "Error reading key of tag_int");
        row("int", "0a 0000 03 0000 000000", "Error reading tag_int");
        row("double", "0a 0000 06 0000 000000", "Error reading tag_double");
        row("string", "0a 0000 08 0000 0002 61", "Error reading tag_string");
        row("count of bytes", "0a 0000 07 0000 0000", "Error reading length of tag_byte_array");
        // Counts are signed, so ffffffff means -1 and is refused before any content is read.
        row("negative count of bytes", "0a 0000 07 0000 ffffffff 00", "Error reading length of tag_byte_array");
        row("bytes", "0a 0000 07 0000 00000002 00", "Error reading contents of tag_byte_array");
        row("count of ints", "0a 0000 0b 0000 ffffffff 00", "Error reading length of generic array tag");
        // 77359400 is a count of 2,000,000,000, or 8 GB of ints, with five bytes behind it. The
        // count must not be trusted for reserving memory; the error has to come from the missing
        // content.
        row("ints, billions", "0a 0000 0b 0000 77359400 00000000 00", "Error reading contents of generic array tag");
        row("count of longs", "0a 0000 0c 0000 ffffffff 00", "Error reading length of tag_long_array");
        row("longs", "0a 0000 0c 0000 00000001 00000000", "Error reading contents of tag_long_array");
        row("negative count in a list", "0a 0000 09 0000 03 ffffffff 00", "Error reading length of tag_list");
        // The first int is complete and the second is cut off, so the error names the element and
        // not the list.
        row("list, billions", "0a 0000 09 0000 03 77359400 00000000 00", "Error reading tag_int");
    }
    void reportsDamage()
    {
        QFETCH(QByteArray, hex);
        QFETCH(QByteArray, error);
        std::istringstream stream(bytes(hex));
        try {
            io::read_compound(stream, endian::big);
            QFAIL("Read without an error");
        } catch (const io::input_error& thrown) {
            QCOMPARE(thrown.what(), error);
            // The stream must be marked as failed too, for callers that look at its state.
            QVERIFY(stream.fail());
        }
    }

    void readsArraysOfManyBlocks()
    {
        // 400,000 bytes of content, starting with negative numbers, must survive being written and
        // read.
        std::vector<std::int64_t> numbers(50'000);
        std::iota(numbers.begin(), numbers.end(), -7);
        tag_compound root;
        root.put("", tag_long_array(numbers));
        QVERIFY(*read(written(root)) == root);
    }

    void keepsFirstOfEqualNames()
    {
        // The second "a" is a string and is dropped, but its content must still be consumed, or
        // "b" behind it would be read from the wrong place.
        const auto root = read(bytes("0a 0000  03 0001 61 00000001  08 0001 61 0001 78  01 0001 62 05  00"));
        QVERIFY(root->at("a") == value(tag_int(1)));
        QVERIFY(root->has_key("b", tag_type::Byte));
    }

    void listWithoutTypeIsEmpty()
    {
        // List "a" claims five elements of type 0. They have no content, so it is read as an empty
        // list and written back with count 0. List "b" is empty too but keeps its type Int, which
        // makes it differ from a new list.
        const auto root = read(bytes("0a 0000  09 0001 61 00 00000005  09 0001 62 03 00000000  00"));
        QVERIFY(root->at("a") == value(tag_list()));
        QVERIFY(root->at("b") != value(tag_list()));
        QCOMPARE(written(*root), bytes("0a 0000  09 0001 61 00 00000000  09 0001 62 03 00000000  00"));
    }

    void limitsDepth()
    {
        // The root does not count: 1,024 levels below it are accepted and one more is refused.
        // Nesting taken from input needs such a limit, as deep recursion would exhaust the stack.
        QVERIFY(written(*read(nested(1024))) == nested(1024));
        QVERIFY_THROWS_EXCEPTION(io::input_error, read(nested(1025)));
    }

    void refusesToWriteWhatNoReaderTakes()
    {
        // The longest text whose length fits into 16 bits. The total is 1 byte for the type, 2 for
        // the empty name, 2 for the text's length and 65,535 for the text.
        QCOMPARE(written(tag_string(std::string(65'535, 'x'))).size(), 65'540u);

        // Assigning through the iterator goes around the check in push_back(), so the list's type
        // remains Int while it holds a string. The writer has to notice.
        tag_list mixed;
        mixed.push_back(1);
        *mixed.begin() = value(tag_string("text"));
        tag_compound incomplete;
        // A compound accepts an empty value, so this error can only appear on writing.
        incomplete.put("a", value());

        const std::pair<value, std::string> cases[] = {
            {value(tag_string(std::string(65'536, 'x'))), "String is too long for NBT (65536 > 65535)"},
            {value(std::move(mixed)), "The tags in the list do not all match the content type"},
            {value(std::move(incomplete)), "The compound holds an empty value"},
        };
        for (const auto& [value, error] : cases) {
            std::ostringstream stream;
            try {
                io::write_tag("", *value.get_tag(), stream, endian::big);
                QFAIL("Written without an error");
            } catch (const std::logic_error& thrown) {
                QCOMPARE(thrown.what(), error);
                // As with reading, the stream must be left in a failed state, so that incomplete
                // output is not taken for a good file.
                QVERIFY(stream.fail());
            }
        }
    }
};

QTEST_GUILESS_MAIN(tst_NbtIo)
#include "tst_NbtIo.moc"
