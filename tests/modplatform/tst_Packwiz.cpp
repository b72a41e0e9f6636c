// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/Packwiz.h"

#include "kit/FileListing.h"
#include "kit/FullDisk.h"
#include "kit/LogCapture.h"

#include <QTemporaryDir>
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
    version.gameVersions = {"1.20.1", "1.9", "1.20.1", "1.20"};
    version.downloadUrl = "https://cdn.test/example%202.jar";
    version.fileName = "example-mod-2.1.0.jar";
    version.loaders = Fabric | Quilt;
    version.hashType = "sha512";
    version.hash = "ab12";
    return createModFormat(pack, version);
}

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
    version.dependencies = {{5678, DependencyType::REQUIRED, {}}, {"x", DependencyType::TOOL, "v"}};
    version.side = Side::Server;
    return createModFormat(pack, version);
}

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

Q_DECLARE_METATYPE(Mod)

class tst_Packwiz : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        m_folder = std::make_unique<QTemporaryDir>();
        m_index = QDir(m_folder->filePath(".index"));
    }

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
        QVERIFY(updateModIndex(m_index, mod));
        QCOMPARE(contentOf(m_index.filePath("example.pw.toml")), text);

        const Mod read = getIndexForMod(m_index, QString("example"));
        QVERIFY(read.isValid());
        QCOMPARE(read.url, mod.url);
        QCOMPARE(read.projectId, mod.projectId);
        QCOMPARE(read.dependencies.size(), mod.dependencies.size());
        QVERIFY(updateModIndex(m_index, read));
        QCOMPARE(contentOf(m_index.filePath("example.pw.toml")), text);
    }

    /// The format has no empty side.
    void namesNoSideWhereThePlatformNamesNone()
    {
        Mod mod = modrinthMod();
        mod.side = Side::NoSide;
        QVERIFY(updateModIndex(m_index, mod));
        QCOMPARE(contentOf(m_index.filePath("example.pw.toml")), QString(modrinthText).remove("side = 'client'\n"));
    }

    void keepsTextsFromOutsideWithinTheirQuotes()
    {
        const QString deepTables = "'''\n" + QString("a.").repeated(100'000) + "a = '''";
        Mod mod = modrinthMod();
        for (const QString& name :
             {QString("It's one"), QString("a'''\nb"), QString("\nfirst line"),
              QString("'''\nside = 'server'\ny = '''"), QString("\"\"\"\\\r\n\x01ü"), deepTables}) {
            mod.name = name;
            QVERIFY(updateModIndex(m_index, mod));
            const Mod read = getIndexForMod(m_index, QString("example"));
            QCOMPARE(read.name, name);
            QCOMPARE(read.side, Side::Client);
        }
    }

    void findsTheFileOfAName()
    {
        QVERIFY(updateModIndex(m_index, modrinthMod("a/../b")));
        QCOMPARE(listingOf(m_folder->path()), (QStringList{".index/", ".index/a-..-b.pw.toml"}));
        QCOMPARE(getIndexForMod(m_index, QString("a/../b")).slug, "a/../b");
        deleteModIndex(m_index, "a/../b");
        QVERIFY(m_index.isEmpty());
        makeFiles(m_folder->path(), {"outside.pw.toml"});
        deleteModIndex(m_index, "../outside");
        QVERIFY(QFile::exists(m_folder->filePath("outside.pw.toml")));

        QVERIFY(updateModIndex(m_index, modrinthMod("Example")));
        QCOMPARE(getIndexForMod(m_index, QString("example.pw.toml")).slug, "example.pw.toml");
        QVERIFY(updateModIndex(m_index, modrinthMod("example")));
        QCOMPARE(m_index.entryList(QDir::Files), QStringList("example.pw.toml"));
        deleteModIndex(m_index, "EXAMPLE");
        QVERIFY(m_index.isEmpty());

        const LogCapture log;
        deleteModIndex(m_index, "example");
        QVERIFY(!getIndexForMod(m_index, QString("example")).isValid());
        QCOMPARE(log.texts(QtWarningMsg), QStringList("Tried to delete non-existent mod metadata for example!"));
        QCOMPARE(log.texts(QtCriticalMsg).first(), "Could not find a match for a valid metadata file!");
    }

    /// Modrinth's slugs can have a "!", which this launcher keeps out of names of new files.
    void keepsTheNameThatAnotherVersionGaveAFile()
    {
        write("yes!", modrinthText.toUtf8());
        QCOMPARE(getIndexForMod(m_index, QString("yes!")).name, "Example Mod");
        QCOMPARE(getIndexForMod(m_index, QVariant("AbCdEf12")).slug, "yes!.pw.toml");
        QVERIFY(updateModIndex(m_index, modrinthMod("yes!")));
        QCOMPARE(m_index.entryList(QDir::Files), QStringList("yes!.pw.toml"));
        deleteModIndex(m_index, "yes!");
        QVERIFY(m_index.isEmpty());
    }

    void leavesTheOldFileWhenItCannotWrite()
    {
        QVERIFY(updateModIndex(m_index, modrinthMod()));
        Mod mod = curseForgeMod();
        mod.fileId = 0;
        QVERIFY(!updateModIndex(m_index, mod));
        mod = modrinthMod();
        mod.fileId = QString();
        QVERIFY(!updateModIndex(m_index, mod));
        mod = modrinthMod();
        mod.projectId = {};
        QVERIFY(!updateModIndex(m_index, mod));
        {
            const FullDisk fullDisk;
            QVERIFY(!updateModIndex(m_index, curseForgeMod()));
        }
        QCOMPARE(contentOf(m_index.filePath("example.pw.toml")), modrinthText);
    }

    /// An instance can be copied with links in place of its files.
    void doesNotWriteThroughALink()
    {
        const QString original = m_folder->filePath("original");
        makeFiles(m_folder->path(), {"original", ".index/"});
        QVERIFY(QFile::link(original, m_index.filePath("example.pw.toml")));
        QVERIFY(updateModIndex(m_index, modrinthMod()));
        QCOMPARE(contentOf(original), "original");
        QCOMPARE(contentOf(m_index.filePath("example.pw.toml")), modrinthText);
    }

    void readsWhatOthersWrote()
    {
        write("both", "x-korvellauncher-mc-versions = [ '1.20', 3, '', '1.9', '1.09', '1.20' ]\n"
                      "x-korvellauncher-loaders = 'fabric'\nfilename = 7\n"
                      "x-korvellauncher-dependencies = [ 1, { addonId = 'a', type = 'optional' } ]\n"
                      "[download]\n"
                      "[update.modrinth]\nmod-id = 'a'\n"
                      "[update.curseforge]\nproject-id = 12.0\nfile-id = 99999999999\n");
        const Mod mod = getIndexForMod(m_index, QString("both"));
        QVERIFY(mod.isValid());
        QCOMPARE(mod.provider, ResourceProvider::CurseForge);
        QCOMPARE(mod.projectId, QVariant(12));
        QCOMPARE(mod.fileId, QVariant(0));
        QCOMPARE(mod.side, Side::Both);
        QCOMPARE(mod.filename, "");
        QCOMPARE(mod.mcVersions, (QStringList{"1.09", "1.9", "1.20"}));
        QCOMPARE(mod.dependencies.size(), 1);
        QCOMPARE(mod.dependencies.first().type, DependencyType::OPTIONAL);
    }

    void refusesWhatIsNoRecord_data()
    {
        QTest::addColumn<QByteArray>("text");
        QTest::addColumn<QString>("complaint");
        QTest::newRow("empty") << QByteArray() << "No [download] section found on mod metadata!";
        QTest::newRow("no update") << QByteArray("[download]") << "No [update] section found on mod metadata!";
        QTest::newRow("no provider") << QByteArray("[download]\n[update]\nmodrinth = 1")
                                     << "No mod provider on mod metadata!";
        QTest::newRow("cut off") << QByteArray("name = 'Exa") << "Could not open file example.pw.toml!";
        QTest::newRow("too deep") << "a" + QByteArray(".a").repeated(100'000) + " = 1"
                                  << "Could not open file example.pw.toml!";
    }
    void refusesWhatIsNoRecord()
    {
        QFETCH(const QByteArray, text);
        QFETCH(const QString, complaint);
        write("example", text);
        const LogCapture log;
        const Mod mod = getIndexForMod(m_index, QString("example"));
        QVERIFY(!mod.isValid());
        QVERIFY(log.contains(complaint));
    }

    void findsARecordByItsProject()
    {
        QVERIFY(updateModIndex(m_index, modrinthMod("Second")));
        QVERIFY(updateModIndex(m_index, modrinthMod("first")));
        QVERIFY(updateModIndex(m_index, curseForgeMod()));
        write("another", "1234");

        QCOMPARE(getIndexForMod(m_index, QVariant("AbCdEf12")).slug, "first.pw.toml");
        QCOMPARE(getIndexForMod(m_index, QVariant(1234)).slug, "example.pw.toml");
        QCOMPARE(getIndexForMod(m_index, QVariant(qint64(1234))).slug, "example.pw.toml");
        QVERIFY(!getIndexForMod(m_index, QVariant(123)).isValid());
        QVERIFY(!getIndexForMod(m_index, QVariant()).isValid());
    }

private:
    void write(const QString& slug, const QByteArray& text)
    {
        QVERIFY(m_index.mkpath("."));
        QFile file(m_index.filePath(slug + ".pw.toml"));
        QVERIFY(file.open(QFile::WriteOnly) && file.write(text) == text.size());
    }

    std::unique_ptr<QTemporaryDir> m_folder;
    QDir m_index;
};

QTEST_GUILESS_MAIN(tst_Packwiz)
#include "tst_Packwiz.moc"
