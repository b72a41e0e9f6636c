// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/JavaCommon.h"

#include "java/JavaUtils.h"
#include "ui/common/CustomMessageBox.h"

#include <QCheckBox>

namespace {

// Compares case-sensitively and anywhere in the text, so "-Xmx" is found in "-Dkey=1 -Xmx4G"
// without splitting the arguments.
bool containsAny(const QString& text, const QStringList& parts)
{
    return std::any_of(parts.begin(), parts.end(), [&text](const QString& part) { return text.contains(part); });
}

// The flag selects both the title and the icon. Failure is the default, so just the success
// message has to pass it.
void showOutcome(QWidget* parent, const QString& html, bool isGood = false)
{
    const QString title = isGood ? QObject::tr("Java test success") : QObject::tr("Java test failure");
    CustomMessageBox::showHtml(parent, title, html, isGood ? QMessageBox::Information : QMessageBox::Warning);
}

} // namespace

void JavaCommon::bindDownloadToDetection(QCheckBox* detects, QCheckBox* downloads)
{
    // The toggled signal also fires when code changes the box, so the enabled state follows loaded
    // settings. The clicked signal does not fire for setChecked, so loading cannot clear a stored
    // choice in `downloads`.
    QObject::connect(detects, &QCheckBox::toggled, downloads, &QWidget::setEnabled);
    QObject::connect(detects, &QCheckBox::clicked, downloads, [downloads](bool isOn) {
        if (!isOn)
            downloads->setChecked(false);
    });
}

// Tests the machine's limits first, so a maximum below the minimum is reported only if it also
// fits the machine. With 16384 MiB installed, 90% is 14745.6: a maximum of 14745 passes, 14746 is
// near the limit, and 16384 already exceeds it. The conversion to double avoids comparing a signed
// with an unsigned number.
JavaCommon::MemoryFit JavaCommon::checkMemory(int minMem, int maxMem, quint64 installed)
{
    if (maxMem >= double(installed))
        return MemoryFit::ExceedsMachine;
    if (maxMem > 0.9 * double(installed))
        return MemoryFit::NearMachine;
    return maxMem < minMem ? MemoryFit::BelowMinimum : MemoryFit::Good;
}

QString JavaCommon::outputAsHtml(const QString& output)
{
    // Escaping has to come first, as it would otherwise also escape the inserted line breaks.
    // "a<b" followed by a new line and "c" becomes "a&lt;b<br />c".
    return output.toHtmlEscaped().replace('\n', "<br />");
}

bool JavaCommon::checkJVMArgs(const QString& args, QWidget* parent)
{
    QString problem;
    // If the text holds both kinds of forbidden option, only the memory message is shown; the
    // other one follows once those options are gone.
    if (containsAny(args, {"-XX:PermSize=", "-Xms", "-Xmx", "-XX-MaxHeapSize", "-XX:InitialHeapSize"})) {
        problem = QObject::tr(
            "You tried to manually set a JVM memory option (using \"-XX:PermSize\", \"-XX-MaxHeapSize\", "
            "\"-XX:InitialHeapSize\", \"-Xmx\" or \"-Xms\").\n"
            "There are dedicated boxes for these in the settings (Java tab, in the Memory group at the top).\n"
            "This message will be displayed until you remove them from the JVM arguments.");
    } else if (args.contains("-version:")) {
        problem = QObject::tr(
            "You tried to pass required Java version argument to the JVM (using \"-version:xxx\"). This is not safe "
            "and will not be allowed.\n"
            "This message will be displayed until you remove this from the JVM arguments.");
    } else {
        return true;
    }
    // Waits until the player closes the box. Events are still handled meanwhile, so a caller may
    // have been deleted when this returns.
    CustomMessageBox::plain(parent, QObject::tr("JVM arguments warning"), problem, QMessageBox::Warning)->exec();
    return false;
}

void JavaCommon::javaWasOk(QWidget* parent, const JavaChecker::Result& result)
{
    // The reported texts are escaped because they end up in HTML. They are passed to a single arg
    // call, so a "%2" inside one of them is not taken for a placeholder.
    QString text = QObject::tr("Java test succeeded!<br />Platform reported: %1<br />Java version reported: %2<br />"
                               "Java vendor reported: %3<br />")
                       .arg(result.osArch.toHtmlEscaped(), result.runtimeVersion.toString().toHtmlEscaped(),
                            result.runtimeVendor.toHtmlEscaped());
    // A Java that passed the test may still have written to stderr, which is shown as warnings
    // rather than as a failure.
    if (!result.errorText.isEmpty())
        text +=
            QObject::tr("<br />Warnings:<br /><font color=\"orange\">%1</font>").arg(outputAsHtml(result.errorText));
    showOutcome(parent, text, true);
}

void JavaCommon::javaArgsWereBad(QWidget* parent, const JavaChecker::Result& result)
{
    // The JVM writes its errors to stdout, and the `java` program to stderr.
    const QString reasons = result.outputText + result.errorText;
    showOutcome(parent, QObject::tr("The specified Java binary didn't work with the arguments you provided:<br />") +
                            QString("<font color=\"red\">%1</font>").arg(outputAsHtml(reasons)));
}

void JavaCommon::javaBinaryWasBad(QWidget* parent, const JavaChecker::Result&)
{
    showOutcome(parent, QObject::tr("The specified Java binary didn't work.<br />You should press 'Detect', or set the "
                                    "path to the Java executable.<br />"));
}

void JavaCommon::javaCheckNotFound(QWidget* parent)
{
    showOutcome(parent, QObject::tr("Java checker library could not be found. Please check your installation."));
}

// Checks the argument text, then the presence of the checker library, and only then starts the
// first of two test passes. Each ending emits finished, on which JavaSettingsWidget deletes this
// object; only a check that was deleted during the first message box stays silent.
void JavaCommon::TestCheck::run()
{
    const QPointer<TestCheck> alive(this); // the window may be closed while a message box is open
    if (!checkJVMArgs(m_args, m_parent)) {
        if (alive)
            emit finished();
        return;
    }
    if (JavaUtils::getJavaCheckPath().isEmpty()) {
        javaCheckNotFound(m_parent);
        emit finished();
        return;
    }
    // The first pass gets no arguments and zero sizes, so a failure here is due to the binary and
    // not to the player's options.
    m_checker = makeShared<JavaChecker>(m_path, QString(), 0, 0, 0, 0);
    connect(m_checker.get(), &JavaChecker::checkFinished, this, &TestCheck::checkFinished);
    m_checker->start();
}

void JavaCommon::TestCheck::checkFinished(const JavaChecker::Result& result)
{
    if (result.outcome != JavaChecker::Result::Valid) {
        javaBinaryWasBad(m_parent, result);
        emit finished();
        return;
    }
    // Whether a permanent generation size applies depends on the version that the first pass
    // reported, so it cannot be decided in run. Versions that do not need it get 0.
    const int permGen = result.runtimeVersion.requiresPermGen() ? m_permGen : 0;
    m_checker = makeShared<JavaChecker>(m_path, m_args, m_minMem, m_maxMem, permGen, 0);
    connect(m_checker.get(), &JavaChecker::checkFinished, this, &TestCheck::checkFinishedWithArgs);
    m_checker->start();
}

void JavaCommon::TestCheck::checkFinishedWithArgs(const JavaChecker::Result& result)
{
    // The same binary has already passed without options, so a failure now is blamed on the
    // arguments.
    if (result.outcome == JavaChecker::Result::Valid)
        javaWasOk(m_parent, result);
    else
        javaArgsWereBad(m_parent, result);
    emit finished();
}
