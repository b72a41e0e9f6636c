// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/MinecraftSettingsWidget.h"
#include "ui_MinecraftSettingsWidget.h"

#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/Json.h"
#include "core/SettingsObject.h"
#include "game/MinecraftInstance.h"
#include "ui/common/LauncherWindows.h"
#include "ui/settings/JavaSettingsWidget.h"

// Shows and saves the game settings of one instance or, without an instance, those of the
// launcher. Simple controls are bound to a settings form, while commands and environment variables
// are saved beside it by comparing their texts with those shown before. The constructor first adds
// or hides controls for its case, then translates, connects and binds them, and loads last, so
// that loading also sets off the connected handlers. Saving applies the form, then the texts, then
// what belongs to the instance alone.
MinecraftSettingsWidget::MinecraftSettingsWidget(MinecraftInstance* instance, QWidget* parent)
    : QWidget(parent)
    , m_instance(instance)
    , m_settings(instance ? instance->settings() : AppServices::instance()->settings())
    , m_ui(std::make_unique<Ui::MinecraftSettingsWidget>())
    , m_form(m_settings)
{
    m_ui->setupUi(this);
    // The box reports only changes, so if it stays unchecked during loading, nothing else would
    // hide the warning.
    m_ui->maximizedWarning->hide();
    if (instance)
        setUpForInstance();
    else
        setUpForLauncher();
    // Has to follow the set-up above: with an instance, it uses the Java widget that
    // setUpForInstance() creates.
    retranslateUi();
    connectControls();
    bindControls();
    loadSettings();
}

MinecraftSettingsWidget::~MinecraftSettingsWidget() = default;

void MinecraftSettingsWidget::setUpForInstance()
{
    m_javaSettings = new JavaSettingsWidget(m_instance, this);
    m_ui->javaScrollArea->setWidget(m_javaSettings);

    // These two belong to the launcher alone, and bindControls() leaves them unbound for an
    // instance.
    m_ui->showGlobalGameTime->hide();
    m_ui->showGameTimeWithoutDays->hide();
    connect(m_ui->openGlobalSettingsButton, &QAbstractButton::clicked, this,
            &MinecraftSettingsWidget::openGlobalSettings);
    connectInstanceOnlyControls();
}

/// Leaves out Java, which has a page of its own in the launcher's settings.
void MinecraftSettingsWidget::setUpForLauncher()
{
    m_ui->settingsTabs->removeTab(m_ui->settingsTabs->indexOf(m_ui->javaPage));
    for (QWidget* widget : QWidgetList{m_ui->openGlobalSettingsButton, m_ui->globalDataPacksGroupBox,
                                       m_ui->instanceAccountGroupBox, m_ui->serverJoinGroupBox, m_ui->loaderGroup})
        widget->hide();
}

void MinecraftSettingsWidget::retranslateUi()
{
    m_ui->retranslateUi(this);
    m_ui->customCommands->retranslate();
    m_ui->environmentVariables->retranslate();
    m_ui->loaders->retranslate("MinecraftSettingsWidget");
    m_ui->lineEditGLFWPath->setPlaceholderText(tr("Path to %1 library file").arg(BuildConfig.glfwLibraryName));
    m_ui->lineEditOpenALPath->setPlaceholderText(tr("Path to %1 library file").arg(BuildConfig.openALLibraryName));
    if (!m_instance)
        return;
    m_javaSettings->retranslate();
    // The generated retranslateUi() has just set the general wording, so the texts for an instance
    // must come after it.
    m_ui->showGameTime->setText(tr("Show time &playing this instance"));
    m_ui->recordGameTime->setText(tr("&Record time playing this instance"));
    m_ui->maximizedWarning->setText(
        tr("<html><head/><body><p><span style=\" font-weight:600; color:#f5c211;\">Warning</span><span style=\" "
           "color:#f5c211;\">: The maximized option is not fully supported on this Minecraft "
           "version.</span></p></body></html>"));
}

void MinecraftSettingsWidget::connectControls()
{
    connect(m_ui->maximizedCheckBox, &QCheckBox::toggled, this, &MinecraftSettingsWidget::updateMaximizedWarning);
    connect(m_ui->useNativeGLFWCheck, &QCheckBox::toggled, m_ui->lineEditGLFWPath, &QWidget::setEnabled);
    connect(m_ui->useNativeOpenALCheck, &QCheckBox::toggled, m_ui->lineEditOpenALPath, &QWidget::setEnabled);
}

void MinecraftSettingsWidget::bindControls()
{
    // One box stands for two override settings here. The bindings follow the startGroup() call of
    // the box they belong to, so a new one has to go into the right block.
    m_form.startGroup(m_ui->windowSizeGroupBox, {"OverrideWindow", "OverrideMiscellaneous"});
    m_form.bind(m_ui->maximizedCheckBox, "LaunchMaximized");
    m_form.bind(m_ui->windowWidthSpinBox, "MinecraftWinWidth");
    m_form.bind(m_ui->windowHeightSpinBox, "MinecraftWinHeight");
    m_form.bind(m_ui->closeAfterLaunchCheck, "CloseAfterLaunch");
    m_form.bind(m_ui->quitAfterGameStopCheck, "QuitAfterGameStop");

    m_form.startGroup(m_ui->consoleSettingsBox, {"OverrideConsole"});
    m_form.bind(m_ui->showConsoleCheck, "ShowConsole");
    m_form.bind(m_ui->showConsoleErrorCheck, "ShowConsoleOnError");
    m_form.bind(m_ui->autoCloseConsoleCheck, "AutoCloseConsole");

    m_form.startGroup(m_ui->gameTimeGroupBox, {"OverrideGameTime"});
    m_form.bind(m_ui->showGameTime, "ShowGameTime");
    m_form.bind(m_ui->recordGameTime, "RecordGameTime");
    if (!m_instance) {
        m_form.bind(m_ui->showGlobalGameTime, "ShowGlobalGameTime");
        m_form.bind(m_ui->showGameTimeWithoutDays, "ShowGameTimeWithoutDays");
    }

    m_form.startGroup(m_ui->legacySettingsGroupBox, {"OverrideLegacySettings"});
    m_form.bind(m_ui->onlineFixes, "OnlineFixes");

    // Trims the path both when it is shown and when it is read, so that spaces copied along with
    // it are not stored: " /opt/a.so " is read as "/opt/a.so".
    const auto bindPath = [this](QLineEdit* edit, const QString& id) {
        m_form.bind(
            id, [edit](const QVariant& path) { edit->setText(path.toString().trimmed()); },
            [edit] { return edit->text().trimmed(); });
    };
    m_form.startGroup(m_ui->nativeWorkaroundsGroupBox, {"OverrideNativeWorkarounds"});
    m_form.bind(m_ui->useNativeGLFWCheck, "UseNativeGLFW");
    bindPath(m_ui->lineEditGLFWPath, "CustomGLFWPath");
    m_form.bind(m_ui->useNativeOpenALCheck, "UseNativeOpenAL");
    bindPath(m_ui->lineEditOpenALPath, "CustomOpenALPath");

    if (m_instance) {
        const auto showAccount = [this](const QVariant& id) {
            // Set before the menu is rebuilt, as updateAccountsMenu() selects the entry by this
            // id.
            m_accountId = id.toString();
            updateAccountsMenu();
        };
        m_form.startGroup(m_ui->instanceAccountGroupBox, {"UseAccountForInstance"});
        m_form.bind("InstanceAccountId", showAccount, [this] { return m_ui->instanceAccountSelector->currentData(); });
    }
}

void MinecraftSettingsWidget::loadSettings()
{
    m_form.load();
    loadCommands();
    loadEnvironment();
    if (m_instance) {
        m_javaSettings->loadSettings();
        loadInstanceOnlySettings();
    }
}

void MinecraftSettingsWidget::saveSettings()
{
    m_form.apply();
    saveTexts("OverrideCommands", m_ui->customCommands->checked(), commands());
    saveTexts("OverrideEnv", m_ui->environmentVariables->override(), environment());
    if (!m_instance)
        return;
    saveJoinTarget();
    if (m_ui->dataPacksPathEdit->isModified()) // the window closes while the player is still typing
        saveDataPacksPath();
    m_javaSettings->saveSettings();
}

void MinecraftSettingsWidget::loadCommands()
{
    const auto text = [this](const QString& id) { return m_settings->get(id).toString(); };
    m_ui->customCommands->initialize(m_instance, !m_instance || m_settings->get("OverrideCommands").toBool(),
                                     text("PreLaunchCommand"), text("WrapperCommand"), text("PostExitCommand"));
    // Read back from the widget instead of the settings, so that a text which the widget itself
    // presents differently does not count as changed by the player.
    m_shownTexts.insert(commands());
}

MinecraftSettingsWidget::Texts MinecraftSettingsWidget::commands() const
{
    return {{"PreLaunchCommand", m_ui->customCommands->prelaunchCommand()},
            {"WrapperCommand", m_ui->customCommands->wrapperCommand()},
            {"PostExitCommand", m_ui->customCommands->postexitCommand()}};
}

void MinecraftSettingsWidget::loadEnvironment()
{
    m_ui->environmentVariables->initialize(m_instance, !m_instance || m_settings->get("OverrideEnv").toBool(),
                                           Json::toMap(m_settings->get("Env").toString()));
    m_shownTexts.insert(environment());
}

MinecraftSettingsWidget::Texts MinecraftSettingsWidget::environment() const
{
    return {{"Env", Json::fromMap(m_ui->environmentVariables->value())}};
}

/// Like `SettingsForm`: texts that the player did not change keep following the launcher's settings.
void MinecraftSettingsWidget::saveTexts(const QString& gate, bool isOn, const Texts& texts)
{
    // Read before the gate is written below, since afterwards the old state is lost. The launcher
    // has no gate and counts as having been on.
    const bool wasOn = !m_instance || m_settings->get(gate).toBool();
    if (m_instance)
        m_settings->set(gate, isOn);
    for (const auto& [id, text] : texts.asKeyValueRange()) {
        // Drops the instance's own value when the group is off, and also when it has just been
        // turned on, so that only texts changed by the player are stored below.
        if (!isOn || !wasOn)
            m_settings->reset(id);
        // The exchange remembers the new text and returns the one shown before. If "a" was shown
        // and the player entered "b", the first save stores "b". A second save compares "b" with
        // "b" and writes nothing. While the group is off, the remembered text stays as it was.
        if (isOn && text != std::exchange(m_shownTexts[id], text))
            m_settings->set(id, text);
    }
}

void MinecraftSettingsWidget::updateMaximizedWarning()
{
    // A legacy instance gets no warning. The launcher's settings belong to no version, so there
    // the checked box alone decides.
    m_ui->maximizedWarning->setVisible(m_ui->maximizedCheckBox->isChecked() && !(m_instance && m_instance->isLegacy()));
}

/// This page may be deleted meanwhile, if the player chooses another instances folder.
void MinecraftSettingsWidget::openGlobalSettings()
{
    const bool isJava = m_ui->settingsTabs->currentWidget() == m_ui->javaPage;
    // Must stay the last statement, as no member may be used once the page could be gone.
    LauncherWindows::instance()->ShowGlobalSettings(this, isJava ? "java-settings" : "minecraft-settings");
}
