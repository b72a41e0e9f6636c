// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/VersionPage.h"
#include "ui_VersionPage.h"

#include "appearance/IconList.h"
#include "core/AppServices.h"
#include "game/MinecraftInstance.h"
#include "game/PackProfile.h"
#include "meta/Index.h"
#include "tasks/Task.h"
#include "ui/common/BasePageContainer.h"
#include "ui/common/CustomMessageBox.h"

#include <QIdentityProxyModel>
#include <QSortFilterProxyModel>
#include <QTimer>

namespace {

/// Shows an icon for the severity of a component's problems.
class IconProxy : public QIdentityProxyModel
{
public:
    using QIdentityProxyModel::QIdentityProxyModel;

    // The source gives the severity as text in the decoration role of the name column. That text
    // is replaced by an icon here, and other roles and columns pass through.
    QVariant data(const QModelIndex& index, int role) const override
    {
        const QVariant value = QIdentityProxyModel::data(index, role);
        if (role != Qt::DecorationRole || index.column() != PackProfile::NameColumn)
            return value;
        // "error" becomes "status-bad" and "warning" becomes "status-yellow". Any other text
        // counts as no problem and becomes "status-good".
        const QString severity = value.toString();
        return QIcon::fromTheme(severity == "error"     ? "status-bad"
                                : severity == "warning" ? "status-yellow"
                                                        : "status-good");
    }
};

} // namespace

VersionPage::VersionPage(MinecraftInstance* instance, QWidget* parent)
    : ToolBarPage(parent)
    , m_ui(std::make_unique<Ui::VersionPage>())
    , m_instance(instance)
    , m_profile(instance->getPackProfile())
    , m_filterModel(new QSortFilterProxyModel(this))
{
    m_ui->setupUi(this);
    addRetranslator([this] { m_ui->retranslateUi(this); });
    m_ui->toolBar->insertSpacer(m_ui->actionReload);
    setUp(m_ui->toolBar, m_ui->packageView);

    // Loaded before connectProfile, so changes made during this call do not reach the handlers of
    // this page. The calls at the end of the constructor set the first state instead.
    reloadPackProfile();
    setUpList();
    connectActions();
    connectProfile();
    updateButtons();
    selectFirstComponent();
}

VersionPage::~VersionPage()
{
    // The QPointer is null when no download was started or its task has already been deleted.
    if (m_download) // the instance may be deleted next
        m_download->abort();
}

QIcon VersionPage::icon() const
{
    return AppServices::instance()->icons()->getIcon(m_instance->iconKey());
}

void VersionPage::setUpList()
{
    // Data passes from the profile through IconProxy and the filter to the view. The filter may
    // hide rows, so a row in the view is not a row of the profile. Use indexInView and rowOf to
    // convert.
    auto* icons = new IconProxy(this);
    icons->setSourceModel(m_profile);
    m_filterModel->setFilterCaseSensitivity(Qt::CaseInsensitive);
    // -1 makes the filter look at all columns, so a text in any of them keeps the row.
    m_filterModel->setFilterKeyColumn(-1);
    m_filterModel->setSourceModel(icons);
    connect(m_ui->filterEdit, &QLineEdit::textChanged, m_filterModel, &QSortFilterProxyModel::setFilterFixedString);

    ModListView* view = m_ui->packageView;
    view->setModel(m_filterModel);
    view->setResizeModes({QHeaderView::Stretch, QHeaderView::ResizeToContents});
    connect(view, &QAbstractItemView::activated, this, &VersionPage::toggle);
    connect(view->selectionModel(), &QItemSelectionModel::selectionChanged, this, &VersionPage::updateButtons);
    // The buttons depend on both the selected row and the current index, which can change
    // separately, so both signals are needed.
    connect(view->selectionModel(), &QItemSelectionModel::currentChanged, this, &VersionPage::updateButtons);
    connect(view->selectionModel(), &QItemSelectionModel::currentChanged, this, &VersionPage::updateFrame);
}

void VersionPage::connectProfile()
{
    connect(m_profile, &QAbstractItemModel::dataChanged, this, &VersionPage::updateButtons);
    // The uid has to be taken before the reset, while the old components are still there. It is
    // kept only for a choice of the player, so a selection made by the page itself falls back to
    // the first component again.
    connect(m_profile, &QAbstractItemModel::modelAboutToBeReset, this,
            [this] { m_selectedUid = isComponentSelected() ? current()->getID() : QString(); });
    // Waits for the filter's reset rather than the profile's, because rows can be mapped only when
    // the proxies are up to date. The view was connected to the filter earlier, in setUpList, so
    // its own reset comes first and does not undo the restored selection.
    connect(m_filterModel, &QAbstractItemModel::modelReset, this, &VersionPage::restoreSelection);
    connect(m_profile, &PackProfile::resolved, this, &VersionPage::updateButtons);
    connect(m_profile, &PackProfile::resolved, this, &VersionPage::updateFrame);
    // Problems come and go while the components are resolved. They are only shown when that takes long.
    auto* frameTimer = new QTimer(this);
    frameTimer->setSingleShot(true);
    frameTimer->setInterval(500);
    // Each change restarts the timer: changes at 0, 200 and 400 ms lead to one update at 900 ms.
    connect(m_profile, &QAbstractItemModel::dataChanged, frameTimer, qOverload<>(&QTimer::start));
    connect(frameTimer, &QTimer::timeout, this, &VersionPage::updateFrame);
    // Queued, because a page may begin to resolve the components again while the window is being created.
    connect(m_profile, &PackProfile::resolved, this, &VersionPage::refreshContainer, Qt::QueuedConnection);

    connect(m_instance, &BaseInstance::runningStatusChanged, this, &VersionPage::updateButtons);
    // Queued, because a launch that has ended aborts its resolution only after this signal.
    connect(m_instance, &BaseInstance::runningStatusChanged, this, &VersionPage::reloadPackProfile,
            Qt::QueuedConnection);
    // Queued, because the index still has the documents of the old server.
    connect(AppServices::instance()->metadataIndex(), &Meta::Index::serverChanged, this,
            &VersionPage::reloadPackProfile, Qt::QueuedConnection);
}

void VersionPage::reloadPackProfile()
{
    // The queued calls also end here, so the state is checked when the reload would start, not
    // when the signal was sent.
    if (m_instance->isInUse())
        return;
    const PackProfile::LoadResult result = m_profile->reload(Net::Mode::Online);
    if (!result.success)
        showFailure(result.error);
}

void VersionPage::showFailure(const QString& reason)
{
    CustomMessageBox::showError(this, tr("Error"), reason);
}

void VersionPage::refreshContainer()
{
    if (parentContainer)
        parentContainer->refreshContainer();
}

void VersionPage::updateButtons()
{
    const ComponentPtr component = current();
    // After selectFirstComponent the other actions may already be enabled while this one stays
    // off, since isComponentSelected also requires the current index to be selected.
    m_ui->actionRemove->setEnabled(component && component->isRemovable() && isComponentSelected());
    m_ui->actionMove_up->setEnabled(component && component->isMoveable());
    m_ui->actionMove_down->setEnabled(component && component->isMoveable());
    m_ui->actionChange_version->setEnabled(component && component->isVersionChangeable(false));
    m_ui->actionEdit->setEnabled(component && component->isCustom());
    m_ui->actionCustomize->setEnabled(component && component->isCustomizable());
    m_ui->actionRevert->setEnabled(component && component->isRevertible());

    const bool isRunning = m_instance->isRunning();
    m_ui->actionReload->setEnabled(!isRunning);
    m_ui->actionDownload_All->setEnabled(!isRunning);
}

void VersionPage::updateFrame()
{
    // Goes by the current index, unlike current(), which goes by the selection. Selecting the
    // first component with selectFirstComponent therefore does not by itself bring up its
    // problems.
    const ComponentPtr component = m_profile->getComponent(rowOf(m_ui->packageView->currentIndex()));
    const ProblemSeverity severity = component ? component->getProblemSeverity() : ProblemSeverity::None;
    if (severity == ProblemSeverity::None) {
        m_ui->frame->clear();
        return;
    }

    QString problems;
    // A warning "Old file" becomes the line "Warning: Old file". Problems of other severities are
    // listed without a prefix.
    for (const ProblemEntry& problem : component->getProblems()) {
        if (problem.severity == ProblemSeverity::Warning)
            problems += tr("Warning: ");
        else if (problem.severity == ProblemSeverity::Error)
            problems += tr("Error: ");
        problems += problem.description + '\n';
    }
    // A component that is not loaded may have no problem entry that says why, so the profile's
    // last failure is added.
    if (!component->isLoaded())
        problems += m_profile->lastFailure();
    const QString title = severity == ProblemSeverity::Error ? tr("%1 has issues!") : tr("%1 possibly has issues.");
    // Escaping comes first, so that markup in a name or description appears as plain text and the
    // only formatting is what renderColorCodes adds.
    m_ui->frame->setName(InfoFrame::renderColorCodes(title.arg(component->getName()).toHtmlEscaped()));
    m_ui->frame->setDescription(InfoFrame::renderColorCodes(problems.toHtmlEscaped()));
}

void VersionPage::toggle(const QModelIndex& index)
{
    // Any column of the row can be activated, but the check box belongs to the name column.
    const QModelIndex name = index.siblingAtColumn(PackProfile::NameColumn);
    // The value passed is empty: the new state is not decided here but left to the model behind
    // the proxies.
    if (name.flags().testFlag(Qt::ItemIsUserCheckable))
        m_filterModel->setData(name, {}, Qt::CheckStateRole);
}

QModelIndex VersionPage::indexInView(int row) const
{
    // A row that the filter hides gives an invalid index.
    return m_filterModel->mapFromSource(m_filterModel->sourceModel()->index(row, 0)); // `IconProxy` keeps the order
}

int VersionPage::rowOf(const QModelIndex& indexInView) const
{
    // If the filter hides rows 0 and 1 of the profile, view row 0 maps to 2. An invalid index
    // gives -1.
    return m_filterModel->mapToSource(indexInView).row();
}

int VersionPage::rowOf(const QString& uid) const
{
    // A uid that is not in the profile gives -1, which restoreSelection relies on.
    return int(m_profile->components().indexOf(m_profile->getComponent(uid)));
}

int VersionPage::currentRow() const
{
    return rowOf(m_ui->packageView->selectionModel()->selectedRows().value(0));
}

ComponentPtr VersionPage::current() const
{
    return m_profile->getComponent(currentRow());
}

bool VersionPage::isComponentSelected() const
{
    const QItemSelectionModel* selection = m_ui->packageView->selectionModel();
    // An invalid current index is not selected, so the result is false when there is no current
    // component.
    return selection->isSelected(selection->currentIndex());
}

void VersionPage::selectFirstComponent()
{
    // select() leaves the current index alone, which is how isComponentSelected tells this
    // selection from one by the player. setCurrentIndex would remove that difference. The Rows
    // flag is needed because selectedRows() counts a row only if all its columns are selected.
    m_ui->packageView->selectionModel()->select(indexInView(0),
                                                QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
}

void VersionPage::restoreSelection()
{
    // Looked up by uid, as the component may be at another row after the reload, or gone.
    const int row = rowOf(m_selectedUid);
    if (row == -1)
        selectFirstComponent();
    else
        m_ui->packageView->setCurrentIndex(indexInView(row));
    // Called directly, because a reset clears the selection without a signal, and the restored
    // component may be hidden by the filter, so that no new selection is reported either.
    updateButtons();
    updateFrame();
}
