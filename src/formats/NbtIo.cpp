// SPDX-License-Identifier: GPL-3.0-or-later
#include "formats/NbtIo.h"

#include <algorithm>
#include <limits>
#include <sstream>

namespace nbt {

namespace {

// Converts trees of NBT tags to and from binary streams in either byte order. Reading and writing
// are recursive: a reader or writer holds the stream and byte order, and each tag's payload method
// calls back into it for nested tags. The reader also carries the depth and tag counts for the
// whole tree, so one reader serves one tree. Failures mark the stream as failed and leave as
// exceptions, so a failed write leaves its first part in the stream.
constexpr std::size_t maxStringSize = std::numeric_limits<std::uint16_t>::max();
constexpr std::size_t maxElementCount = std::numeric_limits<std::int32_t>::max();

/// Throws the error, and marks the stream as failed.
template <class Error, class... Parts>
[[noreturn]] void throwError(std::ios& stream, const Parts&... message)
{
    stream.setstate(std::ios::failbit);
    std::ostringstream text;
    (text << ... << message);
    throw Error(text.str());
}

// Does not check the stream itself, so callers must do so before they use the number.
template <class Number>
Number readNumber(io::stream_reader& reader)
{
    Number number;
    if (reader.get_endian() == endian::little)
        endian::read_little(reader.get_istr(), number);
    else
        endian::read_big(reader.get_istr(), number);
    return number;
}

template <class Number>
void writeNumber(io::stream_writer& writer, Number number)
{
    if (writer.get_endian() == endian::little)
        endian::write_little(writer.get_ostr(), number);
    else
        endian::write_big(writer.get_ostr(), number);
}

std::size_t readCount(io::stream_reader& reader, const char* of)
{
    // The format stores counts as signed 32-bit numbers, so the bytes ff ff ff ff give -1, which
    // is refused before the cast could turn it into a huge size.
    const auto count = readNumber<std::int32_t>(reader);
    if (!reader.get_istr() || count < 0)
        throwError<io::input_error>(reader.get_istr(), "Error reading length of ", of);
    return std::size_t(count);
}

void writeCount(io::stream_writer& writer, std::size_t count, const char* of)
{
    // Checked before the cast, which would otherwise turn 2147483648 into a negative count that
    // readCount refuses.
    if (count > maxElementCount)
        throwError<std::length_error>(writer.get_ostr(), of, " is too large for NBT");
    writeNumber(writer, std::int32_t(count));
}

// Replaces the general message of read_string with one that tells which type of tag the key
// belonged to.
std::string readKey(io::stream_reader& reader, tag_type type)
{
    try {
        return reader.read_string();
    } catch (const io::input_error&) {
        throwError<io::input_error>(reader.get_istr(), "Error reading key of tag_", type);
    }
}

} // namespace

namespace io {

std::pair<std::string, std::unique_ptr<tag_compound>> read_compound(std::istream& stream, endian::endian order)
{
    return stream_reader(stream, order).read_compound();
}

void write_tag(const std::string& name, const tag& tag, std::ostream& stream, endian::endian order)
{
    stream_writer(stream, order).write_tag(name, tag);
}

std::pair<std::string, std::unique_ptr<tag_compound>> stream_reader::read_compound()
{
    if (read_type(false) != tag_type::Compound)
        throwError<input_error>(m_stream, "Tag is not a compound");
    std::string name = read_string();
    auto root = std::make_unique<tag_compound>();
    // The root is filled directly and not through read_payload(type), so it counts neither towards
    // the depth nor towards the number of tags.
    root->read_payload(*this);
    return {std::move(name), std::move(root)};
}

std::unique_ptr<tag> stream_reader::read_payload(tag_type type)
{
    constexpr std::int32_t deepest = 1024;
    // A tag takes up to 70 times its size in the file, so a small file could fill the memory. No world has this many.
    constexpr std::int32_t maxTags = 2'000'000;

    // Each level of nesting uses stack for this method and the tag's own, so the depth is limited
    // before going deeper. With 1024 levels open below the root, the next tag throws.
    if (m_depth >= deepest)
        throwError<input_error>(m_stream, "Too deeply nested");
    if (++m_tags > maxTags)
        throwError<input_error>(m_stream, "Too many tags");
    ++m_depth;
    std::unique_ptr<tag> result = tag::create(type);
    result->read_payload(*this);
    // Not reached when a nested read throws, which does no harm as the exception ends the reading
    // of the whole tree.
    --m_depth;
    return result;
}

tag_type stream_reader::read_type(bool allow_end)
{
    // Read as unsigned and kept as an int, so that a bad byte such as ff appears in the message as
    // the number 255, not as a character.
    const int type = readNumber<std::uint8_t>(*this);
    if (!m_stream)
        throwError<input_error>(m_stream, "Error reading tag type");
    if (!is_valid_type(type, allow_end))
        throwError<input_error>(m_stream, "Invalid tag type: ", type);
    return tag_type(type);
}

std::string stream_reader::read_string()
{
    const auto length = readNumber<std::uint16_t>(*this);
    std::string text;
    // The length means nothing if reading it failed. Otherwise it is at most 65535, so the text
    // can be allocated at once, unlike an array.
    if (m_stream) {
        text.resize(length);
        m_stream.read(text.data(), length);
    }
    if (!m_stream)
        throwError<input_error>(m_stream, "Error reading string");
    return text;
}

void stream_writer::write_tag(const std::string& name, const tag& tag)
{
    // A named tag is its type, its name and its payload, in the order in which
    // tag_compound::read_payload takes them. Lists call write_payload directly, as their elements
    // have neither type nor name.
    writeNumber(*this, std::int8_t(tag.get_type()));
    write_string(name);
    tag.write_payload(*this);
}

void stream_writer::write_string(const std::string& text)
{
    // The length is stored in 16 bits. A text of 65536 bytes would get the length 0, and its bytes
    // would be read as the tags that follow.
    if (text.size() > maxStringSize)
        throwError<std::length_error>(m_stream, "String is too long for NBT (", text.size(), " > ", maxStringSize, ")");
    writeNumber(*this, std::uint16_t(text.size()));
    m_stream.write(text.data(), std::streamsize(text.size()));
}

} // namespace io

template <class Number>
void tag_primitive<Number>::read_payload(io::stream_reader& reader)
{
    m_number = readNumber<Number>(reader);
    if (!reader.get_istr())
        throwError<io::input_error>(reader.get_istr(), "Error reading tag_", type);
}

template <class Number>
void tag_primitive<Number>::write_payload(io::stream_writer& writer) const
{
    writeNumber(writer, m_number);
}

template <class Number>
void tag_array<Number>::read_payload(io::stream_reader& reader)
{
    constexpr const char* name = type == tag_type::Byte_Array  ? "tag_byte_array"
                                 : type == tag_type::Int_Array ? "generic array tag"
                                                               : "tag_long_array";
    const std::size_t count = readCount(reader, name);

    // The count may be false, so memory is allocated for one block at a time.
    constexpr std::size_t blockSize = 65'536 / sizeof(Number);
    m_numbers.clear();
    // For 20000 numbers of 4 bytes, the blocks hold 16384 and then 3616. A false count thus costs
    // at most one block more than the stream really holds, apart from the vector's spare capacity.
    while (m_numbers.size() < count) {
        const std::size_t size = std::min(blockSize, count - m_numbers.size());
        m_numbers.resize(m_numbers.size() + size);
        // Taken after the resize, which may move the numbers to new memory.
        Number* const block = m_numbers.data() + m_numbers.size() - size;
        reader.get_istr().read(reinterpret_cast<char*>(block), std::streamsize(size * sizeof(Number)));
        if (!reader.get_istr())
            throwError<io::input_error>(reader.get_istr(), "Error reading contents of ", name);
        // The bytes were read straight into the numbers, so they are converted in place to the
        // byte order of the machine.
        if (reader.get_endian() == endian::little)
            qFromLittleEndian<Number>(block, qsizetype(size), block);
        else
            qFromBigEndian<Number>(block, qsizetype(size), block);
    }
}

template <class Number>
void tag_array<Number>::write_payload(io::stream_writer& writer) const
{
    writeCount(writer, m_numbers.size(),
               type == tag_type::Byte_Array  ? "Byte array"
               : type == tag_type::Int_Array ? "Generic array"
                                             : "Long array");
    for (const Number number : m_numbers)
        writeNumber(writer, number);
}

// The definitions above are visible only in this source file, so each number type that other files
// use must be instantiated here.
template class tag_primitive<std::int8_t>;
template class tag_primitive<std::int16_t>;
template class tag_primitive<std::int32_t>;
template class tag_primitive<std::int64_t>;
template class tag_primitive<float>;
template class tag_primitive<double>;
template class tag_array<std::int8_t>;
template class tag_array<std::int32_t>;
template class tag_array<std::int64_t>;

void tag_string::read_payload(io::stream_reader& reader)
{
    try {
        m_text = reader.read_string();
    } catch (const io::input_error&) {
        throwError<io::input_error>(reader.get_istr(), "Error reading tag_string");
    }
}

void tag_string::write_payload(io::stream_writer& writer) const
{
    writer.write_string(m_text);
}

void tag_list::read_payload(io::stream_reader& reader)
{
    const tag_type content = reader.read_type(true);
    const std::size_t count = readCount(reader, "tag_list");
    m_values.clear();
    // In memory, a list without a content type has Null, while the file has End. write_payload
    // maps it back.
    m_contentType = content == tag_type::End ? tag_type::Null : content;
    if (content == tag_type::End)
        return; // `count` is not used for an empty list
    for (std::size_t i = 0; i < count; ++i)
        m_values.emplace_back(reader.read_payload(content));
}

void tag_list::write_payload(io::stream_writer& writer) const
{
    writeNumber(writer, std::int8_t(m_contentType == tag_type::Null ? tag_type::End : m_contentType));
    writeCount(writer, m_values.size(), "List");
    for (const value& value : m_values) {
        // The type is written once for the whole list, so an element of another type would be read
        // back as the wrong kind of data. Elements before the bad one are already written when
        // this throws.
        if (value.get_type() != m_contentType)
            throwError<std::logic_error>(writer.get_ostr(), "The tags in the list do not all match the content type");
        value.get_tag()->write_payload(writer);
    }
}

void tag_compound::read_payload(io::stream_reader& reader)
{
    m_members.clear();
    for (tag_type type; (type = reader.read_type(true)) != tag_type::End;) {
        std::string name = readKey(reader, type);
        // The payload is read before try_emplace looks for the name, so a repeated name still
        // consumes its bytes and the next tag starts at the right place.
        m_members.try_emplace(std::move(name), reader.read_payload(type)); // keeps the first member of a name
    }
}

void tag_compound::write_payload(io::stream_writer& writer) const
{
    for (const auto& [name, value] : m_members) {
        if (!value.get_tag())
            throwError<std::logic_error>(writer.get_ostr(), "The compound holds an empty value");
        writer.write_tag(name, *value.get_tag());
    }
    // Ends the compound, even an empty one, as it has no count and its reader goes on until it
    // meets End.
    writeNumber(writer, std::int8_t(tag_type::End));
}

} // namespace nbt
