// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/InstanceWindow.h"

#include "appearance/IconList.h"
#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "launch/LaunchRequest.h"
#include "ui/common/BasePage.h"
#include "ui/common/PageContainer.h"
#include "ui/common/WindowState.h"
#include "ui/instance/InstancePageProvider.h"

#include <QApplication>
#include <QCloseEvent>
#include <QHBoxLayout>
#include <QMenu>
#include <QPushButton>
#include <QScreen>
#include <QToolButton>

// Hosts an instance's pages above a row of buttons and follows the instance through its signals.
// The constructor creates the container, then the buttons, then their texts, as each step uses the
// one before. Changes of state lead to updateButtons() and lockPagesDuringUpdate(), which read the
// instance anew. When the instance is invalidated, the container is deleted with its pages and
// buttons, so a null m_container means that none of them may be touched. Closing passes through
// closeEvent(), where the pages can refuse.
InstanceWindow::InstanceWindow(BaseInstance* instance, QWidget* parent)
    : QMainWindow(parent), m_instance(instance), m_instanceId(instance->id()), m_isRunning(instance->isRunning())
{
    setAttribute(Qt::WA_DeleteOnClose);

    // Lives on the stack, so the container must be done with the provider when this constructor
    // ends.
    InstancePageProvider pages(instance);
    m_container = new PageContainer(&pages, "console", this);
    m_container->setParentContainer(this);
    setCentralWidget(m_container);
    setContentsMargins(0, 0, 0, 0);
    createButtons();
    retranslate();
    lockPagesDuringUpdate();

    connect(instance, &BaseInstance::propertiesChanged, this, &InstanceWindow::updateTitle);
    connect(instance, &BaseInstance::profilerChanged, this, &InstanceWindow::updateButtons);
    connect(AppServices::instance(), &AppServices::globalSettingsApplied, this, &InstanceWindow::updateButtons);
    connect(instance, &BaseInstance::runningStatusChanged, this, &InstanceWindow::runningStateChanged);
    connect(instance, &BaseInstance::aboutToSave, this, &InstanceWindow::saveAll);
    connect(instance, &BaseInstance::statusChanged, this, &InstanceWindow::on_instanceStatusChanged);

    // Takes the smaller value for each side. With 1000 x 600 available, the limit is 900 x 540,
    // and the window gets that size. A stored geometry is restored afterwards and so wins.
    resize(QSize(950, 600).boundedTo(screen()->availableSize() * 0.9)); // until the player chooses a size
    restoreState(WindowState::stored("ConsoleWindowState"));
    WindowState::restoreGeometry(*this, "ConsoleWindowGeometry");
    show();
}

InstanceWindow::~InstanceWindow() = default;

InstanceWindow* InstanceWindow::find(const QString& instanceId)
{
    for (QWidget* widget : QApplication::topLevelWidgets()) {
        auto* window = qobject_cast<InstanceWindow*>(widget);
        // Skips hidden windows, as a closed one can still exist until its deferred deletion. The
        // stored id is compared, so a deleted instance does no harm here.
        if (window && window->isVisible() && window->instanceId() == instanceId)
            return window;
    }
    return nullptr;
}

void InstanceWindow::createButtons()
{
    m_helpButton = new QPushButton;
    m_helpButton->setEnabled(!BuildConfig.helpURL.isEmpty());
    connect(m_helpButton, &QPushButton::clicked, m_container, &PageContainer::help);

    m_launchButton = new QToolButton;
    m_launchButton->setPopupMode(QToolButton::MenuButtonPopup);
    m_launchButton->setMinimumWidth(80);
    connect(m_launchButton, &QToolButton::clicked, this, [this] { AppServices::instance()->launch({m_instance}); });

    m_killButton = new QPushButton;
    connect(m_killButton, &QPushButton::clicked, this, [this] { AppServices::instance()->kill(m_instance); });

    m_closeButton = new QPushButton;
    connect(m_closeButton, &QPushButton::clicked, this, &QWidget::close);

    auto* row = new QHBoxLayout;
    row->setObjectName("horizontalLayout");
    row->setContentsMargins(0, 0, 6, 6);
    row->addWidget(m_helpButton);
    // The expanding spacer keeps the help button on the left and pushes the others to the right.
    row->addSpacerItem(new QSpacerItem(40, 20, QSizePolicy::Expanding));
    row->addWidget(m_launchButton);
    row->addWidget(m_killButton);
    row->addWidget(m_closeButton);
    m_container->addButtons(row);
}

void InstanceWindow::retranslate()
{
    updateTitle();
    m_helpButton->setText(tr("Help"));
    m_launchButton->setText(tr("&Launch"));
    m_killButton->setText(tr("&Kill"));
    m_killButton->setToolTip(tr("Kill the running instance"));
    m_killButton->setShortcut(QKeySequence(tr("Ctrl+K")));
    m_closeButton->setText(tr("Close"));
    updateButtons();
}

void InstanceWindow::updateTitle()
{
    setWindowTitle(tr("Console window for %1").arg(m_instance->name()));
    setWindowIcon(AppServices::instance()->icons()->getIcon(m_instance->iconKey()));
}

void InstanceWindow::updateButtons()
{
    // The signal for changed global settings does not come from the instance, so it can arrive
    // after the buttons are gone.
    if (!m_container)
        return;
    m_launchButton->setEnabled(m_instance->canLaunch());
    m_launchButton->setToolTip(m_instance->isBeingUpdated() ? tr("The instance is being updated")
                                                            : tr("Launch the instance"));
    m_killButton->setEnabled(m_instance->isRunning());

    // Not deleted at once, as a click in the old menu may have led here.
    if (QMenu* old = m_launchButton->menu())
        old->deleteLater();
    // Setting a menu does not hand over its ownership, so the window is the parent. That is also
    // why the old menu has to be deleted by hand.
    auto* menu = new QMenu(this);
    m_instance->populateLaunchMenu(menu);
    m_launchButton->setMenu(menu);
}

void InstanceWindow::lockPagesDuringUpdate()
{
    if (!m_container)
        return;
    for (BasePage* page : m_container->getPages()) {
        // The listed pages stay usable during an update. The others are enabled again by the next
        // call after it ends. The cast goes from the page interface across to the widget, so each
        // page must also be a QWidget.
        if (!QStringList{"console", "logs", "screenshots"}.contains(page->id()))
            dynamic_cast<QWidget*>(page)->setEnabled(!m_instance->isBeingUpdated());
    }
}

bool InstanceWindow::selectPage(const QString& pageId)
{
    return m_container && m_container->selectPage(pageId);
}

BasePage* InstanceWindow::selectedPage() const
{
    return m_container ? m_container->selectedPage() : nullptr;
}

void InstanceWindow::refreshContainer()
{
    if (m_container)
        m_container->refreshContainer();
}

bool InstanceWindow::requestClose()
{
    return close();
}

bool InstanceWindow::saveAll()
{
    // Without a container there is nothing left to save, which counts as success.
    return !m_container || m_container->saveAll();
}

void InstanceWindow::runningStateChanged(bool isRunning)
{
    updateButtons();
    lockPagesDuringUpdate();
    refreshContainer();
    // Stores the new state and returns the old one. A change from false to true shows the log,
    // while true after true leaves the player on the current page.
    const bool wasRunning = std::exchange(m_isRunning, isRunning);
    if (isRunning && !wasRunning) // the signal also comes when an update begins or ends
        selectPage("console");
}

void InstanceWindow::on_instanceStatusChanged(BaseInstance::Status, BaseInstance::Status now)
{
    if (now != BaseInstance::Status::Invalidated)
        return;
    // The member is null before the deletion begins, so code that runs while the pages are
    // destroyed already sees no container. The close() that follows then asks no page.
    delete std::exchange(m_container, nullptr);
    close();
}

void InstanceWindow::changeEvent(QEvent* event)
{
    if (event->type() == QEvent::LanguageChange && m_container)
        retranslate();
    QMainWindow::changeEvent(event);
}

void InstanceWindow::closeEvent(QCloseEvent* event)
{
    // A page that refuses keeps the window open. Nothing is stored then, and isClosing() is not
    // emitted.
    if (m_container && !m_container->prepareToClose()) {
        event->ignore();
        return;
    }
    WindowState::store("ConsoleWindowState", saveState());
    WindowState::store("ConsoleWindowGeometry", saveGeometry());
    emit isClosing();
    event->accept();
}
