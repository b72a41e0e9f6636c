// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QMap>
#include <QString>
#include <QVariant>

#include <optional>

/// Parses the INI format of QSettings. Keys are "section/key" or, in the section "General", just "key". Returns nullopt
/// if the text is damaged.
///
/// Use this for untrusted files: QSettings itself constructs whatever type a value describes, of any depth and size.
/// Values here are strings, bytes, or lists or maps of strings. Any other is left out.
std::optional<QMap<QString, QVariant>> readIniText(QByteArrayView text);
/// Returns nullopt also if the file cannot be read.
std::optional<QMap<QString, QVariant>> readIniFile(const QString& path);
