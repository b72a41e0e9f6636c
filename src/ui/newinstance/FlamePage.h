// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/newinstance/ProjectPackPage.h"

/// The page for the modpacks of CurseForge.
class FlamePage : public ProjectPackPage
{
    Q_OBJECT

public:
    explicit FlamePage(NewInstanceDialog* dialog, QWidget* parent = nullptr);

    QString id() const override { return "flame"; }
    // Not passed through tr(), since the name is the same in every language.
    QString displayName() const override { return "CurseForge"; }
    QIcon icon() const override { return QIcon::fromTheme("flame"); }
    QString helpPage() const override { return "Flame-platform"; }

protected:
    // Creates a new panel on each call, which then belongs to the caller.
    std::unique_ptr<ModFilterWidget> createFilterPanel() const override;
    Suggestion suggest(const QVariant& versionId) override;
    // Contains the launcher's display name from the build configuration, so it follows a renamed
    // build.
    QString note() const override;
};
