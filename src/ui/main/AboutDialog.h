// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/Dialog.h"

#include <memory>

namespace Ui {
class AboutDialog;
}

/// Shows the launcher's version, authors and licences.
class AboutDialog : public Dialog
{
    Q_OBJECT

public:
    explicit AboutDialog(QWidget* parent = nullptr);
    ~AboutDialog() override;

private:
    void showBuildInfo();
    void showDocuments();

    std::unique_ptr<Ui::AboutDialog> m_ui;
};
