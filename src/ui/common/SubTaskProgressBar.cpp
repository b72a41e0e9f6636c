// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/SubTaskProgressBar.h"
#include "ui_SubTaskProgressBar.h"

// Passes the range, value and texts on to the widgets that `setupUi` creates in the constructor,
// and keeps no copies of them.
SubTaskProgressBar::SubTaskProgressBar(QWidget* parent)
    : QWidget(parent), m_ui(std::make_unique<Ui::SubTaskProgressBar>())
{
    m_ui->setupUi(this);
}

// Defined here because `std::unique_ptr` needs the complete `Ui` class to delete it.
SubTaskProgressBar::~SubTaskProgressBar() = default;

void SubTaskProgressBar::setRange(int minimum, int maximum)
{
    m_ui->progressBar->setRange(minimum, maximum);
}

void SubTaskProgressBar::setValue(int value)
{
    m_ui->progressBar->setValue(value);
}

void SubTaskProgressBar::setStatus(const QString& status)
{
    m_ui->statusLabel->setText(status);
}

void SubTaskProgressBar::setDetails(const QString& details)
{
    m_ui->statusDetailsLabel->setText(details);
}
