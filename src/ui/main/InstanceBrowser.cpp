// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/InstanceBrowser.h"

#include "appearance/IconList.h"
#include "core/AppServices.h"
#include "core/SettingsObject.h"
#include "instances/InstanceList.h"
#include "launch/LaunchRequest.h"
#include "ui/common/ListViewDelegate.h"
#include "ui/common/PlainToolTips.h"
#include "ui/main/InstanceProxyModel.h"
#include "ui/main/InstanceView.h"

#include <QHBoxLayout>
#include <QItemSelection>
#include <QKeyEvent>
#include <QTimer>

// Shows the instances through a sorting proxy and keeps the selected one in `m_selected`. A new
// current row, changed data in it or a signal of the instance itself leads to `refresh`, which
// looks up the instance by the id in the current row. `onCurrentInstanceChanged` then updates the
// actions, emits `selectionChanged` and has the id saved after a delay. The steps of the setup
// depend on their order: restoring the selection updates the actions and searches the view's
// model, so both must exist by then.
InstanceBrowser::InstanceBrowser(QWidget* parent) : QWidget(parent)
{
    setUpView();
    setUpActions();
    connectServices();
    restoreSelection();
}

void InstanceBrowser::setUpView()
{
    InstanceList* instances = AppServices::instance()->instances();
    m_sortProxy = new InstanceProxyModel(this);
    m_sortProxy->setSourceModel(instances);
    m_sortProxy->sort(0);

    m_view = new InstanceView(this);
    m_view->setSelectionMode(QAbstractItemView::SingleSelection);
    m_view->setFrameShape(QFrame::NoFrame);
    m_view->setAttribute(Qt::WA_MacShowFocusRect, false);
    m_view->setContextMenuPolicy(Qt::CustomContextMenu);
    m_view->installEventFilter(this);
    PlainToolTips::installOn(m_view);
    m_view->groupCollapseQuery = [instances](const QString& group) { return instances->isGroupCollapsed(group); };
    auto* delegate = new ListViewDelegate(this);
    m_view->setItemDelegate(delegate);
    m_view->setModel(m_sortProxy);
    setFocusProxy(m_view);

    auto* layout = new QHBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_view);

    connect(delegate, &ListViewDelegate::textChanged, this, [this](const QString& oldName, const QString& newName) {
        // Queued, as the instance gets its new name after this signal. By then, another one may be selected.
        QMetaObject::invokeMethod(
            this, [=, this, instance = m_selected] { offerFolderRename(instance, oldName, newName); },
            Qt::QueuedConnection);
    });
    connect(m_view, &InstanceView::groupStateChanged, instances, &InstanceList::on_GroupStateChanged);
    // Queued, so that the handling of the drop has ended before a receiver opens a dialog.
    connect(m_view, &InstanceView::droppedURLs, this, &InstanceBrowser::urlsDropped, Qt::QueuedConnection);
    connect(m_view, &QWidget::customContextMenuRequested, this, &InstanceBrowser::showContextMenu);
    connect(m_view, &QAbstractItemView::activated, this, [instances](const QModelIndex& index) {
        const QString id = index.data(InstanceList::InstanceIdRole).toString();
        AppServices::instance()->launch({instances->getInstanceById(id)});
    });
    // Has to follow `setModel`, which gives the view a new selection model.
    connect(m_view->selectionModel(), &QItemSelectionModel::currentChanged, this, &InstanceBrowser::refresh);
    connect(m_sortProxy, &QAbstractItemModel::dataChanged, this,
            [this](const QModelIndex& from, const QModelIndex& to) {
                // One signal can cover many rows, for example 2 to 5. With row 3 as the current
                // one this refreshes, with row 7 or no current row it does not.
                if (QItemSelectionRange(from, to).contains(m_view->currentIndex()))
                    refresh();
            });
}

void InstanceBrowser::connectServices()
{
    const AppServices* services = AppServices::instance();
    InstanceList* instances = services->instances();
    connect(instances, &InstanceList::instanceSelectRequest, this, [this](const QString& id) {
        if (!m_view->isEditing()) // otherwise the unfinished name would be saved
            selectInstance(id);
    });
    connect(instances, &InstanceList::instanceCommitted, this, [this](const QString& id) {
        if (!m_selected) // otherwise the player keeps the current selection
            selectInstance(id);
    });
    connect(services->icons(), &IconList::iconUpdated, this, [this](const QString& key) {
        m_view->viewport()->update();
        // The action for changing the icon holds the icon that it was given last, so it needs the
        // new one.
        if (m_selected && m_selected->iconKey() == key)
            refresh();
    });
    connect(services, &AppServices::globalSettingsApplied, this, [this, instances] {
        instances->loadList();
        m_sortProxy->invalidate();
        m_sortProxy->sort(0);
        updateActions();
    });
}

// Also serves when the same instance has changed: the actions and the listeners are then updated
// as if it had just been selected.
void InstanceBrowser::refresh()
{
    const QString id = m_view->currentIndex().data(InstanceList::InstanceIdRole).toString();
    onCurrentInstanceChanged(AppServices::instance()->instances()->getInstanceById(id));
}

void InstanceBrowser::onCurrentInstanceChanged(BaseInstance* instance)
{
    // Needed even when the instance stays the same. Otherwise the connections below would add up,
    // and after a second refresh one change of the running status would run `refresh` twice.
    if (m_selected)
        m_selected->disconnect(this);
    m_selected = instance;
    if (instance) {
        connect(instance, &BaseInstance::runningStatusChanged, this, &InstanceBrowser::refresh);
        connect(instance, &BaseInstance::profilerChanged, this, &InstanceBrowser::refresh);
    }
    updateActions();
    // Saved with a delay, as each save waits for the disk, and the player may only be passing over this instance.
    QTimer::singleShot(500, this, [this, selected = m_selected] {
        // Passing over A and B to C within half a second starts three timers. Those of A and B
        // find another selection, and C is saved.
        if (selected == m_selected)
            saveSelectionToSettings();
    });
    emit selectionChanged();
}

void InstanceBrowser::setInstanceOverride(const std::optional<QPointer<BaseInstance>>& instance)
{
    m_instanceOverride = instance;
    updateActions();
    if (!instance) // the description of an override is not visible, and takes time to create
        emit selectionChanged();
}

void InstanceBrowser::selectInstance(const QString& id)
{
    if (makeCurrent(id))
        m_view->reveal(m_view->currentIndex());
}

/// Returns false when there is no such instance.
bool InstanceBrowser::makeCurrent(const QString& id)
{
    // The view works with the rows of the proxy, which differ from those of the list by the
    // sorting.
    const QModelIndex index =
        m_sortProxy->mapFromSource(AppServices::instance()->instances()->getInstanceIndexById(id));
    if (!index.isValid())
        return false;
    m_view->selectionModel()->setCurrentIndex(index, QItemSelectionModel::ClearAndSelect);
    if (!m_selected) // it was already the current one, so the view emitted no signal
        refresh();
    return true;
}

/// Selects the instance that was selected last.
void InstanceBrowser::restoreSelection()
{
    const QString id =
        m_selected ? m_selected->id() : AppServices::instance()->settings()->get("SelectedInstance").toString();
    // Puts the actions into the state for no instance first, as `makeCurrent` changes nothing when
    // the saved instance no longer exists.
    onCurrentInstanceChanged(nullptr);
    // Not `selectInstance`, which would also expand the group and scroll.
    makeCurrent(id);
}

void InstanceBrowser::saveSelectionToSettings()
{
    AppServices::instance()->settings()->set("SelectedInstance", m_selected ? m_selected->id() : "");
}

bool InstanceBrowser::eventFilter(QObject* watched, QEvent* event)
{
    // These come from the entries of the launch menu, on which `updateActions` installs this
    // filter. Returning true keeps the entry from handling the shortcut itself, as finishing a
    // rename may replace it first.
    if (event->type() == QEvent::Shortcut) {
        triggerLaunchShortcut(static_cast<QShortcutEvent*>(event)->key());
        return true;
    }
    if (watched != m_view || event->type() != QEvent::KeyPress)
        return QWidget::eventFilter(watched, event);
    switch (static_cast<QKeyEvent*>(event)->key()) {
    case Qt::Key_F5:
        AppServices::instance()->instances()->loadList();
        return true;
    case Qt::Key_F2:
        rename();
        return true;
    case Qt::Key_Delete:
        deleteSelected();
        return true;
    default:
        return QWidget::eventFilter(watched, event);
    }
}

void InstanceBrowser::changeEvent(QEvent* event)
{
    if (event->type() == QEvent::LanguageChange) {
        retranslateActions();
        // The entries of the launch menu come from the instance and not from `retranslateActions`,
        // so the menu is filled again here.
        refresh();
    }
    QWidget::changeEvent(event);
}

/// Also called when the window closes.
void InstanceBrowser::hideEvent(QHideEvent* event)
{
    // Covers a selection from the last half second, as its timer does not fire any more once the
    // browser is deleted.
    saveSelectionToSettings();
    QWidget::hideEvent(event);
}
