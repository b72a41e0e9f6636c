// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/JavaWizardWidget.h"
#include "ui_JavaWizardWidget.h"

#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/DesktopServices.h"
#include "core/FileSystem.h"
#include "core/HardwareInfo.h"
#include "core/SettingsObject.h"
#include "java/JavaInstall.h"
#include "java/JavaInstallList.h"
#include "java/JavaUtils.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/FileDialogs.h"
#include "ui/settings/InstallJavaDialog.h"
#include "ui/settings/JavaCommon.h"

#include <QToolTip>

namespace {

// Lets the player set memory limits and either leave Java to the launcher or pick one, which is
// tried out in the background. A path comes from the list, the file dialog or typing and reaches
// checkJavaPath(), which runs one JavaChecker at a time and keeps the latest further request in
// m_queuedPath. checkFinished() turns the result into m_status, which decides the status icon,
// what a click on it does and, with the download choice, what validate() returns. Changed limits
// pass through a timer first, because they start a new test too.
QIcon greenStatusIcon()
{
    return QIcon::fromTheme("status-good");
}

QIcon amberStatusIcon()
{
    return QIcon::fromTheme("status-yellow");
}

QIcon redStatusIcon()
{
    return QIcon::fromTheme("status-bad");
}

void showFailedTest(QWidget* parent, QString html, const QString& output)
{
    if (!output.isEmpty())
        html += QString("<font color=\"red\">%1</font>").arg(JavaCommon::outputAsHtml(output));
    CustomMessageBox::showHtml(parent, QObject::tr("Java test failure"), html, QMessageBox::Critical);
}

} // namespace

JavaWizardWidget::JavaWizardWidget(QWidget* parent)
    : QWidget(parent), m_ui(std::make_unique<Ui::JavaWizardWidget>()), m_installedMemory(HardwareInfo::totalRamMiB())
{
    m_ui->setupUi(this);
    updatePermGen();
    // Each change restarts the 500 ms, so typing 4096 digit by digit leads to one test with the
    // final number, not to one for 4, 40 and 409 as well.
    m_memoryTimer.setSingleShot(true);
    m_memoryTimer.setInterval(500);
    setJavaStatus(Unchecked);
    connectControls();
}

JavaWizardWidget::~JavaWizardWidget() = default;

void JavaWizardWidget::connectControls()
{
    // The overload without arguments matters: start(int) would take the new value of the box as
    // the interval, so 4096 MiB would mean a wait of 4096 ms.
    for (const QSpinBox* box : {m_ui->minMemSpinBox, m_ui->maxMemSpinBox, m_ui->permGenSpinBox})
        connect(box, &QSpinBox::valueChanged, &m_memoryTimer, qOverload<>(&QTimer::start));
    connect(&m_memoryTimer, &QTimer::timeout, this, &JavaWizardWidget::memoryValueChanged);

    JavaCommon::bindDownloadToDetection(m_ui->autodetectJavaCheckBox, m_ui->autodownloadCheckBox);
    // The signal comes after the box has changed, so autoDownloadJava() already gives the new
    // answer inside showOwnJava().
    connect(m_ui->autodownloadCheckBox, &QCheckBox::toggled, this, [this](bool isOn) { showOwnJava(!isOn); });

    connect(m_ui->javaDownloadBtn, &QPushButton::clicked, this,
            [this] { Java::InstallDialog({}, nullptr, this).exec(); });
    connect(m_ui->versionWidget, &VersionSelectWidget::selectedVersionChanged, this,
            &JavaWizardWidget::javaVersionSelected);
    // Brings back the path of the selected row after the player has edited it by hand. When a
    // click selects another row, javaVersionSelected() has already run and setText() has cleared
    // the modified flag, so the path is not tested twice.
    connect(m_ui->versionWidget->view(), &QAbstractItemView::clicked, this, [this] { // even for the selected row
        if (m_ui->javaPathTextBox->isModified())
            javaVersionSelected(m_ui->versionWidget->selectedVersion());
    });
    // textEdited is not emitted by setText(), so code that fills the box has to start the test
    // itself.
    connect(m_ui->javaPathTextBox, &QLineEdit::textEdited, this, &JavaWizardWidget::checkJavaPathOnEdit);
    connect(m_ui->javaBrowseBtn, &QPushButton::clicked, this, &JavaWizardWidget::on_javaBrowseBtn_clicked);
    connect(m_ui->javaStatusBtn, &QToolButton::clicked, this, &JavaWizardWidget::on_javaStatusBtn_clicked);
}

void JavaWizardWidget::initialize()
{
    // Comes first because checkJavaPath() does nothing while automatic download is on. A Java that
    // the list selects is then only entered in the box, and is tested once the player turns the
    // download off.
    m_ui->autodownloadCheckBox->setChecked(true);

    SettingsObject* settings = AppServices::instance()->settings();
    // Set before the boxes, whose signals start the timer: memoryValueChanged() then finds equal
    // limits and starts no test.
    m_memory = {settings->get("MinMemAlloc").toInt(), settings->get("MaxMemAlloc").toInt(),
                settings->get("PermGen").toInt()};
    m_ui->minMemSpinBox->setValue(m_memory.min);
    m_ui->maxMemSpinBox->setValue(m_memory.max);
    m_ui->permGenSpinBox->setValue(m_memory.permGen);
    updateThresholds();

    m_ui->versionWidget->initialize(AppServices::instance()->javalist());
    m_ui->versionWidget->setResizeOn(2);
    m_ui->versionWidget->selectSearch();
}

void JavaWizardWidget::refresh()
{
    if (autoDownloadJava())
        return;
    if (JavaUtils::getJavaCheckPath().isEmpty())
        JavaCommon::javaCheckNotFound(this);
    else
        m_ui->versionWidget->loadList(true);
}

void JavaWizardWidget::retranslate()
{
    m_ui->retranslateUi(this);
    // The warning is a translated string put into the tooltip by code, so it has to be built again
    // in the new language.
    updateThresholds();
}

QString JavaWizardWidget::javaPath() const
{
    return m_ui->javaPathTextBox->text();
}

int JavaWizardWidget::minHeapSize() const
{
    // The two boxes may be in the wrong order. With 4096 as minimum and 1024 as maximum, this
    // returns 1024 and maxHeapSize() returns 4096, so callers get an ordered pair.
    return std::min(m_ui->minMemSpinBox->value(), m_ui->maxMemSpinBox->value());
}

int JavaWizardWidget::maxHeapSize() const
{
    return std::max(m_ui->minMemSpinBox->value(), m_ui->maxMemSpinBox->value());
}

bool JavaWizardWidget::permGenEnabled() const
{
    // Not isVisible(), which would also be false while the page itself is not on screen.
    // isHidden() only reflects what updatePermGen() decided.
    return !m_ui->permGenSpinBox->isHidden();
}

int JavaWizardWidget::permGenSize() const
{
    return m_ui->permGenSpinBox->value();
}

bool JavaWizardWidget::autoDetectJava() const
{
    return m_ui->autodetectJavaCheckBox->isChecked();
}

bool JavaWizardWidget::autoDownloadJava() const
{
    return m_ui->autodownloadCheckBox->isChecked();
}

void JavaWizardWidget::memoryValueChanged()
{
    const Memory memory{m_ui->minMemSpinBox->value(), m_ui->maxMemSpinBox->value(), permGenSize()};
    if (memory == m_memory)
        return;
    m_memory = memory;
    // The limits are part of the test: a Java that starts with 1024 MiB may fail with 4096, so the
    // earlier result no longer counts.
    checkJavaPathOnEdit(javaPath());
    updateThresholds();
}

void JavaWizardWidget::javaVersionSelected(const BaseVersion::Ptr& version)
{
    const auto java = std::dynamic_pointer_cast<JavaInstall>(version);
    // When the list is loaded, it selects a row by itself. That must not replace a path that the player has entered.
    const bool isPlayerElsewhere = !m_ui->versionWidget->isAncestorOf(focusWidget());
    if (!java || (m_ui->javaPathTextBox->isModified() && isPlayerElsewhere))
        return;
    // Has to be settled before checkJavaPath(), which reads permGenEnabled() to decide whether to
    // pass a PermGen limit.
    m_needsPermGen = java->id.requiresPermGen();
    updatePermGen();
    m_ui->javaPathTextBox->setText(java->path);
    checkJavaPath(java->path);
}

void JavaWizardWidget::on_javaBrowseBtn_clicked()
{
    const QString chosen = FileDialogs::chooseFile({.parent = this,
                                                    .purpose = "java",
                                                    .caption = tr("Find Java executable"),
                                                    .filter = tr("Java (%1)").arg(JavaUtils::javaExecutable)});
    if (chosen.isEmpty())
        return;
    m_ui->javaPathTextBox->setText(FS::NormalizePath(chosen));
    // setText() clears the flag. Without setting it again, the next loading of the list would
    // replace the chosen file with its own selection.
    m_ui->javaPathTextBox->setModified(true);
    checkJavaPath(javaPath());
}

void JavaWizardWidget::showOwnJava(bool isShown)
{
    m_ui->ownJava->setVisible(isShown);
    updatePermGen();
    if (isShown) {
        checkJavaPathOnEdit(javaPath());
    } else if (m_checker) { // the result is not needed any more
        // Disconnected first, so that a late result cannot change the status. The status must also
        // leave Checking, or validate() would go on returning Blocked with no check left to end
        // it.
        m_checker->disconnect(this);
        m_checker.reset();
        m_queuedPath.clear();
        setJavaStatus(Unchecked);
    }
}

void JavaWizardWidget::updatePermGen()
{
    const bool isShown = m_needsPermGen && !autoDownloadJava();
    m_ui->labelPermGen->setVisible(isShown);
    m_ui->permGenSpinBox->setVisible(isShown);
}

void JavaWizardWidget::checkJavaPathOnEdit(const QString& path)
{
    // An unfinished path does not resolve to a program, so it shows as Unchecked and not as
    // Missing. A file such as javaw.exe has the base name "javaw" and is tested.
    const QString program = QFileInfo(FS::ResolveExecutable(path)).baseName();
    if (program.contains("java", Qt::CaseInsensitive))
        checkJavaPath(path);
    else if (!m_checker)
        setJavaStatus(Unchecked);
}

void JavaWizardWidget::checkJavaPath(const QString& path)
{
    if (autoDownloadJava()) // the launcher will not use this Java
        return;
    // Only the last request is kept. If A is being tested while B and then C are asked for, C
    // follows A and B is dropped.
    if (m_checker) {
        m_queuedPath = path;
        return;
    }
    if (FS::ResolveExecutable(path).isEmpty()) {
        setJavaStatus(Missing);
        return;
    }
    setJavaStatus(Checking);
    // Takes the ordered limits from the boxes, not m_memory, which may lag behind by the timer's
    // interval. A PermGen of 0 is passed when the row is hidden.
    m_checker =
        makeShared<JavaChecker>(path, QString(), minHeapSize(), maxHeapSize(), permGenEnabled() ? permGenSize() : 0, 0);
    connect(m_checker.get(), &JavaChecker::checkFinished, this, &JavaWizardWidget::checkFinished);
    m_checker->start();
}

void JavaWizardWidget::checkFinished(const JavaChecker::Result& result)
{
    using Result = JavaChecker::Result;
    // Released before anything else, since checkJavaPath() below would otherwise take the check as
    // still running and queue the path again.
    m_checker.reset();
    const Result last = std::exchange(m_result, result);
    // Example: a 32-bit Java passes with 1024 MiB, then fails with 4096. Keeping "32" from the
    // first check lets validate() name the real reason. For another path, the old bitness would be
    // wrong.
    if (result.outcome != Result::Valid && result.path == last.path) { // a failed check does not tell the bitness
        m_result.bitness = last.bitness;
        m_result.is64Bit = last.is64Bit;
    }
    if (result.path != javaPath()) // the player has changed the path
        setJavaStatus(Unchecked);
    else
        setJavaStatus(result.outcome == Result::Valid           ? Working
                      : result.outcome == Result::InvalidOutput ? BadOutput
                                                                : StartFailed);
    updateThresholds();
    if (!m_queuedPath.isEmpty())
        checkJavaPath(std::exchange(m_queuedPath, {}));
}

void JavaWizardWidget::setJavaStatus(JavaStatus status)
{
    m_status = status;
    m_ui->javaStatusBtn->setIcon(status == Working                           ? greenStatusIcon()
                                 : status == Unchecked || status == Checking ? amberStatusIcon()
                                                                             : redStatusIcon());
}

void JavaWizardWidget::updateThresholds()
{
    using JavaCommon::MemoryFit;
    // Uses the limits of m_memory in the order entered, so a maximum below the minimum can still
    // be reported although maxHeapSize() would swap them. The 32-bit limit is looked at only when
    // none of the three other warnings applies.
    const MemoryFit fit = JavaCommon::checkMemory(m_memory.min, m_memory.max, m_installedMemory);
    QIcon icon = amberStatusIcon();
    QString warning;
    if (fit == MemoryFit::ExceedsMachine) {
        icon = redStatusIcon();
        warning = tr("Your maximum memory allocation exceeds your system memory capacity.");
    } else if (fit == MemoryFit::NearMachine) {
        warning = tr("Your maximum memory allocation approaches your system memory capacity.");
    } else if (fit == MemoryFit::BelowMinimum) {
        warning = tr("Your maximum memory allocation is smaller than the minimum value");
    } else if (autoDownloadJava() || m_memory.max <= JavaUtils::maxMemoryOf32Bit || m_result.is64Bit) {
        icon = greenStatusIcon();
    } else {
        icon = redStatusIcon();
        warning = tr("You are exceeding the maximum allocation supported by 32-bit installations of Java.");
    }
    QLabel* const label = m_ui->labelMaxMemIcon;
    // The icon is as high as the label's text, so it follows the player's font size.
    const int size = QFontInfo(label->font()).pixelSize();
    label->setPixmap(icon.pixmap(size, size));
    label->setToolTip(warning);
}

JavaWizardWidget::ValidationStatus JavaWizardWidget::validate()
{
    // Waiting is required because the outcome is unknown; the tooltip tells the player why the
    // page does not continue.
    if (m_status == Checking) {
        QToolTip::showText(m_ui->javaStatusBtn->mapToGlobal(QPoint()), tr("This Java is still being tried out."));
        return Blocked;
    }
    // Checked before the download choice, so a Java that has passed is reported as AllValid even
    // with automatic download on.
    if (m_status == Working)
        return AllValid;
    if (autoDownloadJava())
        return JavaSkipped;

    QString title = tr("No Java version selected");
    QString question = tr("You either didn't select a Java version or selected one that does not work.\n"
                          "%1 will not be able to start Minecraft.\n"
                          "Do you wish to proceed without a functional version of Java?\n\n"
                          "You can change the Java version in the settings later.\n");
    // Needs a bitness that a check has reported. If it is unknown, the general question is asked.
    if (m_result.bitness == "32" && maxHeapSize() > JavaUtils::maxMemoryOf32Bit) {
        title = tr("32-bit Java detected");
        question = tr("You selected a 32-bit installation of Java, but allocated more than 2048MiB as maximum memory.\n"
                      "%1 will not be able to start Minecraft.\n"
                      "Do you wish to proceed?\n\n"
                      "You can change the Java version in the settings later.\n");
    }
    QMessageBox::StandardButtons buttons = QMessageBox::Yes | QMessageBox::No;
    if (!BuildConfig.helpURL.isEmpty())
        buttons |= QMessageBox::Help;
    const int answer =
        CustomMessageBox::plain(this, title, question.arg(BuildConfig.displayName), QMessageBox::Warning, buttons)
            ->exec();
    if (answer == QMessageBox::Help)
        DesktopServices::openLink(QUrl(BuildConfig.helpURL.arg("java-wizard")));
    // Help, like No or closing the box, keeps the page open, so the player can read and then
    // decide.
    return answer == QMessageBox::Yes ? JavaSkipped : Blocked;
}

void JavaWizardWidget::on_javaStatusBtn_clicked()
{
    switch (m_status) {
    case Unchecked:
        checkJavaPath(javaPath());
        break;
    case Checking:
        break;
    case Working:
        // The box shows HTML, so text reported by the tested program is escaped and cannot act as
        // markup.
        CustomMessageBox::showHtml(
            this, QObject::tr("Java test success"),
            QObject::tr("Java test succeeded!<br />Platform reported: %1<br />Java version reported: %2<br />")
                .arg(m_result.osArch.toHtmlEscaped(), m_result.runtimeVersion.toString().toHtmlEscaped()));
        break;
    case Missing:
        CustomMessageBox::showError(
            this, QObject::tr("Java test failure"),
            QObject::tr("The specified file either doesn't exist or is not a proper executable."));
        break;
    case StartFailed:
        showFailedTest(this, QObject::tr("The specified Java binary didn't start properly.<br />"), m_result.errorText);
        break;
    case BadOutput:
        showFailedTest(this, QObject::tr("The specified Java binary returned unexpected results:<br />"),
                       m_result.outputText);
        break;
    }
}
