// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

#include <memory>

class QWidget;

enum class NameAnswer { ChangeName, KeepName };
enum class UpdateAnswer { UpdateExisting, CreateNew, Cancelled };
/// `NotAsked` is for callers, who ask only once.
enum class SavesAnswer { NotAsked, DeleteSaves, KeepSaves };

/// Shows the player what the functions below ask. The user interface sets one at the start.
class InstanceQuestions
{
public:
    virtual ~InstanceQuestions() = default;

    virtual NameAnswer askForChangingInstanceName(QWidget* parent, const QString& oldName, const QString& newName) = 0;
    virtual UpdateAnswer askIfShouldUpdate(QWidget* parent, const QString& versionText) = 0;
    virtual SavesAnswer askIfShouldDeleteSaves(QWidget* parent) = 0;
    virtual bool askIfShouldLaunchWithLittleMemory(bool critical) = 0;

    static inline std::unique_ptr<InstanceQuestions> s_current;
};

// For the installers of modpacks. Where nobody can be asked, the answer is the one that changes nothing.

/// When the name of an updated instance holds the old version of its pack.
NameAnswer askForChangingInstanceName(QWidget* parent, const QString& oldName, const QString& newName);

/// When there are instances of the same pack. `versionText` follows the word "modpack": empty, or " (version 1.2)".
/// The setting "SkipModpackUpdatePrompt" answers for the player that each pack becomes a new instance.
UpdateAnswer askIfShouldUpdate(QWidget* parent, const QString& versionText);

/// When the old version of an updated pack brought worlds.
SavesAnswer askIfShouldDeleteSaves(QWidget* parent);

/// For launches, when the whole system is short of memory. Where nobody can be asked, the launch goes on.
bool askIfShouldLaunchWithLittleMemory(bool critical);
