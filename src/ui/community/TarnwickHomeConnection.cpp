// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/TarnwickHome.h"

#include "ui/common/VisibilityTimer.h"
#include "ui/community/HomeView.h"

#include <QMenu>
#include <QPushButton>

using namespace std::chrono_literals;

// Creates a button that performs the player's next step and becomes a menu once no step is left.
// The button and its actions are registered in `m_items`, so `refresh` gives them their texts like
// other widgets, and `refreshConnectionButton` then adapts target, icon, menu and timer. Most
// clicks are forwarded to buttons of the home, so the conditions in their handlers hold here too.
static const QString accountsIcon = ":/icons/flat/scalable/accounts.svg";

QPushButton* TarnwickHome::createConnectionButton()
{
    auto* button = new QPushButton(this);
    button->setObjectName("nav-connection");
    button->setCursor(Qt::PointingHandCursor);
    button->setMinimumHeight(34);
    button->setIcon(QIcon(accountsIcon));
    button->setIconSize({16, 16});
    button->setContextMenuPolicy(Qt::ActionsContextMenu);
    button->installEventFilter(this);
    // Looks up the target at the time of the click, because each `refresh` may choose another one.
    connect(button, &QPushButton::clicked, this, [this] {
        if (auto* target = qobject_cast<QPushButton*>(m_items.value(m_connectionTarget)))
            target->click();
    });

    // Alternates between two texts every four seconds. `refreshConnectionButton` starts and stops
    // this timer; as a child of the button, it is deleted with it.
    auto* textTimer = new VisibilityTimer(button, 4s);
    connect(textTimer, &VisibilityTimer::timeout, this, [this] {
        m_state.saysConnected = !m_state.saysConnected;
        refresh();
    });

    addAccountMenu(button);
    // Must be set, like the entry in `m_items`, before `refresh`, which otherwise would not reach
    // the new button and leave it without text.
    m_connectionButton = button;
    m_items.insert("nav-connection", button);
    refresh();
    return button;
}

void TarnwickHome::addAccountMenu(QPushButton* button)
{
    auto* menu = new QMenu(button);
    menu->menuAction()->setVisible(false); // otherwise the button shows the menu as one of its own actions
    const auto add = [this, menu](const char* name, auto action) {
        QAction* item = menu->addAction(QString());
        m_items.insert(name, item);
        connect(item, &QAction::triggered, this, action);
    };
    const auto click = [this](const char* name) { return [this, name] { findChild<QPushButton*>(name)->click(); }; };
    add("connectionRefresh", click("discordSessionRefresh"));
    add("connectionProfile", click("access"));
    add("connectionMicrosoft", click("microsoft"));
    // Not forwarded to "discordSessionConnect", which would start a connection if there is none.
    add("connectionDisconnect", [this] { emit discordDisconnectRequested(); });
    menu->addSeparator();
    add("connectionPack", click("install"));
    // The same actions serve twice: as the context menu at any time, and as the button's menu
    // after the last step.
    button->addActions(menu->actions());
}

/// Updates the part of the button that `HomeView` does not describe. After the last step there is no target, and the
/// button opens its menu.
void TarnwickHome::refreshConnectionButton(const HomeView& view)
{
    m_connectionTarget = view.connectionTarget;
    QPushButton* button = m_connectionButton;
    if (!button)
        return;
    button->setAccessibleDescription(view.items.at("nav-connection").toolTip);
    const bool isComplete = m_connectionTarget.isEmpty();
    // The menu itself records which mode was applied last. The rest runs just when the mode
    // changes, so frequent refreshes do not restart the timer.
    if (isComplete == (button->menu() != nullptr))
        return;
    button->setIcon(isComplete ? QIcon() : QIcon(accountsIcon));
    // `setMenu` does not take ownership. The menu stays a child of the button, so it survives the
    // null and can be found again.
    button->setMenu(isComplete ? button->findChild<QMenu*>() : nullptr);
    auto* textTimer = button->findChild<VisibilityTimer*>();
    if (isComplete) {
        textTimer->start();
    } else {
        textTimer->stop();
        m_state.saysConnected = false;
    }
}
