// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/Markdown.h"

#include <QTest>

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
        QTest::newRow("more bytes than letters") << "# Schöne Grüße 🐝 *heute*"
                                                 << "<h1>Schöne Grüße 🐝 <em>heute</em></h1>\n";
        QTest::newRow("HTML in a line") << "a <u>b</u>"
                                        << "<p>a <u>b</u></p>\n";
        QTest::newRow("block of HTML") << "<center>\n<b>a</b>\n</center>"
                                       << "<center>\n<b>a</b>\n</center>\n";
        QTest::newRow("link of any scheme") << "[a](launcher:b)"
                                            << "<p><a href=\"launcher:b\">a</a></p>\n";
    }
    void becomesHtml()
    {
        QFETCH(QString, markdown);
        QTEST(markdownToHTML(markdown), "html");
    }
};

QTEST_GUILESS_MAIN(tst_Markdown)
#include "tst_Markdown.moc"
