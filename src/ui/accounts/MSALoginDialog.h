// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "accounts/MinecraftAccount.h"
#include "ui/common/Dialog.h"

#include <memory>

namespace Ui {
class MSALoginDialog;
}

/// Signs in with a new Microsoft account. Offers two ways at the same time: the browser in the upper half, and a code
/// for any device in the lower half. The first that gets a token from Microsoft stops the other one. When one fails,
/// both end.
class MSALoginDialog : public Dialog
{
    Q_OBJECT

public:
    explicit MSALoginDialog(QWidget* parent = nullptr);
    ~MSALoginDialog() override;

    /// Returns a signed-in account, which the caller adds to the list, or null.
    static MinecraftAccount::Ptr newAccount(QWidget* parent);
    /// Converts the reason of a failed sign-in to HTML. Escapes all markup except for links, as the text may come from
    /// a service. Lines still end in "\n".
    static QString reasonToHtml(const QString& reason);

    /// A text that asks the player to set a client ID, without which nobody can sign in with Microsoft.
    static QString missingClientIdText();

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
    void stopOtherFlowIfSignedIn(AuthFlow::Ptr& other, QWidget* half);
    void showOnly(QWidget* half);

    std::unique_ptr<Ui::MSALoginDialog> m_ui;
    MinecraftAccount::Ptr m_account; // declared before the flows, which must be destroyed first
    AuthFlow::Ptr m_authFlow;
    AuthFlow::Ptr m_deviceFlow;
    QUrl m_url;
};
