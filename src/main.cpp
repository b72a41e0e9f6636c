// SPDX-License-Identifier: GPL-3.0-or-later
#include "app/Application.h"
#include "app/QuitSignals.h"

int main(int argc, char** argv)
{
    Application::answerWithoutDisplay(argc, argv);

    // For the web view, which is loaded when its first page shows: it takes as long as all the rest of the start.
    QCoreApplication::setAttribute(Qt::AA_ShareOpenGLContexts);
    Application app(argc, argv);
    switch (app.status()) {
    case Application::StartingUp:
    case Application::Initialized:
        quitOnSignals(&app);
        return Application::exec();
    case Application::Succeeded:
        return 0;
    case Application::Failed:
        return 1;
    }
    return -1;
}
