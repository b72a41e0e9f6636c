// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/Exception.h"

#include <QDebug>

// Stores the message as bytes, so that `what()` can return a pointer that lives as long as the
// exception.
Exception::Exception(const QString& message) : m_message(message.toUtf8())
{
    qCritical() << "Exception:" << message;
}
