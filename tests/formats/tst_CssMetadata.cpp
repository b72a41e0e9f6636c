// SPDX-License-Identifier: GPL-3.0-or-later
#include "formats/CssMetadata.h"

#include <QTest>

// Looks up "block.property" keys in CSS-like text with QDCSS and compares the result with a table
// of expected values. A key that is not found and a value that is empty are different results, so
// both the table and the comparison keep them apart. A last test runs a lookup on a text of
// millions of characters.
class tst_CssMetadata : public QObject
{
    Q_OBJECT

private slots:
    void findsValues_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("key");
        QTest::addColumn<QString>("value"); // null when the key is missing

        const auto row = [](const char* name, const QString& text, const QString& key, const QString& value) {
            QTest::newRow(name) << text << key << value;
        };

        const QString mod = "/* A mod */\n@nilmod {\n name: \"Foo Bar\";\n version: 1.0;\n authors: \"A, B; C\"\n}\n";
        row("in double quotes", mod, "@nilmod.name", "Foo Bar");
        row("without quotes", mod, "@nilmod.version", "1.0");
        row("semicolon in quotes", mod, "@nilmod.authors", "A, B; C");
        // The {} makes a null QString, which stands for "no value"; the "" of the row with empty
        // quotes is not null and so expects a value.
        row("absent property", mod, "@nilmod.description", {});
        row("other case", mod, "@nilmod.Name", {});
        row("absent block", mod, "nilmod.name", {});

        row("last value wins", "#block { a: 1; a: 2; }", "block.a", "2");
        row("last block wins", ".block{a:1}#block{a:2}", "block.a", "2");
        row("empty in quotes", "b { a: 1; a: \"\"; }", "b.a", "");
        row("in single quotes", "b { a: 'it\\'s; \"so\"' }", "b.a", "it\\'s; \"so\"");
        row("space without quotes", "b { a: 1 2; }", "b.a", {});
        row("line without semicolon", "b { a: 1\n c: 2\n }", "b.a", {});
        row("last line without semicolon", "b { a: 1\n c: 2\n }", "b.c", "2");
        row("quotes over two lines", "b { a: \"1\n2\"; }", "b.a", {});
        // The block ends at the first closing brace, even inside quotes, so the value is the rest
        // before it, with its opening quote.
        row("brace in quotes", "b { a: \"1}2\"; }", "b.a", "\"1");
        row("letter beyond ASCII", "é { a: 1 }", "é.a", {});
    }
    void findsValues()
    {
        QFETCH(QString, text);
        QFETCH(QString, key);
        QFETCH(QString, value);
        const std::optional<QString> found = QDCSS(text).get(key);
        // Needed besides the next comparison, where a missing value and an empty one would look
        // the same.
        QCOMPARE(found.has_value(), !value.isNull());
        QCOMPARE(found.value_or(QString()), value);
    }

    void isQuickWithHostileText()
    {
        const QString text = "b { c: 1; } b { " + QString("a:\"\" ").repeated(1'000'000) + "}";
        QCOMPARE(QDCSS(text).get("b.c"), "1");
    }
};

QTEST_GUILESS_MAIN(tst_CssMetadata)
#include "tst_CssMetadata.moc"
