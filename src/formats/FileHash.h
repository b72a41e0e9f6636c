// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QByteArrayList>
#include <QString>

/// Computes digests of whole files. May be called on any thread.
namespace FileHash {

enum Type { Sha1, Sha256, Sha512 };

/// In lower-case hexadecimal; empty when the file cannot be read.
QByteArray of(const QString& path, Type type);
/// Reads the file only once. Returns an empty list when the file cannot be read.
QByteArrayList of(const QString& path, const QList<Type>& types);

} // namespace FileHash
