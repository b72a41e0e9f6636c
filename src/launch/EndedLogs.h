// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "tasks/Task.h"

#include <QPointer>

class LogModel;

/// Keeps the logs of ended games at hand, as long as all that no window shows have no more lines than one log may have.
/// The oldest becomes a file among those of its game then, as nothing else has all that the launcher knows of a launch.
class EndedLogs : public QObject
{
    Q_OBJECT

public:
    using QObject::QObject;

    /// The log of the game that ended last. It goes on its own when the instance is launched again.
    void add(LogModel* log, const QString& gameFolder);
    /// To be called when a window has closed, too.
    void limit();

private:
    struct EndedLog
    {
        QPointer<LogModel> model;
        QString gameFolder;
        bool hasFailed = false; ///< to become a file; tried again when the next game ends
    };

    void saved(const EndedLog& log);

    QList<EndedLog> m_logs; ///< the newest first
    Task::Ptr m_saving;     ///< one at a time
};
