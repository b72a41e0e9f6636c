// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/BasePage.h"

#include <QMainWindow>

#include <memory>

namespace Ui {
class AccountListPage;
}

/// The player's accounts, as a page of the launcher's settings. What is done here counts at once.
class AccountListPage : public QMainWindow, public BasePage
{
    Q_OBJECT

public:
    explicit AccountListPage(QWidget* parent = nullptr);
    ~AccountListPage() override;

    QString id() const override { return "accounts"; }
    QString displayName() const override;
    QIcon icon() const override;
    QString helpPage() const override;
    void retranslate() override;

private:
    std::unique_ptr<Ui::AccountListPage> m_ui;
};
