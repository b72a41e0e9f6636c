// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/IconPickerDialog.h"
#include "ui_IconPickerDialog.h"

#include "appearance/IconList.h"
#include "appearance/IconUtils.h"
#include "core/AppServices.h"
#include "core/DesktopServices.h"
#include "ui/common/FileDialogs.h"

#include <QKeyEvent>
#include <QPushButton>
#include <QSortFilterProxyModel>

namespace {

// Shows the application's icon list through a filter proxy and keeps the choice as a key rather
// than a row, because rows move when the list is filtered or sorted. The caller reads the key from
// selectedIconKey after execWithSelection returns. Changes of the list go through a timer into
// iconsChanged, which selects a new icon. A new selection, a search and a changed list finish in
// updateButtons, which derives the button states.
IconList& allIcons()
{
    return *AppServices::instance()->icons();
}

} // namespace

IconPickerDialog::IconPickerDialog(QWidget* parent)
    : Dialog(parent), m_ui(std::make_unique<Ui::IconPickerDialog>()), m_shownIcons(new QSortFilterProxyModel(this))
{
    m_ui->setupUi(this);
    setUpView();
    addButtons();
    // Connected after addButtons, since filterIcons reaches updateButtons, which dereferences
    // m_removeButton.
    connect(m_ui->searchEdit, &QLineEdit::textChanged, this, &IconPickerDialog::filterIcons);

    m_updateTimer.setSingleShot(true);
    // The timeout waits for the event loop, and a start while it is pending restarts it: three
    // updates in a row cause one call of iconsChanged.
    m_updateTimer.setInterval(0);
    connect(&m_updateTimer, &QTimer::timeout, this, &IconPickerDialog::iconsChanged);
    connect(&allIcons(), &IconList::iconUpdated, &m_updateTimer, qOverload<>(&QTimer::start));
    connect(&allIcons(), &IconList::iconInstalled, this, [this](const QString& key) {
        m_addedIcon = key;
        m_updateTimer.start();
    });
    // Only notes the key of the last new row; the selection waits until another signal starts the
    // timer.
    connect(&allIcons(), &IconList::rowsInserted, this, [this](const QModelIndex&, int, int last) {
        m_addedIcon = allIcons().index(last).data(Qt::UserRole).toString();
    });
}

IconPickerDialog::~IconPickerDialog() = default;

void IconPickerDialog::setUpView()
{
    m_shownIcons->setSourceModel(&allIcons());
    m_shownIcons->setFilterCaseSensitivity(Qt::CaseInsensitive);

    QListView* view = m_ui->iconView;
    view->setModel(m_shownIcons);
    view->installEventFilter(this);
    connect(view, &QAbstractItemView::doubleClicked, this, &IconPickerDialog::activated);
    connect(view->selectionModel(), &QItemSelectionModel::selectionChanged, this, &IconPickerDialog::selectionChanged);
}

void IconPickerDialog::addButtons()
{
    QDialogButtonBox* buttons = m_ui->buttonBox;
    buttons->button(QDialogButtonBox::Ok)->setText(tr("OK"));
    buttons->button(QDialogButtonBox::Cancel)->setText(tr("Cancel"));
    // ResetRole makes the box emit neither accepted nor rejected, so the dialog stays open after a
    // click.
    const QPushButton* add = buttons->addButton(tr("Add Icon"), QDialogButtonBox::ResetRole);
    m_removeButton = buttons->addButton(tr("Remove Icon"), QDialogButtonBox::ResetRole);
    const QPushButton* open = buttons->addButton(tr("Open Folder"), QDialogButtonBox::ResetRole);

    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    connect(add, &QPushButton::clicked, this, &IconPickerDialog::addNewIcon);
    connect(m_removeButton, &QPushButton::clicked, this, &IconPickerDialog::removeSelectedIcon);
    connect(open, &QPushButton::clicked, this, &IconPickerDialog::openFolder);
}

int IconPickerDialog::execWithSelection(const QString& selection)
{
    selectedIconKey = selection;
    const QModelIndex row = rowOf(selection);
    if (row.isValid())
        m_ui->iconView->setCurrentIndex(row);
    updateButtons();

    // The view can only scroll once the dialog is shown.
    QMetaObject::invokeMethod(
        this, [this, place = QPersistentModelIndex(row)] { delayed_scroll(place); }, Qt::QueuedConnection);
    // The event loop in exec delivers the queued scroll. The persistent index follows its row if
    // the list changes before then.
    return exec();
}

void IconPickerDialog::selectionChanged(const QItemSelection& selected, const QItemSelection&)
{
    // When rows are only deselected, value(0) gives an invalid index and so an empty key. The old
    // key then stays the choice.
    const QString key = selected.indexes().value(0).data(Qt::UserRole).toString();
    if (!key.isEmpty())
        selectedIconKey = key;
    updateButtons();
}

void IconPickerDialog::activated(const QModelIndex& index)
{
    selectedIconKey = index.data(Qt::UserRole).toString();
    accept();
}

void IconPickerDialog::delayed_scroll(const QModelIndex& index)
{
    m_ui->iconView->scrollTo(index);
}

void IconPickerDialog::addNewIcon()
{
    const QString filter = tr("Icons %1").arg(IconUtils::getIconFilter());
    allIcons().installIcons(FileDialogs::chooseFiles(
        {.parent = this, .purpose = "icons", .caption = tr("Select Icons"), .filter = filter}));
}

void IconPickerDialog::removeSelectedIcon()
{
    // The Delete key gets here without the button, so the button's state is checked. deleteIcon
    // runs only if trashIcon returns false.
    if (m_removeButton->isEnabled() && !allIcons().trashIcon(selectedIconKey))
        allIcons().deleteIcon(selectedIconKey);
}

void IconPickerDialog::openFolder()
{
    DesktopServices::openPath(allIcons().iconDirectory(selectedIconKey), true);
}

void IconPickerDialog::filterIcons(const QString& text)
{
    const QString chosen = selectedIconKey; // hiding the selected icon selects its neighbour
    m_shownIcons->setFilterFixedString(text);
    // A search picks its first match, while an emptied search keeps the chosen icon. Without a
    // match the key stays as it was, so clearing the text brings that icon back.
    QModelIndex choice = text.isEmpty() ? rowOf(chosen) : QModelIndex();
    if (!choice.isValid())
        choice = m_shownIcons->index(0, 0);
    m_ui->iconView->setCurrentIndex(choice);
    selectedIconKey = choice.isValid() ? choice.data(Qt::UserRole).toString() : chosen;
    updateButtons();
}

void IconPickerDialog::iconsChanged()
{
    m_shownIcons->invalidate();
    if (!m_addedIcon.isEmpty()) {
        // Has to come first: a search could hide the new icon, and clearing it runs filterIcons at
        // once, which selects the old choice.
        m_ui->searchEdit->clear();
        // The exchange empties m_addedIcon, so that a later update leaves the player's selection
        // alone.
        m_ui->iconView->setCurrentIndex(rowOf(std::exchange(m_addedIcon, {})));
        m_ui->iconView->setFocus(); // otherwise Return would press "Add Icon" again
    }
    updateButtons();
}

void IconPickerDialog::updateButtons()
{
    const bool isShown = m_ui->iconView->selectionModel()->hasSelection();
    m_removeButton->setEnabled(isShown && allIcons().iconFileExists(selectedIconKey));
    // An instance may keep an icon that is not in the list.
    m_ui->buttonBox->button(QDialogButtonBox::Ok)->setEnabled(isShown || m_ui->searchEdit->text().isEmpty());
}

// Translates the key to a row of the icon list and then to the filtered one. The result is invalid
// for a row that the filter hides.
QModelIndex IconPickerDialog::rowOf(const QString& key) const
{
    return m_shownIcons->mapFromSource(allIcons().index(allIcons().getIconIndex(key)));
}

bool IconPickerDialog::eventFilter(QObject* watched, QEvent* event)
{
    if (watched == m_ui->iconView && event->type() == QEvent::KeyPress) {
        switch (static_cast<QKeyEvent*>(event)->key()) {
        case Qt::Key_Plus:
            addNewIcon();
            return true;
        case Qt::Key_Delete:
            removeSelectedIcon();
            return true;
        default:
            break;
        }
    }
    return Dialog::eventFilter(watched, event);
}
