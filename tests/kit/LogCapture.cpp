// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/LogCapture.h"

#include <QMutexLocker>

namespace {
// Records Qt's log messages while a LogCapture exists, and passes each on to the handler that was
// installed before. Qt takes a plain function as handler, so handle() finds its object through
// this pointer.
LogCapture* activeCapture = nullptr;
}

LogCapture::LogCapture()
{
    Q_ASSERT(!activeCapture);
    // Set before the handler is installed, as handle() uses it without a check.
    activeCapture = this;
    m_previous = qInstallMessageHandler(handle);
}

LogCapture::~LogCapture()
{
    qInstallMessageHandler(m_previous);
    activeCapture = nullptr;
}

QList<LogCapture::Line> LogCapture::lines() const
{
    QMutexLocker lock(&m_mutex);
    return m_lines;
}

QStringList LogCapture::texts(QtMsgType level) const
{
    QStringList texts;
    // Works on a copy, so the lock is not held during the search.
    for (const Line& line : lines()) {
        if (line.level == level)
            texts.append(line.text);
    }
    return texts;
}

bool LogCapture::contains(const QString& part) const
{
    const QList<Line> all = lines();
    return std::any_of(all.begin(), all.end(), [&part](const Line& line) { return line.text.contains(part); });
}

void LogCapture::handle(QtMsgType level, const QMessageLogContext& context, const QString& text)
{
    {
        QMutexLocker lock(&activeCapture->m_mutex);
        activeCapture->m_lines.append({level, context.category, text});
    }
    activeCapture->m_previous(level, context, text);
}
