// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "instances/BaseInstance.h"

#include <QDialog>
#include <QPointer>

#include <memory>

namespace Ui {
class ExportInstanceDialog;
}

/// Packs an instance into an archive, without the files that the player leaves out.
class ExportInstanceDialog : public QDialog
{
    Q_OBJECT

public:
    explicit ExportInstanceDialog(BaseInstance* instance, QWidget* parent = nullptr);
    ~ExportInstanceDialog() override;

    void done(int result) override;

private:
    std::unique_ptr<Ui::ExportInstanceDialog> m_ui;
    const QPointer<BaseInstance> m_instance;
};
