// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/skins/SkinManageDialog.h"
#include "ui_SkinManageDialog.h"

#include "core/AppServices.h"
#include "core/DesktopServices.h"
#include "core/FileSystem.h"
#include "core/SettingsObject.h"
#include "net/NetJob.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/RunWithProgress.h"
#include "ui/skins/PixelPicture.h"
#include "ui/skins/SkinChange.h"
#include "ui/skins/SkinRequests.h"

#include <QKeyEvent>
#include <QMenu>
#include <QScrollBar>

namespace {

NetJob::Ptr createNetJob(const QString& name)
{
    return makeShared<NetJob>(name, AppServices::instance()->network(), 1);
}

} // namespace

// `m_skins` gets no parent: it is a member, and a Qt parent would delete it a second time. It
// reads the folder while it is constructed, so the list is filled before the view sees it.
SkinManageDialog::SkinManageDialog(QWidget* parent, const MinecraftAccount::Ptr& account)
    : Dialog(parent)
    , m_ui(std::make_unique<Ui::SkinManageDialog>())
    , m_account(account)
    , m_skins(nullptr, AppServices::instance()->settings()->get("SkinsDir").toString(), account)
{
    m_ui->setupUi(this);
    setUpPreview();
    setUpList();
    setUpButtons();
    setupCapes();
    // Comes after the setup, because selecting a skin sets the arms button and the cape, and draws
    // the preview. If the worn skin is not listed, row -1 gives an invalid index and nothing is
    // selected.
    m_ui->listView->setCurrentIndex(m_skins.index(m_skins.getSelectedAccountSkin()));
    m_ui->listView->setFocus();
}

/// Deletes the preview first, as it uses this dialog.
SkinManageDialog::~SkinManageDialog()
{
    delete m_preview;
}

void SkinManageDialog::setUpPreview()
{
    QWidget* preview;
    // Sets either `m_preview` or `m_flatPreview`. `showSkin` checks the first one to know which to
    // draw.
    if (SkinOpenGLWindow::hasOpenGL()) {
        m_preview = new SkinOpenGLWindow(this, palette().color(QPalette::Active, QPalette::Base));
        preview = QWidget::createWindowContainer(m_preview, this);
    } else {
        preview = m_flatPreview = new PixelPicture(this);
    }
    preview->setMinimumSize(120, 120);
    m_ui->skinLayout->insertWidget(0, preview);
}

void SkinManageDialog::setUpList()
{
    QListView* view = m_ui->listView;
    view->setEditTriggers(QAbstractItemView::NoEditTriggers); // a double click accepts the dialog
    // Has to come before the connection to `selectionModel()`, as setting a model gives the view a
    // new selection model.
    view->setModel(&m_skins);
    view->installEventFilter(this);
    connect(view, &QAbstractItemView::doubleClicked, this, &SkinManageDialog::activated);
    connect(view->selectionModel(), &QItemSelectionModel::selectionChanged, this, &SkinManageDialog::selectionChanged);
    connect(view, &QWidget::customContextMenuRequested, this, &SkinManageDialog::show_context_menu);
    connect(m_ui->action_Rename_Skin, &QAction::triggered, this, &SkinManageDialog::on_action_Rename_Skin_triggered);
    connect(m_ui->action_Delete_Skin, &QAction::triggered, this, &SkinManageDialog::on_action_Delete_Skin_triggered);

    // Measured before the reset, since the view loses its current index with it.
    // `restoreSelection` uses the answer afterwards.
    connect(&m_skins, &QAbstractItemModel::modelAboutToBeReset, this, [this, view] {
        m_wasSelectionVisible = view->viewport()->rect().intersects(view->visualRect(view->currentIndex()));
    });
    connect(&m_skins, &QAbstractItemModel::modelReset, this, &SkinManageDialog::restoreSelection);
    connect(&m_skins, &SkinList::skinInstalled, this, &SkinManageDialog::selectImported);
    connect(&m_skins, &QAbstractItemModel::dataChanged, this, [this](const QModelIndex& index) {
        // `m_selectedSkin` is a name, so after a rename the old one would find no skin.
        if (index == m_ui->listView->currentIndex()) // the skin may have a new name
            m_selectedSkin = index.data(Qt::UserRole).toString();
    });
}

void SkinManageDialog::setUpButtons()
{
    m_ui->buttonBox->button(QDialogButtonBox::Ok)->setText(tr("OK"));
    m_ui->buttonBox->button(QDialogButtonBox::Cancel)->setText(tr("Cancel"));
    connect(m_ui->buttonBox, &QDialogButtonBox::accepted, this, &SkinManageDialog::accept);
    connect(m_ui->buttonBox, &QDialogButtonBox::rejected, this, &SkinManageDialog::reject);
    connect(m_ui->openDirBtn, &QPushButton::clicked, this, &SkinManageDialog::on_openDirBtn_clicked);
    connect(m_ui->resetBtn, &QPushButton::clicked, this, &SkinManageDialog::on_resetBtn_clicked);
    connect(m_ui->fileBtn, &QPushButton::clicked, this, &SkinManageDialog::on_fileBtn_clicked);
    connect(m_ui->urlBtn, &QPushButton::clicked, this, &SkinManageDialog::on_urlBtn_clicked);
    connect(m_ui->userBtn, &QPushButton::clicked, this, &SkinManageDialog::on_userBtn_clicked);
    connect(m_ui->steveBtn, &QRadioButton::toggled, this, &SkinManageDialog::on_steveBtn_toggled);
    m_ui->urlLine->installEventFilter(this);
}

// Looks the skin up by name each time, because a kept pointer would not survive a reload of the
// list. Returns null if the skin has left the list or is not valid.
SkinModel* SkinManageDialog::getSelectedSkin()
{
    SkinModel* skin = m_skins.skin(m_selectedSkin);
    return skin && skin->isValid() ? skin : nullptr;
}

void SkinManageDialog::selectionChanged(const QItemSelection& selected)
{
    // When a selection is only cleared, `value(0)` is an invalid index and the name is empty. The
    // early return then keeps `m_selectedSkin`, which `restoreSelection` needs after a reset.
    const QString name = selected.indexes().value(0).data(Qt::UserRole).toString();
    if (name.isEmpty())
        return;
    // Set before the button is checked: that may call `on_steveBtn_toggled`, which writes the arms
    // to the selected skin. With the old name it would change the previous skin.
    m_selectedSkin = name;
    const SkinModel* skin = getSelectedSkin();
    if (!skin)
        return;
    (skin->getModel() == SkinModel::SLIM ? m_ui->alexBtn : m_ui->steveBtn)->setChecked(true);
    selectCape(skin->getCapeId());
}

void SkinManageDialog::activated(const QModelIndex& index)
{
    m_selectedSkin = index.data(Qt::UserRole).toString();
    accept();
}

/// Restores the selection after the list was reloaded. Only scrolls if the selected skin was visible before, and has
/// moved out of sight.
void SkinManageDialog::restoreSelection()
{
    QListView* view = m_ui->listView;
    // Selecting a row may scroll the view, so the old position is put back first. `scrollTo` then
    // moves the view only as far as needed to show the row. If the skin is gone, the index is
    // invalid and nothing is selected.
    const int top = view->verticalScrollBar()->value();
    view->setCurrentIndex(m_skins.index(m_skins.getSkinIndex(m_selectedSkin)));
    view->verticalScrollBar()->setValue(top);
    if (m_wasSelectionVisible)
        view->scrollTo(view->currentIndex());
}

void SkinManageDialog::selectImported(const QString& path)
{
    m_skins.update(); // the player may press OK before `FolderWatch` reports the file
    // Uses the name of the written file, which may differ from the imported one: if "Steve.png"
    // was taken, the path ends in "Steve1.png" and the key is "Steve1".
    m_ui->listView->setCurrentIndex(m_skins.index(m_skins.getSkinIndex(QFileInfo(path).completeBaseName())));
}

void SkinManageDialog::show_context_menu(const QPoint& position)
{
    // `popup` returns at once, so the menu has to outlive this function. It deletes itself when it
    // closes.
    auto* menu = new QMenu(tr("Context menu"), this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->addActions({m_ui->action_Rename_Skin, m_ui->action_Delete_Skin});
    menu->popup(m_ui->listView->viewport()->mapToGlobal(position));
}

void SkinManageDialog::on_action_Rename_Skin_triggered()
{
    if (getSelectedSkin())
        m_ui->listView->edit(m_ui->listView->currentIndex());
}

void SkinManageDialog::on_action_Delete_Skin_triggered()
{
    // A copy, because the list can reload and the selection can change while the question is open.
    // The skin named in the question is the one to delete.
    const QString name = m_selectedSkin;
    const int row = m_skins.getSkinIndex(name);
    if (row == -1)
        return;
    if (row == m_skins.getSelectedAccountSkin()) {
        tell(tr("Delete error"), tr("Can not delete skin that is in use."));
        return;
    }
    const QString question = tr("You are about to delete \"%1\".\nAre you sure?").arg(name);
    // Nothing is deleted without a yes. If the file cannot be moved to the trash, the second call
    // deletes it for good.
    if (CustomMessageBox::confirm(this, tr("Confirm Deletion"), question, QMessageBox::Warning) &&
        !m_skins.deleteSkin(name, true))
        m_skins.deleteSkin(name, false);
}

bool SkinManageDialog::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() != QEvent::KeyPress)
        return Dialog::eventFilter(watched, event);
    const int key = static_cast<QKeyEvent*>(event)->key();
    if (watched == m_ui->listView && key == Qt::Key_F2)
        on_action_Rename_Skin_triggered();
    else if (watched == m_ui->listView && key == Qt::Key_Delete)
        on_action_Delete_Skin_triggered();
    else if (watched == m_ui->urlLine && (key == Qt::Key_Return || key == Qt::Key_Enter))
        importTyped(); // otherwise Enter would press OK
    else
        return Dialog::eventFilter(watched, event);
    // Stops the key here, so that neither the view nor the dialog handles it as well.
    return true;
}

void SkinManageDialog::on_steveBtn_toggled(bool isClassic)
{
    SkinModel* skin = getSelectedSkin();
    if (!skin)
        return;
    // Changes only the row in memory. The list writes it to the index with its next save, such as
    // the one in `stopWatching`.
    skin->setModel(isClassic ? SkinModel::CLASSIC : SkinModel::SLIM);
    showSkin();
}

void SkinManageDialog::showSkin()
{
    const SkinModel* skin = getSelectedSkin();
    // The 3D preview is also told when there is no skin, while the flat one keeps its last
    // picture.
    if (m_preview)
        m_preview->updateScene(skin);
    else if (skin)
        m_flatPreview->setPixmap(QPixmap::fromImage(skin->getPreview()));
    m_ui->listView->viewport()->update(); // the tile shows the arms too
}

void SkinManageDialog::on_openDirBtn_clicked()
{
    DesktopServices::openPath(m_skins.getDir(), true);
}

// Uploads the selected skin, and closes the dialog whether or not that works. The player's choice
// of arms goes along with the picture.
void SkinManageDialog::accept()
{
    m_ui->listView->setFocus(); // ends the editing of a name before the upload
    if (m_selectedSkin.isEmpty()) {
        reject();
        return;
    }
    const SkinModel* skin = m_skins.skin(m_selectedSkin);
    if (!skin || !QFile::exists(skin->getPath())) { // the list may already have removed the skin
        tell(tr("Skin Upload"), tr("Skin file does not exist!"));
        reject();
        return;
    }
    AccountData& account = *m_account->accountData();
    const QString token = account.accessToken();
    const NetJob::Ptr requests = createNetJob("Change skin");
    requests->addNetAction(SkinUpload::make(token, skin->getPath(), skin->getModelString()));
    // The cape is a separate request, left out when the account already wears the chosen one.
    if (skin->getCapeId() != account.profile.currentCapeId)
        requests->addNetAction(CapeChange::make(token, skin->getCapeId()));

    m_skins.stopWatching(); // until the skin has its new URL, the list would add it again
    if (!runRequests(requests)) {
        tell(tr("Skin Upload"), tr("Failed to upload skin!"));
        reject();
        return;
    }
    // Has to follow `runRequests`, whose account refresh brings the URL of the uploaded skin. The
    // name is used because it remains the key, whatever happened to the list in the meantime.
    m_skins.markAsWorn(m_selectedSkin);
    Dialog::accept();
}

void SkinManageDialog::on_resetBtn_clicked()
{
    // Only deletes the skin on the account. The files in the folder stay.
    const NetJob::Ptr requests = createNetJob("Reset skin");
    requests->addNetAction(SkinDelete::make(m_account->accountData()->accessToken()));
    if (runRequests(requests)) {
        Dialog::accept();
    } else {
        tell(tr("Skin Delete"), tr("Failed to delete current skin!"));
        reject();
    }
}

/// Runs the requests and refreshes the account while the player waits. Returns whether that succeeded.
bool SkinManageDialog::runRequests(const NetJob::Ptr& requests)
{
    // Held here so that the result can still be read after the progress dialog has closed. Success
    // includes the account refresh, so callers find the new profile.
    const Task::Ptr change = makeSkinChange(requests, m_account);
    execWithProgress(*change, this);
    return change->wasSuccessful();
}

/// Shows a message, and waits until the player closes it.
void SkinManageDialog::tell(const QString& title, const QString& text)
{
    CustomMessageBox::plain(this, title, text, QMessageBox::Warning)->exec();
}
