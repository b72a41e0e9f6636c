// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/settings/BaseWizardPage.h"

class JavaWizardWidget;

/// For a machine that has no Java to play with.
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
