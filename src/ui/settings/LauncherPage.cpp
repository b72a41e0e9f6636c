// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/LauncherPage.h"
#include "ui_LauncherPage.h"

#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/ExternalUpdater.h"
#include "core/FileSystem.h"
#include "core/SettingsObject.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/FileDialogs.h"

namespace {

// Connects the widgets of the general page to the stored settings through a settings form. The
// constructor fills in the texts, registers the bindings, connects the buttons and only then loads
// the values, so that loading finds the bindings and handlers in place. Applying writes the update
// options straight to the updater, if there is one, and the rest through the form. Whether updates
// are allowed also decides whether the instances folder can be edited.
constexpr int secondsPerHour = 3600;

} // namespace

LauncherPage::LauncherPage(QWidget* parent)
    : QWidget(parent), m_ui(std::make_unique<Ui::LauncherPage>()), m_form(AppServices::instance()->settings())
{
    m_ui->setupUi(this);
    // The binding of "InstSortMode" relies on these ids: 1 is read as "LastLaunch", and 0 or no
    // checked button as "Name".
    m_ui->sortingModeGroup->setId(m_ui->sortByNameBtn, 0);
    m_ui->sortingModeGroup->setId(m_ui->sortLastLaunchedBtn, 1);
    retranslate();
    bindSettings();
    connectButtons();
    loadSettings();

    // Without an updater there is nothing to set here, and loading and applying skip these options
    // as well.
    m_ui->updateSettingsBox->setVisible(AppServices::instance()->updater());
    if (AppServices::instance()->settings()->get("Language").toString().startsWith("fr"))
        m_ui->checkLauncherUpdateButton->setText("Vérifier les mises à jour du launcher");
}

// Defined here because the header only declares the type that m_ui deletes.
LauncherPage::~LauncherPage() = default;

void LauncherPage::bindSettings()
{
    m_form.bind(m_ui->preferMenuBarCheckBox, "MenuBarInsteadOfToolBar");
    m_form.bind(m_ui->numberOfConcurrentTasksSpinBox, "NumberOfConcurrentTasks");
    m_form.bind(m_ui->numberOfConcurrentDownloadsSpinBox, "NumberOfConcurrentDownloads");
    m_form.bind(m_ui->numberOfManualRetriesSpinBox, "NumberOfManualRetries");
    m_form.bind(m_ui->timeoutSecondsSpinBox, "RequestTimeout");
    m_form.bind(m_ui->lineLimitSpinBox, "ConsoleMaxLines");
    m_form.bind(m_ui->checkStopLogging, "ConsoleOverflowStop");

    bindFolder(m_ui->instDirTextBox, "InstanceDir");
    bindFolder(m_ui->modsDirTextBox, "CentralModsDir");
    bindFolder(m_ui->iconsDirTextBox, "IconsDir");
    bindFolder(m_ui->downloadsDirTextBox, "DownloadsDir");
    bindFolder(m_ui->skinsDirTextBox, "SkinsDir");
    bindFolder(m_ui->javaDirTextBox, "JavaDir");
    m_form.bind(m_ui->downloadsDirWatchRecursiveCheckBox, "DownloadsDirWatchRecursive");
    m_form.bind(m_ui->downloadsDirMoveCheckBox, "MoveModsFromDownloadsDir");

    // A stored mode other than "LastLaunch" checks button 0, so an unknown text is shown as
    // sorting by name.
    m_form.bind(
        "InstSortMode",
        [this](const QVariant& mode) {
            m_ui->sortingModeGroup->button(mode.toString() == "LastLaunch" ? 1 : 0)->setChecked(true);
        },
        [this] { return m_ui->sortingModeGroup->checkedId() == 1 ? "LastLaunch" : "Name"; });
    m_form.bindChoice({{m_ui->askToRenameDirBtn, "AskEverytime"},
                       {m_ui->alwaysRenameDirBtn, "PhysicalDir"},
                       {m_ui->neverRenameDirBtn, "MetadataOnly"}},
                      "InstRenamingMode");

    // These settings name what is turned off, while their boxes say what is turned on, hence the
    // inverted binding.
    m_form.bindInverted(m_ui->metadataEnableBtn, "ModMetadataDisabled");
    m_form.bindInverted(m_ui->dependenciesEnableBtn, "ModDependenciesDisabled");
    m_form.bind(m_ui->showModIncompatCheckBox, "ShowModIncompat");
    m_form.bindInverted(m_ui->modpackUpdatePromptBtn, "SkipModpackUpdatePrompt");
}

// Shows the default folder as the placeholder, so that an empty field still tells which folder is
// used. Reading has three results: an invalid variant for a locked field, unset() for an empty
// one, and otherwise the text.
void LauncherPage::bindFolder(QLineEdit* field, const QString& id)
{
    field->setPlaceholderText(AppServices::instance()->settings()->getSetting(id)->defValue().toString());
    const auto read = [this, field] {
        // Looks only at the widgets up to this page, so a disabled parent of the page does not
        // make the field count as locked.
        if (!field->isEnabledTo(this))
            return QVariant();
        return field->text().isEmpty() ? SettingsForm::unset() : field->text();
    };
    m_form.bind(id, [field](const QVariant& folder) { field->setText(folder.toString()); }, read);
}

void LauncherPage::connectButtons()
{
    // The handlers are named like slots that Qt connects by itself, but the header does not
    // declare them as slots. A new one works only if it is added to this table.
    const std::pair<QAbstractButton*, void (LauncherPage::*)()> handlers[] = {
        {m_ui->instDirBrowseBtn, &LauncherPage::on_instDirBrowseBtn_clicked},
        {m_ui->modsDirBrowseBtn, &LauncherPage::on_modsDirBrowseBtn_clicked},
        {m_ui->iconsDirBrowseBtn, &LauncherPage::on_iconsDirBrowseBtn_clicked},
        {m_ui->downloadsDirBrowseBtn, &LauncherPage::on_downloadsDirBrowseBtn_clicked},
        {m_ui->javaDirBrowseBtn, &LauncherPage::on_javaDirBrowseBtn_clicked},
        {m_ui->skinsDirBrowseBtn, &LauncherPage::on_skinsDirBrowseBtn_clicked},
    };
    for (const auto& [button, handler] : handlers)
        connect(button, &QAbstractButton::clicked, this, handler);
    // Connected before loadSettings(), so that the label also follows a change of the box made by
    // loading.
    connect(m_ui->metadataEnableBtn, &QAbstractButton::toggled, m_ui->metadataWarningLabel, &QWidget::setHidden);

    const AppServices* services = AppServices::instance();
    connect(m_ui->checkLauncherUpdateButton, &QAbstractButton::clicked, services, &AppServices::triggerUpdateCheck);
    connect(services, &AppServices::updateAllowedChanged, this, &LauncherPage::updateAllowedChanged);
}

void LauncherPage::loadSettings()
{
    if (const ExternalUpdater* updater = AppServices::instance()->updater()) {
        m_ui->autoUpdateCheckBox->setChecked(updater->getAutomaticallyChecksForUpdates());
        // The updater counts in seconds and the box in whole hours: 7200 becomes 2, and 5400
        // becomes 1, as the fraction is dropped.
        m_ui->updateIntervalSpinBox->setValue(int(updater->getUpdateCheckInterval() / secondsPerHour));
    }
    m_form.load();
}

void LauncherPage::applySettings()
{
    if (ExternalUpdater* updater = AppServices::instance()->updater()) {
        updater->setAutomaticallyChecksForUpdates(m_ui->autoUpdateCheckBox->isChecked());
        updater->setUpdateCheckInterval(m_ui->updateIntervalSpinBox->value() * secondsPerHour);
    }
    m_form.apply();
}

bool LauncherPage::apply()
{
    applySettings();
    return true;
}

void LauncherPage::retranslate()
{
    m_ui->retranslateUi(this);
    // The line above puts back the text with its placeholder, so the name has to be filled in
    // again after each translation.
    m_ui->labelJavaDir->setToolTip(m_ui->labelJavaDir->toolTip().arg(BuildConfig.displayName));
    updateAllowedChanged(AppServices::instance()->updatesAreAllowed());
}

void LauncherPage::updateAllowedChanged(bool isAllowed)
{
    m_ui->checkLauncherUpdateButton->setEnabled(isAllowed);
    for (QWidget* control : std::initializer_list<QWidget*>{m_ui->instDirTextBox, m_ui->instDirBrowseBtn}) {
        control->setEnabled(isAllowed);
        control->setToolTip(isAllowed ? QString() : tr("This folder can be changed when no game is running."));
    }
    // Puts the stored folder back, so that a path typed but not yet applied does not stay in the
    // locked field.
    if (!isAllowed)
        m_ui->instDirTextBox->setText(AppServices::instance()->settings()->get("InstanceDir").toString());
}

/// Returns an empty text when no folder was chosen, or when the page was deleted meanwhile.
QString LauncherPage::askForFolder(const QLineEdit* field, const QString& caption)
{
    const QString folder = FileDialogs::chooseFolder(
        {.parent = this, .purpose = field->objectName(), .caption = caption, .chosen = field->text()});
    // A path that does not exist counts as no choice, so callers need to test only for an empty
    // text.
    return folder.isEmpty() || !QDir(folder).exists() ? QString() : FS::NormalizePath(folder);
}

void LauncherPage::browse(QLineEdit* field, const QString& caption)
{
    const QString folder = askForFolder(field, caption);
    // An empty text can also mean that the page is gone, and the field with it, so the field is
    // touched only after this check.
    if (!folder.isEmpty())
        field->setText(folder);
}

void LauncherPage::on_instDirBrowseBtn_clicked()
{
    const QString folder = askForFolder(m_ui->instDirTextBox, tr("Instance Folder"));
    if (folder.isEmpty())
        return;
    if (FS::checkProblemticPathJava(QDir(folder))) {
        QMessageBox* box = CustomMessageBox::plain(
            this, {},
            tr("You're trying to specify an instance folder which's path contains at least one '!'. Java is known to "
               "cause problems if that is the case, your instances (probably) won't start!"),
            QMessageBox::Warning, QMessageBox::Yes | QMessageBox::No, QMessageBox::No);
        box->setInformativeText(tr("Do you really want to use this path? Selecting \"No\" will close this and not "
                                   "alter your instance path."));
        if (box->exec() != QMessageBox::Yes)
            return;
    }
    // A game may have started while the dialogs were open. The field then shows the stored folder
    // again and must keep it.
    if (m_ui->instDirTextBox->isEnabled()) // disabled while a game is running
        m_ui->instDirTextBox->setText(folder);
}

// Like the handlers below, this only fills in the field. The setting changes when the page is
// applied.
void LauncherPage::on_modsDirBrowseBtn_clicked()
{
    browse(m_ui->modsDirTextBox, tr("Mods Folder"));
}

void LauncherPage::on_iconsDirBrowseBtn_clicked()
{
    browse(m_ui->iconsDirTextBox, tr("Icons Folder"));
}

void LauncherPage::on_downloadsDirBrowseBtn_clicked()
{
    browse(m_ui->downloadsDirTextBox, tr("Downloads Folder"));
}

void LauncherPage::on_javaDirBrowseBtn_clicked()
{
    browse(m_ui->javaDirTextBox, tr("Java Folder"));
}

void LauncherPage::on_skinsDirBrowseBtn_clicked()
{
    browse(m_ui->skinsDirTextBox, tr("Skins Folder"));
}
