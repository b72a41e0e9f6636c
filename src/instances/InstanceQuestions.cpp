// SPDX-License-Identifier: GPL-3.0-or-later
#include "instances/InstanceQuestions.h"

#include "core/AppServices.h"
#include "core/SettingsObject.h"

NameAnswer askForChangingInstanceName(QWidget* parent, const QString& oldName, const QString& newName)
{
    const auto& questions = InstanceQuestions::s_current;
    return questions ? questions->askForChangingInstanceName(parent, oldName, newName) : NameAnswer::KeepName;
}

UpdateAnswer askIfShouldUpdate(QWidget* parent, const QString& versionText)
{
    const auto& questions = InstanceQuestions::s_current;
    const AppServices* const app = AppServices::instance();
    if (!questions || (app && app->settings()->get("SkipModpackUpdatePrompt").toBool()))
        return UpdateAnswer::CreateNew;
    return questions->askIfShouldUpdate(parent, versionText);
}

SavesAnswer askIfShouldDeleteSaves(QWidget* parent)
{
    const auto& questions = InstanceQuestions::s_current;
    return questions ? questions->askIfShouldDeleteSaves(parent) : SavesAnswer::KeepSaves;
}

bool askIfShouldLaunchWithLittleMemory(bool critical)
{
    const auto& questions = InstanceQuestions::s_current;
    return !questions || questions->askIfShouldLaunchWithLittleMemory(critical);
}
