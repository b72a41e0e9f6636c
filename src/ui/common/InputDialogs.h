// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QStringList>

#include <optional>

class QWidget;

/// Asks the player for a line of text, in a dialog wide enough for long names. Returns nothing when the player cancels
/// or the parent is deleted.
namespace InputDialogs {

std::optional<QString> getText(QWidget* parent, const QString& title, const QString& label, const QString& text = {});
/// The player may also choose one of the `known` texts.
std::optional<QString> getTextOrChoice(QWidget* parent, const QString& title, const QString& label,
                                       const QStringList& known, const QString& text = {});

} // namespace InputDialogs
