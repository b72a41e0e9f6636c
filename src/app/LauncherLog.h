// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "launch/MessageLevel.h"

#include <QFile>
#include <QList>

#include <memory>

class LogModel;

/// The launcher's own log. After `open`, all messages of Qt's logging, from any thread, go to a file in "logs", to
/// stderr and to the model of the log window. There can be only one at a time, on the main thread.
class LauncherLog
{
public:
    LauncherLog();
    ~LauncherLog();
    Q_DISABLE_COPY_MOVE(LauncherLog)

    /// Starts a new file, and keeps those of the last four runs. Returns an error message, or an empty text.
    QString open();

    /// Loads the logging rules from "qtlogging.ini". Both paths are absolute. `searchPerUser` is set for the default
    /// data folder: then the system's folders for this program are searched, too.
    void loadRules(const QString& dataPath, bool searchPerUser, const QString& applicationRoot);

    /// Gets new messages as soon as the event loop runs.
    LogModel* model() const { return m_model.get(); }

    /// Called when the program ends. Later messages only go to the model and to stderr.
    void closeFile();

private:
    friend void handleLogMessage(QtMsgType type, const QMessageLogContext& context, const QString& message);

    struct Line
    {
        MessageLevel level;
        QString text;
    };

    void write(QtMsgType type, const QMessageLogContext& context, const QString& message);
    void fillModel();

    const bool m_isTerminal;
    QFile m_file;
    std::unique_ptr<LogModel> m_model;
    QList<Line> m_waiting; ///< for the model, which only the main thread may touch
    QtMessageHandler m_previousHandler = nullptr;
};

void handleLogMessage(QtMsgType type, const QMessageLogContext& context, const QString& message);
