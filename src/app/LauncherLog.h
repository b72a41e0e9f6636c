// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "launch/MessageLevel.h"

#include <QFile>
#include <QList>

#include <memory>

class LogModel;

/// The launcher's own log. Once open, it takes every message of the program, from any thread, and writes it to a file
/// in "logs", to the error stream and to the model behind the log window. There is one at a time, on the main thread.
class LauncherLog
{
public:
    LauncherLog();
    ~LauncherLog();
    Q_DISABLE_COPY_MOVE(LauncherLog)

    /// Begins a new file and keeps those of the last four runs. On failure the error text, else empty.
    QString open();

    /// Reads from "qtlogging.ini" what is logged at all. Both folders are absolute; `searchPerUser` says that
    /// the data folder is the per-user one, so that the system's folders for this program are searched too.
    void loadRules(const QString& dataPath, bool searchPerUser, const QString& applicationRoot);

    /// Gets new messages as soon as the event loop runs.
    LogModel* model() const { return m_model.get(); }

    /// For the end of the program. What is logged later reaches the model and the error stream only.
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
