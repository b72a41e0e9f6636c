// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

#include <optional>

class QWidget;

/// Gives a log to those who help the player.
namespace LogUpload {

/// Asks, uploads the log to the player's paste service and puts the link on the clipboard. Tells the player about each
/// end, also when `parent` vanishes meanwhile. Nothing is returned when there is no link. `name` says which log it is.
std::optional<QString> run(QWidget* parent, const QString& name, QString log);

/// Puts the log on the clipboard, without what tells of the player.
void copy(QString log);

/// Leaves out the middle of a log that the log-sharing service would cut off at its end.
QString shortened(const QString& log);

} // namespace LogUpload
