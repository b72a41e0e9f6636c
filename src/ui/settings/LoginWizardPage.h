// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/settings/BaseWizardPage.h"

#include <memory>

namespace Ui {
class LoginWizardPage;
}

/// Offers to sign in with a Microsoft account. The player can also continue without one.
class LoginWizardPage : public BaseWizardPage
{
    Q_OBJECT

public:
    explicit LoginWizardPage(QWidget* parent = nullptr);
    ~LoginWizardPage() override;

protected:
    void retranslate() override;

private:
    void on_pushButton_clicked();

    const std::unique_ptr<Ui::LoginWizardPage> m_ui;
};
