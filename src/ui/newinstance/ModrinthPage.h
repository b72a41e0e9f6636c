// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/newinstance/ProjectPackPage.h"

/// The page for the modpacks of Modrinth.
class ModrinthPage : public ProjectPackPage
{
    Q_OBJECT

public:
    explicit ModrinthPage(NewInstanceDialog* dialog, QWidget* parent = nullptr);

    QString id() const override { return "modrinth"; }
    // Translated for display, unlike `id`, and also used to begin the message about an outdated
    // API.
    QString displayName() const override { return tr("Modrinth"); }
    QIcon icon() const override { return QIcon::fromTheme("modrinth"); }
    QString helpPage() const override { return "Modrinth-platform"; }

protected:
    // Creates a new panel on each call and hands its ownership to the caller.
    std::unique_ptr<ModFilterWidget> createFilterPanel() const override;
    void reportSearchFailure(int code) override;
};
