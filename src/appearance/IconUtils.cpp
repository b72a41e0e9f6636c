// SPDX-License-Identifier: GPL-3.0-or-later
#include "appearance/IconUtils.h"

#include <QDirIterator>

namespace {
const QStringList iconSuffixes = {"svg", "png", "ico", "gif", "jpg", "jpeg", "webp"};
}

namespace IconUtils {

QString findBestIconIn(const QString& folder, const QString& name)
{
    for (QDirIterator files(folder, QDir::Files); files.hasNext();) {
        const QFileInfo file = files.nextFileInfo();
        if ((file.completeBaseName() == name || file.fileName() == name) && isIconSuffix(file.suffix()))
            return file.absoluteFilePath();
    }
    return {};
}

bool isIconSuffix(const QString& suffix)
{
    return iconSuffixes.contains(suffix);
}

QString getIconFilter()
{
    return "(*." + iconSuffixes.join(" *.") + ')';
}

} // namespace IconUtils
