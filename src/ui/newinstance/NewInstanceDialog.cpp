// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/newinstance/NewInstanceDialog.h"
#include "ui_NewInstanceDialog.h"

#include "appearance/IconList.h"
#include "appearance/IconUtils.h"
#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "instances/InstanceList.h"
#include "ui/common/IconPickerDialog.h"
#include "ui/common/PageContainer.h"
#include "ui/newinstance/AtlPage.h"
#include "ui/newinstance/CustomPage.h"
#include "ui/newinstance/FlamePage.h"
#include "ui/newinstance/FtbAppPage.h"
#include "ui/newinstance/FtbPage.h"
#include "ui/newinstance/ImportPage.h"
#include "ui/newinstance/LegacyFtbPage.h"
#include "ui/newinstance/ModrinthPage.h"
#include "ui/newinstance/TechnicPage.h"

#include <QDialogButtonBox>
#include <QPushButton>
#include <QScreen>

#include <utility>

// Lets the selected page propose a task, to which the dialog adds a name, a group and an icon.
// Pages hand over their proposal through `setSuggestedPack`, which takes ownership of the task and
// updates OK, and may add a picture with `setSuggestedIconFromFile`. A page change withdraws the
// proposal and carries the search text along. The picture stays pending until the dialog is
// accepted or the icon button is clicked. After acceptance the caller moves the task out with
// `extractTask`.
NewInstanceDialog::NewInstanceDialog(const QString& initialGroup, const QString& url,
                                     const QMap<QString, QString>& extraInfo, QWidget* parent)
    : Dialog(parent, "NewInstanceGeometry"), m_ui(std::make_unique<Ui::NewInstanceDialog>())
{
    m_ui->setupUi(this);
    setWindowTitle(dialogTitle());
    setWindowIcon(QIcon::fromTheme("new"));
    // Must come before the pages, since a suggestion without a task goes back to `m_usualIconKey`,
    // which is set here.
    setIcon("default");
    // Simplified like the text that `instGroup` returns, so "  My   packs " is looked up as "My
    // packs".
    fillGroups(initialGroup.simplified());
    // The buttons must exist before the pages, because a page may call `setSuggestedPack` at once,
    // and that reaches `updateOkButton`.
    createButtons();
    // Opens the import page first, as the page with the version list would show an error without a network.
    createPages(url.isEmpty() ? "" : "import");
    connect(m_ui->iconButton, &QToolButton::clicked, this, &NewInstanceDialog::on_iconButton_clicked);
    connect(m_ui->instNameTextBox, &QLineEdit::textChanged, this, &NewInstanceDialog::updateOkButton);

    // Needs `getPages` to have run during `createPages`, as that is where `m_importPage` is set.
    m_importPage->setUrl(url);
    m_importPage->setExtraInfo(extraInfo);
    updateOkButton();
    setDefaultSize();
    m_ui->instNameTextBox->setFocus();
}

NewInstanceDialog::~NewInstanceDialog() = default;

void NewInstanceDialog::fillGroups(const QString& initialGroup)
{
    QStringList groups = AppServices::instance()->instances()->getGroups();
    // The empty entry stands for no group, and an empty `initialGroup` selects it.
    groups.prepend({});
    // An unknown group goes right after the empty entry: with "A" and "B" present, "C" gives "",
    // "C", "A", "B" and index 1 is selected.
    if (!groups.contains(initialGroup))
        groups.insert(1, initialGroup);
    m_ui->groupBox->addItems(groups);
    m_ui->groupBox->setCurrentIndex(int(groups.indexOf(initialGroup)));
    m_ui->groupBox->lineEdit()->setPlaceholderText(tr("No group"));
}

void NewInstanceDialog::createButtons()
{
    // The container of the pages adopts the buttons, so that the Tab key reaches them after the pages.
    m_buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel | QDialogButtonBox::Help);
    m_buttons->button(QDialogButtonBox::Ok)->setText(tr("OK")); // the default button, as the first with the accept role
    QPushButton* cancel = m_buttons->button(QDialogButtonBox::Cancel);
    QPushButton* help = m_buttons->button(QDialogButtonBox::Help);
    cancel->setText(tr("Cancel"));
    cancel->setAutoDefault(false);
    help->setText(tr("Help"));
    help->setAutoDefault(false);
    help->setEnabled(!BuildConfig.helpURL.isEmpty());
    connect(m_buttons, &QDialogButtonBox::accepted, this, &NewInstanceDialog::accept);
    connect(m_buttons, &QDialogButtonBox::rejected, this, &NewInstanceDialog::reject);
}

/// Opens the page with that id, or else the first one, which may call `setSuggestedPack` at once.
void NewInstanceDialog::createPages(const QString& pageId)
{
    m_container = new PageContainer(this, pageId, this);
    m_container->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Expanding);
    m_container->useSidebarStyle(false);
    m_container->layout()->setContentsMargins(0, 0, 0, 0);
    m_container->addButtons(m_buttons);
    m_ui->verticalLayout->addWidget(m_container);
    connect(m_buttons, &QDialogButtonBox::helpRequested, m_container, &PageContainer::help);
    // Connected only after the container is built, so that selecting the first page meanwhile
    // cannot withdraw a suggestion it has just made.
    connect(m_container, &PageContainer::selectedPageChanged, this, &NewInstanceDialog::selectedPageChanged);
}

/// Withdraws the suggestion of the previous page. The selected page makes its own when it is opened.
void NewInstanceDialog::selectedPageChanged(BasePage* previous, BasePage* selected)
{
    setSuggestedPack();
    // The cast gives null for a page without a search, and for no page. `m_searchTerm` then keeps
    // its value, so the text survives a visit to such a page.
    if (const auto* page = dynamic_cast<ModpackProviderBasePage*>(previous))
        m_searchTerm = page->getSerachTerm();
    if (auto* page = dynamic_cast<ModpackProviderBasePage*>(selected))
        page->setSearchTerm(m_searchTerm);
}

QList<BasePage*> NewInstanceDialog::getPages()
{
    m_importPage = new ImportPage(this);
    QList<BasePage*> pages = {new CustomPage(this), m_importPage, new AtlPage(this)};
    if (AppServices::instance()->capabilities().testFlag(AppServices::SupportsFlame))
        pages += new FlamePage(this);
    return pages + QList<BasePage*>{new FtbPage(this), new LegacyFTB::Page(this), new FTBImportAPP::ImportFTBPage(this),
                                    new ModrinthPage(this), new TechnicPage(this)};
}

void NewInstanceDialog::setDefaultSize()
{
    // The dialog is not shown yet, so the parent tells on which screen it will matter.
    const QScreen* screen = parentWidget() ? parentWidget()->screen() : this->screen();
    // At most 710 high: an available height of 1040 gives 760 - 50 = 710, and one of 700 gives
    // 650.
    resize(width(), std::min(screen->availableGeometry().height(), 760) - 50);
}

std::unique_ptr<InstanceTask> NewInstanceDialog::extractTask()
{
    if (!m_task)
        return nullptr;
    // The suggested name and version form the original name, and the typed text is passed
    // separately, even when it is empty.
    InstanceName name(suggestedName(), m_suggestedVersion);
    name.setModifiedName(typedName());
    m_task->setName(name);
    m_task->setGroupName(instGroup());
    m_task->setIconKey(m_iconKey);
    // Moving leaves `m_task` null, so a second call returns null.
    return std::move(m_task);
}

QString NewInstanceDialog::suggestedName() const
{
    // The placeholder is the only place where the suggested name is stored, so changing it also
    // changes the instance name.
    return m_ui->instNameTextBox->placeholderText().trimmed();
}

QString NewInstanceDialog::typedName() const
{
    return m_ui->instNameTextBox->text().trimmed();
}

QString NewInstanceDialog::instName() const
{
    const QString typed = typedName();
    return typed.isEmpty() ? suggestedName() : typed;
}

QString NewInstanceDialog::instGroup() const
{
    return m_ui->groupBox->currentText().simplified();
}

void NewInstanceDialog::setSuggestedPack(const QString& name, std::unique_ptr<InstanceTask> task)
{
    setSuggestedPack(name, {}, std::move(task));
}

void NewInstanceDialog::setSuggestedPack(const QString& name, const QString& version,
                                         std::unique_ptr<InstanceTask> task)
{
    m_task = std::move(task);
    m_suggestedVersion = version;
    m_ui->instNameTextBox->setPlaceholderText(name);
    // With a task the icon stays as it is, and the page may suggest a picture afterwards. Without
    // one, the picture of the previous pack must go.
    if (!m_task)
        setIcon(m_usualIconKey);
    updateOkButton();
}

void NewInstanceDialog::updateOkButton()
{
    m_buttons->button(QDialogButtonBox::Ok)->setEnabled(m_task && !instName().isEmpty());
}

void NewInstanceDialog::setSuggestedIconFromFile(const QString& path, const QString& name)
{
    // Only the button changes for now. `m_iconKey` keeps the old key until `importIconNow`, so
    // pictures of packs that the player merely looks at are not installed.
    m_pendingIcon = {path, name};
    m_ui->iconButton->setIcon(IconUtils::iconFromFile(path));
}

/// Replaces the icon, and drops a suggested picture.
void NewInstanceDialog::setIcon(const QString& key)
{
    m_pendingIcon = {};
    // A picked icon also becomes the usual one, so it returns for later packs. `importIconNow`
    // changes `m_iconKey` alone, which keeps a pack's logo from being reused for the next pack.
    m_iconKey = m_usualIconKey = key;
    m_ui->iconButton->setIcon(AppServices::instance()->icons()->getIcon(key));
}

void NewInstanceDialog::importIconNow()
{
    // Emptied at once, so that a second call does not install the same picture again.
    const auto [path, name] = std::exchange(m_pendingIcon, {});
    if (path.isEmpty())
        return;
    const QString key = AppServices::instance()->icons()->installIcon(path, name);
    // An empty key means that no icon was installed, and the previous key stays in use.
    if (!key.isEmpty())
        m_iconKey = key;
}

void NewInstanceDialog::on_iconButton_clicked()
{
    // The picker needs a key to preselect, and a pending picture has none until it is installed.
    // If the player cancels, the installed picture remains the icon.
    importIconNow();
    IconPickerDialog picker(this);
    if (picker.execWithSelection(m_iconKey) != QDialog::Accepted)
        return;
    setIcon(picker.selectedIconKey);
    emit iconPicked();
}

void NewInstanceDialog::accept()
{
    // Done before the dialog closes, so that `iconKey` and `extractTask` give the caller the key
    // of the installed picture.
    importIconNow();
    m_container->prepareToClose();
    Dialog::accept();
}

void NewInstanceDialog::reject()
{
    // The pages are told about the closing here too, but a pending picture is not installed.
    m_container->prepareToClose();
    Dialog::reject();
}
