// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/Dialog.h"

class BasePageProvider;
class PageContainer;
class QDialogButtonBox;

/// A dialog of pages that are saved together. OK and closing the window save them; Cancel discards all edits.
class PageDialog : public Dialog
{
    Q_OBJECT

public:
    /// The provider has to outlive the dialog.
    PageDialog(BasePageProvider* provider, const QString& defaultPageId, QWidget* parent = nullptr);

    /// Scrolls to the control with this object name, and gives it the focus.
    void focusField(const QString& name);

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
