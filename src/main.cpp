// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/BuildConfig.h"

#include <QApplication>
#include <QCommandLineParser>
#include <QLabel>
#include <QSocketNotifier>
#include <QVBoxLayout>

#include <cerrno>
#include <csignal>
#include <fcntl.h>
#include <unistd.h>

namespace {

int signalPipe[2] = {-1, -1};

void reportSignal(int)
{
    const int before = errno;
    [[maybe_unused]] const ssize_t written = write(signalPipe[1], "", 1);
    errno = before;
}

/// The end of the session and Ctrl+C close the launcher as its user would. A second signal ends it at once.
void quitOnSignals(QApplication& app)
{
    if (pipe2(signalPipe, O_CLOEXEC | O_NONBLOCK) != 0)
        return;
    auto* notifier = new QSocketNotifier(signalPipe[0], QSocketNotifier::Read, &app);
    QObject::connect(notifier, &QSocketNotifier::activated, &app, [notifier] {
        notifier->setEnabled(false);
        QApplication::quit();
    });
    struct sigaction action = {};
    action.sa_handler = reportSignal;
    action.sa_flags = SA_RESTART | SA_RESETHAND;
    for (const int signal : {SIGHUP, SIGINT, SIGTERM}) {
        struct sigaction before = {};
        sigaction(signal, nullptr, &before);
        if (before.sa_handler != SIG_IGN) // nohup
            sigaction(signal, &action, nullptr);
    }
}

/// Help and version are for terminals without a display too, where no `QApplication` can be made.
void answerWithoutDisplay(QCommandLineParser& parser, int argc, char** argv)
{
    QCoreApplication app(argc, argv);
    parser.parse(app.arguments());
    if (parser.isSet("help"))
        parser.showHelp();
    if (parser.isSet("version"))
        parser.showVersion();
}

void fillWindow(QWidget& window)
{
    window.setWindowTitle(BuildConfig.displayName);
    window.setStyleSheet("QWidget { background: white; color: #111111 }"
                         "#name { font-size: 26pt; font-weight: bold; padding-bottom: 8px;"
                         "        border-bottom: 4px solid #89cf54 }"
                         "#version { font-size: 12pt; color: #666666 }");

    auto* name = new QLabel(BuildConfig.displayName);
    name->setObjectName("name");
    auto* version = new QLabel(QApplication::translate("main", "Version %1").arg(BuildConfig.printableVersionString()));
    version->setObjectName("version");
    version->setTextInteractionFlags(Qt::TextSelectableByMouse);

    auto* layout = new QVBoxLayout(&window);
    layout->setContentsMargins(56, 48, 56, 48);
    layout->setSpacing(16);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    layout->addWidget(name);
    layout->addWidget(version, 0, Qt::AlignHCenter);
}

} // namespace

int main(int argc, char** argv)
{
    QCoreApplication::setApplicationName(BuildConfig.launcherName);
    QCoreApplication::setApplicationVersion(BuildConfig.printableVersionString());
    QCommandLineParser parser;
    parser.setApplicationDescription(BuildConfig.displayName);
    // Else the letters of Qt's own "-platformtheme" would be taken for options, "-h" among them.
    parser.setSingleDashWordOptionMode(QCommandLineParser::ParseAsLongOptions);
    parser.addHelpOption();
    parser.addVersionOption();
    answerWithoutDisplay(parser, argc, argv);

    QApplication app(argc, argv);
    parser.process(app);
    quitOnSignals(app);
    QWidget window;
    fillWindow(window);
    window.show();
    return QApplication::exec();
}
