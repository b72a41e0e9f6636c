// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/PasteWizardPage.h"
#include "ui_PasteWizardPage.h"

#include "core/AppServices.h"
#include "core/SettingsObject.h"
#include "net/PasteUpload.h"

// Splits the old address for shared logs into a type and a custom base address. The constructor
// copies the three settings once, and validatePage derives its result only from these copies and
// the radio button, so running it again fully replaces the earlier answer.
PasteWizardPage::PasteWizardPage(QWidget* parent)
    : BaseWizardPage(parent)
    , m_ui(std::make_unique<Ui::PasteWizardPage>())
    , m_previousAddress(AppServices::instance()->settings()->get("PastebinURL").toString())
    , m_type(AppServices::instance()->settings()->get("PastebinType"))
    , m_ownAddress(AppServices::instance()->settings()->get("PastebinCustomAPIBase"))
{
    m_ui->setupUi(this);
    PasteWizardPage::retranslate();
}

PasteWizardPage::~PasteWizardPage() = default;

bool PasteWizardPage::validatePage()
{
    SettingsObject* settings = AppServices::instance()->settings();
    const bool isKept = m_ui->previousSettingsRadioButton->isChecked();
    // The default address of FileUpload needs no custom base. In that case the custom base from
    // before is written back, even if the player keeps the service.
    const bool isOwn = m_previousAddress != PasteUpload::PasteTypes[PasteUpload::FileUpload].defaultBase;
    settings->reset("PastebinURL");
    settings->set("PastebinType", isKept ? int(PasteUpload::FileUpload) : m_type);
    settings->set("PastebinCustomAPIBase", isKept && isOwn ? m_previousAddress : m_ownAddress);
    return true;
}

void PasteWizardPage::retranslate()
{
    m_ui->retranslateUi(this);
    m_ui->label->setText(
        tr("The default service for sharing logs has changed to %1. Please choose what to do with your "
           "settings for it.")
            .arg(PasteUpload::PasteTypes[PasteUpload::LogShare].name));
}
