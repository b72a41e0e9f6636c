// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/Markdown.h"

#include <cmark-gfm-core-extensions.h>

#include <QList>
#include <QRegularExpression>

#include <algorithm>
#include <cstdlib>
#include <memory>

namespace {

/// The parser gives each row of a table as many cells as its head has, so a few kilobytes could become a million cells.
/// For a row with thousands of cells, it needs seconds.
bool mayHaveHugeTable(const QByteArray& text)
{
    const QList<QByteArray> lines = text.split('\n');
    qsizetype columns = 0;
    for (const QByteArray& line : lines)
        columns = std::max(columns, line.count('|'));
    return columns * std::max(columns, lines.size()) > 100'000;
}

/// The library of Debian 12 copies the address and title of a definition such as "[a]: https://a.example" to each link
/// that refers to it, so 100 KB could become 600 MB.
bool mayHaveHugeLinks(const QByteArray& text)
{
    qsizetype longest = 0;
    for (qsizetype start = text.indexOf("]:"), end = 0; start >= 0; start = text.indexOf("]:", end)) {
        const qsizetype blankLine = text.indexOf("\n\n", start);
        end = blankLine < 0 ? text.size() : blankLine;
        longest = std::max(longest, end - start);
    }
    return longest * text.count(']') > 50'000'000;
}

} // namespace

QString markdownToHTML(const QString& markdown)
{
    QByteArray text = markdown.toUtf8().replace("\r\n", "\n").replace('\r', '\n');
    if (mayHaveHugeLinks(text))
        text.replace("]:", "]\\:"); // defines nothing
    // Soft line breaks become spaces, as the text was wrapped for another width than the view's.
    constexpr int options = CMARK_OPT_UNSAFE | CMARK_OPT_NOBREAKS;
    const std::unique_ptr<cmark_parser, decltype(&cmark_parser_free)> parser(cmark_parser_new(options),
                                                                             &cmark_parser_free);
    cmark_gfm_core_extensions_ensure_registered();
    const auto enable = [&](const char* extension) {
        cmark_parser_attach_syntax_extension(parser.get(), cmark_find_syntax_extension(extension));
    };
    enable("strikethrough");
    static const QRegularExpression longWord("(?<!\\S)\\S{4000}"); // it would take seconds to find addresses there
    if (!markdown.contains(longWord))
        enable("autolink");
    if (!mayHaveHugeTable(text))
        enable("table");

    cmark_parser_feed(parser.get(), text.constData(), size_t(text.size()));
    const std::unique_ptr<cmark_node, decltype(&cmark_node_free)> document(cmark_parser_finish(parser.get()),
                                                                           &cmark_node_free);
    const std::unique_ptr<char, decltype(&std::free)> html(cmark_render_html(document.get(), options, nullptr),
                                                           &std::free);
    return QString::fromUtf8(html.get());
}
