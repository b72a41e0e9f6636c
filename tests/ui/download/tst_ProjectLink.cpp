// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/ProjectLink.h"

#include <QTest>
#include <QUrl>

using namespace ResourceDownload;

// Runs table-driven checks of two URL helpers. One table pairs web addresses with the page id and
// slug that findProjectLink must return, the other pairs links with what unwrappedFlameLink must
// make of them. Qt Test calls the function ending in _data first and then the test of the same
// name once per row, which reads its columns by name.
class tst_ProjectLink : public QObject
{
    Q_OBJECT

private slots:
    void findsTheProject_data()
    {
        QTest::addColumn<QString>("link");
        QTest::addColumn<QString>("found"); // page and slug

        QTest::newRow("Modrinth") << "https://modrinth.com/mod/lantern-lib"
                                  << "modrinth lantern-lib";
        QTest::newRow("with www and a slash") << "http://www.modrinth.com/mod/lantern-lib/"
                                              << "modrinth lantern-lib";
        QTest::newRow("CurseForge") << "https://www.curseforge.com/minecraft/mc-mods/jade"
                                    << "curseforge jade";
        QTest::newRow("without www") << "https://curseforge.com/minecraft/mc-mods/jade"
                                     << "curseforge jade";
        QTest::newRow("former site") << "https://minecraft.curseforge.com/projects/jade"
                                     << "curseforge jade";
        // The test passes "mod" as the Modrinth kind, so a path under "shader" gives nothing,
        // although host and slug match.
        QTest::newRow("another kind") << "https://modrinth.com/shader/lantern-lib"
                                      << "";
        QTest::newRow("deeper") << "https://modrinth.com/mod/lantern-lib/versions"
                                << "";
        // The host continues after "modrinth.com", so it has to be matched up to its end.
        QTest::newRow("another host") << "https://modrinth.com.example.org/mod/lantern-lib"
                                      << "";
        // A pattern with an unescaped dot would accept the "x" here.
        QTest::newRow("a dot is no wildcard") << "https://modrinthxcom/mod/lantern-lib"
                                              << "";
        // The known host is part of the path here, so a search anywhere in the address would
        // wrongly succeed.
        QTest::newRow("inside another address") << "https://example.org/modrinth.com/mod/lantern-lib"
                                                << "";
    }

    void findsTheProject()
    {
        QFETCH(QString, link);
        const auto project = findProjectLink(QUrl(link), {.modrinth = "mod", .flame = "mc-mods"});
        // No project becomes a null string, which Qt treats as equal to the "" in the table.
        QTEST(project ? project->pageId + " " + project->slug : QString(), "found");
    }

    void unwrapsLinksOfCurseForge_data()
    {
        QTest::addColumn<QString>("link");
        QTest::addColumn<QString>("target");

        // The target is percent-encoded twice: "%253a" becomes "%3a" and then ":". Decoding it
        // once would not give the address in the first row.
        const QString wrapped = "/linkout?remoteUrl=https%253a%252f%252fexample.org%252fa%253fb%253dc";
        QTest::newRow("wrapped") << wrapped << "https://example.org/a?b=c";
        // With a scheme and host in front, the same path and query must come back unchanged.
        QTest::newRow("with a scheme") << "https://example.org" + wrapped << "https://example.org" + wrapped;
        // The parameter name is case-sensitive, so "RemoteUrl" does not count as "remoteUrl".
        QTest::newRow("another query") << "/linkout?RemoteUrl=x"
                                       << "/linkout?RemoteUrl=x";
    }

    void unwrapsLinksOfCurseForge()
    {
        QFETCH(QString, link);
        QFETCH(QString, target);
        QCOMPARE(unwrappedFlameLink(QUrl(link)), QUrl(target));
    }
};

QTEST_MAIN(tst_ProjectLink)
#include "tst_ProjectLink.moc"
