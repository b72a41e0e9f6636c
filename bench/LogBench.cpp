// SPDX-License-Identifier: GPL-3.0-or-later
#include "Bench.h"

#include "kit/TestLaunchHost.h"

namespace {

/// Ten lines: two events of the game, and what mods print between them.
constexpr char logLines[] =
    R"(<log4j:Event logger="net.minecraft.server.MinecraftServer" timestamp="1700000%1" level="INFO" thread="Server thread">
  <log4j:Message><![CDATA[Preparing spawn area: %1 of many chunks are done]]></log4j:Message>
</log4j:Event>
[12:34:56] [Render thread/WARN]: Missing texture number %1 in resource pack
java.lang.IllegalStateException: no block at place %1
	at net.minecraft.world.level.Level.getBlockState(Level.java:%1)
	at net.minecraft.world.level.Level.tick(Level.java:412)
<log4j:Event logger="com.mojang.authlib.Session" timestamp="1700000%1" level="WARN" thread="Render thread">
  <log4j:Message><![CDATA[Session token secret-token-%1 was refused]]></log4j:Message>
</log4j:Event>
)";

/// The launcher's work as a sed script: joins events into single lines, removes secrets, and gives plain lines a level.
constexpr char logScript[] = R"sed(
/<log4j:Event/ {
    :more
    /<\/log4j:Event>/! { N; b more }
    s/.*logger="([^"]*)" timestamp="([^"]*)" level="([^"]*)" thread="([^"]*)".*<!\[CDATA\[(.*)\]\]>.*/\3 [\2] [\4\/\3] [\1]: \5/
    b censor
}
s/^\[[0-9:]+\] \[[^/]+\/([^]]+)\]/\1 &/; t censor
s/.*(\[INFO\]|\[CONFIG\]|\[FINE\]|\[FINER\]|\[FINEST\])/INFO &/; t censor
s/.*(\[SEVERE\]|\[STDERR\])/ERROR &/; t censor
s/.*\[WARNING\]/WARNING &/; t censor
s/.*\[DEBUG\]/DEBUG &/; t censor
s/.*(Exception|Throwable): /ERROR &/; t censor
:censor
s/secret-token/<ACCESS TOKEN>/g
)sed";

} // namespace

// Both sides read the file within the run. sed needs -E because the script writes its groups as
// plain parentheses.
Comparison gameLog(const QDir& input)
{
    // The text has ten lines per block, so 10,000 blocks are written. The numbers run from 100,000
    // to 109,999, all with six digits, which gives the timestamps 13 digits throughout.
    constexpr int lineCount = 100'000;
    const QString log = input.filePath("game.log");
    QByteArray text;
    for (int i = 0; i < lineCount / 10; ++i)
        text += QByteArray(logLines).replace("%1", QByteArray::number(100'000 + i));
    writeFile(log, text);

    return {
        .tool = "sed",
        .byLauncher =
            [log](const QDir&) {
                // A new host and task for each run, so the log model starts empty.
                TestLaunchHost host;
                // Well above the 60,000 rows expected below, so the limit does not affect the
                // count.
                host.settings()->set("ConsoleMaxLines", lineCount);
                const auto launch = LaunchTask::create(&host);
                // Set before the lines are passed on, so that it applies to all of them. The
                // replacement is the same as in the sed script.
                launch->setCensorFilter({{"secret-token", "<ACCESS TOKEN>"}});
                QFile file(log);
                require(file.open(QIODevice::ReadOnly), "reading the log");
                launch->onLogLines(QString::fromUtf8(file.readAll()).split('\n'), MessageLevel::StdOut);
                // In each block, two events of three lines become one row each, and the four other
                // lines stay as they are: 10 lines give 6 rows. The empty string that split()
                // returns after the last newline must not add one.
                require(launch->getLogModel()->rowCount() == lineCount * 6 / 10, "parsing the log");
            },
        .byTool = [log](const QDir&) { runTool("sed", {"-E", logScript, log}, QDir()); },
    };
}
