// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/InputDialogs.h"

#include "ui/common/Dialog.h"

#include <QInputDialog>

namespace {

// Runs a prepared QInputDialog and returns its text if accepted; the two public functions differ
// only in whether they offer known texts.
std::optional<QString> ask(QInputDialog& dialog, const QString& title, const QString& label, const QString& text)
{
    // The dialog is on the caller's stack, so a deleted parent must not delete it as a child.
    outliveParent(&dialog);
    dialog.setWindowTitle(title);
    dialog.setLabelText(label);
    dialog.setTextValue(text);
    dialog.resize(400, dialog.sizeHint().height());
    // An accepted empty text is still a value, unlike a cancelled dialog.
    return dialog.exec() == QDialog::Accepted ? std::optional(dialog.textValue()) : std::nullopt;
}

} // namespace

std::optional<QString> InputDialogs::getText(QWidget* parent, const QString& title, const QString& label,
                                             const QString& text)
{
    QInputDialog dialog(parent);
    return ask(dialog, title, label, text);
}

std::optional<QString> InputDialogs::getTextOrChoice(QWidget* parent, const QString& title, const QString& label,
                                                     const QStringList& known, const QString& text)
{
    QInputDialog dialog(parent);
    dialog.setComboBoxEditable(true);
    dialog.setComboBoxItems(known);
    return ask(dialog, title, label, text);
}
