// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/ServersPage.h"
#include "ui_ServersPage.h"

#include "core/AppServices.h"
#include "launch/LaunchRequest.h"
#include "resources/ServersModel.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/NameDelegate.h"

namespace {

/// Limits the width of names and addresses, which can be of any length in the server list of a modpack.
class ServerDelegate : public NameDelegate
{
public:
    using NameDelegate::NameDelegate;

    // NameDelegate supplies the natural size and only the width is capped. The height passes
    // through unchanged, so long names cannot alter the row height.
    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        const QSize size = NameDelegate::sizeHint(option, index);
        // With an average character width of 7 pixels the cap is 280: a name that needs 500 pixels
        // gets 280, and one that needs 120 keeps 120.
        return {std::min(size.width(), option.fontMetrics.averageCharWidth() * 40), size.height()};
    }
};

} // namespace

ServersPage::ServersPage(BaseInstance* instance, QWidget* parent)
    : ToolBarPage(parent)
    , m_instance(instance)
    , m_ui(std::make_unique<Ui::ServersPage>())
    , m_model(new ServersModel(instance->gameRoot(), this))
{
    m_ui->setupUi(this);
    setUp(m_ui->toolBar, m_ui->serversView);
    addRetranslator([this] { m_ui->retranslateUi(this); });
    setUpList();
    connectFields();
    connectActions();
    connect(instance, &BaseInstance::runningStatusChanged, this, &ServersPage::runningStateChanged);
    // The signal reports changes only, so the state at creation has to be read once by hand.
    runningStateChanged();
}

// The model is a child of this page and is deleted by the QObject base destructor, which runs
// after this body. The last edits can therefore still be written here.
ServersPage::~ServersPage()
{
    save();
}

void ServersPage::setUpList()
{
    QTreeView* view = m_ui->serversView;
    view->setItemDelegate(new ServerDelegate(view));
    // Setting the model gives the view its selection model and the header its columns, so the
    // column modes and the selectionChanged connection below have to come afterwards.
    view->setModel(m_model);
    view->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    view->header()->setResizeContentsPrecision(100); // measures fewer rows after each server's answer
    // Has to follow the call that sets one mode for all columns, which would overwrite this
    // exception.
    view->header()->setSectionResizeMode(ServersModel::NameColumn, QHeaderView::Stretch);
    connect(view->selectionModel(), &QItemSelectionModel::selectionChanged, this, &ServersPage::updateState);
    // A model reset clears the selection without emitting selectionChanged. Without this
    // connection the fields would keep showing an entry that is no longer selected.
    connect(m_model, &QAbstractItemModel::modelReset, this, &ServersPage::updateState);
}

/// The combo box also emits when `updateState` sets it, but then the model already has the value.
void ServersPage::connectFields()
{
    // textEdited is emitted for the user's typing but not for setText, so filling the fields in
    // updateState does not write back to the model.
    connect(m_ui->nameLine, &QLineEdit::textEdited, this,
            [this](const QString& text) { m_model->setEntryName(currentRow(), text); });
    connect(m_ui->addressLine, &QLineEdit::textEdited, this,
            [this](const QString& text) { m_model->setEntryAddress(currentRow(), text); });
    connect(m_ui->resourceComboBox, &QComboBox::currentIndexChanged, this,
            [this](int policy) { m_model->setEntryPolicy(currentRow(), policy); });
}

void ServersPage::connectActions()
{
    using Page = ServersPage;
    connect(m_ui->actionAdd, &QAction::triggered, this, &Page::on_actionAdd_triggered);
    connect(m_ui->actionRemove, &QAction::triggered, this, &Page::on_actionRemove_triggered);
    connect(m_ui->actionMove_Up, &QAction::triggered, this, &Page::on_actionMove_Up_triggered);
    connect(m_ui->actionMove_Down, &QAction::triggered, this, &Page::on_actionMove_Down_triggered);
    connect(m_ui->actionJoin, &QAction::triggered, this, &Page::on_actionJoin_triggered);
    connect(m_ui->actionRefresh, &QAction::triggered, m_model, &ServersModel::refreshStatus);
}

int ServersPage::currentRow() const
{
    // With no selection, value(0) yields an invalid index, whose row is -1.
    return m_ui->serversView->selectionModel()->selectedRows().value(0).row();
}

void ServersPage::updateState()
{
    const ServerEntry* const entry = m_model->entryAt(currentRow());
    // The instance is held by a QPointer, which turns null when the instance is destroyed. That
    // counts as not running.
    const bool isRunning = m_instance && m_instance->isRunning();
    for (QWidget* field : QList<QWidget*>{m_ui->nameLine, m_ui->addressLine, m_ui->resourceComboBox})
        field->setEnabled(entry && !isRunning);
    for (QAction* action : {m_ui->actionRemove, m_ui->actionMove_Up, m_ui->actionMove_Down, m_ui->actionJoin})
        action->setEnabled(entry && !isRunning);
    m_ui->actionAdd->setEnabled(!isRunning);

    // Without an entry the fields are emptied and the combo box returns to its first choice, so
    // nothing of the previous server stays visible.
    m_ui->nameLine->setText(entry ? entry->name : QString());
    m_ui->addressLine->setText(entry ? entry->address : QString());
    m_ui->resourceComboBox->setCurrentIndex(entry ? int(entry->resourcePolicy) : 0);
}

void ServersPage::runningStateChanged()
{
    // The model learns of the change first, so that updateState reads the entry as it is
    // afterwards.
    m_model->setGameRunning(m_instance->isInUse());
    updateState();
}

void ServersPage::openedImpl()
{
    ToolBarPage::openedImpl();
    m_model->setPageOpen(true);
    m_model->refreshStatus();
}

void ServersPage::closedImpl()
{
    ToolBarPage::closedImpl();
    m_model->setPageOpen(false);
}

void ServersPage::save()
{
    // If the folder is gone, another instance may have the same path.
    if (m_model->isDirty() && m_instance && m_instance->isFolderStillPresent())
        m_model->save_internal();
}

/// Saves the list at once, as a copy of the instance needs the file.
bool ServersPage::apply()
{
    save();
    // A model that is still dirty after save() was not written, either because saving failed or
    // because save() skipped it. The error is shown, but the result stays true, so the caller is
    // not held back.
    if (m_model->isDirty())
        CustomMessageBox::showError(this, tr("Error"), tr("The server list could not be saved."));
    return true;
}

void ServersPage::on_actionAdd_triggered()
{
    // Inserts below the selected server: row 2 gives 3. Without a selection, -1 + 1 gives 0, the
    // top of the list.
    const int row = m_model->insertNewEntry(currentRow() + 1);
    if (row < 0)
        return;
    // Selecting the new row runs updateState, which enables the fields. This has to come before
    // setFocus, as a disabled field does not accept the focus.
    m_ui->serversView->setCurrentIndex(m_model->index(row));
    m_ui->addressLine->setFocus();
}

void ServersPage::on_actionRemove_triggered()
{
    const ServerEntry* const entry = m_model->entryAt(currentRow());
    if (!entry)
        return;
    // The game can rewrite the list while the player is asked.
    const QPersistentModelIndex row = m_model->index(currentRow());
    // Copied before the question is shown, because the entry pointer may no longer be valid
    // afterwards. The persistent index follows its row when others are inserted or moved, but a
    // model reset invalidates it. The server is then looked up by this identity.
    const auto asked = entry->identity();
    // simplified() turns line breaks and runs of spaces in the name into single spaces, so that a
    // name cannot tear the question apart.
    const QString question = tr("You are about to remove \"%1\".\nThis is permanent and the server will be gone from "
                                "your list forever (A LONG TIME).\n\nAre you sure?")
                                 .arg(entry->name.simplified());
    if (CustomMessageBox::confirm(this, tr("Confirm Removal"), question, QMessageBox::Warning))
        m_model->removeEntry(row.isValid() ? row.row() : m_model->rowOf(asked));
}

void ServersPage::on_actionMove_Up_triggered()
{
    // The row is read again after the move, since the one passed in is the position before it.
    if (m_model->moveEntryUp(currentRow()))
        m_ui->serversView->scrollTo(m_model->index(currentRow()));
}

void ServersPage::on_actionMove_Down_triggered()
{
    if (m_model->moveEntryDown(currentRow()))
        m_ui->serversView->scrollTo(m_model->index(currentRow()));
}

void ServersPage::on_actionJoin_triggered()
{
    // The target is a separate object shared with the launch request, so the launch does not
    // depend on the entry staying in the list.
    if (const ServerEntry* entry = m_model->entryAt(currentRow()))
        AppServices::instance()->launch(
            {.instance = m_instance, .target = std::make_shared<MinecraftTarget>(entry->target())});
}
