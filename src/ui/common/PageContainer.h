// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/BasePageContainer.h"

#include <QWidget>

class BasePage;
class BasePageProvider;
class QGridLayout;
class QLabel;
class QLayout;
class QListView;
class QModelIndex;
class QSortFilterProxyModel;
class QStackedLayout;

/// Shows one page, with a list of all pages beside it. The constructor already opens a page.
class PageContainer : public QWidget, public BasePageContainer
{
    Q_OBJECT

public:
    /// Takes ownership of the pages. `provider` is not needed afterwards.
    PageContainer(BasePageProvider* provider, const QString& defaultPageId, QWidget* parent = nullptr);

    bool requestClose() override;
    /// Selects the first listed page when this one is missing or not listed.
    bool selectPage(const QString& pageId) override;
    BasePage* selectedPage() const override { return m_currentPage; }
    BasePage* getPage(const QString& pageId) override;
    void refreshContainer() override;
    /// Sets the window that `requestClose` closes.
    virtual void setParentContainer(BasePageContainer* container) { m_parentContainer = container; }

    QList<BasePage*> getPages() const { return m_pages; }

    /// Calls `apply` of each page until one returns false.
    bool saveAll();
    /// Like `saveAll`. If no page refuses, also calls `closed` of the shown one.
    bool prepareToClose();

    /// Adds buttons below the pages.
    void addButtons(QWidget* buttons);
    void addButtons(QLayout* buttons);
    void useSidebarStyle(bool sidebar);
    /// For a single page, or when the caller selects the page.
    void hidePageList();
    void retranslate();

public slots:
    void help();

signals:
    /// Emitted before `previous` is closed and `selected` is opened. Either may be null.
    void selectedPageChanged(BasePage* previous, BasePage* selected);

protected:
    void changeEvent(QEvent* event) override;

private slots:
    void currentChanged(const QModelIndex& current);
    void showPage(int row);

private:
    void createWidgets();
    void adoptPages();
    void showHeaderInfo(const QString& pageId, const QString& text);

    QList<BasePage*> m_pages;
    BasePageContainer* m_parentContainer = nullptr;
    BasePage* m_currentPage = nullptr;
    QSortFilterProxyModel* m_listedPages;
    QListView* m_pageList;
    QLabel* m_header;
    QStackedLayout* m_pageStack;
    QGridLayout* m_layout;
};
