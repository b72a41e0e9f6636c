// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QMutex>
#include <QStringList>

/// Records what any thread logs while this object exists. The lines still reach the test's own output.
class LogCapture
{
public:
    struct Line
    {
        QtMsgType level;
        QString category;
        QString text;
    };

    LogCapture();
    ~LogCapture();
    LogCapture(const LogCapture&) = delete;

    QList<Line> lines() const;
    QStringList texts(QtMsgType level) const;
    bool contains(const QString& part) const;

private:
    static void handle(QtMsgType level, const QMessageLogContext& context, const QString& text);

    mutable QMutex m_mutex;
    QList<Line> m_lines;
    QtMessageHandler m_previous;
};
