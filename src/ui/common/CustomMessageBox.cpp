// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/CustomMessageBox.h"

#include <QAbstractButton>

QMessageBox* CustomMessageBox::selectable(QWidget* parent, const QString& title, const QString& text,
                                          QMessageBox::Icon icon, QMessageBox::StandardButtons buttons,
                                          QMessageBox::StandardButton defaultButton, QCheckBox* checkBox)
{
    auto* box = new QMessageBox(icon, title, text, buttons, parent);
    box->setDefaultButton(defaultButton);
    box->setTextInteractionFlags(Qt::TextBrowserInteraction);
    if (checkBox)
        box->setCheckBox(checkBox);

    // Text that can be selected would take the keyboard first.
    const QList<QAbstractButton*> all = box->buttons();
    if (defaultButton == QMessageBox::NoButton && !all.isEmpty())
        all.first()->setFocus();
    return box;
}

QMessageBox* CustomMessageBox::plain(QWidget* parent, const QString& title, const QString& text, QMessageBox::Icon icon,
                                     QMessageBox::StandardButtons buttons, QMessageBox::StandardButton defaultButton)
{
    QMessageBox* const box = selectable(parent, title, text, icon, buttons, defaultButton);
    box->setTextFormat(Qt::PlainText);
    box->setAttribute(Qt::WA_DeleteOnClose);
    return box;
}
