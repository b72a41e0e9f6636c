// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/InheritedText.h"

#include <QCoreApplication>

// Tries `derived` and then its base classes, and returns the first translation that differs from
// the source text, which `translate` returns if it finds none.
QString inheritedText(const char* text, const QMetaObject* derived)
{
    const auto untranslated = QString::fromUtf8(text);
    for (; derived; derived = derived->superClass()) {
        if (const QString translated = QCoreApplication::translate(derived->className(), text);
            translated != untranslated)
            return translated;
    }
    return untranslated;
}
