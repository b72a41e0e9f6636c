// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/accounts/ChooseOfflineNameDialog.h"
#include "ui_ChooseOfflineNameDialog.h"

#include "ui/accounts/PlayerNameValidator.h"

#include <QPushButton>

ChooseOfflineNameDialog::ChooseOfflineNameDialog(const QString& message, QWidget* parent)
    : Dialog(parent), m_ui(std::make_unique<Ui::ChooseOfflineNameDialog>()), m_validator(new PlayerNameValidator(this))
{
    m_ui->setupUi(this);
    m_ui->buttonBox->button(QDialogButtonBox::Ok)->setText(tr("OK"));
    m_ui->buttonBox->button(QDialogButtonBox::Cancel)->setText(tr("Cancel"));
    m_ui->label->setText(message);

    QCheckBox* allowInvalid = m_ui->allowInvalidUsernames;
    // Qt only wraps tool tips with markup.
    allowInvalid->setToolTip(Qt::convertFromPlainText(allowInvalid->toolTip(), Qt::WhiteSpaceNormal));
    connect(allowInvalid, &QCheckBox::toggled, this, &ChooseOfflineNameDialog::allowInvalidNames);

    m_ui->usernameTextBox->setValidator(m_validator);
    connect(m_ui->usernameTextBox, &QLineEdit::textEdited, this, &ChooseOfflineNameDialog::updateAcceptAllowed);
    updateAcceptAllowed();
}

ChooseOfflineNameDialog::~ChooseOfflineNameDialog() = default;

QString ChooseOfflineNameDialog::getUsername() const
{
    return m_ui->usernameTextBox->text();
}

void ChooseOfflineNameDialog::setUsername(const QString& name)
{
    m_ui->usernameTextBox->setText(name);
    updateAcceptAllowed();
}

void ChooseOfflineNameDialog::updateAcceptAllowed()
{
    const bool isAllowed = m_ui->allowInvalidUsernames->isChecked() ? !getUsername().isEmpty()
                                                                    : m_ui->usernameTextBox->hasAcceptableInput();
    m_ui->buttonBox->button(QDialogButtonBox::Ok)->setEnabled(isAllowed);
}

void ChooseOfflineNameDialog::allowInvalidNames(bool allow)
{
    const QString name = getUsername();
    m_ui->usernameTextBox->setValidator(allow ? nullptr : m_validator);
    // The field undoes edits that make a valid text invalid. Setting the text again tells it whether the text is valid.
    m_ui->usernameTextBox->clear();
    setUsername(name);
}
