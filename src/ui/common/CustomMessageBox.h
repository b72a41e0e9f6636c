// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QMessageBox>

/// The message boxes of all windows. Their texts can be selected, and their links work.
namespace CustomMessageBox {

/// Waits for the player, and returns whether the answer was "Yes". Returns false when `parent` is deleted meanwhile, so
/// check your pointers afterwards. The question is plain text, so it may contain names from outside.
bool confirm(QWidget* parent, const QString& title, const QString& question,
             QMessageBox::Icon icon = QMessageBox::Question,
             QMessageBox::StandardButton defaultButton = QMessageBox::No);

/// Shows an error, and returns at once. The box stays when `parent` is deleted, so a window may close right afterwards.
/// The reason is plain text, so it may come from outside.
void showError(QWidget* parent, const QString& title, const QString& reason);
/// Like `showError`, for other messages.
void showMessage(QWidget* parent, const QString& title, const QString& text,
                 QMessageBox::Icon icon = QMessageBox::Information);
/// Like `showMessage`, for HTML. Text from outside has to be escaped.
void showHtml(QWidget* parent, const QString& title, const QString& html,
              QMessageBox::Icon icon = QMessageBox::Information);

// These only create a box, for options that the functions above lack, or to wait with `exec()`. The launcher may end
// after its last window or launch, and then closes a box that no code waits for.

/// The text is plain text. The box deletes itself when it is closed.
QMessageBox* plain(QWidget* parent, const QString& title, const QString& text, QMessageBox::Icon icon,
                   QMessageBox::StandardButtons buttons = QMessageBox::Ok,
                   QMessageBox::StandardButton defaultButton = QMessageBox::NoButton);

/// A text that looks like HTML is shown as HTML, so escape texts from outside. Closing the box does not delete it.
/// Without a `parent`, the caller has to.
QMessageBox* selectable(QWidget* parent, const QString& title, const QString& text, QMessageBox::Icon icon,
                        QMessageBox::StandardButtons buttons = QMessageBox::Ok,
                        QMessageBox::StandardButton defaultButton = QMessageBox::NoButton,
                        QCheckBox* checkBox = nullptr);

} // namespace CustomMessageBox
