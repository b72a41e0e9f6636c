// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QByteArray>
#include <QString>

#include <exception>

/// Base class of all exceptions. The constructor logs the message, so that an ignored exception still leaves a trace.
class Exception : public std::exception
{
public:
    explicit Exception(const QString& message);

    /// The message in UTF-8.
    const char* what() const noexcept override { return m_message.constData(); }

private:
    QByteArray m_message;
};
