// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/BasePage.h"
#include "ui/settings/SettingsForm.h"

#include <QWidget>

#include <memory>

namespace Ui {
class ProxyPage;
}

/// The page with the launcher's proxy settings. Changes apply to all later requests.
class ProxyPage : public QWidget, public BasePage
{
    Q_OBJECT

public:
    explicit ProxyPage(QWidget* parent = nullptr);
    // Defined in the source file, where Ui::ProxyPage is a complete type, as unique_ptr needs to
    // delete it.
    ~ProxyPage() override;

    QString id() const override { return "proxy-settings"; }
    QString displayName() const override { return tr("Proxy"); }
    QIcon icon() const override { return QIcon::fromTheme("proxy"); }
    QString helpPage() const override { return "Proxy-settings"; }
    bool apply() override;
    void retranslate() override;

private:
    void loadSettings();
    void applySettings();
    // Reads the buttons itself, so the constructor can call it without a signal.
    void proxyGroupChanged();

    std::unique_ptr<Ui::ProxyPage> m_ui;
    // The bound controls are children of the page. The base class deletes them after the members,
    // so they outlive the form.
    SettingsForm m_form;
};
