// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QMessageBox>

/// The message boxes of every window. Their texts can be selected, and their links open.
namespace CustomMessageBox {

/// Waits for the player, and tells whether the answer was "Yes". It also ends, with false, when `parent` vanishes: look
/// again afterwards at what you hold. The question is plain text, so it may name things from outside.
bool confirm(QWidget* parent, const QString& title, const QString& question,
             QMessageBox::Icon icon = QMessageBox::Question,
             QMessageBox::StandardButton defaultButton = QMessageBox::No);

/// Tells what went wrong, and returns at once. The box stays when `parent` vanishes, so a window may close right after.
/// The reason is plain text, so it may come from outside.
void showError(QWidget* parent, const QString& title, const QString& reason);
/// The same for messages that are no errors.
void showMessage(QWidget* parent, const QString& title, const QString& text,
                 QMessageBox::Icon icon = QMessageBox::Information);
/// The same in markup. What comes from outside has to be escaped.
void showHtml(QWidget* parent, const QString& title, const QString& html,
              QMessageBox::Icon icon = QMessageBox::Information);

// These only make a box, for more than the functions above can do, or to wait for the player with `exec()`: the
// launcher may end right after its last window or launch, together with a box that nobody waits for.

/// Nothing in the text is markup. The box deletes itself when it is closed.
QMessageBox* plain(QWidget* parent, const QString& title, const QString& text, QMessageBox::Icon icon,
                   QMessageBox::StandardButtons buttons = QMessageBox::Ok,
                   QMessageBox::StandardButton defaultButton = QMessageBox::NoButton);

/// The text is markup where it looks like it, so none of it may come from outside unescaped. The box stays when it is
/// closed, as a child of `parent`; without a parent the caller deletes it.
QMessageBox* selectable(QWidget* parent, const QString& title, const QString& text, QMessageBox::Icon icon,
                        QMessageBox::StandardButtons buttons = QMessageBox::Ok,
                        QMessageBox::StandardButton defaultButton = QMessageBox::NoButton,
                        QCheckBox* checkBox = nullptr);

} // namespace CustomMessageBox
