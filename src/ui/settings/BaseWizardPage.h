// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QEvent>
#include <QWizardPage>

/// A page of `SetupWizard`. Its texts change when the player chooses another language on the page before.
class BaseWizardPage : public QWizardPage
{
    Q_OBJECT

public:
    using QWizardPage::QWizardPage;

    /// Whether the wizard shows its refresh button, which calls `refresh`.
    virtual bool wantsRefreshButton() { return false; }
    virtual void refresh() {}

protected:
    virtual void retranslate() = 0;

    void changeEvent(QEvent* event) override
    {
        if (event->type() == QEvent::LanguageChange)
            retranslate();
        QWizardPage::changeEvent(event);
    }
};
