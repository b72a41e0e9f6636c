// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "tasks/Task.h"

#include <QPointer>

class LogModel;

/// Limits the memory for the logs of ended games. All logs that no window shows share the line limit of a single log.
/// Beyond that limit, the oldest log is saved to a file in its game's folder, as no other file has the whole log.
class EndedLogs : public QObject
{
    Q_OBJECT

public:
    using QObject::QObject;

    /// Adds the log of the game that has just ended. The log is deleted when the instance is launched again.
    void add(LogModel* log, const QString& gameFolder);
    /// Saves the oldest logs beyond the limit. Call this also when a window has closed.
    void limit();

private:
    struct EndedLog
    {
        QPointer<LogModel> model;
        bool hasFailed = false; ///< could not be saved; retried when the next game ends
    };

    void saved(const EndedLog& log);

    QList<EndedLog> m_logs; ///< the newest first
    Task::Ptr m_saving;     ///< one at a time
};
