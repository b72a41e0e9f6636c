// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/Packwiz.h"

#include "kit/LogCapture.h"

#include <QTest>

using namespace ModPlatform;
using namespace Packwiz::V1;

namespace {

Mod modrinthMod(const QString& slug = "example", const QString& projectId = "AbCdEf12")
{
    IndexedPack pack;
    pack.projectId = projectId;
    pack.name = "Example Mod";
    pack.slug = slug;
    pack.side = Side::Client;
    IndexedVersion version;
    version.fileId = "GhIjKl34";
    version.versionName = "Example 2.1";
    version.versionNumber = "2.1.0";
    version.versionType = IndexedVersionType::Release;
    // Unsorted and with a duplicate on purpose. The text below must have 1.9, 1.20, 1.20.1, sorted
    // as versions and not as strings.
    version.gameVersions = {"1.20.1", "1.9", "1.20.1", "1.20"};
    // The escaped space is written as a plain one in the record, and reading it must give an equal
    // address again.
    version.downloadUrl = "https://cdn.test/example%202.jar";
    version.fileName = "example-mod-2.1.0.jar";
    version.loaders = Fabric | Quilt;
    version.hashType = "sha512";
    version.hash = "ab12";
    return createModFormat(pack, version);
}

// Differs from the Modrinth mod where the format does: ids are numbers, and version number,
// release type, loaders and game versions are left unset to show what is written in their place.
Mod curseForgeMod()
{
    IndexedPack pack;
    pack.projectId = 1234;
    pack.provider = ResourceProvider::CurseForge;
    pack.name = "Example";
    pack.slug = "example";
    pack.side = Side::Both;
    IndexedVersion version;
    version.fileId = 4711;
    version.versionName = "Example 2.1";
    version.downloadUrl = "https://cdn.test/example.jar";
    version.fileName = "example.jar";
    version.hashType = "sha1";
    version.hash = "cd34";
    // One id is a number and one a text, but both are written as strings. The empty version of the
    // first is left out.
    version.dependencies = {{5678, DependencyType::REQUIRED, {}}, {"x", DependencyType::TOOL, "v"}};
    // The side of the version takes precedence over that of the project, so the record says
    // "server" and not both.
    version.side = Side::Server;
    return createModFormat(pack, version);
}

// The exact text expected, so key order, quotes and the missing final line end all count.
const QString modrinthText = R"(filename = 'example-mod-2.1.0.jar'
name = 'Example Mod'
side = 'client'
x-korvellauncher-dependencies = []
x-korvellauncher-loaders = [ 'quilt', 'fabric' ]
x-korvellauncher-mc-versions = [ '1.9', '1.20', '1.20.1' ]
x-korvellauncher-release-type = 'release'
x-korvellauncher-version-number = '2.1.0'

[download]
hash = 'ab12'
hash-format = 'sha512'
mode = 'url'
url = 'https://cdn.test/example 2.jar'

[update.modrinth]
mod-id = 'AbCdEf12'
version = 'GhIjKl34')";

// The download address is not recorded for CurseForge: the mode points to the platform's metadata
// and the url stays empty. The version's name stands in for its missing number.
const QString curseForgeText = R"(filename = 'example.jar'
name = 'Example'
side = 'server'
x-korvellauncher-loaders = []
x-korvellauncher-mc-versions = []
x-korvellauncher-release-type = 'unknown'
x-korvellauncher-version-number = 'Example 2.1'

[download]
hash = 'cd34'
hash-format = 'sha1'
mode = 'metadata:curseforge'
url = ''

[update.curseforge]
file-id = 4711
project-id = 1234

[[x-korvellauncher-dependencies]]
addonId = '5678'
type = 'REQUIRED'

[[x-korvellauncher-dependencies]]
addonId = 'x'
type = 'TOOL'
version = 'v')";

} // namespace

// Lets Mod be a column type of the test data.
Q_DECLARE_METATYPE(Mod)

class tst_Packwiz : public QObject
{
    Q_OBJECT

private slots:
    void keepsTheFormatOfItsFiles_data()
    {
        QTest::addColumn<Mod>("mod");
        QTest::addColumn<QString>("text");
        QTest::newRow("Modrinth") << modrinthMod() << modrinthText;
        QTest::newRow("CurseForge") << curseForgeMod() << curseForgeText;
    }
    void keepsTheFormatOfItsFiles()
    {
        QFETCH(const Mod, mod);
        QFETCH(const QString, text);
        // Records already on users' disks have this form, so a change in the output shows up here
        // first.
        QCOMPARE(QString(toText(mod)), text);

        const Mod read = fromText(text.toUtf8(), "example");
        QVERIFY(read.isValid());
        QCOMPARE(read.url, mod.url);
        QCOMPARE(read.projectId, mod.projectId);
        QCOMPARE(read.dependencies.size(), mod.dependencies.size());
        // Reading and writing again must reproduce the text, or records would change whenever they
        // are saved.
        QCOMPARE(QString(toText(read)), text);
    }

    /// The format allows no empty side.
    void namesNoSideWhereThePlatformNamesNone()
    {
        Mod mod = modrinthMod();
        mod.side = Side::NoSide;
        QCOMPARE(QString(toText(mod)), QString(modrinthText).remove("side = 'client'\n"));
    }

    void keepsTextsFromOutsideWithinTheirQuotes()
    {
        // If this name broke out of its quotes, the parser would meet a key nested 100,000 levels
        // deep.
        const QString deepTables = "'''\n" + QString("a.").repeated(100'000) + "a = '''";
        Mod mod = modrinthMod();
        // Quotes, line breaks and control characters each try to end or alter the string. The
        // fourth name would set the side to "server" if it got out, which is why the side is
        // checked along with the name.
        for (const QString& name :
             {QString("It's one"), QString("a'''\nb"), QString("\nfirst line"),
              QString("'''\nside = 'server'\ny = '''"), QString("\"\"\"\\\r\n\x01ü"), deepTables}) {
            mod.name = name;
            const Mod read = fromText(toText(mod), "example");
            QCOMPARE(read.name, name);
            QCOMPARE(read.side, Side::Client);
        }
    }

    void writesNothingThatDoesNotTellWhichFileItIs()
    {
        Mod mod = curseForgeMod();
        // Zero counts as no id for CurseForge, just as an empty string or an unset value does for
        // Modrinth below.
        mod.fileId = 0;
        QCOMPARE(toText(mod), "");
        mod = modrinthMod();
        mod.fileId = QString();
        QCOMPARE(toText(mod), "");
        mod = modrinthMod();
        mod.projectId = {};
        QCOMPARE(toText(mod), "");
    }

    void readsWhatOthersWrote()
    {
        // Mixes wrong types, duplicates and missing keys. Bad values are dropped or replaced by
        // defaults one at a time, and the record as a whole stays valid.
        const Mod mod = fromText("x-korvellauncher-mc-versions = [ '1.20', 3, '', '1.9', '1.09', '1.20' ]\n"
                                 "x-korvellauncher-loaders = 'fabric'\nfilename = 7\n"
                                 "x-korvellauncher-dependencies = [ 1, { addonId = 'a', type = 'optional' } ]\n"
                                 "[download]\n"
                                 "[update.modrinth]\nmod-id = 'a'\n"
                                 "[update.curseforge]\nproject-id = 12.0\nfile-id = 99999999999\n",
                                 "both");
        QVERIFY(mod.isValid());
        // Both update sections are present, and CurseForge wins.
        QCOMPARE(mod.provider, ResourceProvider::CurseForge);
        QCOMPARE(mod.projectId, QVariant(12));
        // 99999999999 does not fit into 32 bits and is read as 0, not cut down to some other
        // file's id.
        QCOMPARE(mod.fileId, QVariant(0));
        QCOMPARE(mod.side, Side::Both);
        QCOMPARE(mod.filename, "");
        // The number, the empty string and the second 1.20 are gone. "1.09" and "1.9" are
        // different texts and both stay.
        QCOMPARE(mod.mcVersions, (QStringList{"1.09", "1.9", "1.20"}));
        QCOMPARE(mod.dependencies.size(), 1);
        // Types are written in capitals but read in lower case as well.
        QCOMPARE(mod.dependencies.first().type, DependencyType::OPTIONAL);
    }

    void refusesWhatIsNoRecord_data()
    {
        QTest::addColumn<QByteArray>("text");
        QTest::addColumn<QString>("complaint");
        QTest::newRow("empty") << QByteArray() << "No [download] section found on mod metadata!";
        QTest::newRow("no update") << QByteArray("[download]") << "No [update] section found on mod metadata!";
        // The key "modrinth" exists but is not a table, so it does not count as a provider.
        QTest::newRow("no provider") << QByteArray("[download]\n[update]\nmodrinth = 1")
                                     << "No mod provider on mod metadata!";
    }
    void refusesWhatIsNoRecord()
    {
        QFETCH(const QByteArray, text);
        QFETCH(const QString, complaint);
        // The capture must exist before fromText() runs, or the complaint would be missed.
        const LogCapture log;
        QVERIFY(!fromText(text, "example").isValid());
        QVERIFY(log.contains(complaint));
    }

    void throwsWhenItCannotRead()
    {
        // One text is cut off inside a string, the other nests 100,000 levels deep. Both must end
        // in an exception that the caller can catch, not in an exhausted stack.
        for (const QByteArray& text : {QByteArray("name = 'Exa"), "a" + QByteArray(".a").repeated(100'000) + " = 1"})
            QVERIFY_THROWS_EXCEPTION(std::exception, fromText(text, "example"));
    }
};

QTEST_GUILESS_MAIN(tst_Packwiz)
#include "tst_Packwiz.moc"
