// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/newinstance/UrlValidator.h"

#include <QFileInfo>
#include <QUrl>

// Tries the text as a URL with a scheme first, and looks for a file only if that fails.
QValidator::State UrlValidator::validate(QString& input, int&) const
{
    const QUrl url(input);
    if (url.isValid() && !url.scheme().isEmpty())
        return Acceptable;
    return QFileInfo::exists(input) ? Acceptable : Intermediate;
}
