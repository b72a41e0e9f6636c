// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/Version.h"

#include <algorithm>

// Orders versions by cutting their text into sections of digits and of other characters, and
// comparing these in pairs from the left. The constructor parses once; `operator<=>` then only
// walks both lists until a pair differs. "1.0 beta" becomes 1, ".", an empty number for the zero,
// and the pre-release " beta". "1.0" has nothing in that last place, and a pre-release sorts below
// a missing section, so the beta is the older one.
Version::Version(const QString& text) : m_text(text)
{
    parse();
}

void Version::parse()
{
    using enum Section::Kind;

    qsizetype end = 0;
    while (end < m_text.size() && m_text[end] != '+') {
        const qsizetype start = end++;
        const QChar first = m_text[start];

        Section section{Text, {}};
        if (first.isDigit())
            section.kind = Number;
        else if ((first == '-' || first == ' ') && end < m_text.size() && !m_text[end].isDigit())
            section.kind = PreRelease;

        const auto belongs = [kind = section.kind](QChar c) {
            if (kind == Number)
                return c.isDigit();
            return !c.isDigit() && c != '+' && (c != '-' || kind == PreRelease);
        };
        while (end < m_text.size() && belongs(m_text[end]))
            ++end;

        qsizetype textStart = start;
        // "007" is kept as "7", and zero as an empty text, which is shorter than every other
        // number.
        while (section.kind == Number && textStart < end && m_text[textStart] == '0')
            ++textStart;
        section.text = m_text.mid(textStart, end - textStart);
        m_sections += section;
    }
}

std::strong_ordering Version::Section::operator<=>(const Section& other) const
{
    using enum Kind;

    // Without leading zeros, the longer number is the larger one, so nothing has to be converted
    // and nothing can overflow: "10" beats "9" by its length.
    if (kind == Number && other.kind == Number && text.size() != other.text.size())
        return text.size() <=> other.text.size();
    if (kind == other.kind)
        return text.compare(other.text) <=> 0;

    // A pre-release comes before everything, a missing section before the rest.
    for (const Kind lowest : {PreRelease, Empty}) {
        if (kind == lowest)
            return std::strong_ordering::less;
        if (other.kind == lowest)
            return std::strong_ordering::greater;
    }

    // A text comes either before or after all numbers except zero. Otherwise the order would be cyclic.
    if (kind == Text)
        return 0 <=> (other <=> *this);
    // Here `other` is a text, which holds at least one character, so `front` is valid. The number
    // 5 comes after "." but before "a".
    return text.isEmpty() || other.text.front() > '9' ? std::strong_ordering::less : std::strong_ordering::greater;
}

std::weak_ordering Version::operator<=>(const Version& other) const
{
    const qsizetype count = std::max(m_sections.size(), other.m_sections.size());
    for (qsizetype i = 0; i < count; ++i) {
        // Past the end of the shorter list, `value` returns a default section, whose kind is
        // `Empty`.
        const auto order = m_sections.value(i) <=> other.m_sections.value(i);
        if (order != 0)
            return order;
    }
    return std::weak_ordering::equivalent;
}
