// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

/// Which files can be the icon of an instance, and what to know of pictures that players get from strangers.
namespace IconUtils {

/// The absolute path of an icon file directly in `folder` that has the name, with or without its suffix.
/// Empty when there is none.
QString findBestIconIn(const QString& folder, const QString& name);

/// Upper and lower case count.
bool isIconSuffix(const QString& suffix);

/// For file dialogs, such as "(*.svg *.png)".
QString getIconFilter();

/// A drawing can, and that of a modpack or a cat pack might name a file that never ends.
bool showsOtherFiles(const QString& picture);

} // namespace IconUtils
