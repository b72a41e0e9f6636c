// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/PageContainer.h"

#include "core/BuildConfig.h"
#include "core/DesktopServices.h"
#include "ui/common/BasePage.h"
#include "ui/common/BasePageProvider.h"

#include <QAbstractListModel>
#include <QEvent>
#include <QGridLayout>
#include <QLabel>
#include <QListView>
#include <QScrollBar>
#include <QSortFilterProxyModel>
#include <QStackedLayout>
#include <QStyle>
#include <QStyledItemDelegate>

namespace {

// Lists all pages, hidden ones included. A row is the page's position in the list of pages, which
// `listPosition` and the filter rely on.
class PageModel : public QAbstractListModel
{
public:
    PageModel(const QList<BasePage*>& pages, QObject* parent) : QAbstractListModel(parent), m_pages(pages)
    {
        // A page without an icon gets a transparent one, so its title starts where the others do.
        QPixmap empty(24, 24);
        empty.fill(Qt::transparent);
        m_emptyIcon = QIcon(empty);
    }

    int rowCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : int(m_pages.size()); }

    QVariant data(const QModelIndex& index, int role) const override
    {
        const BasePage* page = m_pages.at(index.row());
        if (role == Qt::DisplayRole)
            return page->displayName();
        if (role == Qt::DecorationRole) {
            const QIcon icon = page->icon();
            // Icons of the same size keep the titles aligned.
            return QIcon((icon.isNull() ? m_emptyIcon : icon).pixmap(48, 48));
        }
        return {};
    }

private:
    QList<BasePage*> m_pages;
    QIcon m_emptyIcon;
};

// Leaves out pages that do not want to be displayed. Needs the same pages in the same order as the
// source model, as a source row is used directly as a position in `m_pages`. Qt keeps the results,
// so a change of `shouldDisplay` has no effect before `invalidate`.
class PageEntryFilterModel : public QSortFilterProxyModel
{
public:
    PageEntryFilterModel(const QList<BasePage*>& pages, QObject* parent) : QSortFilterProxyModel(parent), m_pages(pages)
    {
        setFilterCaseSensitivity(Qt::CaseInsensitive);
    }

protected:
    bool filterAcceptsRow(int row, const QModelIndex& parent) const override
    {
        return m_pages.at(row)->shouldDisplay() && QSortFilterProxyModel::filterAcceptsRow(row, parent);
    }

private:
    QList<BasePage*> m_pages;
};

class PageViewDelegate : public QStyledItemDelegate
{
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        // Rows are at least 32 pixels high. The width of 0 leaves the titles' own width as it is.
        return QStyledItemDelegate::sizeHint(option, index).expandedTo({0, 32});
    }
};

/// A list that is as wide as its titles.
class PageView : public QListView
{
public:
    explicit PageView(QWidget* parent) : QListView(parent)
    {
        setSizePolicy(QSizePolicy::MinimumExpanding, QSizePolicy::Expanding);
        setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        setItemDelegate(new PageViewDelegate(this));
        // The scroll bar is a widget of its own, so the list learns only through a filter when it
        // appears or goes.
        verticalScrollBar()->installEventFilter(this);
    }

    QSize sizeHint() const override
    {
        // For titles 120 pixels wide and a frame of 1, this gives 127, and with a visible scroll
        // bar of 14 pixels 141.
        int width = sizeHintForColumn(0) + 2 * frameWidth() + 5;
        if (verticalScrollBar()->isVisible())
            width += verticalScrollBar()->width();
        return {width, 100};
    }

protected:
    /// Keeps the open page selected when the player clicks below the titles, or on its title with Ctrl.
    QItemSelectionModel::SelectionFlags selectionCommand(const QModelIndex& index, const QEvent*) const override
    {
        return index.isValid() ? QItemSelectionModel::ClearAndSelect : QItemSelectionModel::NoUpdate;
    }

    bool eventFilter(QObject* watched, QEvent* event) override
    {
        // The size hint depends on the scroll bar, so the layout has to ask for it again.
        if (watched == verticalScrollBar() && (event->type() == QEvent::Show || event->type() == QEvent::Hide))
            updateGeometry();
        return QListView::eventFilter(watched, event);
    }
};

} // namespace

// The order matters. Pages need their positions before one is selected, and `setModel` creates the
// selection model that the connection needs. Connecting before `selectPage` lets the first
// selection open its page through `currentChanged`.
PageContainer::PageContainer(BasePageProvider* provider, const QString& defaultPageId, QWidget* parent)
    : QWidget(parent), m_pages(provider->getPages())
{
    m_listedPages = new PageEntryFilterModel(m_pages, this);
    m_listedPages->setSourceModel(new PageModel(m_pages, this));
    createWidgets();
    adoptPages();

    m_pageList->setModel(m_listedPages);
    connect(m_pageList->selectionModel(), &QItemSelectionModel::currentRowChanged, this,
            &PageContainer::currentChanged);
    m_pageList->setFocus();
    selectPage(defaultPageId);
}

void PageContainer::createWidgets()
{
    m_pageList = new PageView(this);
    m_pageList->setIconSize({24, 24});
    m_pageList->setSelectionMode(QAbstractItemView::SingleSelection);
    m_pageList->setVerticalScrollMode(QAbstractItemView::ScrollPerPixel);
    m_pageList->setSizeAdjustPolicy(QAbstractScrollArea::AdjustToContents);
    useSidebarStyle(true);

    m_header = new QLabel(this);
    QFont font = m_header->font();
    font.setBold(true);
    // A font whose size is set in pixels has a point size of -1 and keeps its size.
    if (font.pointSize() > 0)
        font.setPointSize(font.pointSize() + 2);
    m_header->setFont(font);

    auto* headerRow = new QHBoxLayout;
    const int margin = style()->pixelMetric(QStyle::PM_LayoutLeftMargin);
    headerRow->addSpacerItem(new QSpacerItem(margin, 0, QSizePolicy::Fixed, QSizePolicy::Ignored));
    headerRow->addWidget(m_header);
    headerRow->setContentsMargins(0, 6, 0, 0);

    m_pageStack = new QStackedLayout;
    m_layout = new QGridLayout(this);
    m_layout->addLayout(headerRow, 0, 1);
    // The list spans three rows: the header, the pages and the buttons that `addButtons` may put
    // into row 2.
    m_layout->addWidget(m_pageList, 0, 0, 3, 1);
    m_layout->addLayout(m_pageStack, 1, 1);
    m_layout->setColumnStretch(1, 4);
    m_layout->setContentsMargins(0, 0, 0, 0);
}

// Gives each page its two positions: `listPosition` is its row in the unfiltered model,
// `stackPosition` its place in the stack. The empty widget takes place 0, so the first page has
// list position 0 but stack position 1.
void PageContainer::adoptPages()
{
    m_pageStack->addWidget(new QWidget(this)); // shown while no page is selected
    int position = 0;
    for (BasePage* page : m_pages) {
        // The cast goes sideways from `BasePage` to the widget, so each page must be derived from
        // both.
        page->stackPosition = m_pageStack->addWidget(dynamic_cast<QWidget*>(page));
        page->listPosition = position++;
        page->setParentContainer(this);
        page->headerInfoHandler = [this](const QString& pageId, const QString& text) { showHeaderInfo(pageId, text); };
    }
}

// Appends the text to the title of the open page. Text from other pages is dropped, not kept for
// later.
void PageContainer::showHeaderInfo(const QString& pageId, const QString& text)
{
    if (m_currentPage && m_currentPage->id() == pageId)
        m_header->setText(m_currentPage->displayName() + text);
}

// Only passes the request on; without a parent container, the answer is no.
bool PageContainer::requestClose()
{
    return m_parentContainer && m_parentContainer->requestClose();
}

// Falls back to the first listed page if the id is unknown or its page is filtered out. Returns
// false only when no page is listed. The page itself is opened by `currentChanged`, which the new
// current index triggers.
bool PageContainer::selectPage(const QString& pageId)
{
    QModelIndex index;
    if (const BasePage* page = getPage(pageId))
        index = m_listedPages->mapFromSource(m_listedPages->sourceModel()->index(page->listPosition, 0));
    // `mapFromSource` gives an invalid index for a row that the filter hides.
    if (!index.isValid())
        index = m_listedPages->index(0, 0);
    if (index.isValid())
        m_pageList->setCurrentIndex(index);
    return index.isValid();
}

BasePage* PageContainer::getPage(const QString& pageId)
{
    const auto page = std::find_if(m_pages.begin(), m_pages.end(),
                                   [&pageId](const BasePage* candidate) { return candidate->id() == pageId; });
    return page == m_pages.end() ? nullptr : *page;
}

// Runs the filter again after pages changed their mind about being displayed. The open page stays
// if it still wants to be displayed; otherwise the first listed one is selected.
void PageContainer::refreshContainer()
{
    m_listedPages->invalidate();
    if (m_currentPage && m_currentPage->shouldDisplay())
        return;
    const QModelIndex first = m_listedPages->index(0, 0);
    if (first.isValid())
        m_pageList->setCurrentIndex(first);
}

void PageContainer::currentChanged(const QModelIndex& current)
{
    // The index belongs to the filtered list, while `m_pages` needs the source row. If the second
    // of three pages is hidden, row 1 of the list is row 2 here.
    const int row = current.isValid() ? m_listedPages->mapToSource(current).row() : -1;
    // Emitted before `showPage` replaces `m_currentPage`, so receivers get the old and the new
    // page. `value` returns null for row -1.
    emit selectedPageChanged(m_currentPage, m_pages.value(row));
    showPage(row);
}

// Closes the old page before the new one opens. Row -1 leaves no page open and shows the empty
// widget with an empty header.
void PageContainer::showPage(int row)
{
    if (m_currentPage)
        m_currentPage->closed();
    m_currentPage = m_pages.value(row);
    m_pageStack->setCurrentIndex(m_currentPage ? m_currentPage->stackPosition : 0);
    m_header->setText(m_currentPage ? m_currentPage->displayName() : QString());
    // Comes last, so that a page can add to its header from `opened()`: `showHeaderInfo` needs it
    // as the current page, and `setText` above would overwrite the addition.
    if (m_currentPage)
        m_currentPage->opened();
}

bool PageContainer::saveAll()
{
    // Stops at the first page that fails to apply. Pages before it have been applied by then,
    // those after it have not.
    return std::all_of(m_pages.begin(), m_pages.end(), [](BasePage* page) { return page->apply(); });
}

bool PageContainer::prepareToClose()
{
    // After a failure the open page is not closed, so the player can go on there.
    if (!saveAll())
        return false;
    if (m_currentPage)
        m_currentPage->closed();
    return true;
}

void PageContainer::addButtons(QWidget* buttons)
{
    m_layout->addWidget(buttons, 2, 1);
}

void PageContainer::addButtons(QLayout* buttons)
{
    m_layout->addLayout(buttons, 2, 1);
}

void PageContainer::useSidebarStyle(bool sidebar)
{
    // KDE's styles read this property and draw the list as a side panel.
    m_pageList->setProperty("_kde_side_panel_view", sidebar);
}

void PageContainer::hidePageList()
{
    m_pageList->hide();
}

void PageContainer::retranslate()
{
    // Comes before the pages are translated, as it removes what a page added to the header. The
    // page can add it again in its `retranslate`.
    if (m_currentPage)
        m_header->setText(m_currentPage->displayName());
    for (BasePage* page : m_pages)
        page->retranslate();
    m_pageList->updateGeometry(); // the list is as wide as its titles
}

void PageContainer::help()
{
    const QString page = m_currentPage ? m_currentPage->helpPage() : QString();
    // The page's name replaces the placeholder in the help address. Without a page name or an
    // address, nothing opens.
    if (!page.isEmpty() && !BuildConfig.helpURL.isEmpty())
        DesktopServices::openLink(QUrl(BuildConfig.helpURL.arg(page)));
}

void PageContainer::changeEvent(QEvent* event)
{
    if (event->type() == QEvent::LanguageChange)
        retranslate();
    QWidget::changeEvent(event);
}
