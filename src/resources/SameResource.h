// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QSet>
#include <QString>

#include <functional>

// Resolves name conflicts in a folder of resources. Works on any thread, and reads the files.

/// The ids of all mods in a file. Empty for other files.
QSet<QString> modIdsIn(const QString& path);

/// Whether the new file can replace the old one: it has the same content, or all mods of the old file. The game only
/// loads one mod with the same id.
bool hasSameContentOrMods(const QString& oldPath, const QString& newPath);

/// Returns the name, or the first free one such as "1.20 (2).zip".
QString freeFileName(const QString& fileName, const std::function<bool(const QString& name)>& isFree);

/// Returns the path to use for a disabled file: with another name if there is an enabled file of the same name.
/// Replaces the ending ".duplicate" of older versions of the launcher, which hid the file from all lists.
QString getUniqueResourceName(const QString& path);
