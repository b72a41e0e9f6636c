// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/Markdown.h"

#include <cmark.h>

#include <cstdlib>
#include <memory>

QString markdownToHTML(const QString& markdown)
{
    const QByteArray text = markdown.toUtf8();
    // Soft line breaks become spaces, as the text was wrapped for another width than the view's.
    const std::unique_ptr<char, decltype(&std::free)> html(
        cmark_markdown_to_html(text.constData(), size_t(text.size()), CMARK_OPT_UNSAFE | CMARK_OPT_NOBREAKS),
        &std::free);
    return QString::fromUtf8(html.get());
}
