// SPDX-License-Identifier: GPL-3.0-or-later
#include "launch/LogParser.h"

#include <QTest>
#include <QTimeZone>

namespace {

/// Returns the parser's output after this line.
QStringList feed(LogParser& parser, const QString& line)
{
    QStringList shown;
    parser.appendLine(line);
    // Events and plain text are told apart by the prefix "event: ", so the tables below can list
    // both as strings in the order in which they came.
    for (const LogParser::Item& item : parser.parseAvailable()) {
        if (const auto* event = std::get_if<LogParser::LogEvent>(&item))
            shown << QStringLiteral("event: ") + event->message;
        else
            shown << std::get<LogParser::TextChunk>(item).text;
    }
    // An error is listed after the items of the same line.
    if (parser.getError())
        shown << QStringLiteral("error: ") + parser.getError()->message;
    return shown;
}

// Has just the two attributes that an event can't do without. Together with a message and the end
// tag it forms the smallest complete event.
const QString start = QStringLiteral("<log4j:Event logger='a' timestamp='1'>");
const QString message = QStringLiteral("<log4j:Message>%1</log4j:Message>");
const QString end = QStringLiteral("</log4j:Event>");

} // namespace

class tst_LogParser : public QObject
{
    Q_OBJECT

private slots:
    void readsFields()
    {
        LogParser parser;
        // Several rules in one event: blanks around the logger are cut off but those in the
        // message stay, an unknown attribute is ignored, and escaped text and CDATA are joined.
        // The stack trace comes first here but is put after the message, without its last line
        // break.
        parser.appendLine(u"<log4j:Event logger=' net.Game ' timestamp='0' level='CRITICAL' thread='main' extra='1'>"
                          "<log4j:Throwable><![CDATA[java.lang.Error: x\n\tat y\n]]></log4j:Throwable>"
                          "<log4j:Message> a &lt;<![CDATA[ <b> ]]></log4j:Message></log4j:Event>");
        const QList<LogParser::Item> items = parser.parseAvailable();
        QCOMPARE(items.size(), 1);
        const auto& event = std::get<LogParser::LogEvent>(items.first());
        QCOMPARE(event.logger, "net.Game");
        QCOMPARE(event.timestamp, QDateTime(QDate(1970, 1, 1), QTime(0, 0), QTimeZone::utc()));
        QCOMPARE(event.level, MessageLevel::Error);
        // The level is mapped to one that the program knows, while the original word is kept
        // beside it.
        QCOMPARE(event.levelText, "CRITICAL");
        QCOMPARE(event.thread, "main");
        QCOMPARE(event.message, " a < <b> \njava.lang.Error: x\n\tat y");

        parser.appendLine(start + message.arg("") + end);
        // An event without a level counts as Info.
        QCOMPARE(std::get<LogParser::LogEvent>(parser.parseAvailable().value(0)).level, MessageLevel::Info);
    }

    void splitsLines_data()
    {
        using Lines = QStringList;
        using Items = QList<QStringList>;
        QTest::addColumn<QStringList>("lines");
        // Entry n lists what the parser gave out right after line n. An empty entry means that it
        // gave out nothing, often because it still holds the text back.
        QTest::addColumn<QList<QStringList>>("items");

        // An empty line gives no item at all, but a line of blanks does.
        QTest::newRow("plain text") << Lines{"a > b", "", "  "} << Items{{"a > b"}, {}, {"  "}};
        QTest::newRow("other markup") << Lines{"<a> <b/>"} << Items{{"<a> <b/>"}};
        // Inside an event the empty line does count: the message is "a", two line breaks and "b".
        QTest::newRow("event over several lines") << Lines{start, "<log4j:Message>a", "", "b</log4j:Message>", end, "c"}
                                                  << Items{{}, {}, {}, {}, {"event: a\n\nb"}, {"c"}};
        // Text before an event is handed out at once, even though the event itself is not complete
        // yet.
        QTest::newRow("text around events")
            << Lines{"a " + start, message.arg("b") + end + "c " + start + message.arg("d") + end, "e"}
            << Items{{"a "}, {"event: b", "c ", "event: d"}, {"e"}};
        // The tags stay in capitals and must still be found. Just the attribute names are turned
        // back to small letters.
        QTest::newRow("any case")
            << Lines{start.toUpper().replace("LOGGER", "logger").replace("TIMESTAMP", "timestamp"),
                     message.arg("a").toUpper() + end.toUpper()}
            << Items{{}, {"event: A"}};
        // Each of these characters takes two units in a QString. The message has two of them, so a
        // position counted in characters would be 2 too small and cut the text after the event at
        // the wrong place.
        QTest::newRow("characters of two units")
            << Lines{start + message.arg("\U0001F600\U0001F600") + end + "\U0001F600 b"}
            << Items{{"event: \U0001F600\U0001F600", "\U0001F600 b"}};
        // Inside CDATA the end tag is mere text, so searching for the first end tag is not enough.
        // The event goes on until the tag in the last line.
        QTest::newRow("end tag inside the message")
            << Lines{start, message.arg("<![CDATA[</log4j:Event>"), "]]></log4j:Message>", end}
            << Items{{}, {}, {}, {"event: </log4j:Event></log4j:Message>\n"}};
        // The end of a line may be the beginning of an event's tag, so it is held back while "x "
        // is given out. The next line rules that out, and both come out joined by a line break. A
        // single "<" is enough to be held.
        QTest::newRow("cut short, no event")
            << Lines{"x <log4j:Ev", "a", "<", "b"} << Items{{"x "}, {"<log4j:Ev\na"}, {}, {"<\nb"}};
        // Here the next line opens a real event. The held text comes out first, and the event is
        // read on its own.
        QTest::newRow("cut short, then an event")
            << Lines{"<log4j:Ev", start, message.arg("a") + end} << Items{{}, {"<log4j:Ev\n"}, {"event: a"}};

        // XML does not allow the escape character, not even in CDATA. The whole event then comes
        // out as the original text, with its line breaks, and the line after it is read normally.
        const QString colored = message.arg("<![CDATA[\033[31mred\033[0m]]>");
        QTest::newRow("control character in an event")
            << Lines{start, colored, end, "a"} << Items{{}, {}, {start + "\n" + colored + "\n" + end}, {"a"}};
        // With 80,000 elements inside each other, a parser that calls itself for each level could
        // exhaust the stack. The event comes out as text instead.
        const QString deep = message.arg(QString("<a>").repeated(80'000) + QString("</a>").repeated(80'000)) + end;
        QTest::newRow("elements in each other") << Lines{start, deep, "a"} << Items{{}, {start + "\n" + deep}, {"a"}};
        // A tag whose name is merely longer than that of an event must not make the parser wait
        // for an end tag.
        QTest::newRow("no event after all") << Lines{"<log4j:event is a tag", "<log4j:events>", "a"}
                                            << Items{{"<log4j:event is a tag"}, {"<log4j:events>"}, {"a"}};
        // The missing logger shows as soon as the start tag is complete. The parser gives up the
        // event there, so the lines that follow are plain text.
        QTest::newRow("no logger") << Lines{"<log4j:Event timestamp='1'>", message.arg("a"), end}
                                   << Items{{"error: log4j:Event Missing required attribute: logger"},
                                            {message.arg("a")},
                                            {end}};
        // A blank value counts as missing. Since the whole event is in one line, nothing of it is
        // left over as text.
        QTest::newRow("empty timestamp") << Lines{"<log4j:Event logger='a' timestamp=' '>" + message.arg("a") + end,
                                                  "b"}
                                         << Items{{"error: log4j:Event Missing required attribute: timestamp"}, {"b"}};
        // A missing message can be noticed only at the end tag, and it is reported in the same
        // words as a missing attribute.
        QTest::newRow("no message") << Lines{start + end, "a"}
                                    << Items{{"error: log4j:Event Missing required attribute: message"}, {"a"}};
    }

    void splitsLines()
    {
        QFETCH(QStringList, lines);
        LogParser parser;
        QList<QStringList> items;
        for (const QString& line : lines)
            items << feed(parser, line);
        QTEST(items, "items");
    }

    void handsOutAnEventThatNeverEnds()
    {
        LogParser parser;
        const QString line(1000, 'x');
        QVERIFY(feed(parser, start).isEmpty());
        int held = 0;
        QStringList items;
        // The exact point at which the parser gives up is left open. The bound of 10,000 lines
        // only keeps the test from running for ever if it never does.
        while (items.isEmpty() && held < 10000) {
            items = feed(parser, line);
            held++;
        }
        QCOMPARE(items.size(), 1);
        // Nothing may be lost: the text is the start tag plus, for each held line, a line break
        // and its 1000 characters.
        QCOMPARE(items.first().size(), start.size() + held * (line.size() + 1));
        QCOMPARE(feed(parser, "a"), QStringList("a"));
    }

    void givesUpWhatItHolds()
    {
        LogParser parser;
        feed(parser, start);
        feed(parser, "last words");
        // Taking the text also makes the parser forget the open event, so the rest of it, which
        // arrives afterwards, is plain text.
        QCOMPARE(parser.takeIncompleteText(), start + "\nlast words");
        QCOMPARE(feed(parser, message.arg("a") + end), QStringList(message.arg("a") + end));
    }

    void guessesLevels_data()
    {
        QTest::addColumn<QString>("line");
        QTest::addColumn<MessageLevel>("level");

        const auto row = [](const char* line, MessageLevel level) { QTest::newRow(line) << QString(line) << level; };
        row("[12:00:00] [main/INFO]: Loading", MessageLevel::Info);
        // The header's own level field decides, even if its word is unknown. The later "[INFO]"
        // must not be used instead.
        row("[12:00:00] [main/CHATTY]: [INFO]", MessageLevel::Unknown);
        // A level in the header outweighs the word "Exception" in the text, which alone would make
        // the line an error.
        row("[22Jul2025 20:12:50.463] [main/WARN] [a.B/]: java.lang.Exception: x", MessageLevel::Warning);
        row("2020 [FINER] x", MessageLevel::Info);
        // When several marks appear in one line, the more severe one wins here.
        row("[STDERR] [WARNING]", MessageLevel::Error);
        row("x [WARNING] y", MessageLevel::Warning);
        row("[DEBUG] x", MessageLevel::Debug);
        row("java.lang.NullPointerException: x", MessageLevel::Error);
        row("Caused by: x", MessageLevel::Error);
        row("Exception in thread \"main\"", MessageLevel::Error);
        row("overwriting existing item", MessageLevel::Fatal);
        // Lines of a stack trace have no level of their own and get the one passed in by the
        // caller. The test passes Trace, which no other row expects, so these rows show that it
        // was taken over.
        row("\tat net.Game", MessageLevel::Trace);
        row(" ... 3 more", MessageLevel::Trace);
        row("hello", MessageLevel::Unknown);
    }

    void guessesLevels()
    {
        QFETCH(QString, line);
        QTEST(LogParser::guessLevel(line, MessageLevel::Trace), "level");
    }
};

QTEST_GUILESS_MAIN(tst_LogParser)
#include "tst_LogParser.moc"
