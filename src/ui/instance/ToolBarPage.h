// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/BasePage.h"

#include <QMainWindow>

class QAbstractItemView;
class WideBar;

/// A page that shows a list beside a bar of actions. The bar is also the context menu of the list. Players choose what
/// stands on it, which is kept for all pages of the same `id()`.
class ToolBarPage : public QMainWindow, public BasePage
{
    Q_OBJECT

public:
    /// Offers no way to hide the bar: nothing would bring it back.
    QMenu* createPopupMenu() override;

    // Pages that do more there call these as well. The bar needs all its entries before the first opening.
    void openedImpl() override;
    void closedImpl() override;

    void retranslate() override;

protected:
    explicit ToolBarPage(QWidget* parent = nullptr) : QMainWindow(parent) {}

    /// Once, when the form is built.
    void setUp(WideBar* bar, QAbstractItemView* list);
    /// Sets texts now and after each change of language, in the order of these calls. So a derived page can replace
    /// those of its base.
    void setTexts(const std::function<void()>& set);
    /// Takes out of the list's context menu what is of no use there now.
    virtual void adaptContextMenu(QMenu& /*menu*/) {}

protected slots:
    void ShowContextMenu(const QPoint& position);

private:
    QString barSetting() const;

    WideBar* m_bar = nullptr;
    QAbstractItemView* m_list = nullptr;
    QList<std::function<void()>> m_texts;
};
