// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QCoreApplication>
#include <QTranslator>

/// While it lives, texts have a "~" in front: all, or those that translations know under the name of one class.
class MarkingTranslator : public QTranslator
{
public:
    explicit MarkingTranslator(const QByteArray& context = {}) : m_context(context)
    {
        QCoreApplication::installTranslator(this);
    }

    bool isEmpty() const override { return false; }
    QString translate(const char* context, const char* text, const char*, int) const override
    {
        return m_context.isEmpty() || m_context == context ? '~' + QString::fromUtf8(text) : QString();
    }

private:
    const QByteArray m_context;
};
