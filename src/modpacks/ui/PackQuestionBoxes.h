// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/PackQuestions.h"

#include <QCoreApplication>

/// What the installers of modpacks ask, as dialogs.
class PackQuestionBoxes : public PackQuestions
{
    // Gives the class a `tr` with its own translation context without making it a QObject.
    Q_DECLARE_TR_FUNCTIONS(PackQuestionBoxes)

public:
    // The optional keeps an empty list distinct from no list at all, so callers must test it
    // before they read the files.
    std::optional<QStringList> chooseOptionalFiles(QWidget* parent, const QStringList& files) override;
    bool askIfShouldTrustFiles(QWidget* parent, const QStringList& files) override;
    std::optional<QList<BlockedMod>> supplyBlockedMods(QWidget* parent, const QString& title,
                                                       const QList<BlockedMod>& mods, const QString& hashType) override;
    bool askIfShouldUpdateWithoutIndex(QWidget* parent) override;
};
