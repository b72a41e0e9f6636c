// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QValidator>

/// Accepts links, and paths where something exists. It never stops anybody from typing.
class UrlValidator : public QValidator
{
    Q_OBJECT

public:
    using QValidator::QValidator;

    State validate(QString& input, int& position) const override;
};
