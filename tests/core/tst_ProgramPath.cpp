// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/ProgramPath.h"

#include "kit/FileListing.h"
#include "kit/TemporaryData.h"

#include <QTest>

// Tests createProgramLinkAt() on real files in a temporary folder, which init() makes anew before
// each test. A fake pkexec stands first in PATH and refuses by default; a test can install another
// script to grant the rights.
class tst_ProgramPath : public QObject
{
    Q_OBJECT

    std::optional<TemporaryData> m_data;
    QString m_program;
    QString m_link;

    /// A stand-in for the program that asks for an administrator's password.
    void installPkexec(const QByteArray& script) const
    {
        QFile file(m_data->path("bin/pkexec"));
        // The relative "bin" has to be the folder of the absolute path above, so the working
        // directory must be the temporary folder.
        QVERIFY(QDir().mkpath("bin") && file.open(QIODevice::WriteOnly));
        file.write("#!/bin/sh\n" + script);
        file.setPermissions(QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
        // The fake is found ahead of an installed pkexec. The system folders stay in the list, as
        // the script needs rm.
        qputenv("PATH", QFile::encodeName(m_data->path("bin")) + ":/usr/bin:/bin");
    }

private slots:
    void init()
    {
        m_data.emplace();
        // Spaces, quotes and a dollar sign would break the path if it went through a shell without
        // quoting.
        makeFiles(m_data->path("it's \"$HOME\" here"), {"launcher"});
        m_program = m_data->path("it's \"$HOME\" here/launcher");
        m_link = m_data->path("local/bin/launcher");
        installPkexec("exit 126"); // as when the player cancels
    }

    void makesTheFolderAndReplacesWhatIsThere()
    {
        QVERIFY(createProgramLinkAt(m_program, m_link));
        QCOMPARE(QFile::symLinkTarget(m_link), m_program);

        makeFiles(m_data->path(), {"newer"});
        QVERIFY(createProgramLinkAt(m_data->path("newer"), m_link));
        // Exactly one entry means that the old link was replaced and nothing was left beside it.
        QCOMPARE(listingOf(m_data->path("local/bin")), QStringList("launcher -> " + m_data->path("newer")));
    }

    void leavesAProgramThatIsInstalledThere()
    {
        makeFiles(m_data->path("local/bin"), {"launcher"});
        // Program and link are the same path here. Replacing it would delete the program and leave
        // a link to itself.
        QVERIFY(createProgramLinkAt(m_link, m_link));
        QCOMPARE(contentOf(m_link), "launcher");
    }

    void refusesAProgramThatWillBeGone()
    {
        // An AppImage is mounted at such a path only while it runs, so a link to it would soon
        // lead nowhere.
        QVERIFY(!createProgramLinkAt("/tmp/.mount_x/launcher", m_link));
        // The refusal comes before any folder is made.
        QVERIFY(!QFileInfo::exists("local"));
    }

    void asksForMoreRightsWhereItHasNone()
    {
        makeFiles(m_data->path(), {"local"}); // a file, so that no folder can be made there
        QVERIFY(!createProgramLinkAt(m_program, m_link));

        // Removes the file that is in the way, and then runs the command that it was given, as
        // pkexec does once the user agrees.
        installPkexec("rm local\nexec \"$@\"");
        QVERIFY(createProgramLinkAt(m_program, m_link));
        QCOMPARE(QFile::symLinkTarget(m_link), m_program);
    }
};

QTEST_GUILESS_MAIN(tst_ProgramPath)
#include "tst_ProgramPath.moc"
