// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QValidator>

/// Accepts links and existing paths. Other texts are `Intermediate`, as the player may still be typing.
class UrlValidator : public QValidator
{
    Q_OBJECT

public:
    using QValidator::QValidator;

    State validate(QString& input, int& position) const override;
};
