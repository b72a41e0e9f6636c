// SPDX-License-Identifier: GPL-3.0-or-later
#include "meta/LaunchProfile.h"
#include "meta/OneSixVersionFormat.h"
#include "meta/RuntimeContext.h"

#include "kit/JsonText.h"
#include "kit/TemporaryData.h"

#include <QTest>

namespace {

// Checks how version files, applied one after another, add up to one launch profile. A test writes
// its components as the members of JSON objects; profileOf parses them and applies them in the
// given order for a 64-bit Linux PC, and the test then queries the profile. The order is part of
// the input, since a later component may replace a value, extend a list or be ignored, depending
// on the member. The last test also turns profiles into file paths for several word sizes.
const RuntimeContext linuxPC{"64", "amd64", "linux"};

/// The profile of these components, in this order.
LaunchProfile profileOf(const QList<QByteArray>& components)
{
    LaunchProfile profile;
    for (const QByteArray& members : components) {
        // The default uid stands first so that a component can state its own: of two equal keys
        // the later one counts, which the test with 'net.minecraft' relies on.
        const QJsonDocument document = jsonDocument("{'uid': 'x', " + members + "}");
        OneSixVersionFormat::versionFileFromJson(document, "file", false)->applyTo(&profile, linuxPC);
    }
    return profile;
}

QByteArray libraries(const QByteArrayList& names, const QByteArray& more = {})
{
    QByteArrayList objects;
    // The text in more goes right behind the closing quote of the name, so it has to begin with a
    // comma.
    for (const QByteArray& name : names)
        objects.append("{'name': '" + name + "'" + more + "}");
    return "[" + objects.join(", ") + "]";
}

QStringList namesOf(const QList<LibraryPtr>& libraries)
{
    QStringList names;
    for (const LibraryPtr& library : libraries)
        names.append(library->name.toString());
    return names;
}

} // namespace

class tst_LaunchProfile : public QObject
{
    Q_OBJECT

private slots:
    void lastStatedValueCounts()
    {
        const LaunchProfile profile =
            profileOf({"'mainClass': 'A', 'appletClass': 'B', 'minecraftArguments': 'C', 'compatibleJavaName': 'D'",
                       "'mainClass': 'E', 'compatibleJavaMajors': [17, 21]",
                       "'mainClass': '', 'minecraftArguments': 'F', 'compatibleJavaMajors': [21]"});
        // The third component states an empty main class, which does not count as a value, so "E"
        // from the second stays.
        QCOMPARE(profile.getMainClass(), "E");
        QCOMPARE(profile.getAppletClass(), "B");
        QCOMPARE(profile.getMinecraftArguments(), "F");
        QCOMPARE(profile.getCompatibleJavaName(), "D");
        // The Java versions are the exception here: they add up over the components, and 21 stays
        // in twice.
        QCOMPARE(profile.getCompatibleJavaMajors(), QList<int>({17, 21, 21}));
    }

    void onlyTheGameSaysWhichGameItIs()
    {
        const QByteArray loader = "'version': '47', 'type': 'beta', 'assets': '5'";
        const LaunchProfile other = profileOf({loader});
        // With the uid 'x', version and assets are passed over, and the assets fall back to
        // "legacy".
        QCOMPARE(other.getMinecraftVersion(), "");
        QCOMPARE(other.getMinecraftAssets()->id, "legacy");

        // The loader comes after the game on purpose: if its values counted, they would replace
        // those of the game.
        const LaunchProfile profile =
            profileOf({"'uid': 'net.minecraft', 'version': '1.20', 'type': 'release', 'assets': '8'", loader});
        QCOMPARE(profile.getMinecraftVersion(), "1.20");
        QCOMPARE(profile.getMinecraftVersionType(), "release");
        QCOMPARE(profile.getMinecraftAssets()->id, "8");
    }

    void listsGrow()
    {
        const LaunchProfile profile = profileOf(
            {"'+tweakers': ['A', 'B', 'C'], '+traits': ['x'], '+jvmArgs': ['-a'], 'jarMods': " + libraries({"a:b:1"}),
             "'+tweakers': ['B', 'D'], '+traits': ['x', 'y'], '+jvmArgs': ['-a'], 'jarMods': " + libraries({"a:b:1"})});
        // A tweaker that is stated again moves to the end: A, B, C followed by B, D gives A, C, B,
        // D.
        QCOMPARE(profile.getTweakers(), QStringList({"A", "C", "B", "D"}));
        QCOMPARE(profile.getTraits(), QSet<QString>({"x", "y"}));
        QVERIFY(profile.hasTrait("y") && !profile.hasTrait("Y"));
        // Equal JVM arguments and equal jar mods both stay, unlike equal tweakers and traits.
        QCOMPARE(profile.getAddnJvmArguments(), QStringList({"-a", "-a"}));
        QCOMPARE(profile.getJarMods().size(), 2);
    }

    void highestVersionOfALibraryStays()
    {
        const LaunchProfile profile =
            profileOf({"'libraries': " + libraries({"a:b:1.9", "a:c:2", "a:d:1"}),
                       "'libraries': " + libraries({"a:b:1.10", "a:c:1", "a:d:1@zip", "a:b:1:sources"})});
        // Versions compare by number, so 1.10 beats 1.9 and takes its place in the list. The lower
        // a:c:1 is dropped, and a:d:1@zip does not replace the equal version that came first. A
        // classifier makes a library of its own, so a:b:1:sources is added although a:b is there
        // already.
        QCOMPARE(namesOf(profile.getLibraries()), QStringList({"a:b:1.10", "a:c:2", "a:d:1", "a:b:1:sources"}));
    }

    void leavesOutWhatDoesNotApply()
    {
        const QByteArray elsewhere = ", 'rules': [{'action': 'allow', 'os': {'name': 'osx'}}]";
        const QByteArray native = ", 'natives': {'linux': 'n'}";
        const QByteArray jar = libraries({"a:b:1", "a:b:1"});
        for (const QByteArray key : {"libraries", "mavenFiles", "+agents"}) {
            const LaunchProfile none = profileOf({"'" + key + "': " + libraries({"a:b:1"}, elsewhere)});
            // The key in use fills one of these lists at most, so checking the three together
            // covers whichever it was.
            QVERIFY(none.getLibraries().isEmpty() && none.getMavenFiles().isEmpty() && none.getAgents().isEmpty());
        }
        const LaunchProfile natives = profileOf({"'mavenFiles': " + libraries({"a:b:1"}, native) +
                                                 ", '+agents': " + libraries({"a:b:1"}, native) +
                                                 ", 'libraries': " + libraries({"a:b:1"}, native)});
        // A native library counts only under 'libraries', and there it goes to a list of its own.
        // As a Maven file or an agent it is dropped, even though it fits the platform.
        QVERIFY(natives.getMavenFiles().isEmpty() && natives.getAgents().isEmpty() && natives.getLibraries().isEmpty());
        QCOMPARE(natives.getNativeLibraries().size(), 1);

        // There is no search for the highest version in these two lists, so equal entries stay.
        const LaunchProfile twice = profileOf({"'mavenFiles': " + jar + ", '+agents': " + jar});
        QCOMPARE(twice.getMavenFiles().size(), 2);
        QCOMPARE(twice.getAgents().size(), 2);
    }

    void doesNotChangeTheVersionFile()
    {
        const auto file = OneSixVersionFormat::versionFileFromJson(
            jsonDocument("{'libraries': [{'name': 'a:b:1', 'BWR-displayname': 'B', 'downloads': {}}]}"), "file", false);
        LaunchProfile profile;
        file->applyTo(&profile, linuxPC);
        // The profile's library lacks the display name and falls back to its file name, while the
        // one in the version file still has "B" afterwards. The profile must therefore hold an
        // object of its own, because a shared one would lose the name in both places.
        QCOMPARE(profile.getLibraries().first()->displayName(linuxPC), "b-1.jar");
        QCOMPARE(profile.getLibraries().first()->downloads, file->libraries.first()->downloads);
        QCOMPARE(file->libraries.first()->displayName(linuxPC), "B");
    }

    void knowsTheWorstProblem()
    {
        const QByteArray warning = "'minimumLauncherVersion': 99";
        const QByteArray error = "'libraries': " + libraries({"broken"});
        QCOMPARE(profileOf({"'name': 'x'"}).getProblemSeverity(), ProblemSeverity::None);
        QCOMPARE(profileOf({warning, "'name': 'x'"}).getProblemSeverity(), ProblemSeverity::Warning);
        // A later warning does not lower the severity that an earlier error has set.
        QCOMPARE(profileOf({error, warning}).getProblemSeverity(), ProblemSeverity::Error);
    }

    void listsFiles()
    {
        TemporaryData data;
        const QByteArray native = "'libraries': [{'name': 'a:n:1', 'natives': {'linux': 'n'}}, "
                                  "{'name': 'a:m:1', 'natives': {'linux': '${arch}'}}, {'name': 'a:b:1'}]";
        const QByteArray game = "'mainJar': {'name': 'a:game:1', 'BWR-hint': 'local'}";
        const LaunchProfile plain = profileOf({game, native});
        const LaunchProfile modded = profileOf({game, native, "'jarMods': " + libraries({"a:mod:1"})});

        const auto files = [&](const LaunchProfile& profile, const QString& wordSize, bool useModdedJar = true) {
            // The lists start with an entry that the expected texts lack, which shows that
            // getLibraryFiles replaces what it is given.
            QStringList jars{"old"};
            QStringList natives{"old"};
            const RuntimeContext context{wordSize, "amd64", "linux"};
            profile.getLibraryFiles(context, jars, natives, "local", "bin", useModdedJar);
            QStringList all{"old"};
            // The same list may be passed for both results. It must then hold the jars and the
            // natives together, so clearing it between the two would show up in the count below.
            profile.getLibraryFiles(context, all, all, "local", "bin", useModdedJar);
            if (QSet<QString>(all.begin(), all.end()).size() != jars.size() + natives.size())
                return QString("one list for both has other files");
            return (jars + QStringList("|") + natives).join(' ').remove(QDir::currentPath() + '/');
        };
        const QString library = "libraries/a/b/1/b-1.jar ";
        const QString natives = " | libraries/a/n/1/n-1-n.jar";
        QCOMPARE(files(plain, "64"), library + "local/game-1.jar" + natives + " libraries/a/m/1/m-1-64.jar");
        QCOMPARE(files(plain, "32"), library + "local/game-1.jar" + natives + " libraries/a/m/1/m-1-32.jar");
        // Without a word size, the native library with ${arch} in its classifier has no file name
        // and is left out.
        QCOMPARE(files(plain, ""), library + "local/game-1.jar" + natives);
        // With a jar mod the game's jar is the one in the binary folder, unless the caller asks
        // for the plain one, as in the next line.
        QCOMPARE(files(modded, ""), library + "bin/minecraft.jar" + natives);
        QCOMPARE(files(modded, "", false), library + "local/game-1.jar" + natives);
    }
};

QTEST_GUILESS_MAIN(tst_LaunchProfile)
#include "tst_LaunchProfile.moc"
