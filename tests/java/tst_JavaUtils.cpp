// SPDX-License-Identifier: GPL-3.0-or-later
#include "java/JavaUtils.h"

#include "kit/LogCapture.h"
#include "kit/TemporaryData.h"
#include "kit/TestServices.h"

#include <QDir>
#include <QTest>

#include <fcntl.h>
#include <unistd.h>

namespace {

/// Sets environment variables while this object exists.
class Environment
{
public:
    // Each old value is read before the new one is set. qgetenv() gives a null array for a
    // variable that is not set and an empty one for a variable set to nothing, and the destructor
    // relies on that difference.
    explicit Environment(const QMap<QByteArray, QByteArray>& variables)
    {
        for (auto it = variables.begin(); it != variables.end(); ++it) {
            m_previous[it.key()] = qgetenv(it.key());
            qputenv(it.key(), it.value());
        }
    }
    // Puts back what the constructor found, so that later tests in the same process see the real
    // environment again.
    ~Environment()
    {
        // A null value means that the variable did not exist. Setting it to an empty value instead
        // would leave it defined.
        for (auto it = m_previous.begin(); it != m_previous.end(); ++it)
            it->isNull() ? qunsetenv(it.key()) : qputenv(it.key(), *it);
    }
    // A copy would restore the variables a second time, at the end of its own life.
    Environment(const Environment&) = delete;

private:
    QMap<QByteArray, QByteArray> m_previous;
};

} // namespace

// The tests create folders with relative paths and expect them below data.path(), so they count on
// TemporaryData making its folder the current one. HOME is pointed there too wherever a search
// starts from the home folder.
class tst_JavaUtils : public QObject
{
    Q_OBJECT

private slots:
    void cleansTheEnvironment()
    {
        // QT_PLUGIN_PATH is not dropped but reduced: the entry that LAUNCHER_QT_PLUGIN_PATH names
        // is taken out, so "/a:/b:/c" without "/b" becomes "/a:/c".
        const Environment environment({{"JAVA_TOOL_OPTIONS", "-Dhttp.proxyPassword=hush-hush"},
                                       {"CLASSPATH", "/classes"},
                                       {"XDG_ACTIVATION_TOKEN", "t0ken"},
                                       {"LAUNCHER_FOO", "1"},
                                       {"QT_PLUGIN_PATH", "/a:/b:/c"},
                                       {"LAUNCHER_QT_PLUGIN_PATH", "/b"}});
        const LogCapture log;
        const auto cleaned = CleanEnviroment();
        for (const char* name :
             {"JAVA_TOOL_OPTIONS", "CLASSPATH", "XDG_ACTIVATION_TOKEN", "LAUNCHER_FOO", "LAUNCHER_QT_PLUGIN_PATH"})
            QVERIFY2(!cleaned.contains(name), name);
        QCOMPARE(cleaned.value("QT_PLUGIN_PATH"), "/a:/c");
        QCOMPARE(cleaned.value("PATH"), qEnvironmentVariable("PATH"));
        // The log names the dropped variable but must not repeat its value, which can hold a
        // password as it does here.
        QVERIFY(log.contains("JAVA_TOOL_OPTIONS"));
        QVERIFY(!log.contains("hush-hush"));
    }

    void letsJavaReadAllFileNames()
    {
        // The third locale has a fitting name but is not installed, so looking at the name alone
        // would wrongly keep it.
        for (const auto& [locale, isKept] :
             {std::pair("C.UTF-8", true), {"C", false}, {"not_INSTALLED.UTF-8", false}}) {
            const Environment environment({{"LC_ALL", locale}});
            const QString chosen = CleanEnviroment().value("LC_ALL");
            QCOMPARE(chosen == locale, isKept);
            // Without its hyphen, "C.UTF-8" becomes "C.UTF8", so both usual spellings pass.
            QVERIFY2(QString(chosen).remove('-').endsWith("utf8", Qt::CaseInsensitive), qPrintable(chosen));
        }
    }

    void stripsEntries()
    {
        // Only the first match goes: the second "/a" stays.
        QCOMPARE(stripVariableEntries("X", "/a:/b:/a", "/a"), "/b:/a");
        QCOMPARE(stripVariableEntries("X", "/a::/b", ""), "/a:/b");
        // This has to come before the call that warns. The test also fails if the warning does not
        // arrive.
        QTest::ignoreMessage(QtWarningMsg, "Entry \"/x\" could not be stripped from variable \"X\"");
        QCOMPARE(stripVariableEntries("X", "/a:/b", "/x"), "/a:/b");
    }

    void findsCandidatesInOrder()
    {
        const TemporaryData data;
        TestServices services;
        services.settings()->set("JavaDir", data.path("managed"));
        for (const char* folder : {".sdkman/candidates/java/21", ".sdkman/candidates/java/17",
                                   "asdf/installs/java/zulu", "Library/Java/JavaVirtualMachines/8", ".jdks/corretto",
                                   ".minecraft/runtime/gamma/linux/bin", "managed/m"})
            QVERIFY(QDir().mkpath(folder));
        const QString sdkman = data.path(".sdkman/candidates/java/");
        // The target is relative to the link's own folder. The link is expected as a candidate of
        // its own beside 21, so links are not merged with what they lead to.
        QVERIFY(QFile::link("21", sdkman + "current"));
        // The last variable repeats the path of 17, which must still be found only once, at its
        // earlier place. The gap between its two colons must not yield an empty path.
        const Environment environment(
            {{"HOME", data.path().toUtf8()},
             {"SDKMAN_DIR", {}},
             {"ASDF_DATA_DIR", data.path("asdf").toUtf8()},
             {"TARNWICKLAUNCHER_JAVA_PATHS", "/own/java::" + sdkman.toUtf8() + "17/bin/java"}});

        QStringList found;
        for (const QString& path : JavaUtils::FindJavaPaths()) {
            // The machine may have Java installations of its own, which are left out here. Empty
            // paths are kept so that they make the comparison fail.
            if (path.startsWith(data.path()) || path == "java" || path == "/own/java" || path.isEmpty())
                found += path;
        }
        // No java program is created, only folders, so these are candidates and not checked
        // installations. 17 comes before 21 although its folder was made later.
        const QStringList expected = {"java",
                                      sdkman + "17/bin/java",
                                      sdkman + "21/bin/java",
                                      sdkman + "current/bin/java",
                                      data.path("asdf/installs/java/zulu/bin/java"),
                                      data.path("Library/Java/JavaVirtualMachines/8/Contents/Home/bin/java"),
                                      data.path("Library/Java/JavaVirtualMachines/8/Contents/Commands/java"),
                                      data.path(".jdks/corretto/bin/java"),
                                      data.path(".minecraft/runtime/gamma/linux/bin/java"),
                                      data.path("managed/m/jre/bin/java"),
                                      data.path("managed/m/bin/java"),
                                      data.path("managed/m/java"),
                                      "/own/java"};
        QCOMPARE(found, expected);
    }

    void walksTheGamesRuntimes()
    {
        const TemporaryData data;
        const Environment environment({{"HOME", data.path().toUtf8()}});
        const QString runtimes = ".minecraft/runtime/";
        // The search must stop at the first bin folder: the one deeper inside is not expected.
        QVERIFY(QDir().mkpath(runtimes + "b/bin/deeper/bin"));
        // A folder whose name only begins with "bin" counts as well.
        QVERIFY(QDir().mkpath(runtimes + "a/linux/bin.old"));
        QVERIFY(QDir().mkpath("outside/bin"));
        // Two links that form a cycle, and one to the home folder around them.
        QVERIFY(QFile::link(data.path(runtimes + "c"), runtimes + "a/c"));
        QVERIFY(QDir().mkpath(runtimes + "c"));
        QVERIFY(QFile::link(data.path(runtimes + "a"), runtimes + "c/a"));
        QVERIFY(QFile::link(data.path(), runtimes + "c/home"));

        // b comes before a because its bin folder is one level less deep. Neither outside/bin nor
        // a second path to a's folder may appear through the links.
        QCOMPARE(getMinecraftJavaBundle(),
                 QStringList({data.path(runtimes + "b/bin/java"), data.path(runtimes + "a/linux/bin.old/java")}));
    }

    void skipsFoldersThatVanish()
    {
        const TemporaryData data;
        const Environment environment({{"HOME", data.path().toUtf8()}});
        // A search that took an empty path for the current folder would come upon other/bin.
        for (const char* folder : {"vanished", "other/bin", "managed", ".minecraft/runtime"})
            QVERIFY(QDir().mkpath(folder));
        TestServices services;
        services.settings()->set("JavaDir", data.path("managed"));
        // A deleted folder that is still open is listed, but has no path any more.
        const int vanished = open("vanished", O_PATH | O_CLOEXEC);
        // The folder must be opened before it is removed, since afterwards only the descriptor
        // leads to it.
        QVERIFY(QDir().rmdir("vanished"));
        for (const char* link : {"managed/link", ".minecraft/runtime/link"})
            QVERIFY(QFile::link(QString("/proc/self/fd/%1").arg(vanished), link));

        const QStringList found = getMinecraftJavaBundle() + getKorvelJavaBundle();
        // The links go through this descriptor, so it stays open until both searches are done.
        close(vanished);
        QCOMPARE(found, QStringList());
    }
};

QTEST_GUILESS_MAIN(tst_JavaUtils)
#include "tst_JavaUtils.moc"
