// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/ReviewDialog.h"

#include <QDialogButtonBox>
#include <QFontDatabase>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QStyle>
#include <QTextBlock>
#include <QVBoxLayout>

namespace {

/// A longer line would take long to lay out.
constexpr qsizetype maxLineLength = 4000;

/// Escapes line breaks, invisible characters and those that change the direction of writing.
QString escapeInvisible(const QString& text)
{
    const QStringView emptyLetters = u"\u115f\u1160\u2800\u3164\uffa0"; // many would push the rest out of sight
    QString visible;
    // Whole code points are tested, as the two halves of a surrogate pair would tell nothing about
    // the character.
    for (const char32_t c : text.toUcs4()) {
        const bool isSeen = QChar::isPrint(c) && !QChar::isSpace(c) && !emptyLetters.contains(QChar::fromUcs4(c));
        if (c == ' ' || isSeen)
            visible += QChar::fromUcs4(c);
        else
            visible += QString("\\u%1").arg(uint(c), 4, 16, QChar('0'));
    }
    return visible;
}

QPlainTextEdit* createEntryTextEdit(const QList<ReviewDialog::Entry>& entries)
{
    auto* const textEdit = new QPlainTextEdit;
    textEdit->setReadOnly(true);
    // Breaks even inside words, so that a long text without spaces does not run out at the side.
    textEdit->setWordWrapMode(QTextOption::WrapAnywhere);
    QTextCharFormat labelFormat;
    labelFormat.setFontWeight(QFont::Bold);
    QTextCharFormat textFormat;
    textFormat.setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));

    QTextCursor cursor(textEdit->document());
    // Groups all insertions into one edit, so the document is not laid out anew after each of
    // them.
    cursor.beginEditBlock();
    QString label;
    for (const ReviewDialog::Entry& entry : entries) {
        // Entries in a row with the same label share one heading. Only the previous label is
        // compared, so a label that returns later gets a new heading.
        if (entry.label != label) {
            if (!label.isEmpty())
                cursor.insertText("\n\n");
            label = entry.label;
            cursor.insertText(label, labelFormat);
        }
        const QString text = escapeInvisible(entry.text);
        // An escaped text of 9,000 characters becomes blocks of 4,000, 4,000 and 1,000. An empty
        // text adds no block.
        for (qsizetype start = 0; start < text.size(); start += maxLineLength) {
            cursor.insertBlock();
            cursor.insertText(text.mid(start, maxLineLength), textFormat);
        }
    }
    cursor.endEditBlock();
    // The insertions pushed the cursor of the widget to the end, and the view should begin with
    // the first entry.
    textEdit->moveCursor(QTextCursor::Start);
    return textEdit;
}

} // namespace

ReviewDialog::ReviewDialog(const QString& title, const QString& question, const QList<Entry>& entries,
                           const QString& acceptText, const QString& rejectText, QWidget* parent)
    : Dialog(parent)
{
    setWindowTitle(title);
    auto* const icon = new QLabel;
    const int iconSize = style()->pixelMetric(QStyle::PM_MessageBoxIconSize);
    icon->setPixmap(style()->standardIcon(QStyle::SP_MessageBoxWarning).pixmap(iconSize));
    icon->setAlignment(Qt::AlignTop);
    auto* const label = new QLabel(question);
    // Otherwise `QLabel` would guess the format, and markup in the question could change how it
    // looks.
    label->setTextFormat(Qt::PlainText);
    label->setWordWrap(true);
    auto* const head = new QHBoxLayout;
    head->setSpacing(12);
    head->addWidget(icon);
    head->addWidget(label, 1);

    auto* const buttons = new QDialogButtonBox;
    // Push buttons in a dialog are `autoDefault`, so this one would become the default button on
    // getting the focus. Without that, rejecting remains the default.
    buttons->addButton(acceptText, QDialogButtonBox::AcceptRole)->setAutoDefault(false);
    QPushButton* const reject = buttons->addButton(rejectText, QDialogButtonBox::RejectRole);
    reject->setDefault(true);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

    auto* const layout = new QVBoxLayout(this);
    layout->addLayout(head);
    // The stretch gives the entries all the height that the dialog gains.
    layout->addWidget(createEntryTextEdit(entries), 1);
    layout->addWidget(buttons);
    resize(600, 380);
    // Set explicitly, or the first widget in the tab order, the text, would get the focus.
    reject->setFocus();
}
