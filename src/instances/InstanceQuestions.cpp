// SPDX-License-Identifier: GPL-3.0-or-later
#include "instances/InstanceQuestions.h"

#include "instances/InstanceCommands.h"

NameAnswer InstanceQuestions::askForChangingInstanceName(QWidget*, const QString&, const QString&)
{
    return NameAnswer::KeepName;
}

// Not `Cancelled`, so that a task without windows still produces an instance, next to the existing
// one.
UpdateAnswer InstanceQuestions::askIfShouldUpdate(QWidget*, const QString&)
{
    return UpdateAnswer::CreateNew;
}

bool InstanceQuestions::askIfShouldUpdateWhileRunning(QWidget*)
{
    return false;
}

// Does not return `NotAsked`, so a caller that starts with that value can tell that it has its
// answer.
SavesAnswer InstanceQuestions::askIfShouldDeleteSaves(QWidget*)
{
    return SavesAnswer::KeepSaves;
}

bool InstanceQuestions::askIfShouldKeepCommands(QWidget*, const QList<InstanceCommand>&)
{
    return false;
}

bool InstanceQuestions::askIfShouldFetchForeignFiles()
{
    return false;
}

// The only yes among these defaults: without a window, the launch simply goes on.
bool InstanceQuestions::askIfShouldLaunchWithLittleMemory(bool)
{
    return true;
}

bool InstanceQuestions::askIfShouldToggleWhileRunning()
{
    return false;
}

RelatedModsAnswer InstanceQuestions::askForRelatedMods(int, int)
{
    return RelatedModsAnswer::Cancelled;
}
