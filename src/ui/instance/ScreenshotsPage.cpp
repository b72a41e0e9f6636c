// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/ScreenshotsPage.h"
#include "ui_ScreenshotsPage.h"

#include "core/BuildConfig.h"
#include "core/DesktopServices.h"
#include "core/FileSystem.h"
#include "core/ForeignPicture.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/instance/FilterModel.h"
#include "ui/instance/ScreenshotUpload.h"

#include <QClipboard>
#include <QFileSystemModel>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMenu>
#include <QMimeData>
#include <QStyledItemDelegate>

namespace {

/// Only accepts dropped pictures from other folders, not those that are dragged within the view.
class ScreenshotsFSModel : public QFileSystemModel
{
public:
    // The page serves only as the parent of error messages. It is not the parent of the model,
    // which `m_files` owns.
    explicit ScreenshotsFSModel(QWidget* page) : m_page(page)
    {
        setFilter(QDir::Files);
        // The model is read-only by default, which would rule out both renaming and dropping
        // files.
        setReadOnly(false);
        setNameFilters({"*.png"});
        // Hides files with other names instead of showing them greyed out.
        setNameFilterDisables(false);
        sort(3, Qt::DescendingOrder); // by date
    }

    bool canDropMimeData(const QMimeData* data, Qt::DropAction action, int row, int column,
                         const QModelIndex& parent) const override
    {
        const QUrl folder = QUrl::fromLocalFile(rootPath() + '/');
        const auto isNewPicture = [&folder](const QUrl& url) {
            return url.isLocalFile() && url.fileName().endsWith(".png", Qt::CaseInsensitive) && !folder.isParentOf(url);
        };
        // One unsuitable file refuses the whole drop: two new PNG pictures and a JPEG are all
        // turned down. Data without any URLs passes this test, and the base class decides about
        // it.
        return std::ranges::all_of(data->urls(), isNewPicture) &&
               QFileSystemModel::canDropMimeData(data, action, row, column, parent);
    }

    /// Copies the files one by one, to know which ones fail.
    bool dropMimeData(const QMimeData* data, Qt::DropAction action, int row, int column,
                      const QModelIndex& parent) override
    {
        QStringList failed;
        for (const QUrl& url : data->urls()) {
            QMimeData file;
            file.setUrls({url});
            if (!QFileSystemModel::dropMimeData(&file, action, row, column, parent))
                failed.append(url.fileName());
        }
        if (!failed.isEmpty())
            CustomMessageBox::showError(m_page, ScreenshotsPage::tr("Error"),
                                        ScreenshotsPage::tr("Unable to copy %1.").arg(failed.join(", ")));
        // Returns false even if only some files failed. Of three files with one failure, two are
        // copied and the message names the third.
        return failed.isEmpty();
    }

private:
    QWidget* const m_page;
};

/// Edits the names below the pictures.
class CenteredEditingDelegate : public QStyledItemDelegate
{
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    /// Does not request the picture, so that only visible ones are read.
    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        // The flags make the style reserve room for a picture of the option's `decorationSize`, so
        // the picture itself is not needed for the size.
        QStyleOptionViewItem item = option;
        item.features |= QStyleOptionViewItem::HasDecoration | QStyleOptionViewItem::HasDisplay;
        item.text = index.data().toString();
        return item.widget->style()->sizeFromContents(QStyle::CT_ItemViewItem, &item, {}, item.widget);
    }

    QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        QWidget* editor = QStyledItemDelegate::createEditor(parent, option, index);
        // The alignment and sizes apply to line edits only. Any other editor is returned as the
        // base class made it.
        if (auto* line = qobject_cast<QLineEdit*>(editor)) {
            line->setAlignment(Qt::AlignHCenter);
            line->setFrame(true);
            line->setMaximumWidth(192);
            line->setMinimumHeight(line->sizeHint().height()); // higher than the text below a picture
        }
        return editor;
    }

    /// Keeps what the player has typed, as the model emits `dataChanged` for each new thumbnail.
    void setEditorData(QWidget* editor, const QModelIndex& index) const override
    {
        // A new editor counts as unmodified and so gets the current name. Once the player types,
        // later calls leave the text alone.
        const auto* line = qobject_cast<QLineEdit*>(editor);
        if (!line || !line->isModified())
            QStyledItemDelegate::setEditorData(editor, index);
    }

    void setModelData(QWidget* editor, QAbstractItemModel* model, const QModelIndex& index) const override
    {
        // Read before `setData`, which may change it, as the error message needs the old name.
        const QString oldName = index.data().toString();
        const QString newName = qobject_cast<QLineEdit*>(editor)->text();
        // The model renames the file here. An empty name is given up without a message, any other
        // failure is reported.
        if (!model->setData(index, newName) && !newName.isEmpty())
            CustomMessageBox::showError(
                editor->window(), ScreenshotsPage::tr("Error"),
                ScreenshotsPage::tr("Unable to rename \"%1\" to \"%2\".").arg(oldName, newName));
    }
};

bool isUnchanged(const QFileInfo& file)
{
    // A new object reads the disk again, while `file` still holds what `selectedFiles` read before
    // the question. A picture that was replaced under the same name then shows by its time or
    // size.
    const QFileInfo now(file.filePath());
    return now.exists() && now.lastModified() == file.lastModified() && now.size() == file.size();
}

QString imageHost()
{
    // Leaves out the scheme and path, as the texts only name the host.
    return QUrl(BuildConfig.imgurBaseURL).host();
}

} // namespace

// Prepares the view and the actions, but lists no files yet. That happens in `openedImpl`, when
// the page is first shown.
ScreenshotsPage::ScreenshotsPage(const QString& folder, QWidget* parent)
    : ToolBarPage(parent)
    , m_folder(QFileInfo(folder).absoluteFilePath())
    , m_ui(std::make_unique<Ui::ScreenshotsPage>())
    , m_filterModel(std::make_unique<FilterModel>())
{
    FS::ensureFolderPathExists(m_folder);
    m_ui->setupUi(this);
    m_ui->toolBar->insertSpacer(m_ui->actionView_Folder);
    setUp(m_ui->toolBar, m_ui->listView);
    addRetranslator([this] { retranslateActions(); });
    setUpList();
    connectActions();
    // Nothing can be selected yet, so this disables the actions that need files.
    onCurrentSelectionChanged();
}

// Defined here, where the includes make the types behind the `std::unique_ptr` members complete,
// which deleting them requires.
ScreenshotsPage::~ScreenshotsPage() = default;

void ScreenshotsPage::retranslateActions()
{
    m_ui->retranslateUi(this);
    // Has to follow `retranslateUi`, which sets the tooltips from the form again. The text
    // explains why the upload stays disabled.
    if (BuildConfig.imgurClientID.isEmpty())
        m_ui->actionUpload->setToolTip(tr("No client ID of %1 was set.").arg(imageHost()));
}

void ScreenshotsPage::setUpList()
{
    QListView* view = m_ui->listView;
    // A view does not take ownership of its delegate, so the delegate gets the view as its parent.
    view->setItemDelegate(new CenteredEditingDelegate(view));
    view->installEventFilter(this);
    connect(view, &QAbstractItemView::activated, this, [](const QModelIndex& index) {
        DesktopServices::openPath(index.data(QFileSystemModel::FilePathRole).toString());
    });
    connect(&m_watch, &FolderWatch::changed, this, &ScreenshotsPage::onFolderChanged);
    // Merges several selection changes in a row into one run of `onCurrentSelectionChanged`, which
    // reads the attributes of each selected file from the disk.
    m_selectionTimer.setSingleShot(true);
    connect(&m_selectionTimer, &QTimer::timeout, this, &ScreenshotsPage::onCurrentSelectionChanged);
}

void ScreenshotsPage::connectActions()
{
    using Page = ScreenshotsPage;
    connect(m_ui->actionUpload, &QAction::triggered, this, &Page::on_actionUpload_triggered);
    connect(m_ui->actionCopy_Image, &QAction::triggered, this, &Page::on_actionCopy_Image_triggered);
    connect(m_ui->actionCopy_File_s, &QAction::triggered, this, &Page::on_actionCopy_File_s_triggered);
    connect(m_ui->actionDelete, &QAction::triggered, this, &Page::on_actionDelete_triggered);
    connect(m_ui->actionRename, &QAction::triggered, this, &Page::on_actionRename_triggered);
    connect(m_ui->actionView_Folder, &QAction::triggered, this, [this] { DesktopServices::openPath(m_folder, true); });
}

void ScreenshotsPage::openedImpl()
{
    ToolBarPage::openedImpl();
    // The folder may have been deleted since the constructor created it, and the watch below needs
    // it.
    FS::ensureFolderPathExists(m_folder);
    m_watch.start({m_folder});
    // On the first opening, the view has no model yet, so this lists the files. Later calls pick
    // up what has changed meanwhile.
    onFolderChanged();
}

void ScreenshotsPage::onFolderChanged()
{
    const QFileInfo folder(m_folder);
    // Another birth time means that the folder was deleted and created again under the same path.
    // The view then drops the old model, and the next step lists the new folder. If the folder is
    // gone, the view stays empty until a later call finds it again.
    if (!folder.isDir() || folder.birthTime() != m_folderBirth)
        m_ui->listView->setModel(nullptr);
    if (folder.isDir() && !m_ui->listView->model())
        listScreenshots();
    m_filterModel->refreshThumbnails();
    onCurrentSelectionChanged();
}

/// Creates a new file model, as the old one does not notice when its folder is replaced.
void ScreenshotsPage::listScreenshots()
{
    // Remembered for `onFolderChanged`, which compares it to notice a replaced folder.
    m_folderBirth = QFileInfo(m_folder).birthTime();
    auto files = std::make_unique<ScreenshotsFSModel>(this);
    // The model does not take ownership of the provider, so `m_icons` has to outlive it.
    files->setIconProvider(&m_icons);
    const QModelIndex folder = files->setRootPath(m_folder);
    // The filter model has to switch to the new files first, as the assignment to `m_files` then
    // destroys the old model.
    m_filterModel->setSourceModel(files.get());
    m_files = std::move(files);
    // The view stays without a model, so the next `onFolderChanged` tries again.
    if (!folder.isValid())
        return;
    QListView* view = m_ui->listView;
    view->setModel(m_filterModel.get());
    // The view works with indexes of the filter model, so the folder's index has to be mapped.
    // Without a root index, the view would show the top of the file system instead of the folder.
    view->setRootIndex(m_filterModel->mapFromSource(folder));
    // `setModel` gives the view a new selection model, so this connection has to be made after
    // each listing rather than once in `setUpList`.
    connect(view->selectionModel(), &QItemSelectionModel::selectionChanged, &m_selectionTimer,
            qOverload<>(&QTimer::start));
}

void ScreenshotsPage::onCurrentSelectionChanged()
{
    const QList<QFileInfo> files = selectedFiles();
    // `std::all_of` is true for an empty list, so an empty selection needs its own test here and
    // below.
    const bool canRead =
        !files.isEmpty() && std::all_of(files.begin(), files.end(), std::mem_fn(&QFileInfo::isReadable));
    const bool canWrite =
        !files.isEmpty() && std::all_of(files.begin(), files.end(), std::mem_fn(&QFileInfo::isWritable));
    // Without a client ID the upload stays disabled, even for readable files.
    m_ui->actionUpload->setEnabled(canRead && !BuildConfig.imgurClientID.isEmpty());
    m_ui->actionCopy_Image->setEnabled(canRead && files.size() == 1);
    m_ui->actionCopy_File_s->setEnabled(canRead);
    m_ui->actionDelete->setEnabled(canWrite);
    m_ui->actionRename->setEnabled(canWrite);
}

void ScreenshotsPage::adaptContextMenu(QMenu& menu)
{
    // The action copies a single picture, so the menu leaves it out for several.
    if (selectedFiles().size() > 1)
        menu.removeAction(m_ui->actionCopy_Image);
}

bool ScreenshotsPage::eventFilter(QObject* watched, QEvent* event)
{
    if (watched != m_ui->listView || event->type() != QEvent::KeyPress)
        return ToolBarPage::eventFilter(watched, event);
    // The keys call the methods directly, even while the actions are disabled, so these methods
    // have to cope with an empty selection.
    const auto* key = static_cast<QKeyEvent*>(event);
    if (key->matches(QKeySequence::Copy))
        on_actionCopy_File_s_triggered();
    else if (key->key() == Qt::Key_F2)
        on_actionRename_triggered();
    else if (key->key() == Qt::Key_Delete)
        on_actionDelete_triggered();
    else
        return ToolBarPage::eventFilter(watched, event);
    // Keeps the view from handling the key as well, since item views have their own reactions to
    // copying and F2.
    return true;
}

QModelIndexList ScreenshotsPage::selected() const
{
    // Null until the view is first given a model, as in the call from the constructor.
    const QItemSelectionModel* selection = m_ui->listView->selectionModel();
    return selection ? selection->selectedIndexes() : QModelIndexList();
}

QList<QFileInfo> ScreenshotsPage::selectedFiles() const
{
    QList<QFileInfo> files;
    for (const QModelIndex& index : selected()) {
        files.append(QFileInfo(index.data(QFileSystemModel::FilePathRole).toString()));
        // `QFileInfo` reads attributes only when asked. Reading them now records the state that
        // the player sees, for the comparison in `isUnchanged`.
        files.last().stat();
    }
    return files;
}

QList<QFileInfo> ScreenshotsPage::confirmSelected(const QString& title, const QString& questionForOne,
                                                  const QString& questionForMany)
{
    QList<QFileInfo> files = selectedFiles();
    // For three files, "%1" in the second question becomes "3". One file gets its own text without
    // a number.
    const QString question = files.size() == 1 ? questionForOne : questionForMany.arg(files.size());
    if (files.isEmpty() || !CustomMessageBox::confirm(this, title, question, QMessageBox::Warning))
        return {};
    // The question may stay open for long. Files that were changed, replaced or deleted meanwhile
    // are left out, so the player's answer applies only to what was selected. The result may thus
    // be empty even after a yes.
    files.removeIf([](const QFileInfo& file) { return !isUnchanged(file); });
    return files;
}

void ScreenshotsPage::on_actionUpload_triggered()
{
    // The second question still needs "%1" for the number that `confirmSelected` fills in. `arg`
    // with two arguments replaces both places in one pass, so "%1" is put back as itself while
    // "%2" becomes the host.
    const QList<QFileInfo> files = confirmSelected(tr("Confirm Upload"),
                                                   tr("You are about to upload the selected screenshot to %1.\n"
                                                      "You should double-check for personal information.\n\n"
                                                      "Are you sure?")
                                                       .arg(imageHost()),
                                                   tr("You are about to upload %1 screenshots to %2.\n"
                                                      "You should double-check for personal information.\n\n"
                                                      "Are you sure?")
                                                       .arg("%1", imageHost()));
    if (files.isEmpty())
        return;
    const QPointer page(this); // the page may be deleted during the upload
    // Stays set while `run` blocks, and is reset only if the page still exists afterwards.
    m_isUploading = true;
    ScreenshotUpload::run(this, files);
    if (page)
        m_isUploading = false;
}

void ScreenshotsPage::on_actionCopy_Image_triggered()
{
    const QList<QFileInfo> files = selectedFiles();
    if (files.isEmpty())
        return;
    // Gives a null image if the file has gone or cannot be decoded. The clipboard then keeps its
    // content.
    const QImage picture = ForeignPicture::readFile(files.first().filePath(), ForeignPicture::Formats::Png);
    if (picture.isNull())
        CustomMessageBox::showError(this, tr("Error"), tr("Unable to read %1.").arg(files.first().fileName()));
    else
        QGuiApplication::clipboard()->setImage(picture);
}

void ScreenshotsPage::on_actionCopy_File_s_triggered()
{
    // The format has one URI on each line, ended by "\r\n". Special characters are encoded but
    // slashes are kept, so "a b.png" becomes "a%20b.png".
    QByteArray uris;
    for (const QFileInfo& file : selectedFiles())
        uris += "file:///" + QUrl::toPercentEncoding(file.filePath(), "/") + "\r\n";
    // Without a selection, the clipboard keeps what it has.
    if (uris.isEmpty())
        return;
    auto* data = new QMimeData;
    data->setData("text/uri-list", uris);
    // The clipboard takes ownership of `data`, so it must not be deleted here.
    QGuiApplication::clipboard()->setMimeData(data);
}

void ScreenshotsPage::on_actionDelete_triggered()
{
    const QList<QFileInfo> files = confirmSelected(tr("Confirm Deletion"),
                                                   tr("You are about to delete the selected screenshot.\n"
                                                      "This may be permanent and it will be gone from the folder.\n\n"
                                                      "Are you sure?"),
                                                   tr("You are about to delete %1 screenshots.\n"
                                                      "This may be permanent and they will be gone from the folder.\n\n"
                                                      "Are you sure?"));
    // Collects the failures, so that one message names them all. After a declined question `files`
    // is empty, and nothing happens.
    QStringList kept;
    for (const QFileInfo& file : files) {
        // Deletes the file for good only if it cannot be moved to the trash, which is why the
        // question says that this may be permanent.
        if (!FS::trash(file.filePath()) && !QFile::remove(file.filePath()))
            kept.append(file.fileName());
    }
    if (!kept.isEmpty())
        CustomMessageBox::showError(this, tr("Error"), tr("Unable to delete %1.").arg(kept.join(", ")));
}

void ScreenshotsPage::on_actionRename_triggered()
{
    // Of several selected files, only the first one is renamed.
    const QModelIndexList indexes = selected();
    if (indexes.isEmpty())
        return;
    // Otherwise the view would scroll from the editor to the current row when the game adds a screenshot.
    m_ui->listView->selectionModel()->setCurrentIndex(indexes.first(), QItemSelectionModel::NoUpdate);
    m_ui->listView->scrollTo(indexes.first()); // the player may have scrolled on
    // Opens the editor of `CenteredEditingDelegate`, whose `setModelData` renames the file once
    // the player has finished.
    m_ui->listView->edit(indexes.first());
}
