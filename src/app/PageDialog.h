// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/Dialog.h"

class BasePageProvider;
class PageContainer;
class QDialogButtonBox;

/// A window of pages that are applied together. OK and the title bar's button apply them; Cancel drops all edits.
class PageDialog : public Dialog
{
    Q_OBJECT

public:
    /// The provider outlives the dialog.
    PageDialog(BasePageProvider* provider, const QString& defaultPageId, QWidget* parent = nullptr);

    /// Where the player goes on: the control of that name on the page that was opened.
    void showField(const QString& name);

    void accept() override;

signals:
    void applied();

protected:
    void retranslate() override;
    void closeEvent(QCloseEvent* event) override;

private:
    bool handleClose();

    BasePageProvider* const m_provider;
    PageContainer* const m_container;
    QDialogButtonBox* const m_buttons;
};
