// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/ThemeWizardPage.h"

#include <QVBoxLayout>

// Places the appearance widget at the top of the page without margins, while the stretch below
// takes the spare height.
ThemeWizardPage::ThemeWizardPage(QWidget* parent) : BaseWizardPage(parent)
{
    setTitle(tr("Appearance"));
    setSubTitle(tr("Select theme and icons to use"));
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(&m_appearance);
    layout->addStretch();
}
