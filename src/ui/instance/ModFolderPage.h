// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/instance/PlatformResourcesPage.h"

class MinecraftInstance;
class ModFolderModel;
class PackProfile;

/// The page for the mods of an instance.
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
    bool ensureRequiredLoader() override;

    PackProfile* const m_components;

protected slots:
    void updateFrame(const QModelIndex& current, const QModelIndex& previous) override;
    /// Also asks whether to disable mods that depend on these.
    void removeItems(const QItemSelection& selection) override;
    void exportModMetadata();

private:
    static Texts texts();
    void setUpUpdateMenu();
    /// Offers to install a mod loader. Returns whether the player has installed one.
    bool promptForModLoader();
    bool confirmRemovalWhileRunning();
    /// Returns Yes to disable the dependent mods, No to keep them enabled, or Cancel.
    int askToDisableDependents(int count);

    ModFolderModel* const m_mods;
};

/// The page for core mods, which old versions of Forge load from a folder of their own.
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
    void loadGameVersionFile();

    bool m_hasReadVersion = false;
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
    /// Returns whether the folder exists, which the loader creates.
    bool shouldDisplay() const override;
};
