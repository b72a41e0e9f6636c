// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/TextBrowser.h"

#include "core/DesktopServices.h"
#include "ui/common/VariableSizedImageObject.h"

#include <QAbstractTextDocumentLayout>
#include <QRegularExpression>
#include <QTextTable>

namespace {

/// Qt gives each row of a table as many cells as the widest one has. A million cells take seconds to create, and 40,000
/// as long to lay out.
constexpr qint64 maxCellsCreated = 1'000'000;
constexpr qint64 maxCellsLaidOut = 40'000;

/// Counts each cell as often as Qt lays it out: twice as often for each table around it.
qint64 countCells(const QTextFrame* frame)
{
    qint64 count = 0;
    for (const QTextFrame* child : frame->childFrames())
        count += countCells(child);
    if (const auto* table = qobject_cast<const QTextTable*>(frame))
        count = 2 * count + qint64(table->rows()) * table->columns();
    return std::min(count, maxCellsLaidOut + 1); // otherwise the count could overflow for deeply nested tables
}

/// Decodes references such as "&#116;", as Qt accepts them even in the names of tags.
QString decodeCharReferences(const QString& html)
{
    static const QRegularExpression code("&#(x?)([0-9a-f]+);", QRegularExpression::CaseInsensitiveOption);
    QString result;
    qsizetype end = 0;
    for (const QRegularExpressionMatch& match : code.globalMatch(html)) {
        const uint letter = match.captured(2).toUInt(nullptr, match.capturedLength(1) > 0 ? 16 : 10);
        result += QStringView(html).sliced(end, match.capturedStart() - end);
        result += letter <= 'z' ? QChar(letter) : QChar::Null;
        end = match.capturedEnd();
    }
    return result += QStringView(html).sliced(end);
}

/// An upper bound for the cells of all tables, as if all cells were in each row.
qint64 estimateMaxCells(const QString& html)
{
    static const QRegularExpression part("<t(?:([dh])|r|able)|colspan[^\\d<]*(\\d+)",
                                         QRegularExpression::CaseInsensitiveOption);
    constexpr int maxSpan = 20480; // Qt's own limit
    qint64 rows = 1;
    qint64 columns = 0;
    for (const QRegularExpressionMatch& match : part.globalMatch(decodeCharReferences(html))) {
        if (match.capturedLength(2) > 0)
            columns += std::min(match.captured(2).toInt(), maxSpan);
        else
            ++(match.capturedLength(1) > 0 ? columns : rows);
    }
    return rows * columns;
}

/// The time to parse a text grows with the square of its nesting depth. One line of Markdown can nest a thousand lists.
constexpr int maxNestingDepth = 500;

int tagNestingDepth(const QString& html)
{
    // Ignores tags that need no end tag.
    static const QRegularExpression tag("<(/?)(?!(br|hr|img|li|p|t[dhr])\\b)[a-z]",
                                        QRegularExpression::CaseInsensitiveOption);
    int open = 0;
    int depth = 0;
    for (const QRegularExpressionMatch& match : tag.globalMatch(html)) {
        open = std::max(0, open + (match.capturedLength(1) > 0 ? -1 : 1));
        depth = std::max(depth, open);
    }
    return depth;
}

/// Escapes each "<" that begins no tag. Unlike browsers, Qt would leave out the text after "Made with <3".
QString escapeStrayLessSigns(QString html)
{
    static const QRegularExpression noTag("<(?![a-z/!?])", QRegularExpression::CaseInsensitiveOption);
    return html.replace(noTag, "&lt;");
}

/// Qt only reads the size of an image if it is a plain number. Percentages become the negative numbers that
/// `VariableSizedImageObject` expects.
QString plainImageSizes(QString html)
{
    const auto length = [](const char* attribute, const char* unit) {
        // "\G" continues in the same tag after a match.
        const QString pattern = R"((?:<img\b|\G(?!^))[^<>]*?\s(?:%1)\s*+=\s*+["']?\K([\d.]++)%2)";
        return QRegularExpression(pattern.arg(attribute, unit), QRegularExpression::CaseInsensitiveOption);
    };
    static const QRegularExpression pixels = length("width|height", "px");
    static const QRegularExpression percentage = length("width", "%");
    return html.replace(pixels, "\\1").replace(percentage, "-\\1e2");
}

QString stripTags(QString html)
{
    static const QRegularExpression tag("<[^<>]*>?");
    return html.remove(tag);
}

/// The time to wrap a word grows with the square of its length, unless it may break anywhere.
constexpr int maxWordLength = 10000;

bool hasLongWord(const QString& html)
{
    int length = 0;
    for (const QChar letter : stripTags(html)) {
        length = letter.isSpace() && letter != QChar::Nbsp ? 0 : length + 1;
        if (length > maxWordLength)
            return true;
    }
    return false;
}

void updateWordWrap(const QString& text, QTextEdit& view)
{
    const auto mode = hasLongWord(text) ? QTextOption::WrapAnywhere : QTextOption::WrapAtWordBoundaryOrAnywhere;
    if (mode == view.wordWrapMode())
        return;
    view.clear(); // otherwise the old text would be wrapped again
    view.setWordWrapMode(mode);
}

void showHtml(QTextEdit& view, const QString& text)
{
    const QString valid = QString::fromUtf8(text.toUtf8()); // no regex matches invalid UTF-16
    const QString html = plainImageSizes(escapeStrayLessSigns(valid));
    updateWordWrap(html, view);
    const qint64 cells = estimateMaxCells(html);
    if (tagNestingDepth(html) > maxNestingDepth || cells > maxCellsCreated) {
        view.setHtml(stripTags(html));
        return;
    }
    if (cells > 0) {
        QTextDocument withoutLayout(&view);
        withoutLayout.setHtml(html);
        if (countCells(withoutLayout.rootFrame()) > maxCellsLaidOut) {
            view.setPlainText(withoutLayout.toPlainText());
            return;
        }
    }
    view.setHtml(html);
}

/// Formatted text takes a hundred times its length in memory.
constexpr qsizetype maxHtmlLength = 8 * 1024 * 1024;

void showHtmlOrPlainText(QTextEdit& view, const QString& text)
{
    if (text.size() <= maxHtmlLength && Qt::mightBeRichText(text)) {
        showHtml(view, text);
    } else {
        updateWordWrap(text, view);
        view.setPlainText(text);
    }
}

/// An empty resource. With none, the document would read local files that the text names as images or style sheets.
QVariant emptyDocumentResource()
{
    return QByteArray("");
}

} // namespace

TextBrowser::TextBrowser(QWidget* parent) : QTextBrowser(parent), m_images(new VariableSizedImageObject(this))
{
    document()->documentLayout()->registerHandler(QTextFormat::ImageObject, m_images);
    // Qt does not know "del", and leaves no room around the cells of a table.
    document()->setDefaultStyleSheet("del { text-decoration: line-through }"
                                     "th, td { padding: 2px 6px }"
                                     "table { margin-top: 6px; margin-bottom: 12px }");
    QTextBrowser::setOpenLinks(false);
    // Queued, as the view may be deleted while the player is asked about the link.
    connect(this, &QTextBrowser::anchorClicked, this, &TextBrowser::openLink, Qt::QueuedConnection);
}

void TextBrowser::setMetaEntry(const QString& base)
{
    m_images->setMetaEntry(base);
}

void TextBrowser::setText(const QString& text)
{
    flush();
    showHtmlOrPlainText(*this, text);
}

void TextBrowser::setHtml(const QString& text)
{
    flush();
    showHtml(*this, text);
}

void TextBrowser::flush()
{
    m_images->flush();
}

QVariant TextBrowser::loadResource(int, const QUrl&)
{
    return emptyDocumentResource();
}

void TextBrowser::openLink(const QUrl& link)
{
    if (m_linkHandler && m_linkHandler(link))
        return;
    if (link.toString(QUrl::RemoveFragment).isEmpty())
        scrollToAnchor(link.fragment());
    else
        DesktopServices::openLink(link);
}

TextEditor::TextEditor(QWidget* parent) : QTextEdit(parent)
{
    setAcceptRichText(false);
}

QVariant TextEditor::loadResource(int, const QUrl&)
{
    return emptyDocumentResource();
}

void TextEditor::setText(const QString& text)
{
    showHtmlOrPlainText(*this, text);
}
