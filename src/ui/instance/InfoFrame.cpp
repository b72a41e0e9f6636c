// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/InfoFrame.h"
#include "ui_InfoFrame.h"

#include "core/DesktopServices.h"
#include "resources/Mod.h"
#include "resources/ResourcePack.h"
#include "resources/TexturePack.h"
#include "ui/common/Dialog.h"
#include "ui/common/LabelLinks.h"
#include "ui/common/TextBrowser.h"

#include <QDialogButtonBox>
#include <QRegularExpression>
#include <QScrollBar>
#include <QTextCursor>
#include <QTextDocument>

namespace {

// Turns the details of a mod or pack into HTML and shows them in labels. The `updateWith`
// functions build the texts, and each text goes through a setter to `setLine`, which hides empty
// labels and then decides whether the whole frame is visible. Plain text is escaped first and gets
// its colour codes converted afterwards, as the other order would escape the new tags. A
// description or licence that is too long is shown in part, while its whole text is kept for a
// window that a click on the label's link opens.
constexpr QSize infoImageSize(128, 64);
constexpr int maxShownLength = 290;
constexpr int maxMarkupLength = 20'000; ///< the shown part is within this length; reading more only takes time
constexpr int maxOpenTags = 100;        ///< layout time grows faster than the number of open tags
const QString linkToFullText = R"(<a href="#mod_desc">...</a>)";

QString linked(const QString& address, const QString& html)
{
    // `html` is inserted as it is, so callers escape it. The address is escaped here, as a quote
    // in it would end the attribute.
    return QString(R"(<a href="%1">%2</a>)").arg(address.toHtmlEscaped(), html);
}

QString rendered(const QString& plainText)
{
    return InfoFrame::renderColorCodes(plainText.toHtmlEscaped());
}

QString linkedNameOf(const Resource& resource)
{
    const QString name = rendered(resource.name());
    return resource.homepage().isEmpty() ? name : linked(resource.homepage(), name);
}

QString nameLineOf(const Mod& mod)
{
    QString line = mod.name().isEmpty() ? mod.internalId().toHtmlEscaped() : rendered(mod.name());
    // An invalid URL is encoded as an empty array, and the name then gets no link. The encoded
    // form is pure ASCII, so Latin-1 converts it without loss.
    if (const QByteArray homepage = QUrl(mod.homepage()).toEncoded(QUrl::FullyEncoded); !homepage.isEmpty())
        line = linked(QString::fromLatin1(homepage), line);
    if (!mod.authors().isEmpty())
        line += " by " + mod.authors().join(", ").toHtmlEscaped();
    return line;
}

QString licensesOf(const Mod& mod)
{
    QStringList lines;
    for (const LicenseEntry& license : mod.licenses()) {
        // The address stands in for a missing name. An entry without name, address and description
        // leaves an empty line, which is dropped below.
        const QString title = license.name.isEmpty() ? license.url : license.name;
        QString line = license.url.isEmpty() ? title.toHtmlEscaped() : linked(license.url, title.toHtmlEscaped());
        if (!license.description.isEmpty() && license.description != license.name)
            line += ' ' + license.description.toHtmlEscaped();
        if (!line.isEmpty())
            lines.append(line);
    }
    return lines.join('\n');
}

/// Removes empty lines.
QString removeEmptyLines(const QString& html)
{
    // "a\n\n\nb" becomes "a\nb". Breaks at either end are already gone through `trimmed`.
    static const QRegularExpression lineBreaks("\n+");
    return html.trimmed().replace(lineBreaks, "\n");
}

QString withLineBreaks(QString html)
{
    return html.replace('\n', "<br>");
}

/// Returns the first `length` characters, or fewer where that would cut a tag or an escaped character.
QString truncateHtml(const QString& html, qsizetype length)
{
    // Looks for the last opening character before the cut, and moves the cut there if its partner
    // lies behind it. With "a &amp;amp; b" and a length of 4, "&" is at 2 and the first ";" at 6,
    // so "a " remains. An opening character without a partner does not move the cut.
    for (const auto& [first, last] : {std::pair('<', '>'), std::pair('&', ';')}) {
        const qsizetype start = html.lastIndexOf(first, length - 1);
        if (start >= 0 && html.indexOf(last, start) >= length)
            length = start;
    }
    return html.first(length);
}

void showLinksAsToolTips(QLabel* label)
{
    QObject::connect(label, &QLabel::linkHovered, label, [label](const QString& link) {
        const QUrl url(link);
        // Links inside the frame, such as "#mod_desc", have no scheme and leave the tool tip as it
        // is.
        if (url.isValid() && (url.scheme() == "http" || url.scheme() == "https"))
            label->setToolTip(url.toDisplayString()); // a URL never looks like HTML
    });
}

} // namespace

InfoFrame::InfoFrame(QWidget* parent) : QFrame(parent), m_ui(std::make_unique<Ui::InfoFrame>())
{
    m_ui->setupUi(this);
    for (QLabel* label : {m_ui->nameLabel, m_ui->descriptionLabel, m_ui->licenseLabel, m_ui->issueTrackerLabel}) {
        showLinksAsToolTips(label);
        label->hide();
    }
    setImage();
    updateHiddenState();
    for (QLabel* label : {m_ui->nameLabel, m_ui->issueTrackerLabel})
        enableLinks(label);
    // A text is only stored while its label is shortened. Any link of that label then opens the
    // whole text, and otherwise the link itself is opened. The handlers read the members at the
    // time of the click, so they use the text of the current row.
    const auto openLinkOrText = [this](const QString& fullText, const QString& link) {
        if (fullText.isEmpty())
            DesktopServices::openLink(QUrl(link));
        else
            openFullText(fullText);
    };
    connect(m_ui->descriptionLabel, &QLabel::linkActivated, this,
            [this, openLinkOrText](const QString& link) { openLinkOrText(m_fullDescription, link); });
    connect(m_ui->licenseLabel, &QLabel::linkActivated, this,
            [this, openLinkOrText](const QString& link) { openLinkOrText(m_fullLicense, link); });
}

InfoFrame::~InfoFrame() = default;

// The update functions and `clear` all call this first, so a new row starts at the top even if the
// last one was scrolled down.
void InfoFrame::setName(const QString& html)
{
    resetScroll();
    setLine(m_ui->nameLabel, html);
}

void InfoFrame::setDescription(const QString& html)
{
    // Cleared before the early return below, or a short description would still open the previous
    // row's text.
    m_fullDescription.clear();
    QTextDocument text;
    text.setUndoRedoEnabled(false);
    // `toHtml` writes the document's font into its result, so it has to match the label's.
    text.setDefaultFont(m_ui->descriptionLabel->font());
    const QString whole = withLineBreaks(removeEmptyLines(html));
    // The cut can leave tags open, which `setHtml` tolerates.
    const QString start = whole.size() > maxMarkupLength ? truncateHtml(whole, maxMarkupLength) : whole;
    text.setHtml(start);
    // Counts characters as displayed, without markup. The second condition catches a text that is
    // mostly markup: its first 20,000 characters may display few, yet the rest is missing.
    if (text.characterCount() <= maxShownLength && start.size() == whole.size()) {
        setLine(m_ui->descriptionLabel, whole);
        return;
    }
    m_fullDescription = html;
    QTextCursor cursor(&text);
    // The count includes the final paragraph separator, so the last valid position is one less. Of
    // 1,000 characters, the first 290 stay. If a cut markup displays only 50, nothing is removed
    // and the link is added at the end.
    cursor.setPosition(std::min(maxShownLength, text.characterCount() - 1));
    cursor.movePosition(QTextCursor::End, QTextCursor::KeepAnchor);
    cursor.removeSelectedText();
    cursor.insertHtml(linkToFullText);
    setLine(m_ui->descriptionLabel, text.toHtml());
}

void InfoFrame::setLicense(const QString& html)
{
    const QString text = removeEmptyLines(html);
    // Unlike the description, this counts the markup as well.
    const bool isCut = text.size() > maxShownLength;
    m_fullLicense = isCut ? html : QString();
    // Three characters are left for the "..." of the link. Line breaks are converted after the
    // cut, so no "<br>" counts towards the length.
    setLine(m_ui->licenseLabel, withLineBreaks(isCut ? truncateHtml(text, maxShownLength - 3) + linkToFullText : text));
}

void InfoFrame::setIssueTracker(const QString& html)
{
    setLine(m_ui->issueTrackerLabel, html);
}

void InfoFrame::setImage(const QPixmap& image)
{
    m_ui->iconLabel->setPixmap(image);
    m_ui->iconLabel->setHidden(image.isNull());
}

void InfoFrame::clear()
{
    setName();
    setDescription();
    setImage();
    setLicense();
    setIssueTracker();
}

// Resets the tool tip too, as it may hold the address of a link in the previous text.
void InfoFrame::setLine(QLabel* label, const QString& html)
{
    label->setText(html);
    label->setToolTip({});
    label->setHidden(html.isEmpty());
    updateHiddenState();
}

void InfoFrame::resetScroll()
{
    m_ui->scrollArea->horizontalScrollBar()->setValue(0);
    m_ui->scrollArea->verticalScrollBar()->setValue(0);
}

void InfoFrame::updateHiddenState()
{
    // `isHidden` tells whether the label itself was hidden. `isVisible` would also be false while
    // the frame is hidden, and the frame could then never appear again.
    const bool hasDetails =
        !m_ui->descriptionLabel->isHidden() || !m_ui->licenseLabel->isHidden() || !m_ui->issueTrackerLabel->isHidden();
    if (hasDetails) // keeps this height for all rows, or the list above would jump
        setMinimumHeight(maximumHeight());
    // The picture does not count: without any text, the frame stays hidden.
    setHidden(!hasDetails && m_ui->nameLabel->isHidden());
}

/// Shows a whole text. All texts share one window.
void InfoFrame::openFullText(const QString& html)
{
    // The dialog deletes itself when closed, which sets this `QPointer` to null, so the next call
    // builds a new one. While it is open, only its text is replaced.
    if (!m_currentBox) {
        m_currentBox = new Dialog(this);
        m_currentBox->setAttribute(Qt::WA_DeleteOnClose);
        m_currentBox->resize(600, 400);
        auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok);
        connect(buttons, &QDialogButtonBox::accepted, m_currentBox, &QDialog::accept);
        auto* layout = new QVBoxLayout(m_currentBox);
        layout->addWidget(new TextBrowser);
        layout->addWidget(buttons);
    }
    // The stored texts still have their plain line breaks, as they were saved before the
    // conversion.
    m_currentBox->findChild<TextBrowser*>()->setHtml(withLineBreaks(html));
    m_currentBox->show();
    m_currentBox->raise();
}

void InfoFrame::updateWithMod(const Mod& mod)
{
    // Clears every line, so nothing of the previous row remains for a folder.
    if (mod.type() == ResourceType::FOLDER) {
        clear();
        return;
    }
    setName(nameLineOf(mod));
    // `rendered` returns "<html></html>" for an empty text, which is not empty and would keep the
    // label visible.
    setDescription(mod.description().isEmpty() ? QString() : rendered(mod.description()));
    setImage(mod.icon(infoImageSize, Qt::KeepAspectRatio));
    const QString licenses = licensesOf(mod);
    // The prefix is only added to an existing licence, so that a mod without one hides the line.
    setLicense(licenses.isEmpty() ? QString() : tr("License: %1").arg(licenses));
    const QString tracker = mod.issueTracker();
    setIssueTracker(tracker.isEmpty() ? QString()
                                      : tr("Report issues to: ") + linked(tracker, tracker.toHtmlEscaped()));
}

void InfoFrame::updateWithResource(const Resource& resource)
{
    setName(linkedNameOf(resource));
    setImage();
}

void InfoFrame::updateWithResourcePack(const ResourcePack& pack)
{
    setName(linkedNameOf(pack));
    setDescription(renderColorCodes(pack.description())); // the description is safe HTML
    setImage(pack.image(infoImageSize, Qt::KeepAspectRatio));
}

void InfoFrame::updateWithTexturePack(const TexturePack& pack)
{
    setName(linkedNameOf(pack));
    // This description is plain text, so it is escaped, unlike that of a resource pack.
    setDescription(rendered(pack.description()));
    setImage(pack.image(infoImageSize, Qt::KeepAspectRatio));
}

void InfoFrame::updateWithDataPack(const DataPack& pack)
{
    setName(rendered(pack.name()));
    setDescription(renderColorCodes(pack.description())); // the description is safe HTML
    setImage(pack.image(infoImageSize, Qt::KeepAspectRatio));
}

// Reads the text once and keeps a stack of open tags, which are closed in reverse order to stay
// properly nested. "§cHi§r!" becomes a red span around "Hi", followed by a plain "!". A colour
// does not end earlier styles: in "§lA§cB", the "B" is bold and red.
QString InfoFrame::renderColorCodes(const QString& text)
{
    // White and yellow are darker than in the game, as the ground is white here.
    static const QHash<QChar, QString> colors = {
        {'0', "#000000"}, {'1', "#0000AA"}, {'2', "#00AA00"}, {'3', "#00AAAA"}, {'4', "#AA0000"}, {'5', "#AA00AA"},
        {'6', "#FFAA00"}, {'7', "#AAAAAA"}, {'8', "#555555"}, {'9', "#5555FF"}, {'a', "#55FF55"}, {'b', "#55FFFF"},
        {'c', "#FF5555"}, {'d', "#FF55FF"}, {'e', "#7A7A00"}, {'f', "#000000"},
    };
    static const QHash<QChar, QString> styles = {{'l', "b"}, {'m', "s"}, {'n', "u"}, {'o', "i"}};
    constexpr QChar mark(u'§');

    QString html = "<html>";
    QStringList openTags;
    const auto closeTags = [&] {
        while (!openTags.isEmpty())
            html += "</" + openTags.takeLast() + '>';
    };
    for (qsizetype i = 0; i < text.size(); ++i) {
        // A mark at the very end has no code after it and is kept as text.
        if (text[i] != mark || i + 1 == text.size()) {
            html += text[i];
            continue;
        }
        // Closing the tags also ends their colours and styles, so text after the limit starts
        // plain. This bounds the nesting for a text made of thousands of codes.
        if (openTags.size() == maxOpenTags)
            closeTags();
        // Steps over the code, so that it is not copied as text in the next round.
        const QChar code = text[++i];
        if (const QString color = colors.value(code); !color.isEmpty()) {
            html += QString(R"(<span style="color: %1;">)").arg(color);
            openTags.append("span");
        } else if (const QString tag = styles.value(code); !tag.isEmpty()) {
            html += '<' + tag + '>';
            openTags.append(tag);
        } else if (code == 'r') {
            closeTags();
        } else {
            // Unknown codes stay readable: "§z" is shown as it is.
            html += mark;
            html += code;
        }
    }
    // Closes what the text left open, before the outer tag ends.
    closeTags();
    return withLineBreaks(html + "</html>");
}
