// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/ProjectHead.h"

#include "ui/common/Markdown.h"

#include <QCoreApplication>

namespace {

struct HeadTranslator
{
    QString operator()(const char* text) const { return QCoreApplication::translate(context, text); }

    const char* context;
};

/// Some of the texts have the address without quotes.
QString escapedAddress(const QString& address)
{
    return address.simplified().replace(' ', "%20").toHtmlEscaped();
}

QString linkedName(const QString& name, const QString& address)
{
    if (address.isEmpty())
        return name.toHtmlEscaped();
    return QString("<a href=\"%1\">%2</a>").arg(escapedAddress(address), name.toHtmlEscaped());
}

QString externalLinks(const ModPlatform::ExtraPackData& data, const HeadTranslator& tr)
{
    const std::pair<QString, QString> links[] = {
        {tr("Issues: <a href=%1>%1</a>"), data.issuesUrl},
        {tr("Wiki: <a href=%1>%1</a>"), data.wikiUrl},
        {tr("Source code: <a href=%1>%1</a>"), data.sourceUrl},
        {tr("Discord: <a href=%1>%1</a>"), data.discordUrl},
    };
    QString lines;
    for (const auto& [text, address] : links) {
        if (!address.isEmpty())
            lines += "- " + text.arg(escapedAddress(address)) + "<br>";
    }
    return lines.isEmpty() ? lines : "<br><br>" + tr("External links:") + "<br>" + lines;
}

} // namespace

QString projectHead(const ModPlatform::IndexedPack& pack, const char* context)
{
    const HeadTranslator tr{context};
    QString html = linkedName(pack.name, pack.websiteUrl);

    QStringList authors;
    for (const ModPlatform::ProjectAuthor& author : pack.authors)
        authors << linkedName(author.name, author.url);
    if (!authors.isEmpty())
        html += "<br>" + tr(" by ") + authors.join(", ");
    if (!pack.extraDataLoaded)
        return html;

    if (pack.extraData.status == "archived") {
        html += "<br><br>" + tr("<b>This project has been archived. It will not receive any further updates unless "
                                "the author decides to unarchive the project.</b>");
    }
    QStringList donations;
    for (const ModPlatform::DonationLink& link : pack.extraData.donationLinks)
        donations << linkedName(link.platform, link.url);
    if (!donations.isEmpty())
        html += "<br><br>" + tr("Donate information: ") + donations.join(", ");
    return html + externalLinks(pack.extraData, tr);
}

QString projectBody(const ModPlatform::IndexedPack& pack)
{
    const QString& body = pack.extraData.body;
    return pack.provider == ModPlatform::ResourceProvider::Modrinth ? markdownToHTML(body) : body;
}
