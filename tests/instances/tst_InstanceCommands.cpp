// SPDX-License-Identifier: GPL-3.0-or-later
#include "instances/InstanceCommands.h"

#include "core/INIFile.h"

#include <QTest>

// Tests how InstanceCommands finds and removes the settings that make an instance run or load
// something. One table gives settings, the commands expected from them and the settings that must
// remain; its test drops the disabled ones, lists the rest, removes them and compares what is
// left. The other table sorts single Java arguments into harmless ones and those that must be
// listed as a command.
class tst_InstanceCommands : public QObject
{
    Q_OBJECT

private slots:
    void tellsWhatAnInstanceRuns_data();
    void tellsWhatAnInstanceRuns();
    void knowsHarmlessJavaArguments_data();
    void knowsHarmlessJavaArguments();
};

void tst_InstanceCommands::tellsWhatAnInstanceRuns_data()
{
    using Kind = InstanceCommand::Kind;
    QTest::addColumn<QByteArray>("settings");
    QTest::addColumn<QList<InstanceCommand>>("commands");
    QTest::addColumn<QByteArray>("rest"); // the settings without the commands
    const auto row = [](const char* name, const QByteArray& settings, const QList<InstanceCommand>& commands,
                        const QByteArray& rest = {}) { QTest::newRow(name) << settings << commands << rest; };

    // A command of only a space runs nothing, so it is not listed and its line remains. The
    // override switch goes together with the commands.
    row("commands", "OverrideCommands=true\nPreLaunchCommand=a b\nWrapperCommand=w\nPostExitCommand=\" \"\n",
        {{Kind::PreLaunch, "a b"}, {Kind::Wrapper, "w"}}, "PostExitCommand=\" \"\n");
    row("old names", "OverrideLaunchCmd=true\nPreLaunchCmd=a\nPostExitCmd=b\n",
        {{Kind::PreLaunch, "a"}, {Kind::PostExit, "b"}});
    // No override switch is set, so nothing is listed. The values are still removed, in case
    // somebody turns a switch on later; of the Java arguments, only the agent goes and the memory
    // limit stays.
    row("not in effect",
        "PreLaunchCommand=a\nEnv=\"{\\\"A\\\": \\\"b\\\"}\"\nJvmArgs=-javaagent:a.jar -Xmx4G\nCustomGLFWPath=a\n", {},
        "JvmArgs=-Xmx4G\n");
    row("own Java", "OverrideJavaLocation=true\nJavaPath=/a/java\nIgnoreJavaCompatibility=true\n",
        {{Kind::Java, "/a/java"}}, "IgnoreJavaCompatibility=true\n");
    // Automatic Java takes precedence over the path, so there is no command to list, and the three
    // settings are removed.
    row("automatic Java", "OverrideJavaLocation=true\nJavaPath=/a/java\nAutomaticJava=true\n", {});
    // The quotes keep the text with spaces together as one argument, and -cp takes b.jar along as
    // its value. The suspicious arguments are listed joined in one command, while the two harmless
    // ones stay with their switch.
    row("Java arguments", "OverrideJavaArgs=true\nJvmArgs=-Xmx4G \\\"-XX:OnError=sh -c a\\\" -XX:+UseG1GC -cp b.jar\n",
        {{Kind::JavaArguments, "-XX:OnError=sh -c a -cp b.jar"}},
        "OverrideJavaArgs=true\nJvmArgs=-Xmx4G -XX:+UseG1GC\n");
    // Each variable is a command of its own, even one with an empty value. The expected order is
    // by name, not as written.
    row("variables", "OverrideEnv=true\nEnv=\"{\\\"LD_PRELOAD\\\": \\\"a.so\\\", \\\"B\\\": \\\"\\\"}\"\n",
        {{Kind::EnvironmentVariable, "B="}, {Kind::EnvironmentVariable, "LD_PRELOAD=a.so"}});
    row("libraries", "OverrideNativeWorkarounds=true\nCustomOpenALPath=a.so\nCustomGLFWPath=b.so\n",
        {{Kind::OpenAL, "a.so"}, {Kind::GLFW, "b.so"}});
    // Switches that are on but lead to no command must survive unchanged, so ordinary settings are
    // not lost.
    const QByteArray plain = "OverrideCommands=true\nPreLaunchCommand=\nOverrideJavaArgs=true\nJvmArgs=-Xmx4G\n"
                             "OverrideMemory=true\nMaxMemAlloc=4096\nOverrideEnv=true\nEnv={}\n";
    row("nothing", plain, {}, plain);
}

void tst_InstanceCommands::tellsWhatAnInstanceRuns()
{
    QFETCH(QByteArray, settings);
    QFETCH(QList<InstanceCommand>, commands);
    QFETCH(QByteArray, rest);
    // The expected rest goes through the same reader, so both sides have the same header, and
    // values are compared instead of the file's text.
    const auto read = [](const QByteArray& lines) {
        INIFile file;
        file.loadFile("[General]\nConfigVersion=1.3\n" + lines);
        return file;
    };
    INIFile file = read(settings);
    // This must come first: it takes out what is not in effect, so the list below holds only what
    // the instance would run.
    InstanceCommands::removeDisabled(file);
    QCOMPARE(InstanceCommands::of(file), commands);
    InstanceCommands::remove(file);
    QCOMPARE(InstanceCommands::of(file), QList<InstanceCommand>());
    QCOMPARE(file, read(rest));
}

void tst_InstanceCommands::knowsHarmlessJavaArguments_data()
{
    // The argument itself serves as the name of its row, so the table needs only a column for the
    // verdict.
    QTest::addColumn<bool>("isHarmless");
    for (const char* argument :
         {"-Xmx4G", "-Xms512m", "-Xss4M", "-XX:+UseZGC", "-XX:-UseAdaptiveSizePolicy", "-XX:MaxGCPauseMillis=200",
          "-XX:ReservedCodeCacheSize=400M", "-XX:MaxRAMPercentage=75.0", "--add-modules=jdk.incubator.vector",
          "-Dsun.rmi.dgc.server.gcInterval=2147483646", "-Dfml.queryResult=confirm", "-Dfml.readTimeout=180",
          "-Dusing.aikars.flags=https://mcflags.emc.gs"})
        QTest::newRow(argument) << true;
    // Many of these have a plain number as value, like harmless options do, so the option's name
    // has to decide. The tab and the line break show that a harmless beginning is not enough: the
    // whole text must fit.
    for (const char* argument : {"-javaagent:a.jar",
                                 "-agentpath:a.so",
                                 "-agentlib:a",
                                 "-Xbootclasspath/a:a.jar",
                                 "@a",
                                 "-cp",
                                 "a.Main",
                                 "-jar",
                                 "-XX:OnError=1",
                                 "-XX:OnOutOfMemoryError=a",
                                 "-XX:Flags=1",
                                 "-XX:VMOptionsFile=1",
                                 "-XX:AOTLibrary=1",
                                 "-XX:SharedArchiveFile=1",
                                 "-XX:AOTCache=1",
                                 "-XX:JVMCILibPath=1",
                                 "-Djava.library.path=1",
                                 "-Djava.system.class.loader=A",
                                 "-Xmx4G\t-javaagent:a.jar",
                                 "-Xmx4G\n",
                                 "-Xlog:gc:file=a"})
        QTest::newRow(argument) << false;
}

void tst_InstanceCommands::knowsHarmlessJavaArguments()
{
    QFETCH(bool, isHarmless);
    INIFile settings;
    // The switch puts the arguments into effect. A harmless one must then give an empty list.
    settings.set("OverrideJavaArgs", true);
    settings.set("JvmArgs", QString(QTest::currentDataTag()));
    QCOMPARE(InstanceCommands::of(settings).isEmpty(), isHarmless);
}

QTEST_GUILESS_MAIN(tst_InstanceCommands)
#include "tst_InstanceCommands.moc"
