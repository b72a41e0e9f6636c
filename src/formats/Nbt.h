// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <cstdint>
#include <iosfwd>
#include <map>
#include <memory>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

/// The game's NBT format as a tree in memory. Tags are numbers, strings, arrays, lists and compounds, and a `value`
/// owns one of them. Names and strings are bytes (see `NbtText.h`). `NbtIo.h` reads and writes trees.
namespace nbt {

namespace io {
class stream_reader;
class stream_writer;
} // namespace io

/// The values are those of the file format.
enum class tag_type : std::int8_t {
    End = 0, ///< only ends a compound in a file
    Byte = 1,
    Short = 2,
    Int = 3,
    Long = 4,
    Float = 5,
    Double = 6,
    Byte_Array = 7,
    String = 8,
    List = 9,
    Compound = 10,
    Int_Array = 11,
    Long_Array = 12,
    Null = -1, ///< type of an empty `value`, and of the content of a list that never had any
};

bool is_valid_type(int type, bool allow_end = false);

/// Writes the name, such as "byte_array".
std::ostream& operator<<(std::ostream& stream, tag_type type);

template <class Number>
class tag_primitive;
template <class Number>
class tag_array;
class tag_string;
class tag_list;
class tag_compound;

using tag_byte = tag_primitive<std::int8_t>;
using tag_short = tag_primitive<std::int16_t>;
using tag_int = tag_primitive<std::int32_t>;
using tag_long = tag_primitive<std::int64_t>;
using tag_float = tag_primitive<float>;
using tag_double = tag_primitive<double>;
using tag_byte_array = tag_array<std::int8_t>;
using tag_int_array = tag_array<std::int32_t>;
using tag_long_array = tag_array<std::int64_t>;

namespace detail {

/// An operation for each class of tags. Visitors override those that they need.
template <template <class> class Access>
class visitor
{
public:
    virtual ~visitor() = default;

    virtual void visit(typename Access<tag_byte>::type&) {}
    virtual void visit(typename Access<tag_short>::type&) {}
    virtual void visit(typename Access<tag_int>::type&) {}
    virtual void visit(typename Access<tag_long>::type&) {}
    virtual void visit(typename Access<tag_float>::type&) {}
    virtual void visit(typename Access<tag_double>::type&) {}
    virtual void visit(typename Access<tag_byte_array>::type&) {}
    virtual void visit(typename Access<tag_string>::type&) {}
    virtual void visit(typename Access<tag_list>::type&) {}
    virtual void visit(typename Access<tag_compound>::type&) {}
    virtual void visit(typename Access<tag_int_array>::type&) {}
    virtual void visit(typename Access<tag_long_array>::type&) {}
};

} // namespace detail

using tag_visitor = detail::visitor<std::type_identity>;
using const_nbt_visitor = detail::visitor<std::add_const>;

class tag
{
public:
    virtual ~tag() = default;

    /// Creates an empty tag, or the number 0. Throws `std::invalid_argument` for a type without tags.
    static std::unique_ptr<tag> create(tag_type type);

    virtual tag_type get_type() const = 0;
    virtual std::unique_ptr<tag> clone() const& = 0;
    std::unique_ptr<tag> clone() && { return std::move(*this).clone_by_move(); }
    virtual std::unique_ptr<tag> clone_by_move() && = 0;
    /// Throws `std::bad_cast` when the other one is of another class.
    virtual tag& assign_from(tag&& other) = 0;

    virtual void accept_visitor(tag_visitor& visitor) = 0;
    virtual void accept_visitor(const_nbt_visitor& visitor) const = 0;

    virtual void read_payload(io::stream_reader& reader) = 0;
    virtual void write_payload(io::stream_writer& writer) const = 0;

    friend bool operator==(const tag& a, const tag& b);

protected:
    tag() = default;
    tag(const tag&) = default;
    tag& operator=(const tag&) = default;

private:
    virtual bool equal_contents(const tag& sameClass) const = 0;
};

/// Owns a tag, or is empty. A copy clones the tag.
class value
{
public:
    value() = default;
    explicit value(tag&& given) : m_tag(std::move(given).clone_by_move()) {}
    explicit value(std::unique_ptr<tag> given) : m_tag(std::move(given)) {}
    value(const value& other) : m_tag(other.m_tag ? other.m_tag->clone() : nullptr) {}
    value(value&&) noexcept = default;
    value& operator=(value other) noexcept;

    tag_type get_type() const { return m_tag ? m_tag->get_type() : tag_type::Null; }
    tag* get_tag() { return m_tag.get(); }
    const tag* get_tag() const { return m_tag.get(); }

    /// The member of a compound. Throws `std::bad_cast` for any other value, `std::out_of_range` without the member.
    value& at(const std::string& name);
    const value& at(const std::string& name) const;

    /// The text of a string tag. Throws `std::bad_cast` for any other value.
    operator const std::string&() const;

    friend bool operator==(const value& a, const value& b);

private:
    std::unique_ptr<tag> m_tag;
};

/// Implicitly converts numbers and strings to values.
class value_initializer : public value
{
public:
    value_initializer(std::int8_t number);
    value_initializer(std::int16_t number);
    value_initializer(std::int32_t number);
    value_initializer(std::int64_t number);
    value_initializer(float number);
    value_initializer(double number);
    value_initializer(std::string text);
    value_initializer(const char* text);
    value_initializer(tag&& given) : value(std::move(given)) {}
    value_initializer(value given) : value(std::move(given)) {}
};

namespace detail {

/// CRTP base class that implements what all tags have in common.
template <class Tag>
class crtp_tag : public tag
{
public:
    using tag::clone;

    tag_type get_type() const final { return Tag::type; }
    std::unique_ptr<tag> clone() const& final { return std::make_unique<Tag>(self()); }
    std::unique_ptr<tag> clone_by_move() && final { return std::make_unique<Tag>(std::move(self())); }
    tag& assign_from(tag&& other) final { return self() = dynamic_cast<Tag&&>(other); }
    void accept_visitor(tag_visitor& visitor) final { visitor.visit(self()); }
    void accept_visitor(const_nbt_visitor& visitor) const final { visitor.visit(self()); }

private:
    Tag& self() { return static_cast<Tag&>(*this); }
    const Tag& self() const { return static_cast<const Tag&>(*this); }
};

} // namespace detail

template <class Number>
class tag_primitive final : public detail::crtp_tag<tag_primitive<Number>>
{
public:
    static constexpr tag_type type = std::is_same_v<Number, std::int8_t>    ? tag_type::Byte
                                     : std::is_same_v<Number, std::int16_t> ? tag_type::Short
                                     : std::is_same_v<Number, std::int32_t> ? tag_type::Int
                                     : std::is_same_v<Number, std::int64_t> ? tag_type::Long
                                     : std::is_same_v<Number, float>        ? tag_type::Float
                                                                            : tag_type::Double;

    tag_primitive(Number number = 0) : m_number(number) {}

    Number get() const { return m_number; }
    void set(Number number) { m_number = number; }
    operator Number() const { return m_number; }

    void read_payload(io::stream_reader& reader) override;
    void write_payload(io::stream_writer& writer) const override;

private:
    bool equal_contents(const tag& sameClass) const override
    {
        return m_number == static_cast<const tag_primitive&>(sameClass).m_number;
    }

    Number m_number;
};

template <class Number>
class tag_array final : public detail::crtp_tag<tag_array<Number>>
{
public:
    static constexpr tag_type type = std::is_same_v<Number, std::int8_t>    ? tag_type::Byte_Array
                                     : std::is_same_v<Number, std::int32_t> ? tag_type::Int_Array
                                                                            : tag_type::Long_Array;

    explicit tag_array(std::vector<Number> numbers = {}) : m_numbers(std::move(numbers)) {}

    const std::vector<Number>& get() const { return m_numbers; }

    void read_payload(io::stream_reader& reader) override;
    void write_payload(io::stream_writer& writer) const override;

private:
    bool equal_contents(const tag& sameClass) const override
    {
        return m_numbers == static_cast<const tag_array&>(sameClass).m_numbers;
    }

    std::vector<Number> m_numbers;
};

class tag_string final : public detail::crtp_tag<tag_string>
{
public:
    static constexpr tag_type type = tag_type::String;

    explicit tag_string(std::string text = {}) : m_text(std::move(text)) {}

    const std::string& get() const { return m_text; }

    void read_payload(io::stream_reader& reader) override;
    void write_payload(io::stream_writer& writer) const override;

private:
    bool equal_contents(const tag& sameClass) const override;

    std::string m_text;
};

/// All elements have the same type, which is set by the first one.
class tag_list final : public detail::crtp_tag<tag_list>
{
public:
    static constexpr tag_type type = tag_type::List;

    tag_type content_type() const { return m_contentType; }
    std::size_t size() const { return m_values.size(); }
    auto begin() { return m_values.begin(); }
    auto end() { return m_values.end(); }
    auto begin() const { return m_values.begin(); }
    auto end() const { return m_values.end(); }

    /// Throws `std::invalid_argument` for an empty value, and for one of another type.
    void push_back(value_initializer&& given);

    void read_payload(io::stream_reader& reader) override;
    void write_payload(io::stream_writer& writer) const override;

private:
    bool equal_contents(const tag& sameClass) const override;

    std::vector<value> m_values;
    tag_type m_contentType = tag_type::Null;
};

/// Values by name, sorted by the bytes of the names.
class tag_compound final : public detail::crtp_tag<tag_compound>
{
public:
    using Members = std::map<std::string, value>;

    static constexpr tag_type type = tag_type::Compound;

    bool has_key(const std::string& name, tag_type type) const;
    auto begin() { return m_members.begin(); }
    auto end() { return m_members.end(); }
    auto begin() const { return m_members.begin(); }
    auto end() const { return m_members.end(); }

    /// Throws `std::out_of_range` when there is no such member.
    value& at(const std::string& name) { return m_members.at(name); }
    const value& at(const std::string& name) const { return m_members.at(name); }
    value& operator[](const std::string& name) { return at(name); }
    const value& operator[](const std::string& name) const { return at(name); }

    /// Both return an iterator to the member, and whether it is new. `put` replaces an old member; `insert` keeps that,
    /// and then does not move from `given`.
    std::pair<Members::iterator, bool> put(const std::string& name, value_initializer&& given);
    std::pair<Members::iterator, bool> insert(const std::string& name, value_initializer&& given);

    void read_payload(io::stream_reader& reader) override;
    void write_payload(io::stream_writer& writer) const override;

private:
    bool equal_contents(const tag& sameClass) const override;

    Members m_members;
};

} // namespace nbt
