// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/settings/BaseWizardPage.h"

// Shows a language list as a wizard page, stores a chosen key when the page is validated, and
// clears the setting if the wizard is rejected before that.
class LanguageSelectionWidget;

/// Asks for the language of the launcher.
class LanguageWizardPage : public BaseWizardPage
{
    Q_OBJECT

public:
    explicit LanguageWizardPage(QWidget* parent = nullptr);

    bool wantsRefreshButton() override { return true; }
    void refresh() override;
    void initializePage() override;
    bool validatePage() override;

protected:
    void retranslate() override;

private:
    LanguageSelectionWidget* m_languages;
    bool m_isAnswered = false;
};
