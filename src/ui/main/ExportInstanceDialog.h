// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "instances/BaseInstance.h"
#include "ui/common/Dialog.h"
#include "ui/common/ExportFileTree.h"

#include <memory>

namespace Ui {
class ExportInstanceDialog;
}

/// Packs an instance into an archive, without the files that the player leaves out.
class ExportInstanceDialog : public Dialog
{
    Q_OBJECT

public:
    explicit ExportInstanceDialog(BaseInstance* instance, QWidget* parent = nullptr);
    ~ExportInstanceDialog() override;

    /// Exports before it closes, when the player accepts.
    void done(int result) override;

private:
    int doExport();
    QString askForArchive();
    int pack(const QString& archive, const QList<QFileInfo>& files);

    std::unique_ptr<Ui::ExportInstanceDialog> m_ui;
    const QPointer<BaseInstance> m_instance;
    const QString m_root;
    const QString m_name;
    ExportFileTree m_files;
};

/// Puts the player's own icon of an instance into its folder, so that it travels with it.
void SaveIcon(BaseInstance* instance);
