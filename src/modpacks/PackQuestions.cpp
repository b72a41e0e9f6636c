// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/PackQuestions.h"

// Refuses every question. `{}` is an optional without a value here, which stops the installation.
// It is not an empty list, which would be an answer.
std::optional<QStringList> PackQuestions::chooseOptionalFiles(QWidget*, const QStringList&)
{
    return {};
}

bool PackQuestions::askIfShouldTrustFiles(QWidget*, const QStringList&)
{
    return false;
}

std::optional<QList<BlockedMod>> PackQuestions::askForBlockedMods(QWidget*, const QString&, const QList<BlockedMod>&,
                                                                  const QString&)
{
    return {};
}

bool PackQuestions::askIfShouldUpdateWithoutIndex(QWidget*)
{
    return false;
}
