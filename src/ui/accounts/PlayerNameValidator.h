// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QRegularExpressionValidator>

/// Accepts the names that the game allows: 3 to 16 English letters, digits and underscores.
class PlayerNameValidator : public QRegularExpressionValidator
{
public:
    explicit PlayerNameValidator(QObject* parent)
        : QRegularExpressionValidator(QRegularExpression("[A-Za-z0-9_]{3,16}"), parent) // matches whole texts
    {
    }
};
