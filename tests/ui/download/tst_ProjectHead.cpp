// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/ProjectHead.h"

#include <QTest>

// Compares the HTML that projectHead() builds from a pack with the exact text expected, first with
// little and then with much known about the project, and at last with markup in the names and
// links.
class tst_ProjectHead : public QObject
{
    Q_OBJECT

private slots:
    void namesWhatIsKnown()
    {
        ModPlatform::IndexedPack pack;
        pack.name = "Lanterns";
        pack.extraDataLoaded = false;
        // Must not show up in the result as long as the extra data does not count as loaded.
        pack.extraData.status = "archived";
        QCOMPARE(projectHead(pack), "Lanterns");

        // An author without a link appears as plain text.
        pack.authors = {{"Ada", "https://example.org/ada"}, {"Ben", ""}};
        pack.extraDataLoaded = true;
        pack.extraData.donationLinks = {{"tip", "Tips", "https://example.org/tip"}};
        pack.extraData.issuesUrl = "https://example.org/issues";
        pack.extraData.discordUrl = "https://example.org/discord";
        QCOMPARE(projectHead(pack),
                 "Lanterns<br> by <a href=\"https://example.org/ada\">Ada</a>, Ben"
                 "<br><br><b>This project has been archived. It will not receive any further updates unless the author "
                 "decides to unarchive the project.</b>"
                 "<br><br>Donate information: <a href=\"https://example.org/tip\">Tips</a>"
                 "<br><br>External links:<br>"
                 "- Issues: <a href=https://example.org/issues>https://example.org/issues</a><br>"
                 "- Discord: <a href=https://example.org/discord>https://example.org/discord</a><br>");
    }

    void nothingFromOutsideIsMarkup()
    {
        ModPlatform::IndexedPack pack;
        pack.name = "<b>a</b>";
        pack.websiteUrl = "https://a\"><b>";
        // The link is written without quotation marks in the HTML, so a bare space would end it
        // and turn the rest into an attribute. It has to become %20.
        pack.extraData.wikiUrl = "https://a title=b>";
        QCOMPARE(projectHead(pack), "<a href=\"https://a&quot;&gt;&lt;b&gt;\">&lt;b&gt;a&lt;/b&gt;</a>"
                                    "<br><br>External links:<br>"
                                    "- Wiki: <a href=https://a%20title=b&gt;>https://a%20title=b&gt;</a><br>");
    }
};

QTEST_MAIN(tst_ProjectHead)
#include "tst_ProjectHead.moc"
