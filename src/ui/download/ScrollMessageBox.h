// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/Dialog.h"

#include <memory>

namespace Ui {
class ScrollMessageBox;
}

/// A question with a long text that scrolls, and an optional check box.
class ScrollMessageBox : public Dialog
{
    Q_OBJECT

public:
    /// `text` and `body` may be HTML. `option` is the text of the check box, which is hidden when `option` is empty.
    ScrollMessageBox(QWidget* parent, const QString& title, const QString& text, const QString& body,
                     const QString& option = {});
    ~ScrollMessageBox() override;

    bool isOptionChecked() const;

private:
    std::unique_ptr<Ui::ScrollMessageBox> m_ui;
};
