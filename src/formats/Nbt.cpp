// SPDX-License-Identifier: GPL-3.0-or-later
#include "formats/Nbt.h"

#include <ostream>
#include <stdexcept>
#include <typeinfo>

namespace nbt {

// Implements the parts of the NBT tree that are not templates: creating tags by type, comparing
// trees, and access to their content. Comparison goes down the tree in turns, from tags to their
// contents, and for lists and compounds to values, which compare their tags again. Plain numbers
// and strings become tags in `value_initializer`, so they can be put directly into lists and
// compounds.
bool is_valid_type(int type, bool allow_end)
{
    // Types 1 to 12 pass, and 0 only with `allow_end`. `Null` is -1 and fails either way.
    return type >= (allow_end ? 0 : 1) && type < 13;
}

std::ostream& operator<<(std::ostream& stream, tag_type type)
{
    // The type is the index, so the order has to match the numbers in `tag_type`.
    static const char* const names[] = {"end",        "byte",   "short", "int",      "long",      "float",     "double",
                                        "byte_array", "string", "list",  "compound", "int_array", "long_array"};
    if (type == tag_type::Null)
        return stream << "null";
    return stream << (is_valid_type(int(type), true) ? names[int(type)] : "invalid");
}

std::unique_ptr<tag> tag::create(tag_type type)
{
    switch (type) {
    case tag_type::Byte:
        return std::make_unique<tag_byte>();
    case tag_type::Short:
        return std::make_unique<tag_short>();
    case tag_type::Int:
        return std::make_unique<tag_int>();
    case tag_type::Long:
        return std::make_unique<tag_long>();
    case tag_type::Float:
        return std::make_unique<tag_float>();
    case tag_type::Double:
        return std::make_unique<tag_double>();
    case tag_type::Byte_Array:
        return std::make_unique<tag_byte_array>();
    case tag_type::String:
        return std::make_unique<tag_string>();
    case tag_type::List:
        return std::make_unique<tag_list>();
    case tag_type::Compound:
        return std::make_unique<tag_compound>();
    case tag_type::Int_Array:
        return std::make_unique<tag_int_array>();
    case tag_type::Long_Array:
        return std::make_unique<tag_long_array>();
    // `End` and `Null` have no class and end here, like numbers outside the enumeration.
    default:
        throw std::invalid_argument("Invalid tag type");
    }
}

bool operator==(const tag& a, const tag& b)
{
    // The classes are compared first, because each `equal_contents` casts its argument without a
    // check.
    return typeid(a) == typeid(b) && a.equal_contents(b);
}

// `other` is complete before the old tag is destroyed, so a value can be replaced by a member of
// its own tree.
value& value::operator=(value other) noexcept
{
    m_tag = std::move(other.m_tag);
    return *this;
}

value& value::at(const std::string& name)
{
    // Removing `const` is allowed here, as this overload is only called on a value that is not
    // const.
    return const_cast<value&>(std::as_const(*this).at(name));
}

const value& value::at(const std::string& name) const
{
    // The cast of a null pointer gives null, so an empty value also ends in `std::bad_cast`.
    if (const auto* compound = dynamic_cast<const tag_compound*>(get_tag()))
        return compound->at(name);
    throw std::bad_cast();
}

value::operator const std::string&() const
{
    if (const auto* string = dynamic_cast<const tag_string*>(get_tag()))
        return string->get();
    throw std::bad_cast();
}

bool operator==(const value& a, const value& b)
{
    // If either side is empty, comparing the pointers is true only when both are.
    return a.m_tag && b.m_tag ? *a.m_tag == *b.m_tag : a.m_tag == b.m_tag;
}

// The C++ type of the argument decides the tag: 5 becomes an int tag, 5.0 a double tag, and
// `std::int8_t(5)` a byte tag. This matters for lists, which refuse mixed types.
value_initializer::value_initializer(std::int8_t number) : value(tag_byte(number)) {}
value_initializer::value_initializer(std::int16_t number) : value(tag_short(number)) {}
value_initializer::value_initializer(std::int32_t number) : value(tag_int(number)) {}
value_initializer::value_initializer(std::int64_t number) : value(tag_long(number)) {}
value_initializer::value_initializer(float number) : value(tag_float(number)) {}
value_initializer::value_initializer(double number) : value(tag_double(number)) {}
value_initializer::value_initializer(std::string text) : value(tag_string(std::move(text))) {}
// A literal would otherwise need two conversions, through `std::string`, which C++ does not do
// implicitly.
value_initializer::value_initializer(const char* text) : value(tag_string(text)) {}

bool tag_string::equal_contents(const tag& sameClass) const
{
    return m_text == static_cast<const tag_string&>(sameClass).m_text;
}

void tag_list::push_back(value_initializer&& given)
{
    // Both checks come before any change, so a refused value leaves the list as it was.
    if (given.get_type() == tag_type::Null)
        throw std::invalid_argument("The value must not be null");
    if (m_contentType != tag_type::Null && m_contentType != given.get_type())
        throw std::invalid_argument("The tag type does not match the list's content type");
    // The type has to be read before the move, which leaves `given` empty.
    m_contentType = given.get_type();
    m_values.push_back(std::move(given));
}

bool tag_list::equal_contents(const tag& sameClass) const
{
    const auto& other = static_cast<const tag_list&>(sameClass);
    // Two empty lists differ if only one of them has a content type.
    return m_contentType == other.m_contentType && m_values == other.m_values;
}

bool tag_compound::has_key(const std::string& name, tag_type type) const
{
    const auto member = m_members.find(name);
    // A member of this name but of another type counts as missing.
    return member != m_members.end() && member->second.get_type() == type;
}

std::pair<tag_compound::Members::iterator, bool> tag_compound::put(const std::string& name, value_initializer&& given)
{
    return m_members.insert_or_assign(name, std::move(given));
}

std::pair<tag_compound::Members::iterator, bool> tag_compound::insert(const std::string& name,
                                                                      value_initializer&& given)
{
    return m_members.try_emplace(name, std::move(given));
}

bool tag_compound::equal_contents(const tag& sameClass) const
{
    // The maps are sorted by name, so the order in which members were added makes no difference.
    return m_members == static_cast<const tag_compound&>(sameClass).m_members;
}

} // namespace nbt
