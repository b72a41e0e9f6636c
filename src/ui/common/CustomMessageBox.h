// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QMessageBox>

/// The message box of every window: its text can be selected and its links open.
namespace CustomMessageBox {

/// Not shown yet. It stays when it is closed, as a child of `parent`; without a parent the caller deletes it.
QMessageBox* selectable(QWidget* parent, const QString& title, const QString& text, QMessageBox::Icon icon,
                        QMessageBox::StandardButtons buttons = QMessageBox::Ok,
                        QMessageBox::StandardButton defaultButton = QMessageBox::NoButton,
                        QCheckBox* checkBox = nullptr);

/// For names, reasons and links from outside: nothing in the text is markup. Deletes itself when it is closed.
QMessageBox* plain(QWidget* parent, const QString& title, const QString& text, QMessageBox::Icon icon,
                   QMessageBox::StandardButtons buttons = QMessageBox::Ok,
                   QMessageBox::StandardButton defaultButton = QMessageBox::NoButton);

} // namespace CustomMessageBox
