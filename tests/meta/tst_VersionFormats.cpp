// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/BuildConfig.h"
#include "core/Json.h"
#include "meta/JavaMetadata.h"
#include "meta/OneSixVersionFormat.h"
#include "meta/TimeStamp.h"

#include "kit/JsonText.h"
#include "kit/LogCapture.h"

#include <QTest>

namespace {

// Checks the translation between the JSON text of a component and a version file, in both
// directions. Tests for accepted input read a text, write it again and compare the result with the
// form that is written today. Faulty input ends in one of two ways: a questionable value is
// recorded as a problem in a version file that can still be used, while a wrong structure throws a
// JsonException. The order field matters only to callers that ask for it.
VersionFilePtr read(const QByteArray& text, bool requireOrder = false)
{
    return OneSixVersionFormat::versionFileFromJson(jsonDocument(text), "file", requireOrder);
}

/// Reads the version file, and writes it again.
QJsonObject rewritten(const QByteArray& text)
{
    return OneSixVersionFormat::versionFileToJson(read(text)).object();
}

} // namespace

class tst_VersionFormats : public QObject
{
    Q_OBJECT

private slots:
    void keepsWhatItReads()
    {
        const QByteArray library = "'name': 'a:b:1', 'url': 'http://x/', 'natives': {'linux': 'n'}, "
                                   "'extract': {'exclude': ['META-INF/']}, "
                                   "'rules': [{'action': 'disallow', 'os': {'name': 'osx', 'version': '^10'}}, {}], "
                                   "'downloads': {'artifact': {'sha1': '1', 'size': 2, 'url': 'u', 'path': 'p'}, "
                                   "'classifiers': {'n': {'sha1': '1', 'size': 2, 'url': 'u'}}}, "
                                   "'BWR-absoluteUrl': 'http://y', 'BWR-hint': 'local', 'BWR-filename': 'f.jar', "
                                   "'BWR-displayname': 'B'";
        // The text has to be in today's form already, or it could not come back unchanged. Times
        // keep their offset, such as -05:30, instead of being converted to UTC.
        const QByteArray text =
            "{'formatVersion': 1, 'name': 'N', 'uid': 'my.mod-x_1', 'version': '2', 'id': '1.20', "
            "'mainClass': 'M', 'minecraftArguments': '--a', 'type': 'release', 'assets': '8', "
            "'assetIndex': {'sha1': '1', 'size': 2, 'url': 'u', 'totalSize': 3, 'id': '8'}, "
            "'releaseTime': '2013-04-23T12:59:06+00:00', 'time': '2013-04-23T12:59:06-05:30', "
            "'minimumLauncherVersion': 18, 'compatibleJavaMajors': [17, 21], 'compatibleJavaName': 'j', "
            "'downloads': {'server': {'sha1': '1', 'size': 2, 'url': 'u'}}, 'appletClass': 'A', "
            "'+tweakers': ['b', 'a'], '+traits': ['a', 'b', 'c', 'd', 'e', 'f'], '+jvmArgs': ['-b', '-a'], "
            "'+agents': [{'name': 'a:b:1', 'argument': 'x'}, {'name': 'a:b:1'}], 'mainJar': {'name': 'a:b:1'}, "
            "'libraries': [{" +
            library +
            "}, {'name': 'a:c:1', 'downloads': {}}], 'mavenFiles': [{'name': 'a:d:1'}], 'jarMods': [{'name': "
            "'a:e:1'}], 'mods': [{'name': 'a:f:1'}], 'requires': [{'uid': 'net.minecraft', 'equals': '1'}], "
            "'conflicts': [{'uid': 'org.lwjgl'}], 'volatile': true}";
        // Comparing objects ignores the order of keys but not that of lists. The tweakers and JVM
        // arguments are therefore out of alphabetical order, to show that they are not sorted.
        QCOMPARE(rewritten(text), jsonObject(text));
        // The uid uses the permitted special characters, and 18 is the highest launcher version
        // without a warning, so this also checks both limits from the accepted side.
        QCOMPARE(read(text)->getProblemSeverity(), ProblemSeverity::None);
    }

    void writesTodaysForm_data()
    {
        QTest::addColumn<QByteArray>("old");
        QTest::addColumn<QByteArray>("current");
        const auto row = [](const char* name, const QByteArray& old, const QByteArray& current) {
            QTest::newRow(name) << old << current;
        };
        row("no format version", "", "");
        row("format version 0", "'formatVersion': 0", "");
        row("old uid", "'fileId': 'a.b'", "'uid': 'a.b'");
        // The present name of a member wins over the old one, wherever it stands in the text.
        row("both uids", "'fileId': 'a.b', 'uid': 'c'", "'uid': 'c'");
        // These members are dropped quietly when they have the wrong type. Others, such as
        // 'appletClass', make reading fail, as refusesWrongStructure shows.
        row("texts of other types", "'name': 1, 'version': null, 'releaseTime': 5, 'time': 'soon'", "");
        // Order and runtimes are read but not written back, and 'volatile' is written only when it
        // is true.
        row("never written", "'order': 7, 'runtimes': [{}], 'volatile': false", "");
        // The entries of 'libraries' come first in the result, although '+libraries' stands first
        // in the text.
        row("both library lists", "'+libraries': [{'name': 'a:b:2'}], 'libraries': [{'name': 'a:b:1'}]",
            "'libraries': [{'name': 'a:b:1'}, {'name': 'a:b:2'}]");
        // The old game version turns into a requirement. If the game is required already, that
        // entry stays as it is, even without a version, as the next row shows.
        row("game version", "'mcVersion': '1.12'", "'requires': [{'uid': 'net.minecraft', 'equals': '1.12'}]");
        row("game version again", "'mcVersion': '1.12', 'requires': [{'uid': 'net.minecraft'}]",
            "'requires': [{'uid': 'net.minecraft'}]");
        row("misspelt address", "'mods': [{'name': 'a:b:1', 'BWR-absulute_url': 'u'}]",
            "'mods': [{'name': 'a:b:1', 'BWR-absoluteUrl': 'u'}]");
        // Where both spellings are given, the value of the correct one counts, so the result is
        // 'v'.
        row("both addresses", "'mods': [{'name': 'a:b:1', 'BWR-absulute_url': 'u', 'BWR-absoluteUrl': 'v'}]",
            "'mods': [{'name': 'a:b:1', 'BWR-absoluteUrl': 'v'}]");
        // What to exclude from extraction matters for native libraries only, so it is lost without
        // 'natives'.
        row("extract without natives", "'mods': [{'name': 'a:b:1', 'extract': {'exclude': ['x']}}]",
            "'mods': [{'name': 'a:b:1'}]");
        // A single classifier of the wrong type is left out, and the others stay.
        row("native that is no text", "'mods': [{'name': 'a:b:1', 'natives': {'linux': 1, 'osx': 'n'}}]",
            "'mods': [{'name': 'a:b:1', 'natives': {'osx': 'n'}}]");
        row("assets without index", "'assets': 'legacy'", "'assets': 'legacy'");
        // UTC is written as an offset, so the short form with Z does not come back.
        row("UTC", "'time': '2013-04-23T12:59:06Z'", "'time': '2013-04-23T12:59:06+00:00'");
        // A main jar is made up from the client download: the id becomes its version and the
        // download its artifact. The original download is kept beside it.
        row("client download", "'id': '1', 'downloads': {'client': {'sha1': '1', 'size': 2, 'url': 'u'}}",
            "'id': '1', 'downloads': {'client': {'sha1': '1', 'size': 2, 'url': 'u'}}, 'mainJar': {'name': "
            "'com.mojang:minecraft:1:client', 'downloads': {'artifact': {'sha1': '1', 'size': 2, 'url': 'u'}}}");
    }
    void writesTodaysForm()
    {
        QFETCH(QByteArray, old);
        QFETCH(QByteArray, current);
        QJsonObject expected = jsonObject("{" + current + "}");
        // The format version is written whether or not the old text had one, so the rows leave it
        // out.
        expected["formatVersion"] = 1;
        QCOMPARE(rewritten("{" + old + "}"), expected);
    }

    void readsOldJarMods()
    {
        const QByteArray text = "{'name': 'Foo (jar mod)', '+jarMods': [{'name': 'x.jar'}, "
                                "{'name': 'y.jar', 'originalName': 'Y'}]}";
        const QList<LibraryPtr> jarMods = read(text)->jarMods;
        QCOMPARE(jarMods.size(), 2);
        // The display name comes from the component, without its " (jar mod)" ending. The second
        // entry has an 'originalName', which is used instead.
        QCOMPARE(jarMods[0]->displayNameOverride, "Foo");
        // What the old form calls the name is really a file name. It moves to the file name, and
        // the library gets a generated name.
        QCOMPARE(jarMods[0]->fileNameOverride, "x.jar");
        QVERIFY(jarMods[0]->isLocal() && jarMods[0]->name.isValid());
        QCOMPARE(jarMods[0]->name.groupId(), "org.bellweir.jarmods");
        QCOMPARE(jarMods[1]->displayNameOverride, "Y");
        // Reading the same text twice gives two names, so the generated name must not be used to
        // recognize a jar mod across readings.
        QVERIFY(jarMods[0]->name.toString() != read(text)->jarMods[0]->name.toString());

        // The new list counts even when it is empty, and the old one is then not looked at.
        QCOMPARE(read("{'jarMods': [], '+jarMods': [{'name': 'x.jar'}]}")->jarMods.size(), 0);
    }

    void readsOrderOnDemand()
    {
        LogCapture log;
        // An order that was not asked for is ignored and stays 0, although the text has one.
        QCOMPARE(read("{'uid': 'a', 'order': 7}")->order, 0);
        QCOMPARE(read("{'uid': 'a', 'order': 7}", true)->order, 7);
        QVERIFY(!log.contains("order"));
        // A missing order is logged and read as 0, but does not throw.
        QCOMPARE(read("{'uid': 'a'}", true)->order, 0);
        QCOMPARE(log.texts(QtCriticalMsg), QStringList("\"file\" doesn't contain an order field"));
    }

    void readsRuntimes()
    {
        const auto runtimes = read("{'runtimes': [{'name': 'b'}, 3, {'name': 'a'}]}")->runtimes;
        // The 3 is no object and still becomes an entry, so positions in the list match those in
        // the text.
        QCOMPARE(runtimes.size(), 3);
        QCOMPARE(runtimes[0]->m_name, "b");
    }

    void reportsProblems_data()
    {
        QTest::addColumn<QByteArray>("members");
        QTest::addColumn<QString>("problem");
        QTest::addColumn<bool>("isError");
        const auto error = [](const QByteArray& members, const QString& problem) {
            // The members are also the name of the row, so a failure shows the input itself.
            QTest::newRow(members) << members << problem << true;
        };
        const auto warning = [](const QByteArray& members, const QString& problem) {
            QTest::newRow(members) << members << problem << false;
        };
        // Between the quotes of the JSON text, '\\n' becomes an escape for a line break. The last
        // value is a number, which is no usable uid either.
        for (const char* uid : {"''", "'my..mod'", "'.mod'", "'mod/evil'", "'mod\\n'", "'..'", "1"}) {
            error(QByteArray("'uid': ") + uid,
                  "The component's 'uid' contains illegal characters! This can cause security issues.");
        }
        // The presence of these members is the problem; the value 1 would not be a fitting type
        // for them.
        for (const QByteArray key :
             {"tweakers", "-libraries", "-tweakers", "-minecraftArguments", "+minecraftArguments"})
            error("'" + key + "': 1", "Version file contains unsupported element '" + key + "'");
        // An id alone is not enough to find the main jar. With a client download beside it, one is
        // made up, as in the row "client download" above.
        error("'id': '1.20'",
              "URL for the main jar could not be determined - Mojang removed the server that we used as fallback.");
        // The name contains a placeholder of QString::arg, which would be mangled if the message
        // went through arg() again after the name was inserted.
        error("'mods': [{'name': 'b%2'}]", "Library b%2 name is broken and cannot be processed.");
        // Two empty lists are enough for the warning. The entries of both would still be used,
        // which makes this no error.
        warning("'libraries': [], '+libraries': []",
                "Version file has both '+libraries' and 'libraries'. This is no longer supported.");
        // The number is written as 19.0 and has to appear as 19 in the message.
        warning("'minimumLauncherVersion': 19.0",
                "The 'minimumLauncherVersion' value of this version (19) is higher than supported by " +
                    BuildConfig.displayName + " (18). It might not work properly!");
    }
    void reportsProblems()
    {
        QFETCH(QByteArray, members);
        QFETCH(QString, problem);
        QFETCH(bool, isError);
        // A row that states a uid comes later and replaces this one.
        const VersionFilePtr file = read("{'uid': 'a', " + members + "}");
        // One fault must give one problem, not a second one that follows from it.
        QCOMPARE(file->getProblems().size(), 1);
        QCOMPARE(file->getProblems().first().description, problem);
        QCOMPARE(file->getProblemSeverity(), isError ? ProblemSeverity::Error : ProblemSeverity::Warning);
    }

    void refusesWrongStructure_data()
    {
        QTest::addColumn<QString>("message");
        // The text to read is the name of the row, and the test gets it back through
        // currentDataTag(), so there is no column for it.
        const auto row = [](const char* text, const char* message) { QTest::newRow(text) << message; };
        const char* format = "file does not contain a recognizable version of the metadata format.";
        row("[1, 2]", "file is not an object");
        row("{'formatVersion': 2}", format);
        row("{'formatVersion': '1'}", format);
        // This fails only because the test asks for the order; otherwise the member would not be
        // looked at.
        row("{'order': 1.5}", "Value is not an integer");
        row("{'appletClass': 1}", "Value is not a string");
        row("{'volatile': 'yes'}", "'volatile' is not a bool");
        row("{'mainJar': []}", "'mainJar' is not an object");
        row("{'+tweakers': 'x'}", "Value is not an array");
        row("{'+traits': [1]}", "Value is not a string");
        row("{'mods': [1]}", "Value is not an object");
        row("{'mods': [{}]}", "filecontains a library that doesn't have a 'name' field");
        row("{'+jarMods': [{}]}", "filecontains a jarmod that doesn't have a 'name' field");
        row("{'+agents': [{'name': 'a:b:1', 'argument': 1}]}", "Value is not a string");
        // The fraction is refused here, while 19.0 counts as whole and leads to a warning only.
        row("{'minimumLauncherVersion': 21.5}", "Value is not an integer");
        row("{'minimumLauncherVersion': '21'}", "Value is not a double");
        row("{'compatibleJavaMajors': ['17']}", "Value is not a double");
        row("{'downloads': []}", "'downloads' is not an object");
        row("{'downloads': {'client': 1}}", "Value is not an object");
        row("{'assetIndex': []}", "'assetIndex' is not an object");
        // The other members are there, though empty, so the check gets as far as 'totalSize'.
        row("{'assetIndex': {'sha1': '', 'size': 1, 'url': ''}}", "'totalSize's parent does not contain 'totalSize'");
        // An empty name passes as present, which lets reading get to the member that is wrong. The
        // same holds for the rows below.
        row("{'mods': [{'name': '', 'extract': {}}]}", "Value is not an array");
        row("{'mods': [{'name': '', 'natives': []}]}", "Value is not an object");
        row("{'mods': [{'name': '', 'downloads': {'artifact': 1}}]}", "'artifact' is not an object");
        row("{'mods': [{'name': '', 'downloads': {'artifact': {}}}]}", "'sha1's parent does not contain 'sha1'");
    }
    void refusesWrongStructure()
    {
        QFETCH(QString, message);
        try {
            // The rows without an order only cause a log message for it, so they still reach the
            // exception they are about.
            read(QTest::currentDataTag(), true);
            QFAIL("was read");
        } catch (const Json::JsonException& e) {
            QCOMPARE(e.what(), message);
        }
    }

    void refusesEmptyDocuments()
    {
        // A default QJsonDocument holds neither an object nor an array, which must be refused and
        // not be read as an empty version file.
        QVERIFY_THROWS_EXCEPTION(Json::JsonException, OneSixVersionFormat::versionFileFromJson({}, "file", false));
    }

    void writesTimeStamps()
    {
        // In the first offset the hours are zero, so its minus sign would be lost if it were taken
        // from the hours alone. The second has minutes other than 0 or 30.
        for (const QString text :
             {"2013-04-23T12:59:06-00:30", "2013-04-23T12:59:06+05:45", "2013-04-23T12:59:06-11:00"})
            QCOMPARE(timeToS3Time(timeFromS3Time(text)), text);
        QVERIFY(timeFromS3Time("").isNull());
        // The form is right but there is no minute 99, so the result is null and not a time moved
        // on by the surplus.
        QVERIFY(timeFromS3Time("2013-04-23T12:99:06Z").isNull());
    }
};

QTEST_GUILESS_MAIN(tst_VersionFormats)
#include "tst_VersionFormats.moc"
