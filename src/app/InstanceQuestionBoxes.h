// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "instances/InstanceQuestions.h"

#include <QCoreApplication>

/// Shows the questions of imports, modpack installers, launches and lists of mods as message boxes. Many of the texts
/// are translated in the context of the class that asks.
class InstanceQuestionBoxes : public InstanceQuestions
{
    Q_DECLARE_TR_FUNCTIONS(InstanceQuestionBoxes)

public:
    NameAnswer askForChangingInstanceName(QWidget* parent, const QString& oldName, const QString& newName) override;
    /// With the setting "SkipModpackUpdatePrompt", returns `CreateNew` without asking.
    UpdateAnswer askIfShouldUpdate(QWidget* parent, const QString& versionText) override;
    bool askIfShouldUpdateWhileRunning(QWidget* parent) override;
    SavesAnswer askIfShouldDeleteSaves(QWidget* parent) override;
    bool askIfShouldKeepCommands(QWidget* parent, const QList<InstanceCommand>& commands) override;
    bool askIfShouldFetchForeignFiles() override;
    bool askIfShouldLaunchWithLittleMemory(bool critical) override;
    bool askIfShouldToggleWhileRunning() override;
    RelatedModsAnswer askForRelatedMods(int toEnable, int toDisable) override;
};
