// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "launch/LaunchTask.h"

/// Writes fixed lines to the game log.
class TextPrint : public LaunchStep
{
    Q_OBJECT

public:
    TextPrint(LaunchTask* parent, const QStringList& lines, MessageLevel level)
        : LaunchStep(parent), m_lines(lines), m_level(level)
    {
    }
    // Wraps the line in a list, so that `executeTask` has just one case to handle.
    TextPrint(LaunchTask* parent, const QString& line, MessageLevel level) : TextPrint(parent, QStringList(line), level)
    {
    }

    bool canAbort() const override { return true; }

protected:
    void executeTask() override
    {
        // The lines are emitted before the step ends, so that they precede whatever its success
        // sets off.
        emit logLines(m_lines, m_level);
        emitSucceeded();
    }

private:
    const QStringList m_lines;
    const MessageLevel m_level;
};
