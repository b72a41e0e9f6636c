// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QStringList>

#include <optional>

class QWidget;

/// Asks the player for a line of text, in a dialog with room for long names. Nothing comes back when the player cancels
/// or the parent has vanished.
namespace InputDialogs {

std::optional<QString> getText(QWidget* parent, const QString& title, const QString& label, const QString& text = {});
/// The player may also choose one of the known ones.
std::optional<QString> getTextOrChoice(QWidget* parent, const QString& title, const QString& label,
                                       const QStringList& known, const QString& text = {});

} // namespace InputDialogs
