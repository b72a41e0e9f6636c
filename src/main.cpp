// SPDX-License-Identifier: GPL-3.0-or-later
#include "app/Application.h"
#include "app/QuitSignals.h"

int main(int argc, char** argv)
{
    Application::answerWithoutDisplay(argc, argv);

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
