// SPDX-License-Identifier: GPL-3.0-or-later
#include "formats/Nbt.h"
#include "formats/NbtText.h"

#include <QTest>

#include <limits>
#include <sstream>
#include <stdexcept>
#include <typeinfo>

using namespace nbt;

namespace {

// Relies on the implicit conversion of a value to a string, which throws std::bad_cast if the
// value is empty or holds another type.
std::string textOf(const value& value)
{
    return value;
}

std::string printed(tag_type type)
{
    std::ostringstream text;
    text << type;
    return text.str();
}

/// Runs the function, which must throw an `Error`, and returns the message.
template <class Error, class Function>
std::string messageOf(const Function& function)
{
    try {
        function();
    } catch (const Error& error) {
        return error.what();
    }
    // No expected message equals this text, so a missing exception shows up as a failed
    // comparison.
    return "(nothing thrown)";
}

} // namespace

// Checks the NBT tags in memory: text encoding, types, containers, copies and visitors. Nothing is
// read from or written to a stream here except the names of types.
class tst_Nbt : public QObject
{
    Q_OBJECT

private slots:
    void writesTextAsJavaDoes()
    {
        const QString text = QString::fromUtf8("My \u00e9 \ud55c \u4e16 \U0001f3f0!");
        // The castle, U+1F3F0, lies beyond 16 bits. It is written as its surrogates D83C and DFF0
        // with three bytes each, not as the four bytes of standard UTF-8.
        const std::string bytes = "My \xc3\xa9 \xed\x95\x9c \xe4\xb8\x96 \xed\xa0\xbc\xed\xbf\xb0!";
        QCOMPARE(encodeText(text), bytes);
        QCOMPARE(decodeText(bytes), text);
        // Standard UTF-8 with the four-byte form is understood as well when decoding.
        QCOMPARE(decodeText(text.toStdString()), text);
        // Surrogates that are cut off or lack their partner must not spoil the text before them;
        // what replaces them is left open.
        for (const char* damaged : {"bad \xed\xa0", "bad \xed\xa0\xed\xa0\x80", "bad \xed\xed\xa0\x80"})
            QVERIFY(decodeText(damaged).startsWith("bad "));
        QCOMPARE(decodeText({}), "");
    }

    void makesEveryType()
    {
        const std::vector<std::string> names = {"byte",       "short",  "int",  "long",     "float",     "double",
                                                "byte_array", "string", "list", "compound", "int_array", "long_array"};
        for (int type = 1; type <= 12; ++type) {
            QCOMPARE(tag::create(tag_type(type))->get_type(), tag_type(type));
            QCOMPARE(printed(tag_type(type)), names[type - 1]);
        }
        for (const int type : {-2, -1, 0, 13}) {
            QCOMPARE(messageOf<std::invalid_argument>([&] { tag::create(tag_type(type)); }), "Invalid tag type");
            QVERIFY(!is_valid_type(type));
        }
        // Type 0 is valid only if the second argument allows it; the loop above shows that it is
        // refused by default.
        QVERIFY(is_valid_type(0, true));
        QCOMPARE(printed(tag_type::End) + ' ' + printed(tag_type::Null) + ' ' + printed(tag_type(13)),
                 "end null invalid");
    }

    void listKeepsToOneType()
    {
        // A new list has no content type. The first value that is accepted sets it, and a refused
        // value changes neither the type nor the size.
        tag_list list;
        QCOMPARE(messageOf<std::invalid_argument>([&] { list.push_back(value()); }), "The value must not be null");
        QCOMPARE(list.content_type(), tag_type::Null);

        list.push_back(1);
        QCOMPARE(list.content_type(), tag_type::Int);
        QCOMPARE(messageOf<std::invalid_argument>([&] { list.push_back("text"); }),
                 "The tag type does not match the list's content type");
        QCOMPARE(list.size(), 1u);
    }

    void compoundOrdersNamesByBytes()
    {
        tag_compound compound;
        // The order is that of unsigned bytes: "B" (0x42) comes before "a" (0x61), and the first
        // byte of "é" (0xc3) comes last.
        for (const char* name : {"b", "\xc3\xa9", "B", "ab", "a"})
            compound.put(name, 1);
        std::string names;
        for (const auto& [name, value] : compound)
            names += name + ' ';
        QCOMPARE(names, "B a ab b \xc3\xa9 ");
    }

    void compoundReplacesOnlyWhenAsked()
    {
        tag_compound compound;
        QVERIFY(compound.insert("name", 1).second);

        value_initializer text = "text";
        // A refused insert must leave its argument untouched although it was passed with
        // std::move; the test goes on to use it for put().
        QVERIFY(!compound.insert("name", std::move(text)).second);
        QVERIFY(compound.has_key("name", tag_type::Int));
        QCOMPARE(text.get_type(), tag_type::String);

        // The false tells that the name existed already, not that nothing happened: put() has
        // replaced the value.
        QVERIFY(!compound.put("name", std::move(text)).second);
        QVERIFY(compound.has_key("name", tag_type::String));
        QVERIFY(!compound.has_key("name", tag_type::Int));
        // A missing name is not the same as a name with a null value.
        QVERIFY(!compound.has_key("other", tag_type::Null));
    }

    void valuesTellWhatTheyAreNot()
    {
        tag_compound inner;
        inner.put("name", "text");
        value compound(std::move(inner));
        QCOMPARE(textOf(compound.at("name")), "text");
        // A compound without the name throws std::out_of_range, while looking up a name in
        // anything but a compound throws std::bad_cast.
        QVERIFY_THROWS_EXCEPTION(std::out_of_range, compound.at("other"));
        QVERIFY_THROWS_EXCEPTION(std::bad_cast, compound.at("name").at("name"));
        QVERIFY_THROWS_EXCEPTION(std::bad_cast, textOf(compound));

        const value empty;
        QCOMPARE(empty.get_type(), tag_type::Null);
        QVERIFY_THROWS_EXCEPTION(std::bad_cast, empty.at("name"));
        QVERIFY_THROWS_EXCEPTION(std::bad_cast, textOf(empty));
    }

    void comparesByClassAndContent()
    {
        QVERIFY(value() == value());
        QVERIFY(value() != value(tag_int(0)));
        // Equal numbers in different tag classes are not equal.
        QVERIFY(value(tag_int(1)) != value(tag_long(1)));
        // Numbers compare as floating point does: the two zeros are equal, and NaN differs even
        // from itself.
        QVERIFY(tag_double(0.0) == tag_double(-0.0));
        const value nan{tag_double(std::numeric_limits<double>::quiet_NaN())};
        QVERIFY(nan != nan);

        tag_list ofInts;
        ofInts.push_back(1);
        QVERIFY(value(tag_list(ofInts)) == value(tag_list(ofInts)));
        QVERIFY(ofInts != tag_list());
    }

    void copiesAreIndependent()
    {
        tag_compound original;
        original.put("list", tag_list());
        value copy{tag_compound(original)};
        // Changes the list nested in the copy. If the copy shared it with the original, the two
        // would still be equal below.
        static_cast<tag_list*>(copy.at("list").get_tag())->push_back(1);
        QVERIFY(*copy.get_tag() != original);

        // Moves the content through the base class, so the copy ends up as an empty compound and
        // the original holds the list with one number.
        original.assign_from(std::move(*copy.get_tag()));
        QVERIFY(*copy.get_tag() == tag_compound());
        QCOMPARE(static_cast<const tag_list*>(original.at("list").get_tag())->size(), 1u);
        QVERIFY_THROWS_EXCEPTION(std::bad_cast, original.assign_from(tag_list()));
    }

    void visitorsMeetTheClass()
    {
        struct Doubler : tag_visitor
        {
            using tag_visitor::visit;
            // Overriding one overload hides the others of that name, hence the using declaration
            // above.
            void visit(tag_int& tag) override { tag.set(2 * tag); }
        } doubler;
        struct Reader : const_nbt_visitor
        {
            using const_nbt_visitor::visit;
            void visit(const tag_int& tag) override { number = tag; }
            int number = 0;
        } reader;

        tag_int number = 21;
        // Through the base class the visitor must still reach the overload for tag_int: 21 is
        // doubled to 42, which the const visitor then reads.
        tag& anyTag = number;
        anyTag.accept_visitor(doubler);
        std::as_const(anyTag).accept_visitor(reader);
        QCOMPARE(reader.number, 42);
    }
};

QTEST_GUILESS_MAIN(tst_Nbt)
#include "tst_Nbt.moc"
