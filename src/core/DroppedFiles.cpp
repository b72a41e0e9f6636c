// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/DroppedFiles.h"

#include <QMimeData>
#include <QUrl>

// Checks the drop first and then gathers its local paths, so that `take` is called at most once,
// with all files together.
bool takeDroppedFiles(const QMimeData* data, Qt::DropAction action, Qt::DropActions supported,
                      const std::function<void(const QStringList&)>& take)
{
    if (action == Qt::IgnoreAction)
        return true;
    if (!data || !data->hasUrls() || !(supported & action))
        return false;
    QStringList files;
    for (const QUrl& url : data->urls()) {
        if (url.isLocalFile())
            files.append(url.toLocalFile());
    }
    if (!files.isEmpty())
        take(files);
    // Also reached when no URL was local: the drop counts as accepted, although `take` was not
    // called.
    return true;
}
