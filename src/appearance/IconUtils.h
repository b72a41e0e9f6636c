// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

class QIcon;

/// Finds and reads the files of instance icons, which may come from strangers.
namespace IconUtils {

/// The absolute path of an icon file directly in `folder` that has the name, with or without its suffix.
/// Empty when there is none.
QString findBestIconIn(const QString& folder, const QString& name);

bool isIconSuffix(const QString& suffix);

/// The filter for file dialogs, such as "(*.svg *.png)".
QString getIconFilter();

/// Returns an icon that reads the file when it is shown, in the shown size. Null when the file is no valid picture, or
/// an unsafe one.
QIcon iconFromFile(const QString& path);

} // namespace IconUtils
