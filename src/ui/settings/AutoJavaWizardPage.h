// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/settings/BaseWizardPage.h"

#include <memory>

namespace Ui {
class AutoJavaWizardPage;
}

/// Asks players who had to choose their Java in earlier versions whether the launcher shall see to it from now on.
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
