// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/settings/BaseWizardPage.h"

class JavaWizardWidget;

/// Asks for memory and Java. Shown when no Java is set up on this machine.
class JavaWizardPage : public BaseWizardPage
{
    Q_OBJECT

public:
    explicit JavaWizardPage(QWidget* parent = nullptr);

    bool wantsRefreshButton() override { return true; }
    void refresh() override;
    void initializePage() override;
    bool validatePage() override;

protected:
    void retranslate() override;

private:
    JavaWizardWidget* m_java;
};
