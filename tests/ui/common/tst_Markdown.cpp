// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/Markdown.h"

#include <QTest>

// Compares the HTML made from Markdown with exact expected text, then checks that small input
// cannot grow into huge output. The table of samples covers plain paragraphs, embedded HTML and
// extensions such as tables, bare addresses and struck-out text. The two later tests measure the
// limits, each next to a harmless input that must still work.
class tst_Markdown : public QObject
{
    Q_OBJECT

private slots:
    void becomesHtml_data()
    {
        QTest::addColumn<QString>("markdown");
        QTest::addColumn<QString>("html");
        QTest::newRow("nothing") << ""
                                 << "";
        QTest::newRow("wrapped line") << "a\nb"
                                      << "<p>a b</p>\n";
        // In UTF-8, "ö" takes two bytes and the bee four. A length counted in letters would cut
        // off the end of the text.
        QTest::newRow("more bytes than letters") << "# Schöne Grüße 🐝 *heute*"
                                                 << "<h1>Schöne Grüße 🐝 <em>heute</em></h1>\n";
        QTest::newRow("HTML in a line") << "a <u>b</u>"
                                        << "<p>a <u>b</u></p>\n";
        QTest::newRow("block of HTML") << "<center>\n<b>a</b>\n</center>"
                                       << "<center>\n<b>a</b>\n</center>\n";
        QTest::newRow("link of any scheme") << "[a](launcher:b)"
                                            << "<p><a href=\"launcher:b\">a</a></p>\n";
        // The row has one cell and the head two, so an empty cell is added.
        QTest::newRow("table") << "|a|b|\n|-|-|\n|c|"
                               << "<table>\n<thead>\n<tr>\n<th>a</th>\n<th>b</th>\n</tr>\n</thead>\n<tbody>\n<tr>\n"
                                  "<td>c</td>\n<td></td>\n</tr>\n</tbody>\n</table>\n";
        // The full stop ends the sentence and stays outside the link.
        QTest::newRow("plain address") << "at https://a.example/b."
                                       << "<p>at <a href=\"https://a.example/b\">https://a.example/b</a>.</p>\n";
        QTest::newRow("struck out") << "~~a~~"
                                    << "<p><del>a</del></p>\n";
    }
    void becomesHtml()
    {
        QFETCH(QString, markdown);
        QTEST(markdownToHTML(markdown), "html");
    }

    /// Each short row would get as many cells as the head has.
    void leavesOutHugeTables()
    {
        for (const QString lineBreak : {"\n", "\r"}) {
            // The head alone has 200 columns and must remain a table. With 500 rows of a single
            // "|" each, about a thousand characters would ask for 200 × 500 = 100,000 cells. Both
            // kinds of line break have to count as rows.
            const QString head = QString("|a").repeated(200) + lineBreak + QString("|-").repeated(200) + lineBreak;
            QVERIFY(markdownToHTML(head).contains("<table>"));
            QVERIFY(!markdownToHTML(head + ("|" + lineBreak).repeated(500)).contains("<table>"));
        }
    }

    void limitsTheLengthOfRepeatedLinks()
    {
        const QString links = QString("[a] ").repeated(1000);
        QVERIFY(markdownToHTML(links + "\n\n[a]: b").contains("href"));
        // Written out in full, 1,000 links to a target of 60,000 characters would take 60 million.
        // The result has to stay below one million, while the short target above still gives
        // links.
        QVERIFY(markdownToHTML(links + "\n\n[a]: " + QString("b").repeated(60'000)).size() < 1'000'000);
    }
};

QTEST_GUILESS_MAIN(tst_Markdown)
#include "tst_Markdown.moc"
