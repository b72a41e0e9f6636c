// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/ModrinthIndex.h"

#include "core/FileSystem.h"
#include "core/Json.h"
#include "kit/JsonText.h"
#include "kit/TemporaryData.h"

#include <QTest>

// Checks how a Modrinth index is read, without a network or an instance. The tests give only the
// members they care about, in single quotes for legibility, and load() merges them into a minimal
// valid index, writes it to disk and reads it back. One pair of functions covers the accepted file
// entries and another the exact text of each refusal.
class tst_ModrinthIndex : public QObject
{
    Q_OBJECT

private slots:
    void readsFiles_data()
    {
        QTest::addColumn<QByteArray>("files");
        QTest::addColumn<QStringList>("result");
        // The digest is in mixed case on purpose. It is read into bytes, so the expected text
        // shows it in lower case.
        const QByteArray hashes = "'hashes': {'sha512': '0aFF'}";
        const auto file = [&](const QByteArray& members) { return "{" + hashes + ", " + members + "}"; };
        const QString end = " 0aff ";
        // After the C++ and JSON escapes the path is "mods\a?.jar". The backslash becomes a slash
        // and the question mark, which not every file system accepts, becomes a dash.
        QTest::newRow("plain") << file("'path': 'mods\\\\a?.jar', 'downloads': ['https://a/1', 'https://b/1']")
                               << QStringList("mods/a-.jar" + end + "https://a/1 https://b/1");
        // Entries a and c are kept, and b moves behind them because it is optional. d names just
        // the server and is dropped, as is e, whose missing digest raises no error.
        QTest::newRow("sides") << file("'path': 'a', 'env': {'client': 'required'}") + ", " +
                                      file("'path': 'b', 'env': {'client': 'optional'}") + ", " +
                                      file("'path': 'c', 'env': {}") + ", " +
                                      file("'path': 'd', 'env': {'server': 'required'}") +
                                      ", {'path': 'e', 'env': {'client': 'unsupported'}}"
                               << QStringList{"a" + end, "c" + end, "b" + end + "optional"};
        // A malformed address is skipped as long as another one is usable. refusesOthers() covers
        // the case where none is left.
        QTest::newRow("one good address") << file("'path': 'a', 'downloads': ['http://a b:x', 'https://a/1']")
                                          << QStringList("a" + end + "https://a/1");
    }
    void readsFiles()
    {
        QFETCH(QByteArray, files);
        QStringList result;
        // Binding to a member of the returned index keeps the whole temporary alive for the loop.
        for (const ModrinthIndex::File& file : load("'files': [" + files + "]").files)
            result += file.path + ' ' + file.hash.toHex() + ' ' + QUrl::toStringList(file.downloads).join(' ') +
                      (file.isOptional ? "optional" : "");
        QTEST(result, "result");
    }

    void readsVersions()
    {
        const ModrinthIndex index = load(
            "'name': 'Trails', 'versionId': '2', 'dependencies': {'minecraft': '1.20.1', 'fabric-loader': '0.16'}");
        QCOMPARE(index.name + ' ' + index.versionId + ' ' + index.gameVersion, "Trails 2 1.20.1");
        // The name used in the index is translated to the launcher's component id, and the game
        // version is not among the loaders.
        QCOMPARE(index.loaderVersions, (QMap<QString, QString>{{"net.fabricmc.fabric-loader", "0.16"}}));
    }

    void refusesOthers_data()
    {
        QTest::addColumn<QByteArray>("members");
        QTest::addColumn<QString>("reason");
        const auto row = [](const QByteArray& members, const QString& reason) {
            QTest::newRow(members) << members << reason;
        };
        row("'formatVersion': 2", "Unknown format version: 2");
        // A number in quotes is refused, not converted.
        row("'formatVersion': '1'", "modrinth.index.json is not a double");
        row("'game': 'Minecraft'", "Unknown game: Minecraft");
        row("'files': {}", "modrinth.index.json is not an array");
        row("'files': [{'path': 'a', 'hashes': {'sha1': '00'}}]", "'sha512's parent does not contain 'sha512'");
        row("'files': [{'path': 'a', 'hashes': {'sha512': '00'}, 'downloads': ['http://a b:x']}]",
            "Download URL for a is not a correctly formatted URL");
        row("'dependencies': {'liteloader': '1'}", "Unknown dependency type: liteloader");
        row("'dependencies': {'quilt-loader': 1}", "Quilt Loader version is not a string");
    }
    void refusesOthers()
    {
        QFETCH(QByteArray, members);
        try {
            load(members);
            // Reached only if load() threw nothing, which means that a bad index was accepted.
            QFAIL("It was read");
        } catch (const Exception& e) {
            QTEST(QString(e.what()), "reason");
        }
    }

private:
    /// Loads a complete index, with these members added or replaced.
    ModrinthIndex load(const QByteArray& members)
    {
        const QJsonObject index =
            jsonObject("{'formatVersion': 1, 'game': 'minecraft', 'files': [], 'dependencies': {}}");
        // Members given by the test replace those of the same name: "'formatVersion': 2" changes
        // that one value and leaves the game, the files and the dependencies valid.
        FS::write("index.json", Json::toText(with(index, jsonObject("{" + members + "}"))));
        return ModrinthIndex::load("index.json");
    }

    const TemporaryData m_data;
};

QTEST_GUILESS_MAIN(tst_ModrinthIndex)
#include "tst_ModrinthIndex.moc"
