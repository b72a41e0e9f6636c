// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "instances/BaseInstance.h"
#include "ui/common/Dialog.h"
#include "ui/common/ExportFileTree.h"

#include <memory>

namespace Ui {
class ExportInstanceDialog;
}

/// Exports an instance as an archive, without the files that the player excludes.
class ExportInstanceDialog : public Dialog
{
    Q_OBJECT

public:
    explicit ExportInstanceDialog(BaseInstance* instance, QWidget* parent = nullptr);
    ~ExportInstanceDialog() override;

    /// Exports the instance before the dialog closes, if the player accepts.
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

/// Copies the custom icon of an instance into its folder, so that exports contain the icon.
void SaveIcon(BaseInstance* instance);
