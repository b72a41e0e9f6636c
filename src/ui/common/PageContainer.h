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

/// A list of pages beside the one that is shown. The first page is opened while this is made.
class PageContainer : public QWidget, public BasePageContainer
{
    Q_OBJECT

public:
    /// Takes the pages of `provider`, which is not needed afterwards.
    PageContainer(BasePageProvider* provider, const QString& defaultPageId, QWidget* parent = nullptr);

    bool requestClose() override;
    /// The first listed page stands in for one that is missing or not listed.
    bool selectPage(const QString& pageId) override;
    BasePage* selectedPage() const override { return m_currentPage; }
    BasePage* getPage(const QString& pageId) override;
    void refreshContainer() override;
    /// The window around, which `requestClose` asks.
    virtual void setParentContainer(BasePageContainer* container) { m_parentContainer = container; }

    QList<BasePage*> getPages() const { return m_pages; }

    /// Asks every page to save, until one refuses.
    bool saveAll();
    /// The same, and when all agreed the shown page is closed.
    bool prepareToClose();

    /// Below the pages.
    void addButtons(QWidget* buttons);
    void addButtons(QLayout* buttons);
    void useSidebarStyle(bool sidebar);
    /// For a single page, or where the caller chooses it.
    void hidePageList();
    void retranslate();

public slots:
    void help();

signals:
    /// Comes before the one page is closed and the other opened. Either may be null.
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
