// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/modpacks/OptionalModDialog.h"
#include "ui_OptionalModDialog.h"

#include <QPushButton>
#include <QTimer>

// Lets the player check files in a list and gives back the checked ones. The constructor fills the
// list, and the buttons and the activation of a row then change only the check states of its
// items. Those states are the sole record of the choice, so the result must be read while the
// dialog still exists.
OptionalModDialog::OptionalModDialog(const QStringList& files, QWidget* parent) : Dialog(parent)
{
    // The form holds mere pointers to widgets that the dialog owns, so it may end with the
    // constructor.
    Ui::OptionalModDialog form;
    form.setupUi(this);
    m_list = form.list;
    m_list->addItems(files);
    setAllChecked(Qt::Unchecked); // also makes them checkable

    QPushButton* const ok = form.buttonBox->button(QDialogButtonBox::Ok);
    ok->setText(tr("OK"));
    form.buttonBox->button(QDialogButtonBox::Cancel)->setText(tr("Cancel"));

    connect(form.selectAllButton, &QPushButton::clicked, this, [this] { setAllChecked(Qt::Checked); });
    connect(form.clearAllButton, &QPushButton::clicked, this, [this] { setAllChecked(Qt::Unchecked); });
    connect(m_list, &QListWidget::itemActivated, this, [ok](QListWidgetItem* item) {
        item->setCheckState(item->checkState() == Qt::Checked ? Qt::Unchecked : Qt::Checked);
        ok->setDefault(false); // otherwise the same press of Return would click it
        // With `ok` as the context, the call is dropped if the button is deleted before the event
        // loop gets to it.
        QTimer::singleShot(0, ok, [ok] { ok->setDefault(true); });
    });
}

QStringList OptionalModDialog::getResult() const
{
    QStringList files;
    for (int row = 0; row < m_list->count(); ++row) {
        if (m_list->item(row)->checkState() == Qt::Checked)
            files.append(m_list->item(row)->text());
    }
    return files;
}

void OptionalModDialog::setAllChecked(Qt::CheckState state)
{
    for (int row = 0; row < m_list->count(); ++row)
        m_list->item(row)->setCheckState(state);
}
