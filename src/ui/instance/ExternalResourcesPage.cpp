// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/ExternalResourcesPage.h"
#include "ui_ExternalResourcesPage.h"

#include "core/AppServices.h"
#include "core/DesktopServices.h"
#include "core/SettingsObject.h"
#include "instances/BaseInstance.h"
#include "resources/ResourceFolderModel.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/FileDialogs.h"
#include "ui/common/RunWithProgress.h"

#include <QApplication>
#include <QKeyEvent>
#include <QMenu>
#include <QSortFilterProxyModel>

using namespace std::chrono_literals;

// Shows the files of a resource folder in a list that the player can filter and sort, and where
// files are added, removed, enabled and disabled. The list works on m_filterModel, whose rows can
// differ from those of m_model, so indexes are mapped to the source before m_model gets them.
// Changes of the selection update the actions, the counts in the header and, through
// m_detailsTimer, the details frame. openedImpl starts watching the folder and closedImpl stops
// it. Column changes wait in m_saveTimer until it ends or the page closes.
ExternalResourcesPage::ExternalResourcesPage(BaseInstance* instance, ResourceFolderModel* model, QWidget* parent)
    : ToolBarPage(parent)
    , m_instance(instance)
    , m_model(model)
    , m_ui(std::make_unique<Ui::ExternalResourcesPage>())
    , m_filterModel(model->createFilterProxyModel(this))
{
    m_ui->setupUi(this);
    m_ui->actionsToolbar->insertSpacer(m_ui->actionViewFolder);
    setUp(m_ui->actionsToolbar, m_ui->treeView);
    addRetranslator([this] { m_ui->retranslateUi(this); });
    // Comes before the next two steps: setting the model gives the view its columns and the
    // selection model that connectList connects to.
    setUpList();
    setUpColumns();
    connectList();
    connectActions();
    updateActions();
}

ExternalResourcesPage::~ExternalResourcesPage()
{
    // Must come before the deletion below, as it reads the columns from the view.
    saveColumns();
    delete m_ui->treeView; // deleted before the members that its last signals use
}

void ExternalResourcesPage::setUpList()
{
    m_filterModel->setDynamicSortFilter(true);
    m_filterModel->setFilterCaseSensitivity(Qt::CaseInsensitive);
    m_filterModel->setSortCaseSensitivity(Qt::CaseInsensitive);
    m_filterModel->setSourceModel(m_model);
    // With -1, the filter searches in every column.
    m_filterModel->setFilterKeyColumn(-1);

    ModListView* const list = m_ui->treeView;
    list->setModel(m_filterModel);
    QList<QHeaderView::ResizeMode> modes;
    for (const ResourceColumn& column : m_model->columns())
        modes.append(column.resizeMode);
    list->setResizeModes(modes);
    list->installEventFilter(this);
}

void ExternalResourcesPage::setUpColumns()
{
    QHeaderView* const titles = m_ui->treeView->header();
    titles->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(titles, &QWidget::customContextMenuRequested, this, &ExternalResourcesPage::ShowHeaderContextMenu);
    // Loaded before the signals below are connected, so restoring the columns does not start a
    // save.
    m_model->loadColumns(m_ui->treeView);

    // Saves after a pause, as each save writes a file, and the width changes with every step of the mouse.
    m_saveTimer.setSingleShot(true);
    m_saveTimer.setInterval(300ms);
    connect(&m_saveTimer, &QTimer::timeout, this, [this] { m_model->saveColumns(m_ui->treeView); });
    connect(titles, &QHeaderView::sectionResized, this, [this, titles](int column) {
        if (titles->sectionResizeMode(column) != QHeaderView::Stretch) // the width of a stretched column is not saved
            m_saveTimer.start();
    });
    // qOverload picks start() without arguments, so the column numbers from the signal are not
    // taken as an interval.
    connect(titles, &QHeaderView::sectionMoved, &m_saveTimer, qOverload<>(&QTimer::start));
    connect(titles, &QHeaderView::sortIndicatorChanged, &m_saveTimer, qOverload<>(&QTimer::start));
}

void ExternalResourcesPage::connectList()
{
    connect(m_ui->treeView, &QAbstractItemView::activated, this, &ExternalResourcesPage::itemActivated);
    const QItemSelectionModel* selection = m_ui->treeView->selectionModel();
    // updateActions comes first, as it sets the count of selected rows that the header shows.
    // While the frame is hidden, details are also scheduled from here, as a click on a row that is
    // current but not selected changes no current index.
    connect(selection, &QItemSelectionModel::selectionChanged, this, [this] {
        updateActions();
        showCountsInHeader();
        if (m_ui->frame->isHidden())
            scheduleDetails();
    });
    connect(m_model, &QAbstractItemModel::rowsInserted, this, &ExternalResourcesPage::updateActions);
    connect(m_model, &QAbstractItemModel::rowsRemoved, this, &ExternalResourcesPage::updateActions);
    for (const auto signal : {&ResourceFolderModel::updateFinished, &ResourceFolderModel::parseFinished}) {
        connect(m_model, signal, this, &ExternalResourcesPage::showCountsInHeader);
        connect(m_model, signal, this, &ExternalResourcesPage::sortWhenParsed);
    }
    // From the first new row on, changed data no longer moves rows, until sortWhenParsed turns
    // sorting on again.
    connect(m_model, &QAbstractItemModel::rowsInserted, this, [this] { m_filterModel->setDynamicSortFilter(false); });
    connect(
        m_model, &ResourceFolderModel::filesDropped, this,
        [this](const QStringList& paths) {
            if (isOpen)
                install(paths);
        },
        Qt::QueuedConnection); // the program that drags the files waits for the end of the drop
    connect(m_model, &ResourceFolderModel::toggleFailed, this, [this](const QStringList& paths) {
        const bool hasFolder = std::ranges::any_of(paths, [](const QString& path) { return QFileInfo(path).isDir(); });
        const QString reason = hasFolder ? "\n\n" + tr("Folders cannot be disabled.") : QString();
        showFailedPaths(tr("Could not enable or disable:\n%1") + reason, paths);
    });

    m_detailsTimer.setSingleShot(true);
    connect(&m_detailsTimer, &QTimer::timeout, this, &ExternalResourcesPage::updateDetails);
    connect(selection, &QItemSelectionModel::currentChanged, this, &ExternalResourcesPage::scheduleDetails);
    // Refreshes the details when the shown row is in the changed range, such as row 5 in a change
    // of rows 3 to 7. Without a shown row the index has row -1, so nothing matches. Starting the
    // timer with 0 merges several changes into one update.
    connect(m_filterModel, &QAbstractItemModel::dataChanged, this, [this](const auto& first, const auto& last) {
        if (first.row() <= m_shownRow.row() && m_shownRow.row() <= last.row())
            m_detailsTimer.start(0);
    });
}

void ExternalResourcesPage::connectActions()
{
    using Page = ExternalResourcesPage;
    connect(m_ui->actionAddItem, &QAction::triggered, this, &Page::addItem);
    connect(m_ui->actionRemoveItem, &QAction::triggered, this, &Page::removeItem);
    connect(m_ui->actionEnableItem, &QAction::triggered, this, &Page::enableItem);
    connect(m_ui->actionDisableItem, &QAction::triggered, this, &Page::disableItem);
    connect(m_ui->actionViewHomepage, &QAction::triggered, this, &Page::viewHomepage);
    connect(m_ui->actionViewConfigs, &QAction::triggered, this, &Page::viewConfigs);
    connect(m_ui->actionViewFolder, &QAction::triggered, this, &Page::viewFolder);
    connect(m_ui->filterEdit, &QLineEdit::textChanged, this, &Page::filterTextChanged);
}

void ExternalResourcesPage::openedImpl()
{
    ToolBarPage::openedImpl();
    m_model->setDefaultColumnWidths(m_ui->treeView); // the font may have changed since the page was made
    // Setting the widths can start the timer through sectionResized; stopping it keeps the default
    // widths from being saved as the player's.
    m_saveTimer.stop();
    if (m_model->size() > 0) // the files were read when the page was open before
        showCountsInHeader();
    m_model->startWatching();
}

void ExternalResourcesPage::closedImpl()
{
    m_model->stopWatching();
    // Does not wait for the timer, so a change just before closing is kept.
    saveColumns();
    ToolBarPage::closedImpl();
}

void ExternalResourcesPage::retranslate()
{
    ToolBarPage::retranslate();
    m_model->retranslate();
    showCountsInHeader();
}

/// Saves the columns if they have changed since the last time.
void ExternalResourcesPage::saveColumns()
{
    // The running timer marks unsaved changes. When it has ended by itself, its handler has saved
    // them already.
    if (!m_saveTimer.isActive())
        return;
    m_saveTimer.stop();
    m_model->saveColumns(m_ui->treeView);
}

/// `QItemSelectionModel::selectedRows` is not used, as it checks every cell, which is slow with hundreds of files.
QModelIndexList ExternalResourcesPage::selectedRows() const
{
    QModelIndexList rows;
    for (const QItemSelectionRange& range : m_ui->treeView->selectionModel()->selection()) {
        // Takes a row just from the range that includes column 0, so a row split over several
        // ranges is listed once. Rows 2 to 4 with columns 0 to 5 give 2, 3 and 4; the same rows
        // with columns 3 to 5 give nothing.
        for (int row = range.top(); range.left() == 0 && row <= range.bottom(); ++row)
            rows.append(m_filterModel->mapToSource(m_filterModel->index(row, 0)));
    }
    return rows;
}

// Returns source rows like selectedRows, but as ranges, which hold persistent indexes. They follow
// their rows when the model changes, so they can be kept while a question is open.
QItemSelection ExternalResourcesPage::selection() const
{
    QItemSelection selection;
    for (const QModelIndex& row : selectedRows())
        selection.append(QItemSelectionRange(row));
    return selection;
}

// For indexes of the view: once the list is sorted or filtered, an unmapped row could lead to
// another file in m_model.
int ExternalResourcesPage::sourceRow(const QModelIndex& index) const
{
    return m_filterModel->mapToSource(index).row();
}

void ExternalResourcesPage::updateActions()
{
    const QList<Resource*> selected = m_model->selectedResources(selectedRows());
    // Kept for the header and for updateDetails, so both rely on this method having run since the
    // selection changed.
    m_selectedCount = int(selected.size());
    const bool hasResources = m_model->size() > 0;
    const bool hasSelection = !selected.isEmpty();
    m_ui->actionUpdateItem->setEnabled(hasResources);
    m_ui->actionExportMetadata->setEnabled(hasResources);
    for (QAction* action :
         {m_ui->actionResetItemMetadata, m_ui->actionRemoveItem, m_ui->actionEnableItem, m_ui->actionDisableItem})
        action->setEnabled(hasSelection);
    // The size is tested first, as first() must not be called on an empty list.
    m_ui->actionChangeVersion->setEnabled(selected.size() == 1 && selected.first()->metadata());
    // One homepage among the selected files is enough, as viewHomepage skips those without one.
    m_ui->actionViewHomepage->setEnabled(
        std::ranges::any_of(selected, [](const Resource* resource) { return !resource->homepage().isEmpty(); }));
}

QString ExternalResourcesPage::extraHeaderInfoString() const
{
    // Counted in m_model, so the filter does not change the number. With a count of 12 and 2 rows
    // selected, the text is " (12 installed, 2 selected)".
    const qsizetype count = m_model->installedResources().size();
    return m_selectedCount > 0 ? tr(" (%1 installed, %2 selected)").arg(count).arg(m_selectedCount)
                               : tr(" (%1 installed)").arg(count);
}

/// Sorts the list once all new files have been read. Otherwise the rows would move with each of them.
void ExternalResourcesPage::sortWhenParsed()
{
    // Sorting that is still on means that no row was inserted since the last sort.
    if (m_filterModel->dynamicSortFilter() || m_model->hasPendingParseTasks())
        return;
    m_filterModel->setDynamicSortFilter(true);
    m_filterModel->invalidate();
}

void ExternalResourcesPage::showCountsInHeader()
{
    if (headerInfoHandler)
        headerInfoHandler(id(), extraHeaderInfoString());
}

/// Shows the details after a pause, as they shrink the list. No row may move between the two clicks of a double click.
void ExternalResourcesPage::scheduleDetails()
{
    // Delays only if the frame is still hidden and a mouse button is down, as with a click. With
    // the keyboard or a visible frame, the timer runs with 0, which still waits for the event loop
    // and so merges the signals of one step.
    const bool needsDelay = m_ui->frame->isHidden() && QGuiApplication::mouseButtons() != Qt::NoButton;
    m_detailsTimer.start(needsDelay ? QApplication::doubleClickInterval() : 0);
}

void ExternalResourcesPage::updateDetails()
{
    updateActions(); // some actions depend on the details of the file
    const QModelIndex current = m_ui->treeView->currentIndex();
    // Remembered even if the frame stays hidden, as the dataChanged handler compares with this
    // row.
    const QModelIndex previous = std::exchange(m_shownRow, current);
    if (!current.isValid())
        m_ui->frame->clear();
    else if (m_selectedCount > 0 || !m_ui->frame->isHidden()) // the focus makes a row current, but selects none
        updateFrame(current, previous);
}

void ExternalResourcesPage::updateFrame(const QModelIndex& current, const QModelIndex&)
{
    m_ui->frame->updateWithResource(m_model->at(sourceRow(current)));
}

void ExternalResourcesPage::filterTextChanged(const QString& newContents)
{
    // Passes a string, as a `QRegularExpression` would bring its own case sensitivity. An incomplete expression matches
    // nothing, which avoids a warning for each row.
    m_filterModel->setFilterRegularExpression(QRegularExpression(newContents).isValid() ? newContents : "(?!)");
    // Scrolls to the selected row, which may be out of sight when the list gets longer.
    ModListView* const list = m_ui->treeView;
    if (list->selectionModel()->hasSelection())
        list->scrollTo(list->currentIndex());
    else
        list->scrollToTop();
}

bool ExternalResourcesPage::eventFilter(QObject* watched, QEvent* event)
{
    // The cast is valid because the type is checked before it. Returning true keeps the key from
    // the list.
    if (watched == m_ui->treeView && event->type() == QEvent::KeyPress && listFilter(*static_cast<QKeyEvent*>(event)))
        return true;
    return ToolBarPage::eventFilter(watched, event);
}

bool ExternalResourcesPage::listFilter(const QKeyEvent& event)
{
    switch (event.key()) {
    case Qt::Key_Plus:
        addItem();
        return true;
    case Qt::Key_Delete:
        removeItem();
        return true;
    default:
        return false;
    }
}

void ExternalResourcesPage::addItem()
{
    //: Select whatever type of files the page contains. Example: 'Loader Mods'
    const QString title = tr("Select %1").arg(displayName());
    const QString filter = m_fileFilter.isEmpty() ? QString() : m_fileFilter.arg(displayName());
    const QString folder = AppServices::instance()->settings()->get("CentralModsDir").toString();
    const QStringList paths = FileDialogs::chooseFiles({this, helpPage(), title, filter, folder});
    if (!paths.isEmpty()) // also empty when this page was deleted
        install(paths);
}

void ExternalResourcesPage::install(const QStringList& paths)
{
    const auto task = m_model->createInstallTask(paths);
    // The page may be deleted while the task runs, so self is tested after runWithProgress has
    // returned and before the page shows an error.
    const QPointer self(this);
    if (runWithProgress(*task, window(), 300ms) && self)
        showFailedPaths(tr("Could not add:\n%1"), task->result());
}

void ExternalResourcesPage::showFailedPaths(const QString& text, const QStringList& paths)
{
    if (!paths.isEmpty())
        CustomMessageBox::showError(this, tr("Error"), text.arg(paths.join('\n')));
}

void ExternalResourcesPage::removeItem()
{
    // Taken before the questions, so the files that are asked about are the ones removed, even if
    // rows move meanwhile.
    const QItemSelection selected = selection();
    const QList<Resource*> resources = m_model->selectedResources(selected.indexes());
    if (resources.isEmpty())
        return;
    QString question;
    // Asks for several items and for a single folder. A single file leaves the question empty,
    // which skips the first box.
    if (resources.size() > 1)
        question = tr("You are about to remove %1 items.\n"
                      "This may be permanent and they will be gone from the folder.\n\n"
                      "Are you sure?")
                       .arg(resources.size());
    else if (resources.first()->type() == ResourceType::FOLDER)
        question = tr("You are about to remove the folder \"%1\".\n"
                      "This may be permanent and it will be gone from the parent folder.\n\n"
                      "Are you sure?")
                       .arg(resources.first()->fileInfo().fileName());
    if (question.isEmpty() || CustomMessageBox::confirm(this, tr("Confirm Removal"), question, QMessageBox::Warning))
        removeItems(selected);
}

void ExternalResourcesPage::removeItems(const QItemSelection& selection)
{
    const QString question = tr("If you remove this resource while the game is running it may crash your game.\n"
                                "Are you sure you want to do this?");
    // This question also applies to a single file, and may follow the one in removeItem. Without
    // an instance it is skipped.
    if (m_instance && m_instance->isRunning() &&
        !CustomMessageBox::confirm(this, tr("Confirm Delete"), question, QMessageBox::Warning))
        return;
    deleteResources(selection);
}

void ExternalResourcesPage::deleteResources(const QItemSelection& selection)
{
    const QModelIndexList rows = selection.indexes();
    QStringList paths;
    // Read before the deletion, as the resources may be gone from the model afterwards.
    for (const Resource* resource : m_model->selectedResources(rows))
        paths.append(resource->fileInfo().absoluteFilePath());
    if (m_model->deleteResources(rows))
        return;
    // Keeps what is still on disk: if one of three files could not be deleted, just that one is
    // reported.
    paths.removeIf([](const QString& path) { return !QFileInfo::exists(path); });
    showFailedPaths(tr("Could not remove:\n%1"), paths);
}

void ExternalResourcesPage::enableItem()
{
    m_model->setResourceEnabled(selectedRows(), EnableAction::ENABLE);
}

void ExternalResourcesPage::disableItem()
{
    m_model->setResourceEnabled(selectedRows(), EnableAction::DISABLE);
}

/// Toggles all selected rows, whichever of them was activated.
void ExternalResourcesPage::itemActivated()
{
    m_model->setResourceEnabled(selectedRows(), EnableAction::TOGGLE);
}

void ExternalResourcesPage::viewHomepage()
{
    // Opens one link per selected file with a homepage, so several may open at once.
    for (const Resource* resource : m_model->selectedResources(selectedRows())) {
        if (const QString homepage = resource->homepage(); !homepage.isEmpty())
            DesktopServices::openLink(QUrl(homepage));
    }
}

void ExternalResourcesPage::viewFolder()
{
    DesktopServices::openPath(m_model->dir().path(), true);
}

void ExternalResourcesPage::viewConfigs()
{
    if (m_instance)
        DesktopServices::openPath(m_instance->instanceConfigFolder(), true);
}

void ExternalResourcesPage::ShowHeaderContextMenu(const QPoint& position)
{
    QMenu* menu = m_model->createHeaderContextMenu(m_ui->treeView);
    // popup returns at once, so the menu must outlive this method, and it deletes itself when it
    // closes.
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->popup(m_ui->treeView->header()->mapToGlobal(position));
}
