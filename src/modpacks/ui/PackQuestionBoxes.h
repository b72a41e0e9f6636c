// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/PackQuestions.h"

#include <QCoreApplication>

/// What the installers of modpacks ask, as dialogs.
class PackQuestionBoxes : public PackQuestions
{
    Q_DECLARE_TR_FUNCTIONS(PackQuestionBoxes)

public:
    std::optional<QStringList> chooseOptionalFiles(QWidget* parent, const QStringList& files) override;
    bool askIfShouldTrustFiles(QWidget* parent, const QStringList& files) override;
    bool askIfShouldUpdateWithoutIndex(QWidget* parent) override;
};
