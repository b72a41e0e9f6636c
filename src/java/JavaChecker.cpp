// SPDX-License-Identifier: GPL-3.0-or-later
#include "java/JavaChecker.h"

#include "core/Commandline.h"
#include "java/JavaUtils.h"

#include <QCoreApplication>
#include <QHash>
#include <QPointer>
#include <QRegularExpression>

namespace {

/// For the log: only names, as values may be secrets. PATH keeps its value, to tell why a program is not found.
QStringList variableNames(const QProcessEnvironment& environment)
{
    QStringList names = environment.keys();
    // `indexOf` returns -1 if there is no PATH, and the list then stays names only.
    if (const qsizetype path = names.indexOf("PATH"); path >= 0)
        names[path] += '=' + environment.value("PATH");
    return names;
}

/// For the log: hides the values of properties, which may be passwords, such as those for proxies.
QString withoutPropertyValues(QStringList options)
{
    // For example, "-Dhttp.proxyPassword=abc" becomes "-Dhttp.proxyPassword=***", while "-Xmx512m"
    // has no match and stays readable. The dot also has to match line breaks, or the rest of a
    // value after one would end up in the log.
    static const QRegularExpression property("^(-D[^=]*=).*", QRegularExpression::DotMatchesEverythingOption);
    return options.replaceInStrings(property, "\\1***").join(' ');
}

QString outputAsText(const QByteArray& output)
{
    // Drops the carriage returns of Windows line ends, so that splitting at '\n' leaves none at
    // the end of a value.
    return QString::fromLocal8Bit(output).remove('\r');
}

/// Parses lines such as "os.arch=amd64", and ignores all others.
QHash<QString, QString> readProperties(const QString& output)
{
    QHash<QString, QString> properties;
    for (const QString& line : output.split('\n', Qt::SkipEmptyParts)) {
        if (line.contains("/bedrock/strata"))
            continue;
        // Empty parts are skipped, so "java.vendor=" yields one part and is ignored like a missing
        // property. "a=b=c" yields three parts and is ignored too. If a name is printed twice, the
        // later value wins.
        const QStringList parts = line.trimmed().split('=', Qt::SkipEmptyParts);
        if (parts.size() == 2)
            properties[parts[0]] = parts[1];
    }
    return properties;
}

// The comparison is exact, including case. Any name that is not listed, such as "x86", makes
// `readOutput` report a bitness of "32".
bool is64BitArchitecture(const QString& architecture)
{
    static const QStringList known = {"x86_64", "amd64", "aarch64", "arm64", "riscv64", "ppc64le", "ppc64"};
    return known.contains(architecture);
}

} // namespace

JavaChecker::JavaChecker(const QString& path, const QString& args, int minMem, int maxMem, int permGen, int id)
    : Task(false), m_path(path), m_args(args), m_minMem(minMem), m_maxMem(maxMem), m_permGen(permGen), m_id(id)
{
    m_killTimer.setSingleShot(true);
    // The default limit, which `setTimeLimit` can replace before the task starts.
    m_killTimer.setInterval(std::chrono::seconds(15));
    connect(&m_killTimer, &QTimer::timeout, this, &JavaChecker::timeout);
    // Both signals are needed: a process that fails to start emits only `errorOccurred`, while one
    // that has started ends with `finished`.
    connect(m_process.get(), &QProcess::finished, this, &JavaChecker::finished);
    connect(m_process.get(), &QProcess::errorOccurred, this, &JavaChecker::error);
    // After the last event loop, the process is never deleted, so a runtime that hangs would keep running.
    connect(QCoreApplication::instance(), &QCoreApplication::aboutToQuit, m_process.get(), &ProcessGroup::kill);
}

void JavaChecker::executeTask()
{
    const QString checkerPath = JavaUtils::getJavaCheckPath();
    if (checkerPath.isEmpty()) {
        const QString problem = tr("Java checker library could not be found. Please check your installation.");
        qDebug().noquote() << problem;
        // The outcome is left at its default, `Errored`, and the task still ends through `report`,
        // so that listeners get a result in this case as well.
        Result result = newResult();
        result.errorText = problem;
        report(result);
        return;
    }

    const QStringList args = arguments(checkerPath);
    qDebug() << "Running java checker:" << m_path << withoutPropertyValues(args);
    m_process->setProcessEnvironment(CleanEnviroment());
    // Started before the process, because a failed start may be signalled from within `start`.
    // `error` then stops the timer; if it were started afterwards, it would keep running with no
    // process to kill.
    m_killTimer.start();
    m_process->start(m_path, args);
}

// Builds the command line from the user's options, the sizes and the checker. With sizes of 512,
// 4096 and 128, this adds "-Xms512m -Xmx4096m -XX:PermSize=128m". "-jar" has to come last, as Java
// passes everything after the archive to the program instead of reading it as an option.
QStringList JavaChecker::arguments(const QString& checkerPath) const
{
    QStringList args = Commandline::splitArgs(m_args);
    if (m_minMem != 0)
        args += QString("-Xms%1m").arg(m_minMem);
    if (m_maxMem != 0)
        args += QString("-Xmx%1m").arg(m_maxMem);
    if (m_permGen != 0 && m_permGen != 64)
        args += QString("-XX:PermSize=%1m").arg(m_permGen);
    return args << "-jar" << checkerPath;
}

// Reports nothing itself. The killed process still emits its end, and `finished` then sends the
// one result, including what was printed until then.
void JavaChecker::timeout()
{
    qDebug() << "Java checker has been killed by timeout.";
    m_process->kill();
}

void JavaChecker::finished(int exitCode, QProcess::ExitStatus status)
{
    m_killTimer.stop();

    Result result = newResult();
    result.outputText = outputAsText(m_process->readAllStandardOutput());
    result.errorText = outputAsText(m_process->readAllStandardError());
    qDebug() << "STDOUT" << result.outputText;
    qWarning() << "STDERR" << result.errorText;
    qDebug() << "Java checker finished with status" << status << "exit code" << exitCode;

    // After a crash or exit code 1, the outcome stays `Errored` and the output is only kept as
    // text. With any other code, the output decides.
    if (exitCode != 1 && status == QProcess::NormalExit)
        readOutput(result);
    report(result);
}

// Needs all three properties before it fills in any field, so a result with `InvalidOutput` has no
// partial version or architecture, only the texts.
void JavaChecker::readOutput(Result& result)
{
    const auto properties = readProperties(result.outputText);
    for (const char* needed : {"os.arch", "java.version", "java.vendor"}) {
        if (!properties.contains(needed)) {
            result.outcome = Result::InvalidOutput;
            return;
        }
    }
    result.osArch = properties["os.arch"];
    result.is64Bit = is64BitArchitecture(result.osArch);
    result.bitness = result.is64Bit ? "64" : "32";
    result.runtimeVersion = properties["java.version"];
    result.runtimeVendor = properties["java.vendor"];
    result.outcome = Result::Valid;
    qDebug() << "Java checker succeeded.";
}

// Only handles a failed start, after which `finished` is not emitted. A crash or kill emits both
// signals, so reporting it here as well would end the task twice.
void JavaChecker::error(QProcess::ProcessError kind)
{
    if (kind != QProcess::FailedToStart)
        return; // the process is still running, or emits its end separately

    m_killTimer.stop();
    Result result = newResult();
    result.errorText = m_process->errorString();
    qDebug() << "Java checker has failed to start:" << result.errorText //
             << "Process environment:" << variableNames(m_process->processEnvironment())
             << "Native environment:" << variableNames(QProcessEnvironment::systemEnvironment());
    report(result);
}

// Every result starts here with the outcome `Errored`, so a path that does not set another one
// reports a failure.
JavaChecker::Result JavaChecker::newResult() const
{
    Result result;
    result.path = m_path;
    result.id = m_id;
    return result;
}

// The common end of all paths: no checker library, a failed start, and a process that has ended. A
// failed check also ends in success of the task, so listeners have to look at the outcome.
void JavaChecker::report(const Result& result)
{
    const QPointer<JavaChecker> alive(this); // a slot may show a message box, during which this may be deleted
    emit checkFinished(result);
    // The pointer becomes null when this object is deleted, and members must not be touched after
    // that.
    if (alive)
        emitSucceeded();
}
