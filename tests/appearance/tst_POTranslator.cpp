// SPDX-License-Identifier: GPL-3.0-or-later
#include "appearance/POTranslator.h"
#include "core/FileSystem.h"

#include "kit/LogCapture.h"
#include "kit/TemporaryData.h"

#include <QTest>

// Feeds small PO files to POTranslator and compares the translations and the log messages that
// come back. Most tests go through translatorFor(), which writes the text to a file and opens a
// translator on it. Three groups of rows separate text that is decoded, a bad msgstr line that is
// skipped, and a line that makes the whole file fail. In the last case isEmpty() is true, which is
// how a failed load shows. LogCapture is created before the calls whose messages a test compares.
class tst_POTranslator : public QObject
{
    Q_OBJECT

    TemporaryData m_data;

    // The file has the same name for each call, so a test works with one translator at a time.
    std::unique_ptr<POTranslator> translatorFor(const QByteArray& file)
    {
        FS::write("fr.po", file);
        return std::make_unique<POTranslator>("fr.po");
    }

private slots:
    void findsTexts()
    {
        // One file mixes the forms a parser meets: a header with an empty id, both kinds of line
        // end, texts continued on a second line, an obsolete entry, an id given twice and a last
        // entry that breaks off without a msgstr. "Op" and "en" join to "Open", and
        // "Page|verb|dropped" gives the context "Page" with the disambiguation "verb"; the third
        // part is ignored.
        const auto translator = translatorFor("# a comment\n"
                                              "msgid \"\"\n"
                                              "msgstr \"\"\n"
                                              "\"Language: fr\\n\"\n"
                                              "\r\n"
                                              "msgctxt \"Page|verb|dropped\"\r\n"
                                              "msgid \"Op\"\r\n"
                                              "\"en\"\r\n"
                                              "msgstr \"Ouvrir \"\r\n"
                                              "\"à côté\"\r\n"
                                              "#~ msgid \"obsolete\"\n"
                                              "msgctxt \"Page\"\n"
                                              "msgid \"Twice\"\n"
                                              "msgstr \"un\"\n"
                                              "msgid \"No context\"\n"
                                              "msgstr \"sans\"\n"
                                              "msgctxt \"Page\"\n"
                                              "msgid \"Twice\"\n"
                                              "msgstr \"deux\"\n"
                                              "msgctxt \"Long|hint\"\n"
                                              "\"er|name\"\n"
                                              "msgid \"Last\"");
        QVERIFY(!translator->isEmpty());
        const QString open = "Ouvrir à côté";
        QCOMPARE(translator->translate("Page", "Open"), open);
        QCOMPARE(translator->translate("Page", "Open", "verb"), open);
        // A disambiguation that no entry has still finds the text by its context and id.
        QCOMPARE(translator->translate("Page", "Open", "another"), open);
        // For the same context and id, the later entry wins.
        QCOMPARE(translator->translate("Page", "Twice"), "deux");
        // A null context counts as an empty one, which is what an entry without msgctxt has.
        QCOMPARE(translator->translate(nullptr, "No context"), "sans");
        QVERIFY(translator->translate("Other", "Open").isNull());
        QVERIFY(translator->translate("Page", nullptr).isNull());

        // Only the first line of a context is split at "|".
        LogCapture log;
        // "Long|hint" is split into "Long" and "hint", then "er|name" is appended whole, so the
        // context becomes "Longer|name".
        translator->translate("Longer|name", "Last", "hint");
        QVERIFY(log.contains("\"Longer|name|Last@hint\""));
    }

    void decodesText_data()
    {
        QTest::addColumn<QByteArray>("fragment");
        QTest::addColumn<QString>("text");
        const auto row = [](const char* fragment, const char* text) {
            QTest::newRow(fragment) << QByteArray(fragment) << QString(text);
        };
        row("\"\\\"\\\\\\a\\b\\f\\n\\r\\t\\v.\"", "\"\\\a\b\f\n\r\t\v.");
        row("\"\\101B\"", "AB");
        row("\"\\x41Z\"", "AZ");
        // Only the low byte of a long hex escape is kept: 0x3041 becomes 0x41, which is "A".
        row("\"\\x3041Z\"", "AZ");
        // Octal digits are read past the third one, and again the low byte remains: octal 60101 is
        // 0x6041, so 0x41 and "A". The comma ends the number.
        row("\"\\60101,\"", "A,");
    }

    void decodesText()
    {
        QFETCH(QByteArray, fragment);
        // The msgstr line is the end of the file and has no line break, yet its entry must be
        // stored.
        QTEST(translatorFor("msgid \"a\"\nmsgstr " + fragment)->translate("", "a"), "text");
    }

    void skipsMalformedText_data()
    {
        QTest::addColumn<QByteArray>("fragment");
        QTest::addColumn<QString>("message");
        const auto row = [](const char* fragment, const char* message) {
            QTest::newRow(fragment) << QByteArray(fragment) << QString(message);
        };
        row("\"", "String fragment is too short");
        row(" \"x\"", "String fragment does not start with \"");
        row("\"x", "String fragment does not end with \" , instead, there is x");
        row("\"\\q\"", "Invalid escape sequence character: q");
        // The last quote satisfies the check for a closing quote but also belongs to the
        // backslash, so the escape has nothing left to read.
        row("\"x\\\"", "Unterminated escape sequence...");
        // A numeric escape whose digits run up to the closing quote is refused. That is why the
        // numeric rows of decodesText_data() have one more character after the digits.
        row("\"\\101\"", "Something went bad while parsing an octal escape string...");
        row("\"\\x41\"", "Something went bad while parsing a hex escape string...");
        row("\"\\x\"", "Something went bad while parsing a hex escape string...");
    }

    void skipsMalformedText()
    {
        QFETCH(QByteArray, fragment);
        QFETCH(QString, message);
        LogCapture log;
        // The bad msgstr line is dropped and the parser still waits for a msgstr, so the second
        // one supplies the translation.
        const auto translator = translatorFor("msgid \"a\"\nmsgstr " + fragment + "\nmsgstr \"next\"\n");
        QCOMPARE(log.texts(QtDebugMsg), QStringList(message));
        QCOMPARE(translator->translate("", "a"), "next");
    }

    void stopsAtFatalLines_data()
    {
        QTest::addColumn<QByteArray>("file");
        QTest::addColumn<QString>("message");
        QTest::newRow("text first") << QByteArray("\"x\"")
                                    << "Unexpected escaped string during initial state... line: 0";
        QTest::newRow("context twice") << QByteArray("msgctxt \"x\"\nmsgctxt \"x\"") << "Unexpected msgctxt line: 1";
        QTest::newRow("id twice") << QByteArray("\nmsgid \"x\"\nmsgid \"x\"") << "Unexpected msgid line: 2";
        QTest::newRow("no id") << QByteArray("msgctxt \"x\"\nmsgstr \"x\"") << "Unexpected msgstr line: 1";
        QTest::newRow("plural") << QByteArray("msgid \"x\"\nmsgid_plural \"y\"\nmsgstr[0] \"z\"\nmsgid \"x\"")
                                << "Unexpected msgid line: 3";
        // A bad line that continues an id is fatal, unlike the bad msgstr lines in
        // skipsMalformedText().
        QTest::newRow("open text") << QByteArray("msgid \"x\"\n\"y") << "Badly formatted string on line: 1";
    }

    void stopsAtFatalLines()
    {
        QFETCH(QByteArray, file);
        QFETCH(QString, message);
        LogCapture log;
        QVERIFY(translatorFor(file)->isEmpty());
        // Only the last message is compared, so others may come before it, such as one about the
        // text fragment itself.
        QCOMPARE(log.texts(QtDebugMsg).last(), message);
    }

    void marksFuzzyEntries()
    {
        // The flag holds for the next entry only. The fuzzy header must not mark "a", and the flag
        // of "b" must not reach "c"; a fuzzy translation is still used, but logged.
        const auto translator = translatorFor("#, c-format, fuzzy\n"
                                              "msgid \"\"\nmsgstr \"\"\n"
                                              "msgid \"a\"\nmsgstr \"A\"\n"
                                              "#, fuzzy\n"
                                              "msgid \"b\"\nmsgstr \"B\"\n"
                                              "msgid \"c\"\nmsgstr \"C\"\n");
        LogCapture log;
        QCOMPARE(translator->translate("", "a"), "A");
        QCOMPARE(translator->translate("", "b"), "B");
        QCOMPARE(translator->translate("", "c"), "C");
        QCOMPARE(log.texts(QtDebugMsg), QStringList("Translation entry is fuzzy: \"|b\" -> \"B\""));
    }

    void translatesTheApplication()
    {
        const auto translator = translatorFor("msgctxt \"Page\"\nmsgid \"Done\"\nmsgstr \"Fini\"\n"
                                              "msgctxt \"Page\"\nmsgid \"To do\"\nmsgstr \"\"\n");
        // QCoreApplication does not own the translator, which therefore has to live until the last
        // translate() call. Installing reports failure for a translator whose isEmpty() is true.
        QVERIFY(QCoreApplication::installTranslator(translator.get()));
        QCOMPARE(QCoreApplication::translate("Page", "Done"), "Fini");
        // An empty msgstr means not translated yet, so the source text is shown instead of a
        // blank.
        QCOMPARE(QCoreApplication::translate("Page", "To do"), "To do");
    }

    void isEmptyWithoutAFile()
    {
        LogCapture log;
        QVERIFY(POTranslator("gone.po").isEmpty());
        QVERIFY(log.contains("Failed to open PO file: \"gone.po\" error: \"No such file or directory\""));

        const auto translator = translatorFor("# nothing yet\n\n");
        // A file with no entries was still read without a fault, so the translator is not empty;
        // only its lookups return null.
        QVERIFY(!translator->isEmpty());
        QVERIFY(translator->translate("", "").isNull());
    }
};

QTEST_GUILESS_MAIN(tst_POTranslator)
#include "tst_POTranslator.moc"
