// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/ProjectHead.h"

#include "ui/common/Markdown.h"

#include <QCoreApplication>

namespace {

// Builds the HTML for the head of a project and picks the form of its body. `title` puts the parts
// together in order: name, authors, archive notice, donations and external links. The parts after
// the authors need the extra data, so the head is shorter until that is loaded. Each fixed text
// goes through `translated`, which tries the caller's context first.
struct Head
{
    /// Where `lupdate` finds the texts. Existing translations have them under the name of each page.
    Q_DECLARE_TR_FUNCTIONS(ResourceDownload::ResourcePage)

public:
    QString title(const ModPlatform::IndexedPack& pack) const;
    QString externalLinks(const ModPlatform::ExtraPackData& data) const;
    QString translated(const char* text) const;

    // Not copied, so the string must outlive this object.
    const char* context;
};

/// Escapes spaces, too, as some texts don't quote the value of `href`.
QString escapedAddress(const QString& address)
{
    // The order matters: `simplified` trims and merges white space before the spaces are encoded,
    // and HTML escaping comes last. "a  b&c" becomes "a%20b&amp;c".
    return address.simplified().replace(' ', "%20").toHtmlEscaped();
}

QString linkedName(const QString& name, const QString& address)
{
    if (address.isEmpty())
        return name.toHtmlEscaped();
    // Both values go into one call of `arg`. With two calls, a sequence such as "%1F" in the
    // address could be taken for a placeholder.
    return QString("<a href=\"%1\">%2</a>").arg(escapedAddress(address), name.toHtmlEscaped());
}

QString Head::translated(const char* text) const
{
    // Qt returns the source text when it finds no translation, so an unchanged text means that the
    // page's context has none, and the shared context is tried.
    const QString own = QCoreApplication::translate(context, text);
    return own == QString::fromUtf8(text) ? tr(text) : own;
}

QString Head::externalLinks(const ModPlatform::ExtraPackData& data) const
{
    const std::pair<QString, QString> links[] = {
        {translated("Issues: <a href=%1>%1</a>"), data.issuesUrl},
        {translated("Wiki: <a href=%1>%1</a>"), data.wikiUrl},
        {translated("Source code: <a href=%1>%1</a>"), data.sourceUrl},
        {translated("Discord: <a href=%1>%1</a>"), data.discordUrl},
    };
    QString lines;
    for (const auto& [text, address] : links) {
        // `arg` fills both places of "%1" in the pattern, the target and the visible text.
        if (!address.isEmpty())
            lines += "- " + text.arg(escapedAddress(address)) + "<br>";
    }
    // The heading appears only with at least one link.
    return lines.isEmpty() ? lines : "<br><br>" + translated("External links:") + "<br>" + lines;
}

QString Head::title(const ModPlatform::IndexedPack& pack) const
{
    QString html = linkedName(pack.name, pack.websiteUrl);

    QStringList authors;
    for (const ModPlatform::ProjectAuthor& author : pack.authors)
        authors << linkedName(author.name, author.url);
    if (!authors.isEmpty())
        html += "<br>" + translated(" by ") + authors.join(", ");
    // Without the extra data, nothing is known about archiving, donations or links. The head must
    // be built again once that data is there.
    if (!pack.extraDataLoaded)
        return html;

    if (pack.extraData.status == "archived") {
        html +=
            "<br><br>" + translated("<b>This project has been archived. It will not receive any further updates unless "
                                    "the author decides to unarchive the project.</b>");
    }
    QStringList donations;
    for (const ModPlatform::DonationLink& link : pack.extraData.donationLinks)
        donations << linkedName(link.platform, link.url);
    if (!donations.isEmpty())
        html += "<br><br>" + translated("Donate information: ") + donations.join(", ");
    return html + externalLinks(pack.extraData);
}

} // namespace

QString projectHead(const ModPlatform::IndexedPack& pack, const char* context)
{
    return Head{context}.title(pack);
}

QString projectBody(const ModPlatform::IndexedPack& pack)
{
    const QString& body = pack.extraData.body;
    return pack.provider == ModPlatform::ResourceProvider::Modrinth ? markdownToHTML(body) : body;
}
