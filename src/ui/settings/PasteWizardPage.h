// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/settings/BaseWizardPage.h"

#include <QVariant>

#include <memory>

namespace Ui {
class PasteWizardPage;
}

/// Asks whether to keep the service for sharing logs that was set in an earlier version.
class PasteWizardPage : public BaseWizardPage
{
    Q_OBJECT

public:
    explicit PasteWizardPage(QWidget* parent = nullptr);
    ~PasteWizardPage() override;

    bool validatePage() override;

protected:
    void retranslate() override;

private:
    const std::unique_ptr<Ui::PasteWizardPage> m_ui;
    // The previous settings, as the player may come back to this page and answer differently.
    const QString m_previousAddress;
    const QVariant m_type;
    const QVariant m_ownAddress;
};
