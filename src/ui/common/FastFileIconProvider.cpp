// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/FastFileIconProvider.h"

#include <QApplication>
#include <QStyle>

QIcon FastFileIconProvider::icon(const QFileInfo& info) const
{
    const bool isLink = info.isSymbolicLink() || info.isAlias() || info.isShortcut();
    if (info.isDir())
        return QApplication::style()->standardIcon(isLink ? QStyle::SP_DirLinkIcon : QStyle::SP_DirIcon);
    return QApplication::style()->standardIcon(isLink ? QStyle::SP_FileLinkIcon : QStyle::SP_FileIcon);
}
