// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QStringList>

#include <optional>

class QFileInfo;
class QWidget;

/// Leaves out the middle of a log that the log-sharing service would cut off at its end.
QString truncateLogForLogShare(const QString& log);

namespace GuiUtil {

/// Asks, uploads the log to the player's paste service and puts the link on the clipboard. Tells the player about
/// each end. Nothing is returned when there is no link.
std::optional<QString> uploadPaste(const QString& name, const QString& text, QWidget* parent);
std::optional<QString> uploadPaste(const QString& name, const QFileInfo& file, QWidget* parent);

/// For dialogs on the stack of who opens them: a window closes when its instance vanishes, and would delete them, too.
void outliveParent(QWidget* dialog);
/// Makes room for texts that wrap, of which a layout by itself only counts one line. The window never shrinks.
void growToFit(QWidget* window);

/// What a window remembers of itself, such as its geometry. The launcher's settings hold it as text.
QByteArray storedWindowState(const QString& setting);
void storeWindowState(const QString& setting, const QByteArray& state);

/// Without what tells of the player.
void setClipboardText(QString text);

/// Asks for existing files. Starts where the last dialog with the same `context` was left, else in `defaultPath`.
QString BrowseForFile(const QString& context, const QString& caption, const QString& filter, const QString& defaultPath,
                      QWidget* parent);
QStringList BrowseForFiles(const QString& context, const QString& caption, const QString& filter,
                           const QString& defaultPath, QWidget* parent);

} // namespace GuiUtil
