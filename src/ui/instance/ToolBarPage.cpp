// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/ToolBarPage.h"

#include "core/AppServices.h"
#include "core/SettingsObject.h"
#include "ui/common/PlainToolTips.h"
#include "ui/common/WideBar.h"
#include "ui/common/WindowState.h"

#include <QAbstractItemView>
#include <QCoreApplication>
#include <QMenu>

// Ties a page's list to its tool bar: a right click on the list opens a menu made by the bar, and
// the bar's visible actions are restored on opening and stored on closing, under a key made from
// the page's id. setUp provides the bar and list, which the other methods use without a check, so
// it has to run first. Retranslators are kept in the order they were added.
void ToolBarPage::setUp(WideBar* bar, QAbstractItemView* list)
{
    m_bar = bar;
    m_list = list;
    PlainToolTips::installOn(list);
    list->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(list, &QWidget::customContextMenuRequested, this, &ToolBarPage::ShowContextMenu);
}

void ToolBarPage::addRetranslator(const std::function<void()>& retranslator)
{
    m_retranslators.append(retranslator);
    retranslator();
}

void ToolBarPage::retranslate()
{
    for (const auto& retranslator : std::as_const(m_retranslators))
        retranslator();
}

QMenu* ToolBarPage::createPopupMenu()
{
    QMenu* menu = QMainWindow::createPopupMenu();
    // Qt returns null when the window has nothing to list in such a menu.
    if (menu)
        menu->removeAction(m_bar->toggleViewAction());
    return menu;
}

void ToolBarPage::ShowContextMenu(const QPoint& position)
{
    // All pages have the title in this translation context.
    QMenu* menu = m_bar->createContextMenu(this, QCoreApplication::translate("ExternalResourcesPage", "Context menu"));
    adaptContextMenu(*menu);
    // popup() returns at once, so the menu has to delete itself when it closes.
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->popup(m_list->viewport()->mapToGlobal(position));
}

QString ToolBarPage::barSetting() const
{
    return "WideBarVisibility_" + id();
}

void ToolBarPage::openedImpl()
{
    AppServices::instance()->settings()->getOrRegisterSetting(barSetting(), {});
    m_bar->setVisibilityState(WindowState::stored(barSetting()));
}

void ToolBarPage::closedImpl()
{
    WindowState::store(barSetting(), m_bar->getVisibilityState());
}
