// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/VersionSelectWidget.h"

#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "meta/Index.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/LauncherWindows.h"
#include "ui/common/VersionProxyModel.h"

#include <QHeaderView>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QProgressBar>
#include <QPushButton>
#include <QVBoxLayout>

#include <utility>

namespace {

// Shows a version list with a search field and lets the player pick one row. initialize sets the
// list and either starts a task through loadList or goes straight to finishLoading, which
// preselects a row and emits loadFinished. m_loadTask is set exactly while a load is awaited, and
// detachLoadTask lets go of it before the next one. The chosen version is remembered in
// m_selectedIdentity, by which it is found again after a model reset. Loads, searches and filters
// refresh the texts and the server widgets through updateStatusText.
constexpr auto selectWholeRow = QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows;

BaseVersion::Ptr versionAt(const QModelIndex& index)
{
    // An invalid index has no data, which gives a null pointer.
    return index.data(BaseVersionList::VersionPointerRole).value<BaseVersion::Ptr>();
}

/// Identifies a version in its list, even after the list was reloaded. Java runtimes of the same version differ in
/// their paths or names.
QVariantList identityOf(const QModelIndex& index)
{
    const auto version = versionAt(index);
    // The empty result stands for no selection, and restoreSelection checks for it.
    if (!version)
        return {};
    return {version->descriptor(), index.data(BaseVersionList::PathRole), index.data(BaseVersionList::JavaNameRole)};
}

} // namespace

// The order matters. The selection model for the proxy exists only after createWidgets has set the
// view's model. The view also connects to modelReset there, so it handles a reset, which drops the
// selection, before restoreSelection selects the row again.
VersionSelectWidget::VersionSelectWidget(QWidget* parent) : QWidget(parent), m_proxy(new VersionProxyModel(this))
{
    setObjectName("VersionSelectWidget");
    createWidgets();
    connect(m_view->selectionModel(), &QItemSelectionModel::currentRowChanged, this,
            &VersionSelectWidget::currentRowChanged);
    connect(m_proxy, &QAbstractItemModel::modelReset, this, &VersionSelectWidget::restoreSelection);
    connect(m_proxy, &QAbstractItemModel::modelReset, this, &VersionSelectWidget::updateStatusText);
}

void VersionSelectWidget::createWidgets()
{
    m_view = new VersionListView(this);
    m_view->setObjectName("listView");
    m_view->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    m_view->setAlternatingRowColors(true);
    m_view->setRootIsDecorated(false);
    m_view->setItemsExpandable(false);
    m_view->setWordWrap(true);
    m_view->setUniformRowHeights(true); // thousands of loader versions would be measured at each search
    m_view->header()->setCascadingSectionResizes(true);
    m_view->header()->setStretchLastSection(false);
    m_view->setModel(m_proxy);

    createMetadataServerWidgets();
    m_search = new QLineEdit(this);
    m_search->setPlaceholderText(tr("Search"));
    m_search->setClearButtonEnabled(true);
    // The filter lets the arrow keys move through the list while the focus stays in the search
    // field.
    m_search->installEventFilter(this);
    connect(m_search, &QLineEdit::textEdited, this, &VersionSelectWidget::search);

    m_progressBar = new QProgressBar(this);
    m_progressBar->setObjectName("sneakyProgressBar");
    m_progressBar->setFormat("%p%");
    m_progressBar->hide();

    auto* layout = new QVBoxLayout(this);
    layout->setObjectName("verticalLayout");
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(m_view);
    layout->addWidget(m_serverNote);
    layout->addWidget(m_serverButton, 0, Qt::AlignHCenter);
    layout->addWidget(m_search);
    layout->addWidget(m_progressBar);
}

void VersionSelectWidget::createMetadataServerWidgets()
{
    m_serverNote = new QLabel(Meta::noServerText(), this);
    m_serverNote->setWordWrap(true);
    m_serverNote->hide();
    m_serverButton = new QPushButton(tr("Set Metadata Server..."), this);
    m_serverButton->setObjectName("serverButton");
    m_serverButton->setAutoDefault(false); // otherwise Enter in the search field would press this button
    m_serverButton->hide();
    connect(m_serverButton, &QPushButton::clicked, this, &VersionSelectWidget::openServerSetting);

    const auto* app = AppServices::instance();
    if (const Meta::Index* index = app ? app->metadataIndex() : nullptr)
        connect(index, &Meta::Index::serverChanged, this, &VersionSelectWidget::onServerChanged);
}

void VersionSelectWidget::onServerChanged()
{
    if (!m_list || !m_list->needsServer())
        return;
    // A running load belongs to the old address. Its end must not be taken for that of the new
    // load.
    detachLoadTask();
    const auto load = [this] { loadList(); };
    QMetaObject::invokeMethod(this, load, Qt::QueuedConnection); // queued until all settings are stored
}

void VersionSelectWidget::openServerSetting()
{
    LauncherWindows::instance()->execSettings(this, "apis", "metaURL");
}

bool VersionSelectWidget::lacksServerAddress() const
{
    return m_list && m_list->needsServer() && Meta::serverAddress().isEmpty();
}

/// Whether the versions come from an address that the player has entered.
bool VersionSelectWidget::usesCustomServer() const
{
    return m_list && m_list->needsServer() && Meta::serverAddress() != BuildConfig.metaURL;
}

/// Whether there are no versions, whatever the search. Without a server, the list only has those that instances use.
bool VersionSelectWidget::isEmpty() const
{
    return m_proxy->rowCount() == 0 && !m_proxy->isSearchWithoutMatch();
}

void VersionSelectWidget::initialize(BaseVersionList* list, bool forceLoad)
{
    // The same list can be set again without losing the selection. For another one, clearing the
    // selection also empties m_selectedIdentity through currentRowChanged, so that
    // restoreSelection doesn't look for the old version, and preselect may choose again.
    if (list != m_list) {
        detachLoadTask();
        m_view->selectionModel()->clear();
        m_preselected = false;
    }
    m_list = list;
    m_proxy->setSourceModel(list);
    // The columns depend on the roles of the list, so the widths are set again after each change
    // of the source.
    updateColumnWidths();

    // forceLoad only makes sure that a task is requested; it doesn't force a reload. Without a
    // load, loadFinished is emitted before initialize returns.
    if (m_list && (forceLoad || !m_list->isLoaded()))
        loadList(false);
    else
        finishLoading(true);
}

void VersionSelectWidget::loadList(bool forceReload)
{
    if (!m_list)
        return;
    detachLoadTask();
    m_loadTask = m_list->getLoadTask(forceReload);
    if (!m_loadTask) { // some lists start the task themselves and have already finished it
        finishLoading(true);
        return;
    }

    connect(m_loadTask.get(), &Task::failed, this, &VersionSelectWidget::onTaskFailed);
    // `finished` is emitted last: some lists take their versions from the task at an earlier signal.
    connect(m_loadTask.get(), &Task::finished, this, &VersionSelectWidget::onTaskFinished);
    connect(m_loadTask.get(), &Task::progress, this, &VersionSelectWidget::changeProgress);
    m_progressBar->setRange(0, 0); // busy, until the task reports its progress
    m_progressBar->show();
    updateStatusText();
    // The list may return a task that it has already started.
    if (!m_loadTask->isRunning())
        m_loadTask->start();
}

void VersionSelectWidget::detachLoadTask()
{
    // The task is not aborted here. The widget only stops listening and gives up its reference.
    if (m_loadTask)
        disconnect(m_loadTask.get(), nullptr, this, nullptr);
    m_loadTask.reset();
    m_progressBar->hide();
    // Must come after the reset, as the text depends on whether m_loadTask is set.
    updateStatusText();
}

void VersionSelectWidget::updateStatusText()
{
    updateServerWidgets();
    // The first matching reason wins: a running load, then the missing address, then a search
    // without a match. An empty status lets the view choose its own text.
    if (m_loadTask)
        m_view->setStatusText(tr("Loading versions..."));
    else if (lacksServerAddress() && isEmpty())
        m_view->setStatusText(tr("No metadata server is set.\nVersions of the game come from one."));
    else
        m_view->setStatusText(m_proxy->isSearchWithoutMatch() ? tr("No version matches the search.") : QString());
}

/// The button also appears when the player's own server does not answer, as its address may be wrong.
void VersionSelectWidget::updateServerWidgets()
{
    // usesCustomServer is false without a list, so m_list is only used when there is one.
    const bool isWithoutAnswer = usesCustomServer() && isEmpty() && !m_list->isLoaded();
    // The note is for a list that has rows in spite of the missing address. When it is empty, the
    // status text in the view gives the reason instead.
    m_serverNote->setVisible(lacksServerAddress() && !m_loadTask && !isEmpty());
    m_serverButton->setVisible(!m_loadTask && (lacksServerAddress() || isWithoutAnswer));
}

void VersionSelectWidget::onTaskFinished()
{
    // The result must be read first, as detachLoadTask resets the pointer.
    const bool succeeded = m_loadTask->wasSuccessful();
    detachLoadTask();
    finishLoading(succeeded);
}

void VersionSelectWidget::finishLoading(bool isLoaded)
{
    setEmptyMode(isLoaded ? VersionListView::EmptyText : VersionListView::ErrorText);
    // Selects before the signal, so that receivers of loadFinished already find the selected
    // version.
    preselect();
    emit loadFinished(isLoaded);
}

void VersionSelectWidget::onTaskFailed(const QString& reason)
{
    if (lacksServerAddress()) // the list already shows the reason
        return;
    QString text = tr("List update failed:\n%1").arg(reason);
    if (usesCustomServer())
        text +=
            "\n\n" + tr("Is this the address of a metadata server? It can be changed under Settings > Services:\n%1")
                         .arg(Meta::serverAddress());
    QMessageBox* box = CustomMessageBox::plain(this, tr("Error"), text, QMessageBox::Warning);
    // The box doesn't block, so the task's finished signal is handled while it is open.
    box->setModal(false);
    box->show();
}

void VersionSelectWidget::changeProgress(qint64 current, qint64 total)
{
    // A total of 0 leaves the range at 0 to 0, which the bar shows as busy.
    m_progressBar->setMaximum(int(total));
    m_progressBar->setValue(int(current));
}

void VersionSelectWidget::setCurrentVersion(const QString& version)
{
    // The current version is also the one to preselect. To preselect another, setPreferredVersion
    // has to be called after this.
    setPreferredVersion(version);
    m_proxy->setCurrentVersion(version);
}

void VersionSelectWidget::setResizeOn(int column)
{
    m_resizeColumn = column;
    updateColumnWidths();
}

void VersionSelectWidget::updateColumnWidths()
{
    QHeaderView* header = m_view->header();
    // Resets all columns first, so that a column stretched earlier goes back to the width of its
    // contents. A column out of range stretches nothing; with 3 columns, this is the case for -1
    // and 3.
    header->setSectionResizeMode(QHeaderView::ResizeToContents);
    if (m_resizeColumn >= 0 && m_resizeColumn < header->count())
        header->setSectionResizeMode(m_resizeColumn, QHeaderView::Stretch);
}

void VersionSelectWidget::setFilter(BaseVersionList::ModelRoles role, Filter filter)
{
    m_proxy->setFilter(role, std::move(filter));
    // Filtering changes rows without a model reset, so the status is not updated by the modelReset
    // connection.
    updateStatusText();
}

void VersionSelectWidget::setFuzzyFilter(BaseVersionList::ModelRoles role, const QString& filter)
{
    setFilter(role, Filters::contains(filter));
}

void VersionSelectWidget::setExactFilter(BaseVersionList::ModelRoles role, const QString& filter)
{
    setFilter(role, Filters::equals(filter));
}

void VersionSelectWidget::setExactIfPresentFilter(BaseVersionList::ModelRoles role, const QString& filter)
{
    setFilter(role, Filters::equalsOrEmpty(filter));
}

void VersionSelectWidget::preselect()
{
    if (m_preselected || m_view->selectionModel()->hasSelection()) // the player has chosen already
        return;
    selectCurrent();
    // Still false if there is no preferred version, or if the list lacks it or a filter hides it.
    if (!m_preselected)
        selectRecommended();
}

void VersionSelectWidget::selectCurrent()
{
    if (!m_preferredVersion.isEmpty())
        select(m_proxy->getVersion(m_preferredVersion));
}

void VersionSelectWidget::selectRecommended()
{
    select(m_proxy->getRecommended());
}

void VersionSelectWidget::selectSearch()
{
    m_search->setFocus();
}

void VersionSelectWidget::clearSearch()
{
    m_search->clear();
    // QLineEdit emits textEdited only for input by the user, so clearing the field from code
    // doesn't call search.
    m_proxy->setSearch({});
    updateStatusText();
}

void VersionSelectWidget::select(const QModelIndex& index)
{
    // Leaves m_preselected as it is, so a list that is still empty gets its preselection after a
    // later load.
    if (!index.isValid())
        return;
    m_preselected = true;
    m_view->selectionModel()->setCurrentIndex(index, selectWholeRow);
    m_view->scrollTo(index, QAbstractItemView::PositionAtCenter);
}

void VersionSelectWidget::restoreSelection()
{
    if (m_selectedIdentity.isEmpty())
        return;
    // Compares identities, because a reload may create new version objects and move them to other
    // rows.
    for (int row = 0; row < m_proxy->rowCount(); ++row) {
        const QModelIndex index = m_proxy->index(row, 0);
        if (identityOf(index) == m_selectedIdentity) {
            select(index);
            return;
        }
    }
    // The version is gone or filtered out. The selection model drops its current index silently in
    // a reset, so the change to no version has to be announced here.
    m_selectedIdentity.clear();
    emit selectedVersionChanged(nullptr);
}

bool VersionSelectWidget::hasVersions() const
{
    return m_proxy->rowCount() > 0;
}

BaseVersion::Ptr VersionSelectWidget::selectedVersion() const
{
    return versionAt(m_view->currentIndex());
}

void VersionSelectWidget::currentRowChanged(const QModelIndex& current, const QModelIndex&)
{
    // Not reached when a model reset clears the selection, which is why the identity outlasts the
    // reset.
    m_selectedIdentity = identityOf(current);
    emit selectedVersionChanged(versionAt(current));
}

void VersionSelectWidget::search(const QString& text)
{
    m_proxy->setSearch(text);
    updateStatusText();
    // Once the search is emptied, the chosen version stays selected and is scrolled into view
    // among all rows. In other cases the first match is selected; without a match its index is
    // invalid, and nothing is selected.
    if (text.isEmpty() && m_view->selectionModel()->hasSelection()) {
        m_view->scrollTo(m_view->currentIndex(), QAbstractItemView::PositionAtCenter);
    } else {
        m_view->selectionModel()->setCurrentIndex(m_proxy->index(0, 0), selectWholeRow);
        m_view->scrollToTop();
    }
}

bool VersionSelectWidget::eventFilter(QObject* watched, QEvent* event)
{
    if (watched == m_search && event->type() == QEvent::KeyPress) {
        const int key = static_cast<QKeyEvent*>(event)->key();
        const int step = key == Qt::Key_Down ? 1 : key == Qt::Key_Up ? -1 : 0;
        // Without a current row, row() is -1: Down gives -1 + 1 = 0, the first row, and Up gives
        // -2, which is invalid. Past either end the index is invalid too, and the key goes on to
        // the search field.
        const QModelIndex next = m_proxy->index(m_view->currentIndex().row() + step, 0);
        if (step != 0 && next.isValid()) {
            m_view->selectionModel()->setCurrentIndex(next, selectWholeRow);
            return true;
        }
    }
    return QWidget::eventFilter(watched, event);
}

void VersionSelectWidget::changeEvent(QEvent* event)
{
    // Only texts set in this class are renewed here. updateStatusText translates the status again
    // and passes it to the view.
    if (event->type() == QEvent::LanguageChange) {
        m_serverNote->setText(Meta::noServerText());
        m_serverButton->setText(tr("Set Metadata Server..."));
        m_search->setPlaceholderText(tr("Search"));
        updateStatusText();
    }
    QWidget::changeEvent(event);
}
