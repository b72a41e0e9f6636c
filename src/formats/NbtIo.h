// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "formats/Nbt.h"

#include <QtEndian>

#include <istream>
#include <ostream>
#include <stdexcept>

/// Read and write numbers in a stream. Check the stream after reading: on failure, the number is meaningless.
namespace endian {

enum endian { little, big };

template <class Number>
void read_little(std::istream& stream, Number& number)
{
    char bytes[sizeof(Number)] = {};
    stream.read(bytes, sizeof(bytes));
    number = qFromLittleEndian<Number>(bytes);
}

template <class Number>
void read_big(std::istream& stream, Number& number)
{
    char bytes[sizeof(Number)] = {};
    stream.read(bytes, sizeof(bytes));
    number = qFromBigEndian<Number>(bytes);
}

template <class Number>
void write_little(std::ostream& stream, Number number)
{
    char bytes[sizeof(Number)];
    qToLittleEndian(number, bytes);
    stream.write(bytes, sizeof(bytes));
}

template <class Number>
void write_big(std::ostream& stream, Number number)
{
    char bytes[sizeof(Number)];
    qToBigEndian(number, bytes);
    stream.write(bytes, sizeof(bytes));
}

} // namespace endian

/// Reads and writes the game's files: big-endian, with a compound at the root. Does not unzip "level.dat".
namespace nbt::io {

/// The data is damaged, truncated or hostile.
class input_error : public std::runtime_error
{
    using std::runtime_error::runtime_error;
};

/// Throws `input_error`. Data after the root is not read.
std::pair<std::string, std::unique_ptr<tag_compound>> read_compound(std::istream& stream, endian::endian order);

/// Throws `std::length_error` for data that is too long for the format, `std::logic_error` for values that are empty or
/// in the wrong list.
void write_tag(const std::string& name, const tag& tag, std::ostream& stream, endian::endian order);

/// Reads one tree.
class stream_reader
{
public:
    stream_reader(std::istream& stream, endian::endian order) : m_stream(stream), m_order(order) {}

    std::istream& get_istr() const { return m_stream; }
    endian::endian get_endian() const { return m_order; }

    std::pair<std::string, std::unique_ptr<tag_compound>> read_compound();
    std::unique_ptr<tag> read_payload(tag_type type);
    tag_type read_type(bool allow_end);
    std::string read_string();

private:
    std::istream& m_stream;
    std::int32_t m_depth = 0;
    std::int32_t m_tags = 0;
    endian::endian m_order;
};

class stream_writer
{
public:
    stream_writer(std::ostream& stream, endian::endian order) : m_stream(stream), m_order(order) {}

    std::ostream& get_ostr() const { return m_stream; }
    endian::endian get_endian() const { return m_order; }

    void write_tag(const std::string& name, const tag& tag);
    void write_string(const std::string& text);

private:
    std::ostream& m_stream;
    endian::endian m_order;
};

} // namespace nbt::io
