// SPDX-License-Identifier: GPL-3.0-or-later
#include "app/LauncherLog.h"

#include "core/BuildConfig.h"
#include "core/FileSystem.h"
#include "core/IniText.h"
#include "launch/LogModel.h"

#include <QLoggingCategory>
#include <QMutex>
#include <QStandardPaths>

#include <cstdio>
#include <unistd.h>

namespace {

// Sends each message of Qt's logging to the log file, to stderr and, by way of a queue, to the
// model. `open` shifts the older files, opens the new one and installs the handler; from then on,
// `handleLogMessage` finds the active log under the mutex and lets it write. `fillModel` empties
// the queue on the main thread. `loadRules` reports through the same log, so it belongs after
// `open`.
constexpr auto plainPattern = "%{time process} "
                              "%{if-debug}Debug:%{endif}%{if-info}Info:%{endif}%{if-warning}Warning:%{endif}"
                              "%{if-critical}Critical:%{endif}%{if-fatal}Fatal:%{endif} "
                              "%{if-category}[%{category}] %{endif}%{message} (%{function}:%{line})";

// The letters for warning, critical and fatal end with "\033[22m", which only turns off bold, so
// their colour lasts through the message up to the "\033[0m" behind it. Debug and info reset at
// once, and their messages keep the normal colour.
constexpr auto colouredPattern =
    "\033[2m%{time process}\033[0m "
    "%{if-debug}\033[1m\033[32mD:\033[0m%{endif}%{if-info}\033[1m\033[34mI:\033[0m%{endif}"
    "%{if-warning}\033[1m\033[33mW:\033[22m%{endif}%{if-critical}\033[1m\033[31mC:\033[22m%{endif}"
    "%{if-fatal}\033[1m\033[7m\033[31mF:\033[22m%{endif} "
    "%{if-category}\033[1m[%{category}]\033[22m %{endif}%{message} \033[0m\033[2m(%{function}:%{line})\033[0m";

constexpr int oldestGeneration = 4;

/// Protects all that `write` uses, even Qt's global message pattern. No code may log while it holds this mutex.
QMutex logMutex;
LauncherLog* activeLog = nullptr;

QString logFileName(int generation)
{
    return QString("%1-%2.log").arg(BuildConfig.launcherName).arg(generation);
}

QString logFilePath(int generation)
{
    return FS::PathCombine("logs", logFileName(generation));
}

void moveLog(const QString& from, const QString& to)
{
    if (QFile::exists(from))
        FS::move(from, to);
}

/// Returns an empty text when there is no such file.
QString findLoggingRules(const QString& dataPath, bool searchPerUser, const QString& applicationRoot)
{
    // The first file found wins, and files are not merged: the data folder, then the user's
    // folders, then the program's own.
    const QString name = "qtlogging.ini";
    const QString own = FS::PathCombine(dataPath, name);
    qInfo() << "Testing" << own << "...";
    if (QFile::exists(own))
        return own;

    if (searchPerUser) {
        // `QStandardPaths::locate` would find nothing beside a folder that does not exist.
        for (const QString& folder : QStandardPaths::standardLocations(QStandardPaths::AppDataLocation)) {
            const QString path = FS::PathCombine(folder, "..", name);
            if (QFile::exists(path)) {
                qInfo() << "Found" << path << "...";
                return path;
            }
        }
    }

    const QString shipped = FS::PathCombine(applicationRoot, name);
    qInfo() << "Testing" << shipped << "...";
    return QFile::exists(shipped) ? shipped : QString();
}

void installLoggingRules(const QString& path)
{
    qInfo() << "Loading logging rules from:" << path;
    const QString section = "Rules/";
    const auto values = readIniFile(path).value_or(QMap<QString, QVariant>());
    QStringList rules;
    for (auto it = values.begin(); it != values.end(); ++it) {
        // Keys consist of section and name: "Rules/qt.debug" with the value "false" becomes the
        // rule "qt.debug=false". Other sections are ignored.
        if (it.key().startsWith(section))
            rules.append(it.key().sliced(section.size()) + '=' + it.value().toString());
    }

    // Listed before they take effect, as a rule may switch off the very messages that list them.
    qInfo() << "Setting log rules:";
    for (const QString& rule : rules)
        qInfo().noquote() << "    " + rule;
    QLoggingCategory::setFilterRules(rules.join('\n'));
}

} // namespace

void handleLogMessage(QtMsgType type, const QMessageLogContext& context, const QString& message)
{
    const QMutexLocker lock(&logMutex);
    if (activeLog)
        activeLog->write(type, context, message);
}

LauncherLog::LauncherLog() : m_isTerminal(isatty(STDERR_FILENO)), m_model(std::make_unique<LogModel>()) {}

LauncherLog::~LauncherLog()
{
    // New messages are stopped first; then the lock waits for a running `write`, and only after
    // that are the members destroyed. The handler is null if `open` failed or was not called.
    if (m_previousHandler)
        qInstallMessageHandler(m_previousHandler);
    const QMutexLocker lock(&logMutex); // another thread may be writing its last line
    activeLog = nullptr;
}

QString LauncherLog::open()
{
    if (FS::ensureFolderPathExists(QString("logs"))) {
        for (int generation = 0; generation <= oldestGeneration; ++generation)
            moveLog(logFileName(generation), logFilePath(generation)); // logs of earlier versions
    }
    // Starts at the oldest, so that each target has already moved on: 3 to 4, 2 to 3, 1 to 2, 0 to
    // 1. Upwards, each move would run into a file that is still in place.
    for (int generation = oldestGeneration; generation > 0; --generation)
        moveLog(logFilePath(generation - 1), logFilePath(generation));

    // Unbuffered, so that after a crash the file is complete up to the last message.
    m_file.setFileName(logFilePath(0));
    if (!m_file.open(QIODevice::WriteOnly | QIODevice::Truncate | QIODevice::Text | QIODevice::Unbuffered))
        return m_file.errorString();

    // Without a terminal, this is the only time the pattern is set, and `write` relies on it.
    qSetMessagePattern(plainPattern);
    // Has to be set before the handler is installed, or the first messages would be dropped.
    activeLog = this;
    m_previousHandler = qInstallMessageHandler(handleLogMessage);
    return {};
}

void LauncherLog::loadRules(const QString& dataPath, bool searchPerUser, const QString& applicationRoot)
{
    const QString path = findLoggingRules(dataPath, searchPerUser, applicationRoot);
    if (!path.isEmpty())
        installLoggingRules(path);
    qInfo() << "<> Log initialized.";
}

void LauncherLog::closeFile()
{
    const QMutexLocker lock(&logMutex);
    m_file.close();
}

// The caller has to hold `logMutex`.
void LauncherLog::write(QtMsgType type, const QMessageLogContext& context, const QString& message)
{
    // The pattern is global, and the previous message to a terminal left the coloured one behind.
    if (m_isTerminal)
        qSetMessagePattern(plainPattern);
    QString line = qFormatLogMessage(type, context, message);

    // Only the first waiting line requests a call, so 100 messages before the event loop runs cost
    // one call. This has to be tested before the line is added.
    if (m_waiting.isEmpty())
        QMetaObject::invokeMethod(m_model.get(), [this] { fillModel(); }, Qt::QueuedConnection);
    m_waiting.append({MessageLevel::fromQtMsgType(type), line});

    line += '\n';
    if (m_file.isOpen())
        m_file.write(line.toUtf8());

    if (m_isTerminal) {
        qSetMessagePattern(colouredPattern);
        line = qFormatLogMessage(type, context, message) + '\n';
    }
    const QByteArray text = line.toLocal8Bit();
    std::fwrite(text.constData(), 1, size_t(text.size()), stderr);
    std::fflush(stderr);
}

void LauncherLog::fillModel()
{
    QList<Line> lines;
    {
        const QMutexLocker lock(&logMutex);
        // Leaves the queue empty, which makes the next `write` request a new call.
        lines.swap(m_waiting);
    }
    // Without the lock, as views may log while they take the new lines.
    for (Line& line : lines)
        m_model->append(line.level, std::move(line.text));
}
