// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/PackQuestions.h"

/// Shows the questions of modpack installers as dialogs. Translations have the texts in the contexts of the installers.
class PackQuestionBoxes : public PackQuestions
{
public:
    std::optional<QStringList> chooseOptionalFiles(QWidget* parent, const QStringList& files) override;
    bool askIfShouldTrustFiles(QWidget* parent, const QStringList& files) override;
    std::optional<QList<BlockedMod>> askForBlockedMods(QWidget* parent, const QString& title,
                                                       const QList<BlockedMod>& mods, const QString& hashType) override;
    bool askIfShouldUpdateWithoutIndex(QWidget* parent) override;
};
