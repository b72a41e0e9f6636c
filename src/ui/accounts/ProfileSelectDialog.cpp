// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/accounts/ProfileSelectDialog.h"
#include "ui_ProfileSelectDialog.h"

#include "accounts/AccountList.h"
#include "core/AppServices.h"
#include "ui/accounts/HideCheckboxProxyModel.h"

#include <QPushButton>

// Shows the account list through a proxy without check boxes and remembers the account that the
// player confirms. OK and a double click both end in `acceptSelection()`, which stores the account
// before it closes the dialog. Cancel leaves it null.
ProfileSelectDialog::ProfileSelectDialog(const QString& message, int flags, QWidget* parent)
    : Dialog(parent), m_ui(std::make_unique<Ui::ProfileSelectDialog>())
{
    m_ui->setupUi(this);
    m_ui->buttonBox->button(QDialogButtonBox::Ok)->setText(tr("OK"));
    m_ui->buttonBox->button(QDialogButtonBox::Cancel)->setText(tr("Cancel"));

    m_ui->msgLabel->setText(message);
    m_ui->msgLabel->setVisible(!message.isEmpty());
    m_ui->globalDefaultCheck->setVisible(flags & GlobalDefaultCheck);
    qDebug() << "Choosing an account, flags" << flags;

    auto* accounts = new HideCheckboxProxyModel(this);
    accounts->setSourceModel(AppServices::instance()->accounts());
    m_ui->view->setModel(accounts);
    // Needs the model to be set. With an empty list the index is invalid, so no row becomes
    // current.
    m_ui->view->setCurrentIndex(accounts->index(0, 0));
    connect(m_ui->view, &QAbstractItemView::doubleClicked, this, &ProfileSelectDialog::acceptSelection);
    connect(m_ui->buttonBox, &QDialogButtonBox::accepted, this, &ProfileSelectDialog::acceptSelection);
    connect(m_ui->buttonBox, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

ProfileSelectDialog::~ProfileSelectDialog() = default;

bool ProfileSelectDialog::useAsGlobalDefault() const
{
    return m_ui->globalDefaultCheck->isChecked();
}

void ProfileSelectDialog::acceptSelection()
{
    const QModelIndexList selection = m_ui->view->selectionModel()->selectedIndexes();
    // The proxy blanks only the check state, so the account pointer comes through from the source
    // model. Without a selection the dialog still closes, with a null account.
    if (!selection.isEmpty())
        m_selected = selection.first().data(AccountList::AccountPointerRole).value<MinecraftAccount::Ptr>();
    close();
}
