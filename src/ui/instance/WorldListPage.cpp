// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/WorldListPage.h"
#include "ui_WorldListPage.h"

#include "core/AppServices.h"
#include "core/DesktopServices.h"
#include "game/MCEditTool.h"
#include "game/MinecraftInstance.h"
#include "game/PackProfile.h"
#include "launch/LaunchRequest.h"
#include "launch/MinecraftTarget.h"
#include "resources/WorldList.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/FileDialogs.h"
#include "ui/common/InputDialogs.h"
#include "ui/common/RunWithProgress.h"
#include "ui/instance/WorldDataPacksDialog.h"
#include "ui/instance/WorldListProxyModel.h"

#include <QClipboard>
#include <QHeaderView>
#include <QKeyEvent>

using namespace std::chrono_literals;

// Lists an instance's worlds through a sorting proxy on `m_worlds` and runs the toolbar's actions
// on the selected world. Actions that ask a question keep the world as a ChosenWorld instead of a
// row, and rowOf() finds it again afterwards, as the list may have changed meanwhile.
// worldChanged() decides which actions are available and runs after changes of the selection, the
// data, the pack profile or the running state. The page starts watching the folder when it opens
// and stops when it closes.
WorldListPage::WorldListPage(MinecraftInstance* instance, WorldList* worlds, QWidget* parent)
    : ToolBarPage(parent), m_ui(std::make_unique<Ui::WorldListPage>()), m_instance(instance), m_worlds(worlds)
{
    m_ui->setupUi(this);
    m_ui->toolBar->insertSpacer(m_ui->actionRefresh);
    setUp(m_ui->toolBar, m_ui->worldTreeView);
    addRetranslator([this] { m_ui->retranslateUi(this); });
    setUpView();
    connectActions();
    worldChanged();
}

WorldListPage::~WorldListPage()
{
    // Covers a page that is destroyed without being closed first. `m_worlds` must therefore
    // outlive the page.
    m_worlds->stopWatching();
}

void WorldListPage::setUpView()
{
    m_sortedWorlds = new WorldListProxyModel(this);
    m_sortedWorlds->setSourceModel(m_worlds);

    ModListView* view = m_ui->worldTreeView;
    // setModel() gives the view a new selection model, so the connection to selectionChanged below
    // has to come after it.
    view->setModel(m_sortedWorlds);
    view->sortByColumn(WorldList::NameColumn, Qt::AscendingOrder);
    view->installEventFilter(this);
    QList<QHeaderView::ResizeMode> modes(WorldList::ColumnCount, QHeaderView::ResizeToContents);
    modes[WorldList::NameColumn] = QHeaderView::Stretch;
    modes[WorldList::SizeColumn] = QHeaderView::Interactive;
    view->setResizeModes(modes);

    connect(view->selectionModel(), &QItemSelectionModel::selectionChanged, this, &WorldListPage::worldChanged);
    connect(m_sortedWorlds, &QAbstractItemModel::dataChanged, this, &WorldListPage::worldChanged);
    // This signal is the last moment at which the selected world can still be read from the old
    // rows.
    connect(m_sortedWorlds, &QAbstractItemModel::modelAboutToBeReset, this, &WorldListPage::preserveSelection);
    connect(m_instance->getPackProfile(), &PackProfile::resolved, this, &WorldListPage::worldChanged);
    connect(m_instance, &BaseInstance::runningStatusChanged, this, &WorldListPage::worldChanged);
    connect(
        m_worlds, &WorldList::worldsDropped, this,
        [this](const QFileInfoList& worlds) {
            // The queued call arrives later than the drop, so the page may have been closed in
            // between.
            if (isOpen)
                install(worlds);
        },
        Qt::QueuedConnection); // the program that drags the files waits for the end of the drop
}

void WorldListPage::connectActions()
{
    using Page = WorldListPage;
    // These handlers are plain methods, not slots, so setupUi() doesn't connect them by their
    // names. If they were declared as slots, each trigger would run them twice.
    connect(m_ui->actionAdd, &QAction::triggered, this, &Page::on_actionAdd_triggered);
    connect(m_ui->actionJoin, &QAction::triggered, this, &Page::on_actionJoin_triggered);
    connect(m_ui->actionRename, &QAction::triggered, this, &Page::on_actionRename_triggered);
    connect(m_ui->actionCopy, &QAction::triggered, this, &Page::on_actionCopy_triggered);
    connect(m_ui->actionRemove, &QAction::triggered, this, &Page::on_actionRemove_triggered);
    connect(m_ui->actionMCEdit, &QAction::triggered, this, &Page::on_actionMCEdit_triggered);
    connect(m_ui->actionData_Packs, &QAction::triggered, this, &Page::on_actionData_Packs_triggered);
    connect(m_ui->actionReset_Icon, &QAction::triggered, this, &Page::on_actionReset_Icon_triggered);
    connect(m_ui->actionCopy_Seed, &QAction::triggered, this, &Page::on_actionCopy_Seed_triggered);
    connect(m_ui->actionRefresh, &QAction::triggered, this, &Page::on_actionRefresh_triggered);
    connect(m_ui->actionView_Folder, &QAction::triggered, this, &Page::on_actionView_Folder_triggered);
}

void WorldListPage::openedImpl()
{
    worldChanged();
    m_worlds->startWatching();
    ToolBarPage::openedImpl();
}

void WorldListPage::closedImpl()
{
    m_worlds->stopWatching();
    ToolBarPage::closedImpl();
}

bool WorldListPage::eventFilter(QObject* watched, QEvent* event)
{
    // The Delete key calls the handler directly, even while the action is disabled, so the handler
    // itself has to cope with an empty selection. Returning true keeps the key from the view.
    if (watched == m_ui->worldTreeView && event->type() == QEvent::KeyPress &&
        static_cast<QKeyEvent*>(event)->key() == Qt::Key_Delete) {
        on_actionRemove_triggered();
        return true;
    }
    return ToolBarPage::eventFilter(watched, event);
}

bool WorldListPage::canJoinWorlds() const
{
    return m_instance->traits().contains("feature:is_quick_play_singleplayer");
}

void WorldListPage::worldChanged()
{
    const QModelIndex current = selectedWorldIndex();
    for (QAction* action : {m_ui->actionRename, m_ui->actionCopy, m_ui->actionRemove, m_ui->actionMCEdit,
                            m_ui->actionData_Packs, m_ui->actionCopy_Seed})
        action->setEnabled(current.isValid());
    // Without a selection the index is invalid and its data is null, so this needs no separate
    // check.
    m_ui->actionReset_Icon->setEnabled(!current.data(WorldList::IconFileRole).isNull());
    // A running game only disables joining, whereas a game that lacks the feature hides the
    // action.
    m_ui->actionJoin->setEnabled(current.isValid() && !m_instance->isRunning());
    m_ui->actionJoin->setVisible(canJoinWorlds());
}

QModelIndex WorldListPage::selectedWorldIndex() const
{
    // The result is an index of the sorted proxy. Its row must not be passed to `m_worlds`, which
    // has its own order; rowOf() gives the row for that.
    const QItemSelectionModel* selection = m_ui->worldTreeView->selectionModel();
    return selection->isSelected(selection->currentIndex()) ? selection->currentIndex() : QModelIndex();
}

WorldListPage::ChosenWorld WorldListPage::chosenWorld() const
{
    const QModelIndex current = selectedWorldIndex();
    if (!current.isValid())
        return {};
    // Copies everything that later steps need, because the index may become invalid as soon as a
    // dialog lets the list change.
    const QString folder = current.data(WorldList::FolderPathRole).toString();
    return {folder, current.data(WorldList::LevelNameRole).toString(), QFileInfo(folder).birthTime()};
}

int WorldListPage::rowOf(const ChosenWorld& world) const
{
    // If a world is deleted and another is created at the same path during a question, the path
    // still matches but the creation time differs, so the result is -1. Where the file system has
    // no creation times, both are invalid and compare as equal, and the path alone decides.
    if (world.folder.isEmpty() || QFileInfo(world.folder).birthTime() != world.birth)
        return -1;
    for (int row = 0; row < m_worlds->rowCount(); ++row) {
        if (m_worlds->index(row).data(WorldList::FolderPathRole) == world.folder)
            return row;
    }
    return -1;
}

/// Selects the same world again after the list is reloaded, as the view forgets its current row.
void WorldListPage::preserveSelection()
{
    // The world is captured now, before the rows go, and looked up when the reset is over. The
    // view connected to modelReset earlier, so it has already dropped its selection by then. The
    // single shot makes each reset restore only the world that was captured for it.
    connect(
        m_sortedWorlds, &QAbstractItemModel::modelReset, this, [this, world = chosenWorld()] { choose(rowOf(world)); },
        Qt::SingleShotConnection);
}

void WorldListPage::choose(int row)
{
    QTreeView* view = m_ui->worldTreeView;
    view->setAutoScroll(false); // the player may have scrolled to others
    // For -1 both indexes are invalid, which clears the view's current row.
    view->setCurrentIndex(m_sortedWorlds->mapFromSource(m_worlds->index(row)));
    view->setAutoScroll(true);
    // A reset clears the selection model without emitting selectionChanged. If the world is gone,
    // this call is what disables its actions.
    worldChanged();
}

/// Finds the renamed world by its name and its folder's creation time, as the folder has a new name, too.
void WorldListPage::selectRenamedWorld(const ChosenWorld& before, const QString& name)
{
    // Reads the folder again first, so that the loop can meet the new name. If no row matches, the
    // selection stays as it is.
    m_worlds->update();
    for (int row = 0; row < m_worlds->rowCount(); ++row) {
        const QModelIndex world = m_worlds->index(row);
        const QFileInfo folder(world.data(WorldList::FolderPathRole).toString());
        // The creation time tells apart two worlds with the same name, and the name helps where
        // creation times are unknown.
        if (world.data(WorldList::LevelNameRole) == name && folder.birthTime() == before.birth)
            return choose(row);
    }
}

bool WorldListPage::worldSafetyNagQuestion(const QString& title, const ChosenWorld& world)
{
    // Two cases need no question: a missing world gives false, and an existing one gives true
    // while the game is not running. Otherwise the world is looked up once more after the answer,
    // since it can vanish while the question is open.
    if (rowOf(world) < 0 || !m_instance->isRunning())
        return rowOf(world) >= 0;
    return CustomMessageBox::confirm(this, title,
                                     tr("Changing a world while Minecraft is running is potentially unsafe.\n"
                                        "Do you wish to proceed?")) &&
           rowOf(world) >= 0;
}

QString WorldListPage::askForName(const QString& label, const ChosenWorld& world)
{
    const auto name = InputDialogs::getText(this, tr("World name"), label, world.name);
    // Callers can't tell an empty name from a cancelled question, and treat both as a cancel.
    return name && rowOf(world) >= 0 ? *name : QString();
}

void WorldListPage::install(const QFileInfoList& worlds, const QString& newName)
{
    // Added and dropped worlds come without a new name. Only copying passes one, as a copy is an
    // installation of the existing folder under another name.
    runWithProgress(*m_worlds->createInstallTask(worlds, newName), window(), 300ms);
}

void WorldListPage::on_actionAdd_triggered()
{
    const QStringList files = FileDialogs::chooseFiles({.parent = this,
                                                        .purpose = "Worlds",
                                                        .caption = tr("Select a Minecraft world zip"),
                                                        .filter = tr("Minecraft World Zip File") + " (*.zip)"});
    if (!files.isEmpty())
        install(QFileInfoList(files.begin(), files.end()));
}

void WorldListPage::on_actionJoin_triggered()
{
    const ChosenWorld world = chosenWorld();
    if (world.folder.isEmpty())
        return;
    // The target is made from the folder's name, which can differ from the displayed one: a world
    // shown as "Home" in the folder "New World" is joined as "New World".
    const MinecraftTarget target = MinecraftTarget::parse(QFileInfo(world.folder).fileName(), true);
    AppServices::instance()->launch({.instance = m_instance, .target = std::make_shared<MinecraftTarget>(target)});
}

void WorldListPage::on_actionRename_triggered()
{
    const ChosenWorld world = chosenWorld();
    if (!worldSafetyNagQuestion(tr("Rename World"), world))
        return;
    // The world is checked again after this second question, so the rename below starts from a
    // folder that was still listed.
    const QString name = askForName(tr("Enter a new world name."), world);
    if (name.isEmpty() || name == world.name) // even the same name could rename the folder, which shortcuts refer to
        return;
    if (World(QFileInfo(world.folder)).rename(name))
        selectRenamedWorld(world, name);
    else
        CustomMessageBox::showError(this, tr("Error"), tr("\"%1\" could not be renamed.").arg(world.name));
}

void WorldListPage::on_actionCopy_triggered()
{
    const ChosenWorld world = chosenWorld();
    if (!worldSafetyNagQuestion(tr("Copy World"), world))
        return;
    const QString name = askForName(tr("Enter a new name for the copy."), world);
    if (!name.isEmpty())
        install({QFileInfo(world.folder)}, name);
}

void WorldListPage::on_actionRemove_triggered()
{
    const ChosenWorld world = chosenWorld();
    if (world.folder.isEmpty())
        return;
    const QString question = tr("You are about to delete \"%1\".\nThe world may be gone forever (A LONG TIME).\n\n"
                                "Are you sure?")
                                 .arg(world.name);
    if (!CustomMessageBox::confirm(this, tr("Confirm Deletion"), question, QMessageBox::Warning))
        return;
    // The row is looked up only after the confirmation. If a new world has moved this one from row
    // 3 to row 4 meanwhile, a remembered 3 would delete the wrong world. A world that is already
    // gone gives -1, and nothing more happens.
    const int row = rowOf(world);
    if (row >= 0 && !m_worlds->deleteWorld(row))
        CustomMessageBox::showError(this, tr("Error"), tr("\"%1\" could not be deleted.").arg(world.name));
}

void WorldListPage::on_actionMCEdit_triggered()
{
    const ChosenWorld world = chosenWorld();
    // While an editor is starting, further triggers are ignored without a question, until
    // mceditState() clears the flag.
    if (m_mceditIsStarting || !worldSafetyNagQuestion(tr("Open World in MCEdit"), world))
        return;
    const MCEditTool* editor = AppServices::instance()->mcedit();
    if (editor->getProgramPath().isEmpty()) {
        CustomMessageBox::showMessage(this, tr("No MCEdit found or set up!"),
                                      tr("You do not have MCEdit set up or it was moved.\n"
                                         "You can set it up in the global settings."),
                                      QMessageBox::Warning);
        return;
    }
    // Without this, a late state of the previous editor could clear the flag of the new one or
    // show an error for it.
    if (m_mcedit) // the previous editor keeps running
        m_mcedit->disconnect(this);
    m_mcedit.reset(new LoggedProcess);
    m_mcedit->setDetachable(true);
    m_mcedit->setProcessChannelMode(QProcess::ForwardedChannels); // otherwise it ends when it writes to a closed pipe
    connect(m_mcedit.get(), &LoggedProcess::stateChanged, this, &WorldListPage::mceditState);
    // Set before the start, as a state reported during the call clears it. Set afterwards, it
    // could stay true and block the action for good.
    m_mceditIsStarting = true;
    MCEditTool::startApplication(*m_mcedit, editor->getProgramPath(), {world.folder}, editor->path());
}

void WorldListPage::mceditState(LoggedProcess::State state)
{
    using State = LoggedProcess::State;
    // These two states don't tell yet whether the start succeeds, so the flag stays set.
    if (state == State::NotRunning || state == State::Starting)
        return;
    m_mceditIsStarting = false;
    // Finished counts as success, too, as a short run may end before anything else is noticed.
    if (state != State::Running && state != State::Finished)
        mceditError();
}

void WorldListPage::mceditError()
{
    CustomMessageBox::showMessage(this, tr("MCEdit failed to start!"),
                                  tr("MCEdit failed to start.\nIt may be necessary to reinstall it."),
                                  QMessageBox::Warning);
}

void WorldListPage::on_actionData_Packs_triggered()
{
    const ChosenWorld world = chosenWorld();
    // open() returns at once, so the dialog has to outlive this method and can't be a local
    // variable.
    if (worldSafetyNagQuestion(tr("Manage Data Packs"), world))
        (new WorldDataPacksDialog(m_instance, world.folder, world.name, this))->open();
}

void WorldListPage::on_actionReset_Icon_triggered()
{
    const ChosenWorld world = chosenWorld();
    const int row = rowOf(world);
    // With no selection, or when the world has vanished, the row is -1 and nothing happens.
    if (row >= 0 && !m_worlds->resetIcon(row))
        CustomMessageBox::showError(this, tr("Error"), tr("The icon of \"%1\" could not be removed.").arg(world.name));
}

void WorldListPage::on_actionCopy_Seed_triggered()
{
    const QModelIndex current = selectedWorldIndex();
    // Seeds are signed 64-bit numbers. QString::number() ignores the locale, so -1234567 is copied
    // with its sign and without group separators.
    if (current.isValid())
        QGuiApplication::clipboard()->setText(QString::number(current.data(WorldList::SeedRole).toLongLong()));
}

void WorldListPage::on_actionRefresh_triggered()
{
    if (!m_worlds->update())
        CustomMessageBox::showError(this, tr("Error"), tr("The folder of the worlds cannot be read."));
}

void WorldListPage::on_actionView_Folder_triggered()
{
    // Opens the folder that holds all the worlds, whatever is selected, so this action is never
    // disabled by worldChanged().
    DesktopServices::openPath(m_worlds->dir().absolutePath(), true);
}
