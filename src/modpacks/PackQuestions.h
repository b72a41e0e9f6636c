// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/Replaceable.h"
#include "modpacks/BlockedMod.h"

#include <QStringList>

#include <optional>

class QWidget;

/// What the installers of modpacks ask the player. The answers of this class stop the installation. The user interface
/// sets an object that opens dialogs. Installers ask with `ModpackTask::ask`.
class PackQuestions : public Replaceable<PackQuestions>
{
public:
    virtual ~PackQuestions() = default;

    /// The files that shall be enabled. No value stops the installation.
    virtual std::optional<QStringList> chooseOptionalFiles(QWidget* parent, const QStringList& files);
    /// When a pack brings files that no mod platform vouches for.
    virtual bool askIfShouldTrustFiles(QWidget* parent, const QStringList& files);
    /// Has the player fetch these, and returns them with what was found. `hashType` is "sha1" or "md5". No value stops
    /// the installation.
    virtual std::optional<QList<BlockedMod>> supplyBlockedMods(QWidget* parent, const QString& title,
                                                               const QList<BlockedMod>& mods, const QString& hashType);
    /// When nothing tells which files the installed version of a pack has brought.
    virtual bool askIfShouldUpdateWithoutIndex(QWidget* parent);
};
