// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QCoreApplication>
#include <QTranslator>

/// While this object exists, translated texts begin with "~": all, or only those of the class `context`.
class MarkingTranslator : public QTranslator
{
public:
    explicit MarkingTranslator(const QByteArray& context = {}) : m_context(context)
    {
        QCoreApplication::installTranslator(this);
    }
    /// The base class would remove it too late: another thread could still be using the context.
    ~MarkingTranslator() override { QCoreApplication::removeTranslator(this); }

    bool isEmpty() const override { return false; }
    QString translate(const char* context, const char* text, const char*, int) const override
    {
        return m_context.isEmpty() || m_context == context ? '~' + QString::fromUtf8(text) : QString();
    }

private:
    const QByteArray m_context;
};
