// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "accounts/MinecraftAccount.h"
#include "ui/common/Dialog.h"

#include <memory>

namespace Ui {
class MSALoginDialog;
}

/// Signs a new Microsoft account in. Two ways are open at the same time, the upper half for the browser and the lower
/// half for a code that the player enters on any device. The first that gets past Microsoft goes on alone; the first
/// that fails ends both.
class MSALoginDialog : public Dialog
{
    Q_OBJECT

public:
    explicit MSALoginDialog(QWidget* parent = nullptr);
    ~MSALoginDialog() override;

    /// An account that is signed in, and not in the list yet. Null when there is none.
    static MinecraftAccount::Ptr newAccount(QWidget* parent);
    /// Why a sign-in failed is text, which a service may have written. Only its links count, as they lead to pages that
    /// help. Lines still end in "\n".
    static QString reasonToHtml(const QString& reason);

    /// Why nobody can sign in with Microsoft yet, and what to do.
    static QString noIdentifierText();

    int exec() override;
    void done(int result) override;

private slots:
    void onAuthFlowStatus(const QString& status);
    void onDeviceFlowStatus(const QString& status);
    void authorizeWithBrowser(const QUrl& url);
    void authorizeWithBrowserWithExtra(const QString& url, const QString& code);
    void onTaskFailed(const QString& reason);

    void openLoginPage();
    void copyCode();

private:
    void stop(AuthFlow::Ptr& flow);
    void stopFlows();
    void goOnWithout(AuthFlow::Ptr& other, QWidget* half);
    void showOnly(QWidget* half);

    std::unique_ptr<Ui::MSALoginDialog> m_ui;
    MinecraftAccount::Ptr m_account; // before the flows, which must go first
    AuthFlow::Ptr m_authFlow;
    AuthFlow::Ptr m_deviceFlow;
    QUrl m_url;
};
