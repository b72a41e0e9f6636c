// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/LoginWizardPage.h"
#include "ui_LoginWizardPage.h"

#include "accounts/AccountList.h"
#include "core/AppServices.h"
#include "ui/accounts/MSALoginDialog.h"

// Lets the player sign in from a wizard page, makes the new account the default and moves the
// wizard on.
LoginWizardPage::LoginWizardPage(QWidget* parent)
    : BaseWizardPage(parent), m_ui(std::make_unique<Ui::LoginWizardPage>())
{
    m_ui->setupUi(this);
    connect(m_ui->pushButton, &QPushButton::clicked, this, &LoginWizardPage::on_pushButton_clicked);
}

LoginWizardPage::~LoginWizardPage() = default;

void LoginWizardPage::on_pushButton_clicked()
{
    // Hidden while the dialog, which has no parent, is open, and shown again even if no account
    // comes back.
    wizard()->hide();
    const MinecraftAccount::Ptr account = MSALoginDialog::newAccount(nullptr);
    wizard()->show();
    if (!account)
        return;

    AccountList* accounts = AppServices::instance()->accounts();
    accounts->addAccount(account);
    accounts->setDefaultAccount(account);
    // The last page has no next one, so the wizard is finished instead.
    if (wizard()->currentId() == wizard()->pageIds().last())
        wizard()->accept();
    else
        wizard()->next();
}

void LoginWizardPage::retranslate()
{
    m_ui->retranslateUi(this);
}
