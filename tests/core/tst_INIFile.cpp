// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/INIFile.h"

#include "core/FileSystem.h"
#include "kit/FullDisk.h"

#include <QSettings>
#include <QTemporaryDir>
#include <QTest>

using Values = QMap<QString, QVariant>;

// Checks how INIFile reads settings of several formats, brings them to version 1.3 and writes
// them. Input goes in as bytes or by a path, and the object is then compared as a map of keys and
// values. For files of the current version QSettings serves as the reference, except for values
// that would be costly to build, which INIFile has to leave out. The remaining tests cover limits,
// damaged files and saving without enough room. The tests share one temporary folder, so each uses
// file names of its own.
class tst_INIFile : public QObject
{
    Q_OBJECT

private slots:
    void loads_data()
    {
        QTest::addColumn<QByteArray>("content");
        QTest::addColumn<Values>("values");

        // The first form has neither sections nor a version. Quotes around a value go away, a
        // comment ends it unless the # is escaped, lines without = are skipped, and the last of
        // two equal keys wins. The result gets ConfigVersion 1.3 although the file names none.
        QTest::newRow("first form") << QByteArray("Name = \"a,b\"\n"
                                                  "Path=\\\\x # comment\n"
                                                  "#Off=1\n"
                                                  "   \n"
                                                  "no value\n"
                                                  "Hash=a\\#b # comment\n"
                                                  "Tab=a\\tb\\nc\n"
                                                  "Twice=1\n"
                                                  "Twice=2\n"
                                                  "PagedGeometry=AdnQ\n")
                                    << Values{{"ConfigVersion", "1.3"}, {"Name", "a,b"},    {"Path", "\\x"},
                                              {"Hash", "a#b"},          {"Tab", "a\tb\nc"}, {"Twice", "2"},
                                              {"PagedGeometry", "AdnQ"}};
        // Version 1.1 left an additional pair of quotes in some values: Args loses it, while Word
        // keeps its own. The next row has the same Args text under version 1.2, and there the
        // quotes are part of the value.
        QTest::newRow("1.1: quotes left over")
            << QByteArray("[General]\nConfigVersion=1.1\nArgs=\"\\\"-Da=b\\\"\"\nWord=\"\\\"x\\\"\"\n")
            << Values{{"ConfigVersion", "1.3"}, {"Args", "-Da=b"}, {"Word", "\"x\""}};
        // Raw bytes become Base64, so \x1\x2 turns into AQI=, while MainWindowState was Base64
        // before and only loses its wrapper. Lists and maps become JSON texts. The section and the
        // backslash in a key both end up as slashes: UI/Mod_Page/Columns.
        QTest::newRow("1.2: bytes, lists and maps")
            << QByteArray("[General]\nConfigVersion=1.2\nArgs=\"\\\"-Da=b\\\"\"\n"
                          "WideBarVisibility_Mods=@ByteArray(\\x1\\x2)\n"
                          "MainWindowState=\"@ByteArray(AAAA/w==)\"\n"
                          "linkedInstances=a, b\n"
                          R"~(Env="@Variant(\0\0\0\b\0\0\0\x1\0\0\0\x2\0\x41\0\0\0\n\0\0\0\x2\0\x62)")~"
                          "\n[UI]\nMod_Page\\Columns=@ByteArray(\\x1\\x2)\n")
            << Values{{"ConfigVersion", "1.3"},
                      {"Args", "\"-Da=b\""},
                      {"WideBarVisibility_Mods", "AQI="},
                      {"MainWindowState", "AAAA/w=="},
                      {"linkedInstances", R"(["a","b"])"},
                      {"Env", R"({"A":"b"})"},
                      {"UI/Mod_Page/Columns", "AQI="}};
        // Nothing is converted in a file from a later version: the version stays 2, and the list
        // stays a list instead of becoming JSON.
        QTest::newRow("a later version stays")
            << QByteArray("[General]\nConfigVersion=2\nlinkedInstances=a, b\n")
            << Values{{"ConfigVersion", "2"}, {"linkedInstances", QStringList{"a", "b"}}};
    }

    void loads()
    {
        QFETCH(QByteArray, content);
        INIFile file;
        QVERIFY(file.loadFile(content));
        QTEST(Values(file), "values");
    }

    /// QSettings would build these values: deeply nested lists, or lists as long as the file claims.
    void leavesOutForgedValues()
    {
        const QByteArray list = R"(\0\0\0\t\0\0\0\x1)"; // a list with one element, which follows
        // Long becomes a list of 100,001 empty entries, and Deep nests 200,000 lists. Huge claims
        // a giant number of elements but has none. Escaped writes the @ as \x40, so a search in
        // the raw text would miss it, and in Listed the value hides behind a harmless first
        // element.
        const QByteArray text = R"~([General]
ConfigVersion=1.3
Long=%2
Deep="@Variant(%1)"
Huge="@Variant(\0\0\0\t\xff\xff\xff\xff)"
Escaped="\x40Variant(\0\0\0\t\0\0\0\0)"
Listed=a, "@Variant(\0\0\0\t\0\0\0\0)"
Time="@DateTime(\0\0\0\x10\0\0\0\0)"
Name=x
)~";
        INIFile file;
        // Such values don't make the file unreadable: loading succeeds, and the harmless keys
        // around them survive.
        QVERIFY(file.loadFile(
            QByteArray(text).replace("%1", list.repeated(200'000)).replace("%2", QByteArray(100'000, ','))));
        QCOMPARE(Values(file), (Values{{"ConfigVersion", "1.3"}, {"Name", "x"}}));

        QByteArray lists("[General]\n"); // each is short enough, but all together fill the memory
        // 200 keys with 9000 commas each make 1.8 million list entries. In contrast to the single
        // values above, this total makes the whole load fail.
        for (int key = 0; key < 200; ++key)
            lists += QByteArray::number(key) + '=' + QByteArray(9'000, ',') + '\n';
        QVERIFY(!file.loadFile(lists));
    }

    /// An open quote hides the lines from the check for the newer formats.
    void limitsTheKeysOfTheFirstFormat()
    {
        QByteArray text = "notes=\"\n";
        for (int key = 0; key < 20'000; ++key)
            text += QByteArray::number(key) + "=\n";
        INIFile file;
        QVERIFY(file.loadFile(text));
        // The load succeeds but doesn't take in all of the 20,000 keys.
        QVERIFY(file.size() < 15'000);
    }

    /// QSettings also writes these files.
    void readsWhatQSettingsReads()
    {
        int number = 0;
        // Each line is put behind a [General] header with version 1.3, so no conversion from an
        // older format can blur the comparison. The lines are about blanks, quotes, escapes,
        // encodings, repeated keys and odd section names.
        for (const char* line : {"A=",
                                 "A=a b",
                                 " A = a ",
                                 "A=a \t",
                                 "A=a\r",
                                 "A=a\rB=b",
                                 "A=x=y",
                                 "A=a,b",
                                 "A=a;b",
                                 "A=\"a;b,c\"",
                                 "A=\"a\", \"b\"",
                                 "A=\"a\"b\"",
                                 R"(A="\"a\" \\ \n")",
                                 R"(A="\x41;\t")",
                                 R"(A="a\")",
                                 R"(A=a\nb)",
                                 "A=\"",
                                 "A=\"\"",
                                 "A=\" a \"",
                                 "A=@@a",
                                 "A=@ByteArray(a)",
                                 "A=\"@ByteArray(a)\"",
                                 "A=\xc3\xbc",
                                 "A=\xfc",
                                 "A=1\nA=2",
                                 "A%20B=1",
                                 "a\\b=1",
                                 "\n;A=1",
                                 "A=1\n\n[Other]\nB=2\n\n[More\\]\nB=3",
                                 "[Other]\nB\\C=2\nB=3\n[More\\Keys]\nC=\"x=\"\n[Other]\nB=4",
                                 "[Other\\B]\nC=1\n[Other]\nB\\C=2",
                                 "[%General]\nB=2",
                                 "[ Other ]\nB=2",
                                 "[Other]x\nB=2",
                                 "[]\nB=2",
                                 "A\\\\B=1",
                                 "\\A=1",
                                 "A\\=1",
                                 "A=1\n[General]\nB=2"}) {
            // Each line gets a file of its own, 0.cfg, 1.cfg and so on, so neither reader can see
            // anything of an earlier line.
            const QString path = m_folder.filePath(QString("%1.cfg").arg(number++));
            FS::write(path, QByteArray("[General]\nConfigVersion=1.3\n") + line);
            const QSettings settings(path, QSettings::IniFormat);
            Values expected;
            // The expected values are not written down here but taken from QSettings, so the test
            // follows the Qt version it runs with.
            for (const QString& key : settings.allKeys()) {
                if (const QVariant value = settings.value(key); value.isValid())
                    expected.insert(key, value);
            }
            INIFile file;
            // The line goes along as the message, since otherwise a failure in the loop wouldn't
            // tell which line caused it.
            QVERIFY2(file.loadFile(path), line);
            QVERIFY2(Values(file) == expected, line);
        }
    }

    void readsBackWhatItWrote()
    {
        // The folder "new" doesn't exist yet, so saving has to create it.
        const QString path = m_folder.filePath("new/all.cfg");
        INIFile file;
        // The values hold what the format itself uses: quotes, separators, comment signs,
        // backslashes and line breaks, and also a character that needs two UTF-16 units. The bytes
        // include a zero, hence the explicit length, and one key has brackets and an equals sign.
        file.set("Text", "a=\"b\"; c, # \\ \n ü😀");
        file.set("List", QStringList{"a,b", "c"});
        file.set("Bytes", QByteArray("\0\xff\n", 3));
        file.set("UI/Mod_Page/[Columns]=", "x");
        QVERIFY(file.saveFile(path));
        // Saving also enters the version into the object, not just into the file.
        QCOMPARE(file.get("ConfigVersion", {}), QVariant("1.3"));

        INIFile again;
        // A value set before loading stays if the file doesn't have its key. Loading adds to the
        // object and doesn't clear it first, so the same key is set in the other object before the
        // comparison.
        again.set("Kept", 1);
        QVERIFY(again.loadFile(path));
        file.set("Kept", 1);
        QCOMPARE(Values(again), Values(file));
    }

    void readsAPastedLog()
    {
        const QString path = m_folder.filePath("log.cfg");
        // This one value is as long as FS::maxReadSize, so the file with its header is longer. A
        // settings file must not be refused or cut at that size.
        const QByteArray log(FS::maxReadSize, 'x');
        FS::write(path, "[General]\nConfigVersion=1.3\nnotes=" + log);
        INIFile file;
        QVERIFY(file.loadFile(path));
        QCOMPARE(file.get("notes", {}).toByteArray(), log);
    }

    void refusesDamage_data()
    {
        QTest::addColumn<QByteArray>("content");
        QTest::newRow("section without end") << QByteArray("[General\nConfigVersion=1.3\nName=x\n");
        QTest::newRow("zeros") << QByteArray(100, '\0');
        // With the section in front, each of the 100 keys would be 100,000 characters long: 10
        // million characters from a file of about 100 KB.
        QTest::newRow("long name in many keys")
            << "[General]\nConfigVersion=1.3\n[" + QByteArray(100'000, 'x') + "]\n" + QByteArray("a=\n").repeated(100);
    }

    void refusesDamage()
    {
        QFETCH(QByteArray, content);
        const QString path = m_folder.filePath("damaged.cfg");
        FS::write(path, content);
        // The second attempt has to fail in the same way, so a refused load leaves nothing behind
        // that would let the same file pass later.
        for (int attempt = 0; attempt < 2; ++attempt) {
            INIFile file;
            const QString message =
                "A format error occurred while loading INI file \"" + path + "\" (is the file malformed or corrupted?)";
            QTest::ignoreMessage(QtCriticalMsg, qPrintable(message));
            QVERIFY(!file.loadFile(path));
            // Not even ConfigVersion is set after a failure.
            QVERIFY(file.isEmpty());
        }
    }

    void keepsTheOldFileOnAFullDisk()
    {
        const QString path = m_folder.filePath("full.cfg");
        INIFile file;
        file.set("Name", QString(1000, 'x'));
        QVERIFY(file.saveFile(path));
        const QByteArray before = FS::read(path);

        // The new text has the same length as the old one, so a file overwritten in place would
        // differ in its bytes and not in its size.
        file.set("Name", QString(1000, 'y'));
        {
            // The disk is full only within these braces; the comparison below runs under normal
            // conditions again.
            const FullDisk full(500);
            QVERIFY(!file.saveFile(path));
        }
        QCOMPARE(FS::read(path), before);
    }

    void savesWithoutRoomForTemporaryFiles()
    {
        const QString path = m_folder.filePath("alone/alone.cfg");
        qputenv("XDG_RUNTIME_DIR", "/proc"); // not even root can create files there
        // The result is kept and checked after the variable is removed, because a failing QVERIFY
        // leaves the function at once and the later tests would inherit the setting.
        const bool saved = INIFile().saveFile(path);
        qunsetenv("XDG_RUNTIME_DIR");
        QVERIFY(saved);
        QCOMPARE(FS::read(path), "[General]\nConfigVersion=1.3\n");
        // Hidden files are listed too, so a leftover temporary file beside the target would be
        // noticed.
        QCOMPARE(QDir(m_folder.filePath("alone")).entryList(QDir::Files | QDir::Hidden), QStringList("alone.cfg"));
    }

private:
    QTemporaryDir m_folder;
};

QTEST_GUILESS_MAIN(tst_INIFile)
#include "tst_INIFile.moc"
