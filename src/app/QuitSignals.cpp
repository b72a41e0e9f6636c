// SPDX-License-Identifier: GPL-3.0-or-later
#include "app/QuitSignals.h"

#include "core/AppServices.h"

#include <QCoreApplication>
#include <QSocketNotifier>
#include <QTimer>

#include <cerrno>
#include <csignal>
#include <fcntl.h>
#include <unistd.h>

using namespace std::chrono_literals;

namespace {

int signalPipe[2] = {-1, -1};

void reportSignal(int)
{
    const int before = errno;
    [[maybe_unused]] const ssize_t written = write(signalPipe[1], "", 1);
    errno = before;
}

} // namespace

void quitOnSignals(QObject* context)
{
    if (pipe2(signalPipe, O_CLOEXEC | O_NONBLOCK) != 0)
        return;
    auto* notifier = new QSocketNotifier(signalPipe[0], QSocketNotifier::Read, context);
    QObject::connect(notifier, &QSocketNotifier::activated, context, [notifier, context] {
        notifier->setEnabled(false);
        if (AppServices* const services = AppServices::instance())
            services->setEnding();
        // Repeated, because windows stay open until the tasks that they abort have ended. Queued, because a timer does
        // not fire while its slot runs, and a window may open a message box while it closes.
        auto* const timer = new QTimer(context);
        QObject::connect(timer, &QTimer::timeout, context, &QCoreApplication::quit, Qt::QueuedConnection);
        timer->start(100ms);
    });
    std::signal(SIGPIPE, SIG_IGN); // the program that reads our output may end before us
    struct sigaction action = {};
    action.sa_handler = reportSignal;
    action.sa_flags = SA_RESTART | SA_RESETHAND;
    for (const int signal : {SIGHUP, SIGINT, SIGTERM}) {
        struct sigaction before = {};
        sigaction(signal, nullptr, &before);
        if (before.sa_handler != SIG_IGN) // with `nohup`, the signal stays ignored
            sigaction(signal, &action, nullptr);
    }
}
