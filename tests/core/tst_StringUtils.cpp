// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/InheritedText.h"
#include "core/StringUtils.h"
#include "kit/MarkingTranslator.h"

#include <QTest>
#include <QTimer>
#include <QUrl>

using namespace StringUtils;

namespace {

// Tests text helpers with tables of input and expected output: natural ordering, shortened
// addresses, file sizes, a patch for HTML lists and the lookup of inherited translations.
// Comparison results are reduced to -1, 0 or 1 here, as only their sign matters. Besides its
// table, the ordering is checked over a generated set of short strings, because std::sort relies
// on a consistent order.
int sign(int order)
{
    return (order > 0) - (order < 0);
}

} // namespace

class tst_StringUtils : public QObject
{
    Q_OBJECT

private slots:
    void ordersNaturally_data()
    {
        QTest::addColumn<QString>("a");
        QTest::addColumn<QString>("b");
        QTest::addColumn<Qt::CaseSensitivity>("cs");
        QTest::addColumn<int>("order");

        // As plain text "file10" would come first, because "1" is below "2". As numbers, 2 is
        // below 10.
        QTest::newRow("numbers by value") << "file2"
                                          << "file10" << Qt::CaseSensitive << -1;
        QTest::newRow("first different digit") << "1.20.4"
                                               << "1.20.3" << Qt::CaseSensitive << 1;
        QTest::newRow("zeros inside a number") << "a100b"
                                               << "a100c" << Qt::CaseSensitive << -1;
        // Both numbers are 7 and nothing else differs, so the zeros decide: "file007" comes before
        // "file7".
        QTest::newRow("leading zeros only break a tie") << "file7"
                                                        << "file007" << Qt::CaseSensitive << 1;
        // The numbers are equal again, but "a" against "b" decides before the zeros are looked at.
        QTest::newRow("leading zeros, then a name") << "file007a"
                                                    << "file7b" << Qt::CaseSensitive << -1;
        QTest::newRow("zero against a longer number") << "a0"
                                                      << "a01" << Qt::CaseSensitive << -1;
        // Without the space both are "a1". Only then does the space count, and the text with it
        // comes first.
        QTest::newRow("spaces only break a tie") << "a 1"
                                                 << "a1" << Qt::CaseSensitive << -1;
        // The spaces are skipped and "c" is compared with "b". By character code the space would
        // have put the first text in front.
        QTest::newRow("spaces, then a name") << "a  c"
                                             << "ab" << Qt::CaseSensitive << 1;
        QTest::newRow("prefix") << "file"
                                << "file1" << Qt::CaseSensitive << -1;
        // Ignoring spaces both are empty, so the tie is broken in favour of the shorter text.
        QTest::newRow("empty") << ""
                               << " " << Qt::CaseSensitive << -1;
        QTest::newRow("case ignored") << "Alpha"
                                      << "alpha" << Qt::CaseInsensitive << 0;
        QTest::newRow("case ignored, then a name") << "ALPHA b"
                                                   << "alpha C" << Qt::CaseInsensitive << -1;
    }
    void ordersNaturally()
    {
        QFETCH(QString, a);
        QFETCH(QString, b);
        QFETCH(Qt::CaseSensitivity, cs);
        QFETCH(int, order);
        QCOMPARE(sign(naturalCompare(a, b, cs)), order);
        // Swapping the operands must turn the sign, or a sort could depend on which one it passes
        // first.
        QCOMPARE(sign(naturalCompare(b, a, cs)), -order);
        QCOMPARE(naturalCompare(a, a, cs), 0);
    }

    /// Sorting is undefined unless the order is transitive.
    void naturalOrderHasNoCircle()
    {
        QStringList texts{""};
        // Each round appends every character to the texts of the previous length. This gives 1 + 8
        // + 64 + 512 = 585 texts of up to three characters.
        for (int length = 0, from = 0; length < 3; ++length) {
            // The end is fixed before the loop, since texts grows inside it and would never be
            // used up.
            const int to = texts.size();
            for (; from < to; ++from)
                for (const char16_t c : {u'0', u'1', u'3', u'٣', u'²', u' ', u'a', u'\u00ad'})
                    texts += texts[from] + c;
        }
        const auto less = [](const QString& a, const QString& b) {
            return naturalCompare(a, b, Qt::CaseInsensitive) < 0;
        };
        std::sort(texts.begin(), texts.end(), less);
        // Every pair is checked, not just neighbours: with a circle, neighbours may look right
        // while distant texts do not. Different texts must not compare as equal either.
        for (int i = 0; i < texts.size(); ++i)
            for (int j = i + 1; j < texts.size(); ++j)
                if (!less(texts[i], texts[j]))
                    QFAIL(qPrintable(QString("'%1' before '%2'").arg(texts[i], texts[j])));
    }

    void shortensAddresses_data()
    {
        QTest::addColumn<QString>("url");
        QTest::addColumn<int>("length");
        QTest::addColumn<QString>("text");

        QTest::newRow("fits exactly") << "https://u:p@host/a/b#c" << 16 << "https://host/a/b";
        // The result has 29 characters. Keeping "/two" as well would make 33, one above the limit
        // of 32. The port is not shown.
        QTest::newRow("drops inner folders")
            << "https://host:99/one/two/three/four/file.jar" << 32 << "https://host/one/.../file.jar";
        QTest::newRow("keeps the query") << "https://u:p@host/one/two/file?q=%25" << 30
                                         << "https://host/.../file?q=%25";
        // The slash at the end survives. Keeping "/two" here would give 25 characters against a
        // limit of 24.
        QTest::newRow("folder at the end") << "https://host/one/two/three/" << 24 << "https://host/one/.../";
        // Host and file name are kept even if they exceed the limit: 25 characters instead of 10.
        QTest::newRow("cannot fit") << "https://host/one/two/file.jar" << 10 << "https://host/.../file.jar";
    }
    void shortensAddresses()
    {
        QFETCH(QString, url);
        QFETCH(int, length);
        QFETCH(QString, text);
        QCOMPARE(truncateUrlHumanFriendly(QUrl(url), length), text);
        // The third argument makes the limit strict, which the last row needs.
        QVERIFY(truncateUrlHumanFriendly(QUrl(url), length, true).size() <= length);
    }

    void showsFileSizes_data()
    {
        QTest::addColumn<double>("bytes");
        QTest::addColumn<bool>("si");
        QTest::addColumn<QString>("text");

        // There is no unit for plain bytes, so even zero is given in the smallest one.
        QTest::newRow("nothing") << 0.0 << false << "0.00 KiB";
        QTest::newRow("below one unit") << 500.0 << true << "0.50 KB";
        QTest::newRow("binary") << 1536.0 << false << "1.50 KiB";
        QTest::newRow("just below the next unit") << 999'949.0 << true << "999.95 KB";
        // 999.96 rounded to one decimal is 1000.0, so the next unit is taken. 999.949 in the row
        // above rounds to 999.9 and stays.
        QTest::newRow("rounds up to the next unit") << 999'960.0 << true << "1.00 MB";
        // TB is the last unit, so the number itself grows beyond 1000.
        QTest::newRow("largest unit") << 5e15 << true << "5000.00 TB";
        // The size of the number picks the unit and the sign is kept: -2048 / 1024 = -2.
        QTest::newRow("negative") << -2048.0 << false << "-2.00 KiB";
    }
    void showsFileSizes()
    {
        QFETCH(double, bytes);
        QFETCH(bool, si);
        QFETCH(QString, text);
        QCOMPARE(humanReadableFileSize(bytes, si, 1), text);
    }

    void breaksLineBetweenListAndImage_data()
    {
        QTest::addColumn<QString>("html");
        QTest::addColumn<QString>("patched");

        // The break goes directly behind the closing tag and the white space stays. Spaces inside
        // the tag do not hide it.
        QTest::newRow("each one") << "</ul>  <img src=x>< / ul >\n<img src=y>"
                                  << "</ul><br>  <img src=x>< / ul ><br>\n<img src=y>";
        QTest::newRow("hard space") << "</ul>\u00a0<img src=x>"
                                    << "</ul><br>\u00a0<img src=x>";
        QTest::newRow("text between") << "</ul><p>text</p><img src=x>"
                                      << "</ul><p>text</p><img src=x>";
        // Tags are matched in lower case only, so this text passes unchanged.
        QTest::newRow("upper case") << "</UL><img src=x>"
                                    << "</UL><img src=x>";
    }
    void breaksLineBetweenListAndImage()
    {
        QFETCH(QString, html);
        QFETCH(QString, patched);
        QCOMPARE(htmlListPatch(html), patched);
    }

    void findsTextsOfBaseClassesUnderEitherName()
    {
        QCOMPARE(inheritedText("Cancel", &QTimer::staticMetaObject), "Cancel");
        for (const char* name : {"QTimer", "QObject"}) {
            // The translator acts for one turn of the loop. In the second turn only "QObject" has
            // the text, so the lookup has to climb from QTimer to its base class.
            const MarkingTranslator translator(name);
            QCOMPARE(inheritedText("Cancel", &QTimer::staticMetaObject), "~Cancel");
        }
    }
};

QTEST_GUILESS_MAIN(tst_StringUtils)
#include "tst_StringUtils.moc"
