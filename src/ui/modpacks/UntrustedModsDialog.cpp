// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/modpacks/UntrustedModsDialog.h"
#include "ui_UntrustedModsDialog.h"

#include <QPushButton>
#include <QTimer>

// Warns of the listed files and holds back OK, which follows the checkbox, while a timer enables
// that checkbox after three seconds.
UntrustedModsDialog::UntrustedModsDialog(const QStringList& files, QWidget* parent) : Dialog(parent)
{
    Ui::UntrustedModsDialog form;
    form.setupUi(this);
    form.modList->addItems(files);

    QPushButton* const ok = form.buttonBox->button(QDialogButtonBox::Ok);
    ok->setText(tr("OK"));
    ok->setEnabled(false);
    form.buttonBox->button(QDialogButtonBox::Cancel)->setText(tr("Cancel"));
    // The signal passes the new check state, so clearing the box disables OK again.
    connect(form.confirmCheckbox, &QCheckBox::clicked, ok, &QPushButton::setEnabled);

    // As a child of the dialog, the timer goes away with it when the player cancels early.
    auto* const pause = new QTimer(this);
    pause->setSingleShot(true);
    connect(pause, &QTimer::timeout, form.confirmCheckbox, [box = form.confirmCheckbox] { box->setEnabled(true); });
    pause->start(std::chrono::seconds(3));
}
