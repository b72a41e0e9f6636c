// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/settings/BaseWizardPage.h"

#include <memory>

namespace Ui {
class AutoJavaWizardPage;
}

/// Asks players of earlier versions, who had to choose Java themselves, whether the launcher should manage it now.
class AutoJavaWizardPage : public BaseWizardPage
{
    Q_OBJECT

public:
    explicit AutoJavaWizardPage(QWidget* parent = nullptr);
    ~AutoJavaWizardPage() override;

    bool validatePage() override;

protected:
    void retranslate() override;

private:
    const std::unique_ptr<Ui::AutoJavaWizardPage> m_ui;
};
