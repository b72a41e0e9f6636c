// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/Replaceable.h"
#include "modpacks/BlockedMod.h"

#include <QStringList>

#include <optional>

class QWidget;

/// The questions of modpack installers to the player, asked with `ModpackTask::ask`. The answers of this class stop the
/// installation. The user interface replaces it by a class that opens dialogs.
class PackQuestions : public Replaceable<PackQuestions>
{
public:
    virtual ~PackQuestions() = default;

    /// Returns the files to enable. No value stops the installation.
    virtual std::optional<QStringList> chooseOptionalFiles(QWidget* parent, const QStringList& files);
    /// Asked when a pack contains files that are on no mod platform.
    virtual bool askIfShouldTrustFiles(QWidget* parent, const QStringList& files);
    /// Asks the player to download these files, and returns them with the paths of those that were found. `hashType` is
    /// "sha1" or "md5". No value stops the installation.
    virtual std::optional<QList<BlockedMod>> askForBlockedMods(QWidget* parent, const QString& title,
                                                               const QList<BlockedMod>& mods, const QString& hashType);
    /// Asked when it is unknown which files the installed version of a pack has placed.
    virtual bool askIfShouldUpdateWithoutIndex(QWidget* parent);
};
