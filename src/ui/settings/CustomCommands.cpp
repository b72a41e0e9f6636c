// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/CustomCommands.h"
#include "ui_CustomCommands.h"

// Shows three commands as text fields and hands back their current text; nothing is stored here.
// The override box enables or disables the fields through its `toggled` signal, so `initialize`
// sets the box and the fields follow.
CustomCommands::CustomCommands(QWidget* parent) : QWidget(parent), m_ui(std::make_unique<Ui::CustomCommands>())
{
    m_ui->setupUi(this);
    connect(m_ui->overrideCheckBox, &QCheckBox::toggled, m_ui->customCommandsWidget, &QWidget::setEnabled);
}

CustomCommands::~CustomCommands() = default;

void CustomCommands::initialize(bool checkable, bool checked, const QString& prelaunch, const QString& wrapper,
                                const QString& postexit)
{
    m_ui->overrideCheckBox->setVisible(checkable);
    // Without a visible box its state stays as it was, and so do the enabled state of the fields
    // and the result of `checked()`.
    if (checkable)
        m_ui->overrideCheckBox->setChecked(checked);
    m_ui->preLaunchCmdTextBox->setText(prelaunch);
    m_ui->wrapperCmdTextBox->setText(wrapper);
    m_ui->postExitCmdTextBox->setText(postexit);
}

bool CustomCommands::checked() const
{
    return m_ui->overrideCheckBox->isChecked();
}

QString CustomCommands::prelaunchCommand() const
{
    return m_ui->preLaunchCmdTextBox->text();
}

QString CustomCommands::wrapperCommand() const
{
    return m_ui->wrapperCmdTextBox->text();
}

QString CustomCommands::postexitCommand() const
{
    return m_ui->postExitCmdTextBox->text();
}

void CustomCommands::retranslate()
{
    m_ui->retranslateUi(this);
}
