// SPDX-License-Identifier: GPL-3.0-or-later
#include "app/Application.h"

#include "app/LocalPeer.h"
#include "app/Services.h"
#include "core/BuildConfig.h"
#include "core/Json.h"
#include "core/SettingsObject.h"
#include "instances/InstanceList.h"
#include "ui/main/MainWindow.h"

#include <QFileOpenEvent>

namespace {

void raiseWindow(QWidget* window)
{
    window->setWindowState(window->windowState() & ~Qt::WindowMinimized);
    window->raise();
    window->activateWindow();
}

} // namespace

MainWindow* Application::showMainWindow(bool minimized)
{
    if (m_mainWindow) {
        raiseWindow(m_mainWindow);
        return m_mainWindow;
    }
    m_mainWindow = new MainWindow;
    SettingsObject* settings = m_services->settings();
    m_mainWindow->restoreState(QByteArray::fromBase64(settings->get("MainWindowState").toByteArray()));
    m_mainWindow->restoreGeometry(QByteArray::fromBase64(settings->get("MainWindowGeometry").toByteArray()));
    connect(m_mainWindow, &MainWindow::isClosing, this, &Application::on_windowClose);
    ++m_openWindows;
    if (minimized)
        m_mainWindow->showMinimized();
    else
        m_mainWindow->show();
    return m_mainWindow;
}

void Application::on_windowClose()
{
    --m_openWindows;
    if (sender() == m_mainWindow)
        m_mainWindow = nullptr;
    if (shouldExitNow())
        exit(0);
}

bool Application::event(QEvent* event)
{
    if (event->type() == QEvent::ApplicationStateChange) {
        const Qt::ApplicationState state = static_cast<QApplicationStateChangeEvent*>(event)->applicationState();
        if (state == Qt::ApplicationActive && m_previousState == Qt::ApplicationActive)
            emit clickedOnDock();
        m_previousState = state;
    } else if (event->type() == QEvent::FileOpen && m_services) {
        importUrls({static_cast<QFileOpenEvent*>(event)->url()});
    }
    return QApplication::event(event);
}

void Application::importUrls(const QList<QUrl>& urls)
{
    if (!m_mainWindow)
        showMainWindow(false);
    m_mainWindow->processURLs(urls);
}

/// From a later start of the launcher.
void Application::messageReceived(const QByteArray& message)
{
    ApplicationMessage received;
    try {
        received.parse(message);
    } catch (const Json::JsonException&) {
        // Its command is none, which is told below.
    }

    const QString url = received.args.value("url");
    if (m_status != Initialized) {
        // The browser may answer a sign-in while the first-run questions are still open.
        const bool isOwnLink = m_services && received.command == "import" && !url.isEmpty() &&
                               AppServices::normalizeImportUrl(url).scheme() == BuildConfig.binaryName;
        if (!isOwnLink) {
            qDebug() << "Received message" << ApplicationMessage::loggable(message)
                     << "while still initializing. It will be ignored.";
            return;
        }
    }

    if (received.command == "activate") {
        showMainWindow(false);
    } else if (received.command == "import") {
        if (url.isEmpty())
            qWarning() << "Received" << received.command << "message without a zip path/URL.";
        else
            importUrls({AppServices::normalizeImportUrl(url)});
    } else if (received.command == "launch") {
        const QString id = received.args.value("id");
        if (id.isEmpty())
            qWarning() << "Launch command called without an instance ID...";
        else if (BaseInstance* const instance = m_services->instances()->getInstanceById(id))
            m_services->launch(instance, LaunchMode::Normal, nullptr, nullptr, {});
        else
            qWarning() << "Launch command requires an valid instance ID. " << id << "resolves to nothing.";
    } else {
        qWarning() << "Received invalid message" << ApplicationMessage::loggable(message);
    }
}
