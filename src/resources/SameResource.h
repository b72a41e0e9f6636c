// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

#include <functional>

// What to do where two files want one name in a folder of resources. Works on any thread, and reads the files.

/// Whether a folder needs only one of them: they have the same content, or are mods of the same id, which the game
/// refuses twice.
bool isSameResource(const QString& path, const QString& otherPath);

/// The name itself, or the first one like "1.20 (2).zip" that is free.
QString freeFileName(const QString& fileName, const std::function<bool(const QString& name)>& isFree);

/// The path to use for a disabled file: another name when there is an enabled file of its own. Where older versions of
/// the launcher wrote ".duplicate" in place of ".disabled", no list showed the file.
QString getUniqueResourceName(const QString& path);
