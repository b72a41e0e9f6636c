// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QByteArrayList>
#include <QString>

/// Digests of whole files, at the speed of the disk or of the processor's own instructions. Any thread may call this.
namespace FileHash {

enum Type { Sha1, Sha256, Sha512 };

/// In lower-case hexadecimal; empty when the file cannot be read.
QByteArray of(const QString& path, Type type);
/// All in one pass; none when the file cannot be read.
QByteArrayList of(const QString& path, const QList<Type>& types);

} // namespace FileHash
