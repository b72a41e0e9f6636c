// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

class QIcon;

/// Which files can be the icon of an instance, and how to show pictures that players got from strangers.
namespace IconUtils {

/// The absolute path of an icon file directly in `folder` that has the name, with or without its suffix.
/// Empty when there is none.
QString findBestIconIn(const QString& folder, const QString& name);

bool isIconSuffix(const QString& suffix);

/// For file dialogs, such as "(*.svg *.png)".
QString getIconFilter();

/// Reads a picture when it is shown, and in that size. Null when the file holds none, or none yet, or one that must not
/// be read.
QIcon pictureFrom(const QString& path);

} // namespace IconUtils
