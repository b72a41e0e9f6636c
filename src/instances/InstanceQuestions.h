// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/Replaceable.h"

#include <QList>
#include <QString>

class QWidget;
struct InstanceCommand;

enum class NameAnswer { ChangeName, KeepName };
enum class UpdateAnswer { UpdateExisting, CreateNew, Cancelled };
/// `NotAsked` is for callers, who ask only once.
enum class SavesAnswer { NotAsked, DeleteSaves, KeepSaves };
/// For mods that need each other.
enum class RelatedModsAnswer { ChangeToo, OnlySelected, Cancelled };

/// What code without windows asks the player about instances: `InstanceQuestions::current().askIfShouldUpdate(...)`.
/// The answers of this class are those that change nothing. The user interface sets an object that shows boxes. Each
/// runs an event loop, so callers check afterwards that they still exist.
class InstanceQuestions : public Replaceable<InstanceQuestions>
{
public:
    virtual ~InstanceQuestions() = default;

    /// When the name of an updated instance holds the old version of its pack.
    virtual NameAnswer askForChangingInstanceName(QWidget* parent, const QString& oldName, const QString& newName);
    /// When there are instances of the same pack. `versionText` follows the word "modpack" and tells which one would be
    /// updated: ": "Trails" (version 1.2)".
    virtual UpdateAnswer askIfShouldUpdate(QWidget* parent, const QString& versionText);
    /// When the pack of an instance is updated during its game.
    virtual bool askIfShouldUpdateWhileRunning(QWidget* parent);
    /// When the old version of an updated pack brought worlds.
    virtual SavesAnswer askIfShouldDeleteSaves(QWidget* parent);
    /// When the settings that came with an imported instance run commands. Without them, it is imported all the same.
    virtual bool askIfShouldKeepCommands(QWidget* parent, const QList<InstanceCommand>& commands);
    /// When version files that came with an imported instance name files to download.
    virtual bool askIfShouldFetchForeignFiles();
    /// When a launch finds that the whole system is short of memory.
    virtual bool askIfShouldLaunchWithLittleMemory(bool critical);
    /// When mods or packs are enabled or disabled while the game runs.
    virtual bool askIfShouldToggleWhileRunning();
    /// When mods are enabled or disabled, with the numbers of those that they need, or that need them.
    virtual RelatedModsAnswer askForRelatedMods(int toEnable, int toDisable);
};
