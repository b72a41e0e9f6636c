// SPDX-License-Identifier: GPL-3.0-or-later
#include "FakeGame.h"
#include "kit/FileListing.h"
#include "kit/TemporaryData.h"
#include "resources/ExportToModList.h"
#include "resources/Mod.h"

#include <QTest>

using namespace ExportToModList;

// Checks the lists of mods that can be exported, by comparing the complete text. m_mod has all
// details and m_plain has none, so together they show both how values are escaped and what is left
// out when they are missing. listsMods() goes through the numbered formats, and the other tests
// take templates and single functions with mods of their own.
class tst_ExportToModList : public QObject
{
    Q_OBJECT

    const TemporaryData m_data;
    Mod m_mod{QFileInfo("folder/ab-1.2.jar")};
    // Made in initTestCase(), because its file has to be written first.
    std::unique_ptr<Mod> m_plain;

    static constexpr OptionalData everything{AUTHORS | URL | VERSION | FILENAME};

private slots:
    void initTestCase()
    {
        makeFiles(".", {"x.jar.disabled"});
        m_plain = std::make_unique<Mod>(QFileInfo("x.jar.disabled"));
        // The values contain &, _, - and a dot, which the formats escape differently.
        m_mod.setDetails({.name = "A&B_Mod", .version = "1.2-beta", .homepage = "p?x=1&y=2", .authors = {"Ann", "Bo"}});
    }

    void listsMods_data()
    {
        QTest::addColumn<int>("format");
        QTest::addColumn<QString>("all");
        QTest::addColumn<QString>("names");
        QTest::addColumn<QString>("none");
        QTest::newRow("HTML")
            << 0
            << "<html><body><ul>\n"
               "\t<li><a href=\"p?x=1&amp;y=2\">A&amp;B_Mod</a> [1.2-beta] by Ann, Bo (ab-1.2.jar)</li>\n"
               "\t<li>x (x.jar.disabled)</li>\n</ul></body></html>"
            << "<html><body><ul>\n\t<li>A&amp;B_Mod</li>\n\t<li>x</li>\n</ul></body></html>"
            << "<html><body><ul>\n\t\n</ul></body></html>";
        // The texts are escaped but the address is not, as backslashes would change the link.
        QTest::newRow("Markdown") << 1
                                  << "- [A&B\\_Mod](p?x=1&y=2) [1\\.2\\-beta] by Ann, Bo (ab\\-1\\.2\\.jar)\n"
                                     "- x (x\\.jar\\.disabled)"
                                  << "- A&B\\_Mod\n- x"
                                  << "";
        QTest::newRow("plain text") << 2 << "A&B_Mod (p?x=1&y=2) [1.2-beta] by Ann, Bo (ab-1.2.jar)\nx (x.jar.disabled)"
                                    << "A&B_Mod\nx"
                                    << "";
        QTest::newRow("JSON")
            << 3 << R"([
    {
        "authors": [
            "Ann",
            "Bo"
        ],
        "filename": "ab-1.2.jar",
        "name": "A&B_Mod",
        "url": "p?x=1&y=2",
        "version": "1.2-beta"
    },
    {
        "filename": "x.jar.disabled",
        "name": "x"
    }
]
)"
            << "[\n    {\n        \"name\": \"A&B_Mod\"\n    },\n    {\n        \"name\": \"x\"\n    }\n]\n"
            << "[\n]\n";
        // Missing values keep their commas, so both lines have five fields. The authors are joined
        // with a comma and therefore quoted.
        QTest::newRow("CSV") << 4 << "A&B_Mod,p?x=1&y=2,1.2-beta,\"Ann,Bo\",ab-1.2.jar\nx,,,,x.jar.disabled"
                             << "A&B_Mod\nx"
                             << "";
        QTest::newRow("unknown") << 7 << "unknown format:7"
                                 << "unknown format:7"
                                 << "unknown format:7";
    }
    void listsMods()
    {
        // A plain number lets a row use 7, for which there is no format.
        QFETCH(const int, format);
        QTEST(exportToModList({&m_mod, m_plain.get()}, Formats(format), everything), "all");
        QTEST(exportToModList({&m_mod, m_plain.get()}, Formats(format), {}), "names");
        QTEST(exportToModList({}, Formats(format), everything), "none");
    }

    void fillsInATemplate()
    {
        QCOMPARE(exportToModList({&m_mod}, "{name} ({version}) by {authors}\n{NAME} {filename}, {name}"),
                 "A&B_Mod (1.2-beta) by Ann, Bo\n{NAME} ab-1.2.jar, A&B_Mod");
        Mod mod{QFileInfo("a.jar")};
        mod.setDetails({.mod_id = "id", .name = "{url}", .homepage = "{mod_id}"});
        // Inserted values can be filled in again: the name puts {url} into the text, and the
        // homepage turns this into {mod_id}, which stays. Another order of replacement would
        // change the result.
        QCOMPARE(exportToModList({&mod, m_plain.get()}, "{name} {mod_id}"), "{mod_id} id\nx x");
        QCOMPARE(exportToModList({&mod, m_plain.get()}, "-"), "-\n-");
    }

    /// The number of columns stays the same, whatever texts the mods contain.
    void quotesCsvFields()
    {
        Mod mod{QFileInfo("a,b.jar")};
        mod.setDetails({.name = "The \"big\" one", .version = "1\n2", .authors = {"Ann, Bo"}});
        // Inner quotes are doubled, and a comma or line break puts the field in quotes. The empty
        // field is the missing homepage.
        QCOMPARE(toCSV({&mod}, everything), "\"The \"\"big\"\" one\",,\"1\n2\",\"Ann, Bo\",\"a,b.jar\"");
    }

    void escapesMarkdown()
    {
        QCOMPARE(toMarkdownEscaped("\\`*_{}[]<>()#+-.!|~a b"),
                 "\\\\\\`\\*\\_\\{\\}\\[\\]\\<\\>\\(\\)\\#\\+\\-\\.\\!\\|~a b");
    }

    void takesTheVersionFromThePlatform()
    {
        Mod mod{QFileInfo("a.jar")};
        Packwiz::V1::Mod record = recordNamed("a");
        mod.setMetadata(record);
        // Without a version of its own, the mod shows the file id from its record.
        QCOMPARE(toPlainTXT({&mod}, VERSION), "a [file]");
        record.fileId = 1234567;
        mod.setMetadata(record);
        QCOMPARE(toPlainTXT({&mod}, VERSION), "a [1234567]");
        mod.setDetails({.version = "2"});
        // The version from the mod's own details wins over the file id.
        QCOMPARE(toPlainTXT({&mod}, VERSION), "a [2]");
    }
};

QTEST_GUILESS_MAIN(tst_ExportToModList)
#include "tst_ExportToModList.moc"
