// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/Replaceable.h"

#include <QList>
#include <QString>

class QWidget;
struct InstanceCommand;

enum class NameAnswer { ChangeName, KeepName };
enum class UpdateAnswer { UpdateExisting, CreateNew, Cancelled };
/// `NotAsked` is the initial value for callers, who ask only once.
enum class SavesAnswer { NotAsked, DeleteSaves, KeepSaves };
/// The answer to `askForRelatedMods`.
enum class RelatedModsAnswer { ChangeToo, OnlySelected, Cancelled };

/// Asks the player about instances, for code without windows: `InstanceQuestions::current().askIfShouldUpdate(...)`.
/// This class returns the answers that change nothing. The user interface sets a subclass that shows message boxes.
/// These run an event loop, so callers must check afterwards whether they still exist.
class InstanceQuestions : public Replaceable<InstanceQuestions>
{
public:
    virtual ~InstanceQuestions() = default;

    /// Asked when the name of an updated instance contains the old version of its pack.
    virtual NameAnswer askForChangingInstanceName(QWidget* parent, const QString& oldName, const QString& newName);
    /// Asked when there are instances of the same pack. `versionText` names the instance to update. The question has it
    /// after the word "modpack", so it begins with a colon: `: "Trails" (version 1.2)`.
    virtual UpdateAnswer askIfShouldUpdate(QWidget* parent, const QString& versionText);
    /// Asked when the pack of an instance is updated during its game.
    virtual bool askIfShouldUpdateWhileRunning(QWidget* parent);
    /// Asked when the old version of an updated pack contained worlds.
    virtual SavesAnswer askIfShouldDeleteSaves(QWidget* parent);
    /// Asked when the settings of an imported instance run commands. False removes the commands, and imports the rest.
    virtual bool askIfShouldKeepCommands(QWidget* parent, const QList<InstanceCommand>& commands);
    /// Asked when the version files of an imported instance contain files to download.
    virtual bool askIfShouldFetchForeignFiles();
    /// Asked when a launch finds that the system is short of memory.
    virtual bool askIfShouldLaunchWithLittleMemory(bool critical);
    /// Asked when mods or packs are enabled or disabled while the game runs.
    virtual bool askIfShouldToggleWhileRunning();
    /// Asked when the player enables mods that need `toEnable` others, or disables mods that `toDisable` others need.
    virtual RelatedModsAnswer askForRelatedMods(int toEnable, int toDisable);
};
