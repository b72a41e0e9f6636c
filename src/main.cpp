// SPDX-License-Identifier: GPL-3.0-or-later
#include "app/Application.h"
#include "app/QuitSignals.h"
#include "core/BuildConfig.h"
#include "ui/community/TarnwickSitePage.h"

// Deals with the command line, then creates the application, whose status after construction
// decides between running the event loop and leaving at once with an exit code.
int main(int argc, char** argv)
{
    Application::printHelpOrVersion(argc, argv);

    if (!BuildConfig.siteBaseURL.isEmpty()) // only a launcher with a site needs a web view
        TarnwickSitePage::loadWebViewLibrary();
    Application app(argc, argv);
    switch (app.status()) {
    case Application::StartingUp:
    case Application::Initialized:
        quitOnSignals(&app);
        // Returns when the event loop ends, with its exit code.
        return Application::exec();
    case Application::Succeeded:
        return 0;
    case Application::Failed:
        return 1;
    }
    return -1;
}
