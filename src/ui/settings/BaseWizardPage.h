// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QEvent>
#include <QWizardPage>

/// One question of a first start. Its texts follow the language that the player may have chosen just before.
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
