// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "game/MinecraftInstance.h"
#include "modplatform/PlatformRecords.h"
#include "ui/common/Dialog.h"
#include "ui/common/ExportFileTree.h"

namespace Ui {
class ExportPackDialog;
}

/// Exports an instance as a modpack for one of the platforms. The player's entries are stored in the instance.
class ExportPackDialog : public Dialog
{
    Q_OBJECT

public:
    ExportPackDialog(MinecraftInstance* instance, QWidget* parent, ModPlatform::ResourceProvider provider);
    ~ExportPackDialog() override;

    /// Exports the pack first when the player accepts. The dialog stays open if that fails.
    void done(int result) override;

private:
    void setUpCurseForge();
    void setUpModrinth();
    void setUpFiles();
    void validate();

    void save();
    bool exportPack();
    QString askForArchive(const QString& name);
    std::unique_ptr<Task> createTask(const QString& name, const QString& archive);

    const std::unique_ptr<Ui::ExportPackDialog> m_ui;
    const QPointer<MinecraftInstance> m_instance;
    const bool m_isForModrinth;
    ExportFileTree m_files;
};
