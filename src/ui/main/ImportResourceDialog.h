// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/PlatformRecords.h"
#include "ui/common/Dialog.h"

#include <memory>

class QItemSelection;
class QModelIndex;

namespace Ui {
class ImportResourceDialog;
}

/// Asks for the instance into which to import a file. The caller imports the file.
class ImportResourceDialog : public Dialog
{
    Q_OBJECT

public:
    ImportResourceDialog(const QString& filePath, ModPlatform::ResourceType type, QWidget* parent = nullptr);
    ~ImportResourceDialog() override;

    QString chosenInstanceId; ///< null until an instance is chosen

private:
    void setUpView();
    void choose(const QString& id);
    void selectionChanged(const QItemSelection& selected);
    void activated(const QModelIndex& index);
    void deselectRemoved(int first, int last);

    const std::unique_ptr<Ui::ImportResourceDialog> m_ui;
};
