// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/ProxyPage.h"
#include "ui_ProxyPage.h"

#include "core/AppServices.h"
#include "core/SettingsObject.h"

// Binds the proxy settings to their controls through a SettingsForm and hands the saved values to
// AppServices. The controls must be bound before loadSettings, which shows only bound ones. The
// last call sets the enabled state even if loading toggles no button and so sends no signal.
ProxyPage::ProxyPage(QWidget* parent)
    : QWidget(parent), m_ui(std::make_unique<Ui::ProxyPage>()), m_form(AppServices::instance()->settings())
{
    m_ui->setupUi(this);
    m_form.bindChoice({{m_ui->proxyDefaultBtn, "Default"},
                       {m_ui->proxyNoneBtn, "None"},
                       {m_ui->proxySOCKS5Btn, "SOCKS5"},
                       {m_ui->proxyHTTPBtn, "HTTP"}},
                      "ProxyType");
    m_form.bind(m_ui->proxyAddrEdit, "ProxyAddr");
    m_form.bind(m_ui->proxyPortEdit, "ProxyPort");
    m_form.bind(m_ui->proxyUserEdit, "ProxyUser");
    m_form.bind(m_ui->proxyPassEdit, "ProxyPass");
    connect(m_ui->proxyGroup, &QButtonGroup::buttonToggled, this, &ProxyPage::proxyGroupChanged);
    loadSettings();
    proxyGroupChanged();
}

ProxyPage::~ProxyPage() = default;

void ProxyPage::proxyGroupChanged()
{
    const bool hasServer = m_ui->proxySOCKS5Btn->isChecked() || m_ui->proxyHTTPBtn->isChecked();
    m_ui->proxyAddrBox->setEnabled(hasServer);
    m_ui->proxyAuthBox->setEnabled(hasServer);
}

void ProxyPage::loadSettings()
{
    m_form.load();
}

void ProxyPage::applySettings()
{
    // No button is checked while the setting holds a value that none of them stands for. The form
    // would keep that value, so None is chosen to replace it.
    if (!m_ui->proxyGroup->checkedButton())
        m_ui->proxyNoneBtn->setChecked(true);
    m_form.apply();

    AppServices* const app = AppServices::instance();
    // The form has just reloaded its controls, so the fields match the settings.
    app->updateProxySettings(app->settings()->get("ProxyType").toString(), m_ui->proxyAddrEdit->text(),
                             m_ui->proxyPortEdit->value(), m_ui->proxyUserEdit->text(), m_ui->proxyPassEdit->text());
}

bool ProxyPage::apply()
{
    applySettings();
    return true;
}

void ProxyPage::retranslate()
{
    m_ui->retranslateUi(this);
}
