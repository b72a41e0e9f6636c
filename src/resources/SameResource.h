// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

#include <functional>

// Resolves name conflicts in a folder of resources. Works on any thread, and reads the files.

/// Whether the files have the same content, or are mods with the same id, which the game only loads once.
bool isSameResource(const QString& path, const QString& otherPath);

/// Returns the name, or the first free one such as "1.20 (2).zip".
QString freeFileName(const QString& fileName, const std::function<bool(const QString& name)>& isFree);

/// Returns the path to use for a disabled file: with another name if there is an enabled file of the same name.
/// Replaces the ending ".duplicate" of older versions of the launcher, which hid the file from all lists.
QString getUniqueResourceName(const QString& path);
