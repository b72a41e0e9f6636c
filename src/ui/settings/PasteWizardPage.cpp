// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/PasteWizardPage.h"
#include "ui_PasteWizardPage.h"

#include "core/AppServices.h"
#include "core/SettingsObject.h"
#include "net/PasteUpload.h"

PasteWizardPage::PasteWizardPage(QWidget* parent)
    : BaseWizardPage(parent), m_ui(std::make_unique<Ui::PasteWizardPage>())
{
    m_ui->setupUi(this);
    PasteWizardPage::retranslate();
}

PasteWizardPage::~PasteWizardPage() = default;

bool PasteWizardPage::validatePage()
{
    SettingsObject* settings = AppServices::instance()->settings();
    const QString previousAddress = settings->get("PastebinURL").toString();
    settings->reset("PastebinURL");
    if (m_ui->previousSettingsRadioButton->isChecked()) {
        settings->set("PastebinType", int(PasteUpload::FileUpload));
        if (previousAddress != PasteUpload::PasteTypes[PasteUpload::FileUpload].defaultBase)
            settings->set("PastebinCustomAPIBase", previousAddress);
    }
    return true;
}

void PasteWizardPage::retranslate()
{
    m_ui->retranslateUi(this);
    m_ui->label->setText(tr("Logs that you share now go to %1, unless you choose another service. You have used the "
                            "earlier default service so far. Which one would you like to use?")
                             .arg(PasteUpload::PasteTypes[PasteUpload::LogShare].name));
}
