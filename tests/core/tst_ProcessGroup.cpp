// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/ProcessGroup.h"

#include <QTest>

#include <csignal>

#include <poll.h>
#include <sys/wait.h>
#include <unistd.h>

// Checks that a child process ends when its launcher is killed and has no chance to clean up. A
// forked launcher starts a long sleep and kills itself, while the test watches a pipe that the
// child holds open.
class tst_ProcessGroup : public QObject
{
    Q_OBJECT

private slots:
    void endsWithAKilledLauncher();
};

void tst_ProcessGroup::endsWithAKilledLauncher()
{
    int pipe[2];
    QCOMPARE(::pipe(pipe), 0);
    const pid_t launcher = ::fork();
    if (launcher == 0) {
        ProcessGroup process;
        process.endChildWithLauncher();
        process.start("sleep", {"30"}); // inherits the pipe and keeps it open
        process.waitForStarted();
        ::raise(SIGKILL);
    }
    ::close(pipe[1]);
    // POLLHUP comes once the last write end is closed, which is why the test closes its own first.
    // The limit of 10 seconds is shorter than the sleep of 30, so a child that lives on fails the
    // test.
    pollfd end{pipe[0], POLLIN, 0};
    QCOMPARE(::poll(&end, 1, 10000), 1);
    QVERIFY(end.revents & POLLHUP);
    QCOMPARE(::waitpid(launcher, nullptr, 0), launcher);
    ::close(pipe[0]);
}

QTEST_GUILESS_MAIN(tst_ProcessGroup)
#include "tst_ProcessGroup.moc"
