// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/CreateShortcutDialog.h"
#include "ui_CreateShortcutDialog.h"

#include "accounts/AccountList.h"
#include "appearance/IconList.h"
#include "core/AppServices.h"
#include "core/DesktopServices.h"
#include "core/Shortcut.h"
#include "game/MinecraftInstance.h"
#include "game/PackProfile.h"
#include "resources/WorldList.h"
#include "ui/common/IconPickerDialog.h"
#include "ui/main/InstanceShortcuts.h"

#include <QAbstractItemView>
#include <QPushButton>

namespace {

// Turns the choices in a dialog into a shortcut whose extra arguments can name a world or a server
// to join, and an account. The constructor fills and connects the widgets, then works out the
// visible targets and the state once. Later changes to the target lead to stateChanged, which
// renews the default name and decides whether OK is enabled. Nothing but the icon key is stored on
// the way: createShortcut reads the widgets again, so the dialog must still exist when it is
// called.
constexpr int worldFolderRole = Qt::UserRole;
// addItem stores its user data under Qt::UserRole, which holds the folder, so the name needs a
// role of its own.
constexpr int worldNameRole = Qt::UserRole + 1;

} // namespace

CreateShortcutDialog::CreateShortcutDialog(BaseInstance* instance, QWidget* parent)
    : Dialog(parent), m_ui(std::make_unique<Ui::CreateShortcutDialog>()), m_instance(instance)
{
    m_ui->setupUi(this);
    selectIcon(instance->iconKey());
    setUpPlaces();
    setUpAccounts();
    connectControls();
    // For any other kind of instance the world box gets no entries, and updateVisibleTargets then
    // offers just the server.
    if (auto* game = qobject_cast<MinecraftInstance*>(instance))
        setUpWorlds(*game);
    updateVisibleTargets();
    // Runs after everything is filled. The first world can become the current one, and so trigger
    // this slot, before setUpWorlds has stored its name.
    stateChanged();
    m_ui->instNameTextBox->setFocus();
}

CreateShortcutDialog::~CreateShortcutDialog() = default;

void CreateShortcutDialog::setUpPlaces()
{
    QComboBox* places = m_ui->saveTargetSelectionBox;
    // In a Flatpak, or when neither folder is known, "Other..." is the single choice. It is added
    // in every case, so there is always a place to select.
    if (!DesktopServices::isFlatpak()) {
        if (!FS::getDesktopDir().isEmpty())
            places->addItem(tr("Desktop"), int(ShortcutTarget::Desktop));
        if (!FS::getApplicationsDir().isEmpty())
            places->addItem(tr("Applications"), int(ShortcutTarget::Applications));
    }
    places->addItem(tr("Other..."), int(ShortcutTarget::Other));
}

void CreateShortcutDialog::setUpAccounts()
{
    const AccountList* accounts = AppServices::instance()->accounts();
    // Without an account the box can't be checked, so createShortcut adds no "--profile" with an
    // empty name.
    m_ui->overrideAccountCheckbox->setEnabled(accounts->count() > 0);
    for (int row = 0; row < accounts->count(); ++row) {
        const MinecraftAccount::Ptr account = accounts->at(row);
        const QString name = account->accountData()->profileName();
        // The item data is the plain name, which createShortcut passes on. An account in use may
        // be shown as "Player (in use)", but its data is still "Player".
        m_ui->accountSelectionBox->addItem(account->icon(), account->isInUse() ? tr("%1 (in use)").arg(name) : name,
                                           name);
        // The row is also the index in the box, because each account adds exactly one item, in the
        // same order.
        if (account == accounts->defaultAccount())
            m_ui->accountSelectionBox->setCurrentIndex(row);
    }
}

void CreateShortcutDialog::setUpWorlds(MinecraftInstance& game)
{
    WorldList* worlds = game.worldList();
    worlds->update();
    for (int row = 0; row < worlds->rowCount(); ++row) {
        // The model hands out an untyped pointer, so this cast relies on the role giving a World.
        // The texts are copied into the box, and the pointer is not kept after this step.
        const auto& world = *static_cast<World*>(worlds->index(row).data(WorldList::WorldPointerRole).value<void*>());
        // All three texts go into one `arg` call, so a world whose name contains "%2" is shown
        // correctly. simplified keeps a name with line breaks on one line.
        m_ui->worldSelectionBox->addItem(tr("%1 [%2] - Last Played: %3")
                                             .arg(world.name().simplified(), world.gameType().toTranslatedString(),
                                                  world.lastPlayed().toString(Qt::ISODate)),
                                         world.folderName());
        // Keeps the name as it is, for the default name of the shortcut. The text of the item also
        // has the game type and the date in it.
        m_ui->worldSelectionBox->setItemData(row, world.name(), worldNameRole);
    }
    QAbstractItemView* list = m_ui->worldSelectionBox->view(); // the popup can be wider than the box
    list->setMinimumWidth(list->sizeHintForColumn(0));
    // The game's traits are only known after its components are resolved.
    connect(game.getPackProfile(), &PackProfile::resolved, this, &CreateShortcutDialog::updateVisibleTargets);
}

/// Offers a choice between world and server, or the server alone if no world can be joined.
void CreateShortcutDialog::updateVisibleTargets()
{
    // `m_instance` becomes null if the instance is deleted while the dialog is open, and this slot
    // can run at any time after that.
    const bool canJoinWorlds = m_instance && m_ui->worldSelectionBox->count() > 0 &&
                               m_instance->traits().contains("feature:is_quick_play_singleplayer");
    for (QWidget* widget : QWidgetList{m_ui->worldTarget, m_ui->worldSelectionBox, m_ui->serverTarget})
        widget->setVisible(canJoinWorlds);
    m_ui->serverLabel->setVisible(!canJoinWorlds);
    // The world button is hidden now, so if it stayed checked, the player could not see or change
    // the target. The choice is not switched back if worlds can be joined later.
    if (!canJoinWorlds)
        m_ui->serverTarget->setChecked(true);
}

void CreateShortcutDialog::connectControls()
{
    using Self = CreateShortcutDialog;
    connect(m_ui->iconButton, &QToolButton::clicked, this, &Self::on_iconButton_clicked);
    connect(m_ui->overrideAccountCheckbox, &QCheckBox::toggled, this, &Self::on_overrideAccountCheckbox_stateChanged);
    connect(m_ui->targetCheckbox, &QCheckBox::toggled, this, &Self::on_targetCheckbox_stateChanged);
    connect(m_ui->worldTarget, &QRadioButton::toggled, this, &Self::on_worldTarget_toggled);
    connect(m_ui->serverTarget, &QRadioButton::toggled, this, &Self::on_serverTarget_toggled);
    connect(m_ui->worldSelectionBox, &QComboBox::currentIndexChanged, this, &Self::stateChanged);
    connect(m_ui->serverAddressBox, &QLineEdit::textChanged, this, &Self::stateChanged);
}

void CreateShortcutDialog::on_iconButton_clicked()
{
    IconPickerDialog dialog(this);
    if (dialog.execWithSelection(m_iconKey) == QDialog::Accepted)
        selectIcon(dialog.selectedIconKey);
}

void CreateShortcutDialog::on_overrideAccountCheckbox_stateChanged(bool checked)
{
    m_ui->accountOptionsGroup->setEnabled(checked);
}

void CreateShortcutDialog::on_targetCheckbox_stateChanged(bool checked)
{
    m_ui->targetOptionsGroup->setEnabled(checked);
    // These calls fit each input to its radio button. They also run stateChanged, which is needed
    // here because this check box decides whether a target is required at all.
    on_worldTarget_toggled(m_ui->worldTarget->isChecked());
    on_serverTarget_toggled(m_ui->serverTarget->isChecked());
}

void CreateShortcutDialog::on_worldTarget_toggled(bool checked)
{
    m_ui->worldSelectionBox->setEnabled(checked);
    // Switching between the radio buttons toggles both, so stateChanged runs twice. That does no
    // harm, as it works everything out from the widgets again and the last run counts.
    stateChanged();
}

void CreateShortcutDialog::on_serverTarget_toggled(bool checked)
{
    m_ui->serverAddressBox->setEnabled(checked);
    stateChanged();
}

bool CreateShortcutDialog::joinsWorld() const
{
    // The radio button keeps its state while the check box is off, so both have to be tested.
    return m_ui->targetCheckbox->isChecked() && m_ui->worldTarget->isChecked();
}

bool CreateShortcutDialog::joinsServer() const
{
    return m_ui->targetCheckbox->isChecked() && m_ui->serverTarget->isChecked();
}

/// Enables the OK button, and sets the default name, which says what the shortcut does.
void CreateShortcutDialog::stateChanged()
{
    const QString instance = m_instance ? m_instance->name() : QString();
    const QString server = m_ui->serverAddressBox->text();
    // As a placeholder, the default never overwrites a name that the player has typed. For the
    // instance "Farm" and the server "lan" it is "Farm - Server lan".
    m_ui->instNameTextBox->setPlaceholderText(
        joinsWorld()    ? tr("%1 - %2").arg(instance, m_ui->worldSelectionBox->currentData(worldNameRole).toString())
        : joinsServer() ? tr("%1 - Server %2").arg(instance, server)
                        : instance);
    // The index is -1 when no world is selected. If the check box is on but neither radio button
    // is, there is no target and OK stays disabled.
    const bool hasTarget =
        joinsWorld() ? m_ui->worldSelectionBox->currentIndex() >= 0 : joinsServer() && !server.isEmpty();
    m_ui->buttonBox->button(QDialogButtonBox::Ok)->setEnabled(!m_ui->targetCheckbox->isChecked() || hasTarget);
}

void CreateShortcutDialog::selectIcon(const QString& key)
{
    m_iconKey = key;
    m_ui->iconButton->setIcon(AppServices::instance()->icons()->getIcon(key));
}

void CreateShortcutDialog::createShortcut()
{
    QString target = tr("instance");
    QStringList arguments;
    if (joinsWorld()) {
        target = tr("world");
        // Passes the folder and not the name, as two worlds can have the same name but not the
        // same folder.
        arguments += {"--world", m_ui->worldSelectionBox->currentData(worldFolderRole).toString()};
    } else if (joinsServer()) {
        target = tr("server");
        arguments += {"--server", m_ui->serverAddressBox->text()};
    }
    if (m_ui->overrideAccountCheckbox->isChecked())
        arguments += {"--profile", m_ui->accountSelectionBox->currentData().toString()};

    const QString name = m_ui->instNameTextBox->text();
    // setUpPlaces stored the enum as an int, so it is converted back here.
    const auto place = ShortcutTarget(m_ui->saveTargetSelectionBox->currentData().toInt());
    // Designated initialisers must follow the order in which the struct declares its members.
    const ShortcutUtils::Shortcut shortcut{.instance = m_instance,
                                           .name = name.isEmpty() ? m_ui->instNameTextBox->placeholderText() : name,
                                           .targetText = target,
                                           .parent = parentWidget(), // this dialog is closed by now
                                           .extraArguments = arguments,
                                           .iconKey = m_iconKey,
                                           .target = place};
    if (place == ShortcutTarget::Desktop)
        ShortcutUtils::createInstanceShortcutOnDesktop(shortcut);
    else if (place == ShortcutTarget::Applications)
        ShortcutUtils::createInstanceShortcutInApplications(shortcut);
    else
        ShortcutUtils::createInstanceShortcutInOther(shortcut);
}
