// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/TarnwickFeed.h"

#include <QRegularExpression>

#include <optional>

namespace {

constexpr int maxNews = 20;

/// An HTML element. `start` and `end` are positions in the text of the page.
struct PageElement
{
    qsizetype start;
    qsizetype end;
    QString content;
};

QRegularExpression htmlTagPattern(const QString& name)
{
    return QRegularExpression("<(" + name + ")\\b[^>]*>", QRegularExpression::CaseInsensitiveOption);
}

/// Finds the next element with this tag and attribute. A single regular expression for whole elements would take
/// minutes on a page without end tags.
std::optional<PageElement> findElement(const QString& page, const QRegularExpression& tag, qsizetype from = 0,
                                       const QString& attribute = {})
{
    const QRegularExpression wanted(attribute, QRegularExpression::CaseInsensitiveOption);
    const auto nextTag = [&](qsizetype place) {
        // By default, Qt checks the encoding of the whole page at each match, which is slow. The page was decoded from
        // UTF-8, so it is valid.
        return tag.match(page, place, QRegularExpression::NormalMatch,
                         QRegularExpression::DontCheckSubjectStringMatchOption);
    };
    for (auto match = nextTag(from); match.hasMatch(); match = nextTag(match.capturedEnd())) {
        if (!wanted.match(match.captured()).hasMatch())
            continue;
        const QString ending = "</" + match.captured(1) + '>';
        const qsizetype end = page.indexOf(ending, match.capturedEnd(), Qt::CaseInsensitive);
        if (end < 0)
            break;
        return PageElement{match.capturedStart(), end + ending.size(),
                           page.sliced(match.capturedEnd(), end - match.capturedEnd())};
    }
    return std::nullopt;
}

/// Extracts the articles from the table of versions on the site.
QString extractVersionArticles(const QString& page)
{
    static const QRegularExpression time("<time\\b", QRegularExpression::CaseInsensitiveOption);
    QString articles;
    qsizetype end = 0;
    for (int count = 0; count < maxNews; ++count) {
        const auto row = findElement(page, htmlTagPattern("tr"), end, "id=\"version-[^\"]");
        if (!row)
            break;
        end = row->end;
        const auto heading = findElement(row->content, htmlTagPattern("th"));
        const auto words = heading ? findElement(row->content, htmlTagPattern("td"), heading->end) : std::nullopt;
        if (words)
            articles +=
                "<h3>" + QString(heading->content).replace(time, " · <time") + "</h3>" + words->content + "<hr>";
    }
    return articles;
}

QString extractReleaseArticles(const QString& page)
{
    QString articles;
    qsizetype end = 0;
    for (int count = 0; count < maxNews; ++count) {
        const auto article = findElement(page, htmlTagPattern("article"), end, "class=\"[^\"]*\\brelease-entry\\b");
        if (!article)
            break;
        end = article->end;
        articles += page.sliced(article->start, end - article->start) + "<hr>";
    }
    return articles;
}

QString withoutElements(const QString& page, const QString& name)
{
    const QRegularExpression tag = htmlTagPattern(name);
    QString rest;
    qsizetype end = 0;
    while (const auto element = findElement(page, tag, end)) {
        rest += page.sliced(end, element->start - end);
        end = element->end;
    }
    return rest + page.sliced(end);
}

} // namespace

QString TarnwickFeed::publicNewsArticles(const QString& html)
{
    QString articles = extractVersionArticles(html);
    if (articles.isEmpty())
        articles = extractReleaseArticles(html);
    for (const char* unwanted : {"script", "style", "form"})
        articles = withoutElements(articles, unwanted);
    return articles;
}
