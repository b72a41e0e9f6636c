// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileSystem.h"
#include "core/Json.h"
#include "kit/LogCapture.h"
#include "kit/TemporaryData.h"

#include <QTest>

using namespace Json;

namespace {

/// The message of the exception that the call throws.
QString messageOf(const std::function<void()>& call)
{
    try {
        call();
    } catch (const JsonException& e) {
        return QString::fromUtf8(e.what());
    }
    // A call that throws nothing gives an empty text, so a missing exception shows up as a wrong
    // message. Exceptions of other types pass through and make the test fail.
    return {};
}

} // namespace

// Checks the Json helpers: parsing from bytes and files, strict access to values and members,
// writing, and the conversion of lists and maps to texts for settings. The functions whose names
// begin with "require" throw on bad input, and messageOf turns the exception into its text so that
// the exact wording can be compared. The conversions back from settings texts don't throw but
// return something empty. LogCapture shows which failures are logged on the way.
class tst_Json : public QObject
{
    Q_OBJECT

private slots:
    void logsExceptionsThatNobodySees()
    {
        LogCapture log;
        // The exception is caught without a word, so the log line must come from the exception
        // itself. Quotes inside the text are escaped there, but the umlaut stays readable.
        messageOf([] { throw JsonException("a \"b\" ü"); });
        QCOMPARE(log.texts(QtCriticalMsg), QStringList("Exception: \"a \\\"b\\\" ü\""));
    }

    void readsDocuments()
    {
        QCOMPARE(requireObject(requireDocument(QByteArray(R"({"a":1})"))).value("a"), 1);
        QCOMPARE(requireArray(requireDocument(QByteArray("[1,2]"))).size(), 2);
        // The four letters "qbjs" are recognised as binary JSON and get a message of their own.
        // Three of them are not enough and lead to the usual parser error, of which only the
        // beginning is compared because the rest comes from Qt.
        QCOMPARE(messageOf([] { requireDocument(QByteArray("qbjs{}"), "Pack"); }),
                 "Pack: Invalid JSON. Binary JSON unsupported");
        QCOMPARE(messageOf([] { requireDocument(QByteArray(), "Pack"); }), "Pack: Error parsing JSON: illegal value");
        QVERIFY(messageOf([] { requireDocument(QByteArray("qbj"), "Pack"); }).startsWith("Pack: Error parsing JSON: "));
        // Without a name the message speaks of a "Document"; a given name such as "List" takes its
        // place.
        QCOMPARE(messageOf([] { requireObject(requireDocument(QByteArray("[]"))); }), "Document is not an object");
        QCOMPARE(messageOf([] { requireArray(requireDocument(QByteArray("{}")), "List"); }), "List is not an array");
    }

    void readsAndWritesFiles()
    {
        TemporaryData data;
        const QJsonObject object{{"a", 1}};
        // The folder doesn't exist yet and is created by writing. Files are indented and end with
        // a line break, while toText puts all on one line.
        write(object, "folder/file.json");
        QCOMPARE(FS::read("folder/file.json"), "{\n    \"a\": 1\n}\n");
        // The argument type decides: a QString is the path of a file, a QByteArray is the JSON
        // itself.
        QCOMPARE(requireObject(requireDocument(QString("folder/file.json"))), object);
        QCOMPARE(toText(object), R"({"a":1})");
        // A file that can't be read is reported by the exception of the file system, so a caller
        // who catches only JsonException doesn't get it.
        QVERIFY_THROWS_EXCEPTION(FS::FileSystemException, requireDocument(QString("missing")));
    }

    void wantsTheExactType()
    {
        QCOMPARE(requireIsType<QString>(QJsonValue("3")), "3");
        QCOMPARE(requireIsType<bool>(QJsonValue(true)), true);
        QCOMPARE(requireIsType<double>(QJsonValue(3.5)), 3.5);
        // JSON knows only one kind of number, so 3.0 counts as an integer. Values out of range are
        // set to the nearest limit, as 1e12 to 2147483647, whereas a fraction or NaN is refused.
        QCOMPARE(requireIsType<int>(QJsonValue(3.0)), 3);
        QCOMPARE(requireIsType<int>(QJsonValue(1e12)), 2147483647);
        // The lowest int is written as a difference because 2147483648 alone doesn't fit into an
        // int.
        QCOMPARE(requireIsType<int>(QJsonValue(-1e12)), -2147483647 - 1);

        QCOMPARE(messageOf([] { requireIsType<QString>(QJsonValue(3)); }), "Value is not a string");
        QCOMPARE(messageOf([] { requireIsType<bool>(QJsonValue(1), "Flag"); }), "Flag is not a bool");
        QCOMPARE(messageOf([] { requireIsType<double>(QJsonValue("3")); }), "Value is not a double");
        // The value is first required to be a number and only then a whole one, hence "double" in
        // the message for an int.
        QCOMPARE(messageOf([] { requireIsType<int>(QJsonValue("3")); }), "Value is not a double");
        QCOMPARE(messageOf([] { requireIsType<int>(QJsonValue(3.5)); }), "Value is not an integer");
        QCOMPARE(messageOf([] { requireIsType<int>(QJsonValue(qQNaN())); }), "Value is not an integer");
        QCOMPARE(messageOf([] { requireIsType<QJsonObject>(QJsonValue()); }), "Value is not an object");
        QCOMPARE(messageOf([] { requireIsType<QJsonArray>(QJsonObject()["x"]); }), "Value is not an array");
    }

    void wantsMembers()
    {
        // A member that is null does exist, so the complaint about "name" is its type and not its
        // absence.
        const QJsonObject object{{"name", QJsonValue::Null}, {"count", 2}, {"files", QJsonArray{1}}};
        QCOMPARE(requireIsType<int>(object, "count"), 2);
        QCOMPARE(messageOf([&] { requireIsType<QString>(object, "key"); }), "'key's parent does not contain 'key'");
        QCOMPARE(messageOf([&] { requireIsType<QString>(object, "name"); }), "'name' is not a string");
        // A given name replaces the key in the message and appears without quotes.
        QCOMPARE(messageOf([&] { requireIsType<QString>(object, "key", "Catpack name"); }),
                 "Catpack names parent does not contain Catpack name");

        // A member that is no array gives an empty list without an exception. A missing member, or
        // an array with an element that is no object, does throw.
        QVERIFY(requireObjectList(object, "count").isEmpty());
        QCOMPARE(messageOf([&] { requireObjectList(object, "files"); }), "Document is not an object");
        QCOMPARE(messageOf([&] { requireObjectList(object, "key"); }), "'key's parent does not contain 'key'");
        const QJsonObject first{{"a", 1}};
        QCOMPARE(requireObjectList({{"list", QJsonArray{first}}}, "list"), QList{first});
    }

    void leavesOutEmptyValues()
    {
        QJsonObject object{{"old", "value"}};
        // An empty value is skipped altogether: it neither adds a key nor clears the one that is
        // there, so "old" keeps its value.
        writeString(object, "old", "");
        writeString(object, "new", "");
        writeStringList(object, "old", {});
        QCOMPARE(object, QJsonObject({{"old", "value"}}));
        writeString(object, "old", "x");
        // The order of the list is kept, not sorted.
        writeStringList(object, "new", {"b", "a"});
        QCOMPARE(object, QJsonObject({{"old", "x"}, {"new", QJsonArray{"b", "a"}}}));
    }

    void convertsSettingsTexts()
    {
        QCOMPARE(fromStringList({"a, b", "ü"}), R"(["a, b","ü"])");
        QCOMPARE(toStringList(R"(["a, b","ü"])"), QStringList({"a, b", "ü"}));
        const QMap<QString, QVariant> map{{"a", 1.5}, {"b", "x"}};
        QCOMPARE(fromMap(map), R"({"a":1.5,"b":"x"})");
        QCOMPARE(toMap(fromMap(map)), map);

        // Capturing starts here, so the conversions above can't add to the lines counted below.
        LogCapture log;
        QVERIFY(toStringList("{}").isEmpty());
        QVERIFY(toStringList("[").isEmpty());
        QVERIFY(toMap("[1]").isEmpty());
        QVERIFY(toMap("no").isEmpty());
        // Texts that don't parse or have the wrong outer type are passed over silently. Only the
        // list with a number among its texts leaves one critical message, so this check has to
        // come before it.
        QVERIFY(log.lines().isEmpty());
        QVERIFY(toStringList(R"(["a",1])").isEmpty());
        QCOMPARE(log.texts(QtCriticalMsg).size(), 1);
    }

    void toleratesGarbageAtTheEnd()
    {
        QJsonParseError error;
        // The text set in advance shows whether the parameter is touched: it is replaced by what
        // follows the first complete document, but stays if there is no such document.
        QString garbage = "before";
        QCOMPARE(parseUntilGarbage(R"({"a":1} xyz)", &error, &garbage).object(), QJsonObject({{"a", 1}}));
        QCOMPARE(garbage.trimmed(), "xyz");
        QCOMPARE(error.error, QJsonParseError::NoError);

        garbage = "before";
        // The object is cut off, so there is nothing complete to return: the document is null and
        // the error is set.
        QVERIFY(parseUntilGarbage(R"({"a":)", &error, &garbage).isNull());
        QVERIFY(error.error != QJsonParseError::NoError);
        QCOMPARE(garbage, "before");
    }
};

QTEST_GUILESS_MAIN(tst_Json)
#include "tst_Json.moc"
