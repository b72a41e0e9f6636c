// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

#include <optional>

class QWidget;

/// Shares a log with people who help the player.
namespace LogUpload {

/// Asks for confirmation, uploads the log to the player's paste service, and copies the link to the clipboard. Shows
/// the result, even if `parent` is deleted meanwhile. Returns nothing if there is no link. `name` is the log's name.
std::optional<QString> run(QWidget* parent, const QString& name, QString log);

/// Copies the log to the clipboard, without personal data.
void copy(QString log);

/// Removes the middle of a log that is so long that the log-sharing service would cut off its end.
QString shortened(const QString& log);

} // namespace LogUpload
