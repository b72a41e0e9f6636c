// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/JavaSettingsWidget.h"
#include "ui_JavaSettingsWidget.h"

#include "core/AppServices.h"
#include "core/FileSystem.h"
#include "core/HardwareInfo.h"
#include "core/SettingsObject.h"
#include "instances/BaseInstance.h"
#include "java/JavaInstall.h"
#include "java/JavaInstallList.h"
#include "java/JavaUtils.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/FileDialogs.h"
#include "ui/common/VersionSelectDialog.h"
#include "ui/settings/InstallJavaDialog.h"
#include "ui/settings/JavaCommon.h"

namespace {

/// Joins the lines, as a launch reads the arguments as one command line.
QString inOneLine(QString arguments)
{
    // Works on a copy, so the caller's text keeps its lines: "-Da=1" and "-Db=2" on two lines
    // become "-Da=1 -Db=2".
    return arguments.replace('\n', ' ');
}

} // namespace

// Edits the settings of the instance or, if that is null, those of the launcher. The order of the
// calls matters: the form can load only what was bound, and the handlers are connected before
// loading so that they see the loaded values. The last call is needed because a spin box sends no
// signal when the loaded value equals the one it already has.
JavaSettingsWidget::JavaSettingsWidget(BaseInstance* instance, QWidget* parent)
    : QWidget(parent)
    , m_instance(instance)
    , m_ui(std::make_unique<Ui::JavaSettingsWidget>())
    , m_form(instance ? instance->settings() : AppServices::instance()->settings())
{
    m_ui->setupUi(this);
    for (QWidget* widget : std::initializer_list<QWidget*>{m_ui->skipWizardCheckBox, m_ui->autodetectJavaCheckBox,
                                                           m_ui->autodownloadJavaCheckBox})
        widget->setVisible(!instance);
    // The launcher's page has its own download button next to the list of managed runtimes, so
    // this one is for instances.
    m_ui->javaDownloadBtn->setVisible(instance);
    bindSettings();
    connectControls();
    loadSettings();
    updateThresholds();
}

JavaSettingsWidget::~JavaSettingsWidget() = default;

// Each startGroup call comes before the controls of its group box, together with the setting that
// says whether an instance overrides that group. A new control therefore has to be bound below the
// right startGroup.
void JavaSettingsWidget::bindSettings()
{
    m_form.startGroup(m_ui->javaInstallationGroupBox, {"OverrideJavaLocation"});
    m_form.bind(m_ui->javaPathTextBox, "JavaPath");
    m_form.bind(m_ui->skipCompatibilityCheckBox, "IgnoreJavaCompatibility");
    // These boxes are hidden for an instance. Leaving them unbound keeps its form from writing
    // launcher settings into the instance.
    if (!m_instance) {
        m_form.bind(m_ui->skipWizardCheckBox, "IgnoreJavaWizard");
        m_form.bind(m_ui->autodetectJavaCheckBox, "AutomaticJavaSwitch");
        m_form.bind(m_ui->autodownloadJavaCheckBox, "AutomaticJavaDownload");
    }

    m_form.startGroup(m_ui->memoryGroupBox, {"OverrideMemory"});
    m_form.bind(m_ui->minMemSpinBox, "MinMemAlloc");
    m_form.bind(m_ui->maxMemSpinBox, "MaxMemAlloc");
    m_form.bind(m_ui->permGenSpinBox, "PermGen");
    m_form.bind(m_ui->lowMemWarningCheckBox, "LowMemWarning");

    m_form.startGroup(m_ui->javaArgumentsGroupBox, {"OverrideJavaArgs"});
    QPlainTextEdit* const arguments = m_ui->jvmArgsTextBox;
    const auto show = [arguments](const QVariant& value) {
        if (arguments->toPlainText() != value.toString()) // otherwise the text cursor would move
            arguments->setPlainText(value.toString());
    };
    // Stores the joined text, so arguments that were typed on several lines appear on one line
    // after the next load.
    m_form.bind("JvmArgs", show, [arguments] { return inOneLine(arguments->toPlainText()); });
}

void JavaSettingsWidget::connectControls()
{
    JavaCommon::bindDownloadToDetection(m_ui->autodetectJavaCheckBox, m_ui->autodownloadJavaCheckBox);
    connect(m_ui->javaTestBtn, &QPushButton::clicked, this, &JavaSettingsWidget::onJavaTest);
    connect(m_ui->javaDetectBtn, &QPushButton::clicked, this, &JavaSettingsWidget::onJavaAutodetect);
    connect(m_ui->javaBrowseBtn, &QPushButton::clicked, this, &JavaSettingsWidget::onJavaBrowse);
    // Either limit can change the result of the comparison, so both update the same notice.
    for (const QSpinBox* limit : {m_ui->minMemSpinBox, m_ui->maxMemSpinBox})
        connect(limit, &QSpinBox::valueChanged, this, &JavaSettingsWidget::updateThresholds);
    // What follows uses m_instance, which is null on the launcher's page.
    if (!m_instance)
        return;
    connect(m_ui->javaDownloadBtn, &QPushButton::clicked, this,
            [this] { Java::InstallDialog({}, m_instance, this).exec(); });
    // Marks the path as the player's choice. A path that a launch chose is replaced when the game changes.
    connect(m_ui->javaPathTextBox, &QLineEdit::textChanged, this, [this](const QString& path) {
        // Loading puts the stored path into the box, which also emits this signal. The comparison
        // keeps that from counting as a choice by the player.
        if (path != m_instance->settings()->get("JavaPath").toString())
            m_instance->settings()->set("AutomaticJava", false);
    });
}

void JavaSettingsWidget::loadSettings()
{
    m_form.load();
    // The stored limits may be in the wrong order. This corrects only the boxes; the settings
    // follow at the next save.
    orderMemoryLimits();
}

void JavaSettingsWidget::saveSettings()
{
    // Has to run before the form is applied, as it reads the stored state of the Java group. If
    // the player has just switched the group on, the stored state is still off and the flag is
    // cleared; after applying, the group would look as if it had been on before.
    if (m_instance)
        clearAutomaticJavaFlag();
    // Makes sure that the stored minimum is not above the stored maximum.
    orderMemoryLimits();
    m_form.apply();
}

/// Swaps the limits if the minimum is above the maximum.
void JavaSettingsWidget::orderMemoryLimits()
{
    // Copies both values before either box is changed, so the first setValue cannot disturb the
    // second. A minimum of 4096 and a maximum of 2048 become 2048 and 4096; limits in the right
    // order stay as they are.
    const auto [least, most] = std::minmax({m_ui->minMemSpinBox->value(), m_ui->maxMemSpinBox->value()});
    m_ui->minMemSpinBox->setValue(least);
    m_ui->maxMemSpinBox->setValue(most);
}

/// Resets the flag of an automatically chosen Java while the Java group is off, as the next choice is the player's.
void JavaSettingsWidget::clearAutomaticJavaFlag()
{
    SettingsObject* const settings = m_instance->settings();
    if (settings->get("AutomaticJava").toBool() && !settings->get("OverrideJavaLocation").toBool())
        settings->set("AutomaticJava", false);
}

void JavaSettingsWidget::retranslate()
{
    // This sets the texts from the form again, so the memory notice has to be rebuilt afterwards,
    // in the new language.
    m_ui->retranslateUi(this);
    updateThresholds();
}

void JavaSettingsWidget::onJavaTest()
{
    // While a test is running, another click does nothing.
    if (m_checker)
        return;
    // An instance whose arguments group is off is tested with the launcher's stored arguments, as
    // those apply to it. In the other cases the text box counts, including edits that were not
    // saved yet.
    const bool hasOwnArguments = !m_instance || m_ui->javaArgumentsGroupBox->isChecked();
    const QString arguments = hasOwnArguments ? inOneLine(m_ui->jvmArgsTextBox->toPlainText())
                                              : AppServices::instance()->settings()->get("JvmArgs").toString();
    m_checker = new JavaCommon::TestCheck(this, m_ui->javaPathTextBox->text(), arguments, m_ui->minMemSpinBox->value(),
                                          m_ui->maxMemSpinBox->value(), m_ui->permGenSpinBox->value());
    // The constructor takes the widget only as the place for message boxes. Setting the parent
    // here is what deletes the test together with the widget.
    m_checker->setParent(this);
    // Connected before the run, as forbidden arguments or a missing checker library end the test
    // inside that call. The deletion is deferred because the signal comes from the object's own
    // methods.
    connect(m_checker, &JavaCommon::TestCheck::finished, m_checker, &QObject::deleteLater);
    m_checker->run();
}

void JavaSettingsWidget::onJavaAutodetect()
{
    // Without the checker library, the player gets an error message instead of a list.
    if (JavaUtils::getJavaCheckPath().isEmpty()) {
        JavaCommon::javaCheckNotFound(this);
        return;
    }
    VersionSelectDialog dialog(AppServices::instance()->javalist(), tr("Select a Java version"), this);
    dialog.setResizeOn(2);
    dialog.resize(640, 400); // the paths are long
    if (dialog.exec() != QDialog::Accepted)
        return;
    const auto java = std::dynamic_pointer_cast<JavaInstall>(dialog.selectedVersion());
    // Null if nothing suitable was selected; the path then stays unchanged.
    if (!java)
        return;
    m_ui->javaPathTextBox->setText(java->path);
    // The path has already been set, and the memory limit is not lowered here. The player is only
    // told to do so.
    if (!java->is64Bit && m_ui->maxMemSpinBox->value() > JavaUtils::maxMemoryOf32Bit)
        CustomMessageBox::showMessage(
            this, tr("Confirm Selection"),
            tr("You selected a 32-bit version of Java.\nThis installation does not support more than 2048MiB of RAM.\n"
               "Please make sure that the maximum memory value is lower."),
            QMessageBox::Warning);
}

void JavaSettingsWidget::onJavaBrowse()
{
    const QString chosen =
        FileDialogs::chooseFile({.parent = this, .purpose = "java", .caption = tr("Find Java executable")});
    // A cancelled dialog gives an empty text. That and a file that cannot be executed leave the
    // old path in place without a message.
    if (!chosen.isEmpty() && QFileInfo(chosen).isExecutable())
        m_ui->javaPathTextBox->setText(FS::NormalizePath(chosen));
}

void JavaSettingsWidget::updateThresholds()
{
    using JavaCommon::MemoryFit;
    // The values of the boxes and the machine's memory are all in MiB, as checkMemory compares
    // them directly.
    const MemoryFit fit = JavaCommon::checkMemory(m_ui->minMemSpinBox->value(), m_ui->maxMemSpinBox->value(),
                                                  HardwareInfo::totalRamMiB());
    QString notice;
    if (fit == MemoryFit::ExceedsMachine)
        notice = tr("Your maximum memory allocation exceeds your system memory capacity.");
    else if (fit == MemoryFit::NearMachine)
        notice = tr("Your maximum memory allocation is close to your system memory capacity.");
    else if (fit == MemoryFit::BelowMinimum)
        notice = tr("Your maximum memory allocation is below the minimum memory allocation.");

    // Red is kept for a maximum that the machine cannot provide; the other two notices share the
    // yellow. With a good fit the notice is empty and the label is hidden.
    const QString color = fit == MemoryFit::ExceedsMachine ? "red" : "#f5c211";
    m_ui->labelMaxMemNotice->setText(QString("<span style='color:%1'>%2</span>").arg(color, notice));
    m_ui->labelMaxMemNotice->setVisible(fit != MemoryFit::Good);
}
