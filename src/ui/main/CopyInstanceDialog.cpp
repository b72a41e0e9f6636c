// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/CopyInstanceDialog.h"
#include "ui_CopyInstanceDialog.h"

#include "appearance/IconList.h"
#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/DesktopServices.h"
#include "instances/InstanceList.h"
#include "ui/common/IconPickerDialog.h"

#include <QPushButton>
#include <QSignalBlocker>

namespace {

using CopyForm = Ui::CopyInstanceDialog;

/// A part of the game folder that can be left out.
struct CopiedPart
{
    // These are pointers to members, so one constant table serves any dialog: the box is looked up
    // in its form, and the two methods are called on its `m_options`.
    QCheckBox* CopyForm::* box;
    bool (InstanceCopyPrefs::*isEnabled)() const;
    void (InstanceCopyPrefs::*enable)(bool);
};

// Both setUpCopyOptions and the handler of the select-all box loop over this table, so a part that
// is added here gets its connection, its first state and its place in "select all" together.
constexpr CopiedPart copiedParts[] = {
    {&CopyForm::keepPlaytimeCheckbox, &InstanceCopyPrefs::isKeepPlaytimeEnabled,
     &InstanceCopyPrefs::enableKeepPlaytime},
    {&CopyForm::copySavesCheckbox, &InstanceCopyPrefs::isCopySavesEnabled, &InstanceCopyPrefs::enableCopySaves},
    {&CopyForm::copyGameOptionsCheckbox, &InstanceCopyPrefs::isCopyGameOptionsEnabled,
     &InstanceCopyPrefs::enableCopyGameOptions},
    {&CopyForm::copyResPacksCheckbox, &InstanceCopyPrefs::isCopyResourcePacksEnabled,
     &InstanceCopyPrefs::enableCopyResourcePacks},
    {&CopyForm::copyShaderPacksCheckbox, &InstanceCopyPrefs::isCopyShaderPacksEnabled,
     &InstanceCopyPrefs::enableCopyShaderPacks},
    {&CopyForm::copyServersCheckbox, &InstanceCopyPrefs::isCopyServersEnabled, &InstanceCopyPrefs::enableCopyServers},
    {&CopyForm::copyModsCheckbox, &InstanceCopyPrefs::isCopyModsEnabled, &InstanceCopyPrefs::enableCopyMods},
    {&CopyForm::copyScreenshotsCheckbox, &InstanceCopyPrefs::isCopyScreenshotsEnabled,
     &InstanceCopyPrefs::enableCopyScreenshots},
};

} // namespace

// The order matters. The widgets must exist before anything else runs, and setFilesystemType comes
// last because it can change check boxes, whose handlers must be connected by then for the options
// to follow.
CopyInstanceDialog::CopyInstanceDialog(BaseInstance* source, QWidget* parent)
    : Dialog(parent), m_ui(std::make_unique<Ui::CopyInstanceDialog>())
{
    m_ui->setupUi(this);
    setUpButtons();
    selectIcon(source->iconKey());
    m_ui->instNameTextBox->setText(source->name());
    m_ui->instNameTextBox->setFocus();
    // Called directly too, because textChanged is not emitted when an empty name is set in a box
    // that is already empty.
    updateDialogState();
    setUpGroups(source->id());
    setUpCopyOptions();
    setUpLinkOptions();
    setFilesystemType(FS::statFS(source->instanceRoot()).fsType);
}

CopyInstanceDialog::~CopyInstanceDialog() = default;

void CopyInstanceDialog::setUpButtons()
{
    m_ui->buttonBox->button(QDialogButtonBox::Ok)->setText(tr("OK"));
    m_ui->buttonBox->button(QDialogButtonBox::Cancel)->setText(tr("Cancel"));
    QPushButton* helpButton = m_ui->buttonBox->button(QDialogButtonBox::Help);
    helpButton->setText(tr("Help"));
    helpButton->setEnabled(!BuildConfig.helpURL.isEmpty());
    connect(helpButton, &QPushButton::clicked, this, &CopyInstanceDialog::help);
    connect(m_ui->iconButton, &QToolButton::clicked, this, &CopyInstanceDialog::on_iconButton_clicked);
    connect(m_ui->instNameTextBox, &QLineEdit::textChanged, this, &CopyInstanceDialog::updateDialogState);
    for (QCheckBox* explained : {m_ui->copyModsCheckbox, m_ui->dontLinkSavesCheckbox}) // Qt only wraps HTML
        explained->setToolTip(Qt::convertFromPlainText(explained->toolTip(), Qt::WhiteSpaceNormal));
}

void CopyInstanceDialog::setUpGroups(const QString& instanceId)
{
    const InstanceList* instances = AppServices::instance()->instances();
    // The empty entry at index 0 stands for no group.
    m_ui->groupBox->addItem("");
    m_ui->groupBox->addItems(instances->getGroups());
    // findText returns -1 for a group that is not in the box, and max turns that into 0, the empty
    // entry. With the groups A and B, an instance in B gets index 2.
    m_ui->groupBox->setCurrentIndex(std::max(m_ui->groupBox->findText(instances->getInstanceGroup(instanceId)), 0));
    // lineEdit returns null unless the box is editable, so the form must keep it editable.
    m_ui->groupBox->lineEdit()->setPlaceholderText(tr("No group"));
}

void CopyInstanceDialog::setUpCopyOptions()
{
    for (const auto& [box, isEnabled, enable] : copiedParts) {
        // Connected before the first state is set, so a part that starts checked runs its handler
        // and updates the select-all box. The capture copies the method pointer, as the loop
        // variables are gone when the box is toggled later.
        connect(m_ui.get()->*box, &QCheckBox::toggled, this, [this, enable = enable](bool checked) {
            (m_options.*enable)(checked);
            updateSelectAllCheckbox();
        });
        (m_ui.get()->*box)->setChecked((m_options.*isEnabled)());
    }
    // A second handler for this box. Qt calls slots in the order of their connection, so the
    // option is already stored when this one runs.
    connect(m_ui->copySavesCheckbox, &QCheckBox::toggled, this, &CopyInstanceDialog::on_copySavesCheckbox_stateChanged);
    connect(m_ui->selectAllCheckbox, &QCheckBox::toggled, this, &CopyInstanceDialog::on_selectAllCheckbox_stateChanged);
}

/// Only connects the check boxes, as all options are off at first, and their boxes unchecked.
void CopyInstanceDialog::setUpLinkOptions()
{
    connect(m_ui->symbolicLinksCheckbox, &QCheckBox::toggled, this,
            &CopyInstanceDialog::on_symbolicLinksCheckbox_stateChanged);
    connect(m_ui->hardLinksCheckbox, &QCheckBox::toggled, this, &CopyInstanceDialog::on_hardLinksCheckbox_stateChanged);
    connect(m_ui->recursiveLinkCheckbox, &QCheckBox::toggled, this,
            &CopyInstanceDialog::on_recursiveLinkCheckbox_stateChanged);
    connect(m_ui->dontLinkSavesCheckbox, &QCheckBox::toggled, this,
            &CopyInstanceDialog::on_dontLinkSavesCheckbox_stateChanged);
    connect(m_ui->useCloneCheckbox, &QCheckBox::toggled, this, &CopyInstanceDialog::on_useCloneCheckbox_stateChanged);
}

void CopyInstanceDialog::setFilesystemType(FS::FilesystemType type)
{
    // Both flags must be set before the updates below, which read them. If a later call passes a
    // type without links, the link boxes are unchecked and their handlers switch the options off.
    m_linksSupported = FS::canLinkOnFS(type);
    m_clonesSupported = FS::canCloneOnFS(type);
    const QString text = m_clonesSupported ? tr("Reflinks are supported on %1") : tr("Reflinks aren't supported on %1");
    m_ui->cloneSupportedLabel->setText(text.arg(FS::getFilesystemTypeName(type)));
    updateLinkOptions();
    updateUseCloneCheckbox();
}

QString CopyInstanceDialog::instName() const
{
    return m_ui->instNameTextBox->text().trimmed();
}

QString CopyInstanceDialog::instGroup() const
{
    // Unlike trimmed, simplified also shortens the spaces inside: " My   Packs " becomes "My
    // Packs".
    return m_ui->groupBox->currentText().simplified();
}

void CopyInstanceDialog::help()
{
    DesktopServices::openLink(QUrl(BuildConfig.helpURL.arg("instance-copy")));
}

void CopyInstanceDialog::on_iconButton_clicked()
{
    IconPickerDialog picker(this);
    if (picker.execWithSelection(m_iconKey) == Accepted)
        selectIcon(picker.selectedIconKey);
}

void CopyInstanceDialog::selectIcon(const QString& key)
{
    // The key and the button change together, so the caller gets the key of the icon that the
    // player saw last.
    m_iconKey = key;
    m_ui->iconButton->setIcon(AppServices::instance()->icons()->getIcon(key));
}

void CopyInstanceDialog::updateDialogState()
{
    // instName is trimmed, so a name of nothing but spaces leaves the button disabled.
    m_ui->buttonBox->button(QDialogButtonBox::Ok)->setEnabled(!instName().isEmpty());
}

void CopyInstanceDialog::updateSelectAllCheckbox()
{
    // Without the blocker, unchecking one part would uncheck this box, and its handler would then
    // uncheck all the other parts.
    const QSignalBlocker blocker(m_ui->selectAllCheckbox);
    m_ui->selectAllCheckbox->setChecked(m_options.allTrue());
}

void CopyInstanceDialog::on_selectAllCheckbox_stateChanged(bool checked)
{
    // Each box that changes stores its option and updates the select-all box, which can go off
    // again while some parts are still unchecked. The loop is not disturbed, because it uses the
    // argument and not the state of that box.
    for (const CopiedPart& part : copiedParts)
        (m_ui.get()->*part.box)->setChecked(checked);
}

void CopyInstanceDialog::on_copySavesCheckbox_stateChanged(bool checked)
{
    // Leaving out the saves also drops the choice not to link them. Checking the saves again does
    // not bring it back.
    if (!checked)
        m_ui->dontLinkSavesCheckbox->setChecked(false);
}

void CopyInstanceDialog::on_symbolicLinksCheckbox_stateChanged(bool checked)
{
    // Stored first, because updateLinkOptions sets the box from the option. With the old value, it
    // would undo the player's click.
    m_options.enableUseSymLinks(checked);
    updateUseCloneCheckbox();
    updateLinkOptions();
}

void CopyInstanceDialog::on_hardLinksCheckbox_stateChanged(bool checked)
{
    m_options.enableUseHardLinks(checked);
    if (checked) // only files can have hard links
        m_ui->recursiveLinkCheckbox->setChecked(true);
    updateUseCloneCheckbox();
    updateLinkOptions();
}

void CopyInstanceDialog::on_recursiveLinkCheckbox_stateChanged(bool checked)
{
    m_options.enableLinkRecursively(checked);
    if (!checked) // the saves are in a folder that is linked as a whole
        m_ui->dontLinkSavesCheckbox->setChecked(false);
    updateLinkOptions();
}

void CopyInstanceDialog::on_dontLinkSavesCheckbox_stateChanged(bool checked)
{
    // Together with the handler of the recursive box, this keeps one rule: if the saves are not
    // linked, links are recursive. Checking this box checks the other, and unchecking the other
    // unchecks this one.
    m_options.enableDontLinkSaves(checked);
    if (checked)
        m_ui->recursiveLinkCheckbox->setChecked(true);
}

void CopyInstanceDialog::on_useCloneCheckbox_stateChanged(bool checked)
{
    // Stays off on a file system without clones, and the update below then unchecks the box again.
    m_options.enableUseClone(checked && m_clonesSupported);
    updateUseCloneCheckbox();
    updateLinkOptions();
}

/// Keep the order: each line reads check boxes that the lines before have changed.
void CopyInstanceDialog::updateLinkOptions()
{
    QCheckBox* const symbolic = m_ui->symbolicLinksCheckbox;
    QCheckBox* const hard = m_ui->hardLinksCheckbox;
    const QCheckBox* const clone = m_ui->useCloneCheckbox;

    // A box is disabled by the other choices and not by itself. With symbolic links checked, hard
    // links and clones are disabled, but the symbolic box stays enabled so that the player can
    // uncheck it.
    symbolic->setEnabled(m_linksSupported && !hard->isChecked() && !clone->isChecked());
    hard->setEnabled(m_linksSupported && !symbolic->isChecked() && !clone->isChecked());
    // setChecked emits toggled only if the state changes. That ends the calls back and forth
    // between this method and the handlers once boxes and options agree.
    symbolic->setChecked(m_linksSupported && m_options.isUseSymLinksEnabled() && !clone->isChecked());
    hard->setChecked(m_linksSupported && m_options.isUseHardLinksEnabled() && !clone->isChecked());

    const bool links = m_linksSupported && (symbolic->isChecked() || hard->isChecked());
    // Hard links need recursion, so with them this box is checked but can't be changed. With
    // symbolic links the player can choose.
    m_ui->recursiveLinkCheckbox->setEnabled(links && !hard->isChecked());
    m_ui->dontLinkSavesCheckbox->setEnabled(links);
    // Without links, this unchecks the box, and its handler stores that. The choice is therefore
    // not remembered when links are turned on again.
    m_ui->recursiveLinkCheckbox->setChecked(links && m_options.isLinkRecursivelyEnabled());
    m_ui->dontLinkSavesCheckbox->setChecked(links && m_options.isDontLinkSavesEnabled());
}

void CopyInstanceDialog::updateUseCloneCheckbox()
{
    // The counterpart of updateLinkOptions: there a checked clone box rules out links, and here a
    // checked link box rules out clones.
    const bool isPossible =
        m_clonesSupported && !m_ui->symbolicLinksCheckbox->isChecked() && !m_ui->hardLinksCheckbox->isChecked();
    m_ui->useCloneCheckbox->setEnabled(isPossible);
    m_ui->useCloneCheckbox->setChecked(isPossible && m_options.isUseCloneEnabled());
}
