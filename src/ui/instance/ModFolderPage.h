// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/instance/PlatformResourcesPage.h"

class MinecraftInstance;
class ModFolderModel;
class PackProfile;

/// The mods that a loader brings into the game.
class ModFolderPage : public PlatformResourcesPage
{
    Q_OBJECT

public:
    ModFolderPage(MinecraftInstance* instance, ModFolderModel* model, QWidget* parent = nullptr);

    QString id() const override { return "mods"; }
    QString displayName() const override { return tr("Mods"); }
    QIcon icon() const override { return QIcon::fromTheme("loadermods"); }
    QString helpPage() const override { return "Loader-mods"; }

protected:
    bool isReady() override;

    PackProfile* const m_components;

protected slots:
    void updateFrame(const QModelIndex& current, const QModelIndex& previous) override;
    /// Also asks about the mods that need these.
    void removeItems(const QItemSelection& selection) override;
    void exportModMetadata();

private:
    static Texts texts();
    void setUpUpdateMenu();
    /// Whether the player has installed one.
    bool promptForModLoader();
    bool confirmWhileRunning();
    /// Yes, to disable them, No or Cancel.
    int askAboutDependents(int count);

    ModFolderModel* const m_mods;
};

/// Mods that old versions of Forge load in a folder of their own.
class CoreModFolderPage : public ModFolderPage
{
    Q_OBJECT

public:
    CoreModFolderPage(MinecraftInstance* instance, ModFolderModel* model, QWidget* parent = nullptr);

    QString id() const override { return "coremods"; }
    QString displayName() const override { return tr("Core Mods"); }
    QIcon icon() const override { return QIcon::fromTheme("coremods"); }
    QString helpPage() const override { return "Core-mods"; }
    bool shouldDisplay() const override;

private:
    void readGameVersion();

    bool m_hasRead = false;
};

class NilModFolderPage : public ModFolderPage
{
    Q_OBJECT

public:
    using ModFolderPage::ModFolderPage;

    QString id() const override { return "nilmods"; }
    QString displayName() const override { return tr("Nilmods"); }
    QIcon icon() const override { return QIcon::fromTheme("coremods"); }
    QString helpPage() const override { return "Nilmods"; }
    /// The loader makes the folder.
    bool shouldDisplay() const override;
};
