// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

#include <functional>

// Resolves name conflicts in a folder of resources. Works on any thread, and reads the files.

/// Whether the files have the same content, or are mods with the same id, which the game only loads once.
bool isSameResource(const QString& path, const QString& otherPath);

/// Returns the name, or the first free one such as "1.20 (2).zip".
QString freeFileName(const QString& fileName, const std::function<bool(const QString& name)>& isFree);

/// The path to use for a disabled file: another name when there is an enabled file of its own. Where older versions of
/// the launcher wrote ".duplicate" in place of ".disabled", no list showed the file.
QString getUniqueResourceName(const QString& path);
