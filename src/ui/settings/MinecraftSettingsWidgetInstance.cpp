// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/MinecraftSettingsWidget.h"
#include "ui_MinecraftSettingsWidget.h"

#include "accounts/AccountList.h"
#include "core/AppServices.h"
#include "core/FileSystem.h"
#include "core/Json.h"
#include "core/SettingsObject.h"
#include "game/MinecraftInstance.h"
#include "game/PackProfile.h"
#include "resources/WorldScan.h"
#include "ui/common/FileDialogs.h"

#include <QAbstractItemView>

// Handles the settings that only an instance has: its account, the server or world to join, the
// folder for global data packs and the mod loaders for downloads. Changes to data packs and
// loaders are stored at once, while the join target waits for saveJoinTarget() and the account for
// the settings form. Once the components are resolved, the join controls, the loaders and the
// maximized warning are brought up to date, and a join target that the player is editing is kept.
void MinecraftSettingsWidget::connectInstanceOnlyControls()
{
    using Self = MinecraftSettingsWidget;
    connect(m_instance->getPackProfile(), &PackProfile::resolved, this, &Self::onComponentsResolved);

    if (const AccountList* accounts = AppServices::instance()->accounts())
        connect(accounts, &AccountList::listChanged, this, &Self::updateAccountsMenu);
    // This signal comes only from the player's choice, so clearing and refilling the menu in
    // updateAccountsMenu() does not overwrite the remembered id.
    connect(m_ui->instanceAccountSelector, &QComboBox::activated, this,
            [this] { m_accountId = m_ui->instanceAccountSelector->currentData().toString(); });

    // Set off only by signals of user input (clicked, textEdited, activated). Filling the controls
    // from code does not emit them and so does not count as an edit.
    const auto markJoinTargetEdited = [this] { m_isJoinTargetEdited = true; };
    connect(m_ui->serverJoinAddressButton, &QRadioButton::toggled, m_ui->serverJoinAddress, &QWidget::setEnabled);
    connect(m_ui->worldJoinButton, &QRadioButton::toggled, m_ui->worldsCb, &QWidget::setEnabled);
    connect(m_ui->serverJoinAddressButton, &QRadioButton::clicked, this, markJoinTargetEdited);
    connect(m_ui->worldJoinButton, &QRadioButton::clicked, this, markJoinTargetEdited);
    connect(m_ui->serverJoinAddress, &QLineEdit::textEdited, this, markJoinTargetEdited);
    connect(m_ui->worldsCb, &QComboBox::activated, this, markJoinTargetEdited);

    // Also emitted when code changes the check mark, which is why loadDataPacksPath() blocks the
    // signals of this group.
    connect(m_ui->globalDataPacksGroupBox, &QGroupBox::toggled, this, [this](bool isOn) {
        m_settings->set("GlobalDataPacksEnabled", isOn);
        if (!isOn)
            m_settings->reset("GlobalDataPacksPath");
    });
    connect(m_ui->dataPacksPathEdit, &QLineEdit::editingFinished, this, &Self::saveDataPacksPath);
    connect(m_ui->dataPacksPathBrowse, &QPushButton::clicked, this, &Self::selectDataPacksFolder);

    connect(m_ui->loaderGroup, &QGroupBox::toggled, this, [this](bool isOn) {
        m_settings->set("OverrideModDownloadLoaders", isOn);
        // Stores the loaders shown at this moment, so that the choice is complete even if the
        // player changes none of them.
        if (isOn)
            saveSelectedLoaders();
        else
            m_settings->reset("ModDownloadLoaders");
    });
    connect(m_ui->loaders, &ModLoaderBoxes::changed, this, &Self::saveSelectedLoaders);
}

void MinecraftSettingsWidget::loadInstanceOnlySettings()
{
    // The group is checked while its controls are filled, as an unchecked group disables them.
    m_ui->serverJoinGroupBox->setChecked(true);
    loadJoinTarget();
    m_ui->serverJoinGroupBox->setChecked(m_settings->get("JoinServerOnLaunch").toBool());
    loadSelectedLoaders();
    loadDataPacksPath();
}

/// Shows what depends on the game's version and loaders, which are known only now.
void MinecraftSettingsWidget::onComponentsResolved()
{
    refreshJoinControls();
    loadSelectedLoaders();
    updateMaximizedWarning();
}

void MinecraftSettingsWidget::updateAccountsMenu()
{
    QComboBox* menu = m_ui->instanceAccountSelector;
    menu->clear();
    const AccountList* accounts = AppServices::instance()->accounts();
    for (int row = 0; accounts && row < accounts->count(); ++row) {
        const MinecraftAccount::Ptr account = accounts->at(row);
        menu->addItem(account->icon(), account->accountData()->profileName(), account->accountData()->profileId());
    }
    // If the account is not in the list, m_accountId still keeps its id, so a later change of the
    // list can select it again.
    if (const int row = menu->findData(m_accountId); row >= 0)
        menu->setCurrentIndex(row);
}

bool MinecraftSettingsWidget::isQuickPlaySupported() const
{
    return m_instance->traits().contains("feature:is_quick_play_singleplayer");
}

/// Returns no value until the version of the game is loaded.
std::optional<bool> MinecraftSettingsWidget::canJoinWorlds() const
{
    const ComponentPtr game = m_instance->getPackProfile()->getComponent("net.minecraft");
    // A missing or unloaded component says nothing about the game's abilities, so the answer is
    // "unknown" and not "no".
    if (!game || !game->isLoaded() || m_instance->traits().contains("version-incomplete"))
        return std::nullopt;
    return isQuickPlaySupported();
}

/// Updates the choice of a server or world to join, but keeps what the player has begun to change.
void MinecraftSettingsWidget::refreshJoinControls()
{
    const bool isOn = m_ui->serverJoinGroupBox->isChecked();
    m_ui->serverJoinGroupBox->setChecked(true);
    // After an edit only the list of worlds is read again, with the current one passed on to stay
    // selected. Otherwise everything is loaded anew from the settings.
    if (m_isJoinTargetEdited) {
        listWorlds(m_ui->worldsCb->currentText());
        updateWorldJoinVisibility();
    } else {
        loadJoinTarget();
    }
    m_ui->serverJoinGroupBox->setChecked(isOn);
}

void MinecraftSettingsWidget::loadJoinTarget()
{
    const QString address = m_settings->get("JoinServerOnLaunchAddress").toString();
    const QString world = m_settings->get("JoinWorldOnLaunch").toString();
    m_isJoinTargetEdited = false;
    m_ui->serverJoinAddress->setText(address);
    // Filled before a button is chosen below. The world is chosen only if no address is stored, so
    // the server wins when both are set, and also when neither is.
    listWorlds(world);
    (address.isEmpty() && !world.isEmpty() ? m_ui->worldJoinButton : m_ui->serverJoinAddressButton)->setChecked(true);
    // Comes last because it may move the choice back to the server if worlds cannot be joined.
    updateWorldJoinVisibility();
}

void MinecraftSettingsWidget::listWorlds(const QString& chosen)
{
    m_ui->worldsCb->clear();
    m_ui->worldsCb->addItems(findWorldFolderNames(m_instance->worldDir()));
    m_ui->worldsCb->setCurrentText(chosen);
    QAbstractItemView* list = m_ui->worldsCb->view(); // the drop-down list may be wider than the box
    list->setMinimumWidth(list->sizeHintForColumn(0));
}

/// Hides the choice between server and world when the game cannot join worlds.
void MinecraftSettingsWidget::updateWorldJoinVisibility()
{
    const std::optional<bool> known = canJoinWorlds();
    const bool canJoin = known.value_or(false);
    // An unknown answer hides the worlds just like "no", but saveJoinTarget() has to tell the two
    // apart.
    m_isWorldSupportUnknown = !known;
    m_ui->worldJoinButton->setVisible(canJoin);
    m_ui->worldsCb->setVisible(canJoin);
    if (!canJoin)
        m_ui->serverJoinAddressButton->setChecked(true);
    m_ui->serverJoinAddressButton->setStyleSheet(
        canJoin ? "" : "QRadioButton::indicator { width: 0px; height: 0px; image: none; }");
    // Set directly, because the toggled signals come only when a button changes its state.
    m_ui->serverJoinAddress->setEnabled(m_ui->serverJoinAddressButton->isChecked());
    m_ui->worldsCb->setEnabled(m_ui->worldJoinButton->isChecked());
}

void MinecraftSettingsWidget::saveJoinTarget()
{
    const bool isOn = m_ui->serverJoinGroupBox->isChecked();
    const QString address = m_ui->serverJoinAddress->text().trimmed(); // a copied one may have spaces around it
    m_settings->set("JoinServerOnLaunch", isOn);
    if (isOn && m_ui->worldJoinButton->isChecked()) {
        m_settings->set("JoinWorldOnLaunch", m_ui->worldsCb->currentText());
        // loadJoinTarget() prefers an address, so one left here would hide the world that was just
        // stored.
        m_settings->reset("JoinServerOnLaunchAddress");
        return;
    }
    if (isOn)
        m_settings->set("JoinServerOnLaunchAddress", address);
    else
        m_settings->reset("JoinServerOnLaunchAddress");
    // Keeps the stored world if it could not be shown yet. With "Survival" stored and the version
    // not loaded, the server button is checked and its address is empty. Saving then must not
    // erase "Survival". Once the support is known, or if an address is given or joining is off,
    // the world is dropped.
    if (!isOn || !address.isEmpty() || !m_isWorldSupportUnknown)
        m_settings->reset("JoinWorldOnLaunch");
}

/// Shows the loaders of the instance if the player has not chosen others for downloads.
void MinecraftSettingsWidget::loadSelectedLoaders()
{
    const QSignalBlocker blocker(m_ui->loaderGroup);
    m_ui->loaderGroup->setChecked(m_settings->get("OverrideModDownloadLoaders").toBool());
    m_ui->loaders->choose(m_instance->modDownloadLoaders());
}

void MinecraftSettingsWidget::saveSelectedLoaders()
{
    m_settings->set("ModDownloadLoaders", Json::fromStringList(modLoaderNames(m_ui->loaders->chosen())));
}

void MinecraftSettingsWidget::loadDataPacksPath()
{
    // Without this, unchecking the group here would run the toggled handler, which resets the path
    // before it is read below.
    const QSignalBlocker blocker(m_ui->globalDataPacksGroupBox);
    m_ui->globalDataPacksGroupBox->setChecked(m_settings->get("GlobalDataPacksEnabled").toBool());
    m_ui->dataPacksPathEdit->setText(m_settings->get("GlobalDataPacksPath").toString().trimmed());
}

void MinecraftSettingsWidget::saveDataPacksPath()
{
    // Tells saveSettings() that this text is already stored, so that it is not written a second
    // time.
    m_ui->dataPacksPathEdit->setModified(false);
    m_settings->set("GlobalDataPacksPath", m_ui->dataPacksPathEdit->text().trimmed());
}

/// Stores a folder inside the instance as a relative path, so that the instance can be moved.
void MinecraftSettingsWidget::selectDataPacksFolder()
{
    QString folder = FileDialogs::chooseFolder({.parent = this,
                                                .purpose = "DataPacks of " + m_instance->id(),
                                                .caption = tr("Select Global Data Packs Folder"),
                                                .folder = m_instance->gameRoot()});
    if (folder.isEmpty())
        return;
    // The test uses the instance's root, but the path is relative to the game's root. If these are
    // /i/a and /i/a/game, then /i/a/packs becomes "../packs", while /data/packs stays absolute.
    if (FS::isInside(QDir(m_instance->instanceRoot()).absolutePath(), folder))
        folder = QDir(m_instance->gameRoot()).relativeFilePath(folder);
    m_ui->dataPacksPathEdit->setText(folder);
    // Called directly, as setText() does not emit editingFinished.
    saveDataPacksPath();
}
