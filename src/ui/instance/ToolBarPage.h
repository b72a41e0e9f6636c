// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/BasePage.h"

#include <QMainWindow>

class QAbstractItemView;
class WideBar;

/// A page with a list and a tool bar, whose actions are also the context menu of the list. Players choose which actions
/// the bar shows. That is saved for all pages with the same `id()`.
class ToolBarPage : public QMainWindow, public BasePage
{
    Q_OBJECT

public:
    /// Removes the entry that hides the bar, as there is no way to show the bar again.
    QMenu* createPopupMenu() override;

    // Overrides must call these. The bar must have all its actions before the page is first opened.
    void openedImpl() override;
    void closedImpl() override;

    void retranslate() override;

protected:
    explicit ToolBarPage(QWidget* parent = nullptr) : QMainWindow(parent) {}

    /// Call this once, after the form is built.
    void setUp(WideBar* bar, QAbstractItemView* list);
    /// Calls `retranslator` now and after each change of language. Keeps the order of these calls, so that a derived
    /// class can replace texts of its base class.
    void addRetranslator(const std::function<void()>& retranslator);
    /// Removes the actions from the list's context menu that are of no use at the moment.
    virtual void adaptContextMenu(QMenu& /*menu*/) {}

protected slots:
    void ShowContextMenu(const QPoint& position);

private:
    QString barSetting() const;

    WideBar* m_bar = nullptr;
    QAbstractItemView* m_list = nullptr;
    QList<std::function<void()>> m_retranslators;
};
