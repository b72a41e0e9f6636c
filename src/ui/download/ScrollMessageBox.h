// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/Dialog.h"

#include <memory>

namespace Ui {
class ScrollMessageBox;
}

/// A question with a long text below it, and on request a box to tick.
class ScrollMessageBox : public Dialog
{
    Q_OBJECT

public:
    /// `text` is markup, `body` is where it looks like it. Without an `option` there is no box to tick.
    ScrollMessageBox(QWidget* parent, const QString& title, const QString& text, const QString& body,
                     const QString& option = {});
    ~ScrollMessageBox() override;

    bool isOptionChecked() const;

private:
    std::unique_ptr<Ui::ScrollMessageBox> m_ui;
};
