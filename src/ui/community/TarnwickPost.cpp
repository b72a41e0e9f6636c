// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/TarnwickPost.h"

#include "ui/common/PlainToolTips.h"
#include "ui/community/TarnwickAppearance.h"
#include "ui/community/TarnwickPostPhoto.h"
#include "ui/community/TarnwickSite.h"

#include <QFocusEvent>
#include <QLabel>
#include <QTextBoundaryFinder>
#include <QTextDocument>
#include <QTextOption>
#include <QVBoxLayout>

/// A label that wraps its text to any width. Breaks words that are longer than a line, such as addresses.
class TarnwickPost::WrappedLabel : public QLabel
{
public:
    explicit WrappedLabel(QWidget* parent) : QLabel(parent)
    {
        // Ignores the width of the text, so a long line cannot make the post wider.
        setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
        setWordWrap(true); // also makes the height depend on the width
        setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
    }

    // Measures twice. The result of the first call is dropped, as it may still count lines in the
    // old wrap mode. The second call measures with the new one.
    int heightForWidth(int width) const override
    {
        QLabel::heightForWidth(width);                      // creates the document of the text
        if (auto* document = findChild<QTextDocument*>()) { // exists, as the text can be selected
            QTextOption option = document->defaultTextOption();
            if (option.wrapMode() != QTextOption::WrapAtWordBoundaryOrAnywhere) {
                option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
                document->setDefaultTextOption(option);
            }
        }
        return QLabel::heightForWidth(width);
    }

protected:
    void resizeEvent(QResizeEvent* event) override
    {
        QLabel::resizeEvent(event);
        heightForWidth(width()); // sets the wrap mode again if QLabel has reset it
    }
};

/// A label that selects its link when it gets the focus, so that Enter opens the link. In other labels, players have to
/// press Tab once more first.
class TarnwickPost::LinkLabel : public WrappedLabel
{
public:
    explicit LinkLabel(QWidget* parent) : WrappedLabel(parent)
    {
        setTextFormat(Qt::RichText);
        setTextInteractionFlags(Qt::LinksAccessibleByMouse | Qt::LinksAccessibleByKeyboard);
        setFocusPolicy(Qt::StrongFocus);
    }

    void setLink(const QString& link)
    {
        // `setText` drops the selection. Without this, a player who uses the keyboard would have
        // to select the link again each time `updateLinks` replaces the text.
        const bool isSelected = hasSelectedText();
        setText(link);
        if (isSelected)
            selectLink();
    }

protected:
    void focusInEvent(QFocusEvent* event) override
    {
        QLabel::focusInEvent(event);
        if (event->reason() != Qt::MouseFocusReason)
            selectLink();
    }

private:
    void selectLink()
    {
        setSelection(0, 0); // makes the label parse its text, otherwise the next call finds no link
        // QLabel moves the selection to the next link in its text here. If the text had no link,
        // the focus would leave for the next widget instead.
        focusNextPrevChild(true);
    }
};

// The order matters: `createDetails` lays out `m_photo` only if it exists by then, and `setOpen`
// needs `m_heading`, `m_details` and `m_link`.
TarnwickPost::TarnwickPost(const QString& kind, const QJsonObject& entry, bool french, QWidget* parent)
    : QWidget(parent)
    , Bilingual(french)
    , m_id(entry["id"].toString())
    , m_author(shorten(entry["author_name"].toString()))
{
    setObjectName("communityPost");
    const bool hasFace = kind != "bulletin";
    auto* header = new QHBoxLayout;
    header->setSpacing(10);
    if (hasFace)
        header->addWidget(m_face = createFace(), 0, Qt::AlignTop);
    header->addWidget(m_heading = createHeading(shorten(entry["title"].toString())), 1);

    if (kind == "article" && entry["has_photo"].toBool())
        m_photo = new TarnwickPostPhoto(this);
    // 42 is the width of the face, 32, plus the header's spacing of 10, so the details line up
    // with the heading. Bulletins have no face and no indent.
    m_details = createDetails(shorten(entry["body"].toString()), hasFace ? 42 : 0);

    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(10);
    layout->addLayout(header);
    layout->addWidget(m_details);
    // Also fills the heading and the link, which have no text until now.
    setOpen(false);
}

QString TarnwickPost::shorten(const QString& text)
{
    // Counts UTF-16 units. A text of 10000 stays as it is; one of 10001 becomes its first 10000
    // plus the ellipsis.
    constexpr int maxLength = 10000;
    return text.size() > maxLength ? text.left(maxLength) + "…" : text;
}

QLabel* TarnwickPost::createFace()
{
    QTextBoundaryFinder letters(QTextBoundaryFinder::Grapheme, m_author);
    // The first letter can take several UTF-16 units, such as an e followed by a combining accent.
    // For an empty name the finder returns -1, and `left(-1)` gives the whole text, which is
    // empty.
    auto* face = new QLabel(m_author.left(letters.toNextBoundary()).toUpper(), this);
    face->setObjectName("playerFace");
    face->setTextFormat(Qt::PlainText);
    face->setFixedSize(32, 32);
    face->setAlignment(Qt::AlignCenter);
    face->setToolTip(PlainToolTips::toolTip(m_author));
    face->setAccessibleName(text("Visage de ", "Face of ") + m_author);
    return face;
}

TarnwickPost::LinkLabel* TarnwickPost::createHeading(const QString& title)
{
    auto* heading = new LinkLabel(this);
    heading->setObjectName("postTitle");
    heading->setStyleSheet("font-size:14px; font-weight:600;");
    heading->setCursor(Qt::PointingHandCursor);
    const QString words = title.isEmpty() ? m_author : title;
    // Kept apart from the label's text, as `updateLinks` builds that again with another arrow or
    // colour.
    heading->setProperty("heading", words);
    heading->setAccessibleName(words);
    // The post does not open itself here. Whoever receives `toggled` has to call `setOpen`.
    connect(heading, &QLabel::linkActivated, this, &TarnwickPost::toggled);
    return heading;
}

QWidget* TarnwickPost::createDetails(const QString& body, int indent)
{
    auto* details = new QWidget(this);
    details->setObjectName("postDetails");
    const auto addText = [details](const QString& name, const QString& content) {
        auto* label = new WrappedLabel(details);
        label->setObjectName(name);
        // Shows markup in names and posts as it was typed instead of rendering it.
        label->setTextFormat(Qt::PlainText);
        label->setText(content);
        return label;
    };
    QLabel* author = addText("postAuthor", m_author);
    QLabel* words = addText("postBody", body);

    auto* layout = new QVBoxLayout(details);
    layout->setContentsMargins(indent, 0, 0, 0);
    layout->setSpacing(10);
    layout->addWidget(author);
    if (m_photo) {
        m_photo->setAccessibleName(text("Image de la publication", "Post image"));
        layout->addWidget(m_photo);
    }
    layout->addWidget(words);
    // The layout makes the link a child of the details, so both are hidden together.
    layout->addWidget(m_link = createLink());
    return details;
}

TarnwickPost::LinkLabel* TarnwickPost::createLink()
{
    auto* link = new LinkLabel(this);
    connect(link, &QLabel::linkActivated, this,
            [this] { emit linkRequested(TarnwickSite::url("/communaute/" + m_id)); });
    return link;
}

// To chain posts, pass the `lastTabStop` of the one before. A closed post hides `m_link`, but Tab
// skips hidden widgets, so the order holds in both states.
void TarnwickPost::setTabOrderAfter(QWidget* previous)
{
    setTabOrder(previous, m_heading);
    setTabOrder(m_heading, m_link);
}

QWidget* TarnwickPost::lastTabStop() const
{
    return m_link;
}

void TarnwickPost::setOpen(bool open)
{
    m_isOpen = open;
    m_details->setVisible(open);
    updateLinks();
}

void TarnwickPost::updateLinks()
{
    const QString link =
        TarnwickAppearance::resolveStyleSheet("<a style='color:@text;text-decoration:none' href='toggle'>%1 %2</a>");
    // One `arg` call fills both places at once, so a title that contains %1 or %2 stays as
    // written. The title is escaped, as the label reads HTML.
    m_heading->setLink(link.arg(m_isOpen ? "⌄" : "›", m_heading->property("heading").toString().toHtmlEscaped()));
    m_link->setLink(TarnwickAppearance::resolveStyleSheet("<a style='color:@link;' href='site'>") +
                    text("Lire sur le site →", "Read on the website →") + "</a>");
}
