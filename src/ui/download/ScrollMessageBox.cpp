// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/ScrollMessageBox.h"
#include "ui_ScrollMessageBox.h"

#include <QPushButton>

// Fills the form with the caller's texts and labels the buttons through tr(); the caller can read
// the check box through isOptionChecked.
ScrollMessageBox::ScrollMessageBox(QWidget* parent, const QString& title, const QString& text, const QString& body,
                                   const QString& option)
    : Dialog(parent), m_ui(std::make_unique<Ui::ScrollMessageBox>())
{
    m_ui->setupUi(this);
    setWindowTitle(title);
    m_ui->label->setText(text);
    m_ui->textBrowser->setText(body);
    m_ui->optionCheckBox->setText(option);
    m_ui->optionCheckBox->setVisible(!option.isEmpty());
    m_ui->buttonBox->button(QDialogButtonBox::Cancel)->setText(tr("Cancel"));
    m_ui->buttonBox->button(QDialogButtonBox::Ok)->setText(tr("OK"));
}

// Defined here because deleting the form through unique_ptr needs the full type from
// ui_ScrollMessageBox.h.
ScrollMessageBox::~ScrollMessageBox() = default;

bool ScrollMessageBox::isOptionChecked() const
{
    return m_ui->optionCheckBox->isChecked();
}
