// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/ViewLogWindow.h"

#include "ui/common/WindowState.h"
#include "ui/instance/OtherLogsPage.h"

#include <QCloseEvent>

// Wraps one log page in a window and tells it about the events that only the window receives. The
// constructor makes the page the central widget before it calls opened(), a language change
// retranslates both title and page, and closing calls closed() on the page before the signal.
ViewLogWindow::ViewLogWindow(QWidget* parent)
    : QMainWindow(parent)
    , m_page(new OtherLogsPage("launcher-logs", [] { return tr("Launcher Logs"); }, "Launcher-Logs", nullptr, this))
{
    setAttribute(Qt::WA_DeleteOnClose);
    setWindowIcon(QIcon::fromTheme("log"));
    setWindowTitle(tr("View Launcher Logs"));
    setContentsMargins(6, 6, 0, 6);
    const QSize size = m_page->size().boundedTo(WindowState::maxWindowSize(*this));
    setCentralWidget(m_page);
    setMinimumSize(size.expandedTo(minimumSizeHint())); // some languages need more
    m_page->opened();
    show();
}

void ViewLogWindow::changeEvent(QEvent* event)
{
    if (event->type() == QEvent::LanguageChange) {
        setWindowTitle(tr("View Launcher Logs"));
        m_page->retranslate();
    }
    QMainWindow::changeEvent(event);
}

void ViewLogWindow::closeEvent(QCloseEvent* event)
{
    m_page->closed();
    // Deletion on close follows the accepted event, so directly connected receivers still find the
    // window alive.
    emit isClosing();
    event->accept();
}
