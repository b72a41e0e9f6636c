// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QMap>
#include <QString>
#include <QVariant>

#include <optional>

/// The values of a text in the INI format of QSettings, under "section/key" or, in the section "General", the key
/// alone. Nothing for a damaged text.
///
/// For files that others may have made: QSettings itself builds whatever a value describes, of any kind, depth and
/// size. Here it is a text, bytes, or a list or map of texts. Any other value is left out, and `isPlain` becomes false.
std::optional<QMap<QString, QVariant>> readIniText(QByteArrayView text, bool* isPlain = nullptr);
/// Nothing also for a file that cannot be read.
std::optional<QMap<QString, QVariant>> readIniFile(const QString& path, bool* isPlain = nullptr);
