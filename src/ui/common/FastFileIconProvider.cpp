// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/FastFileIconProvider.h"

#include <QApplication>
#include <QStyle>

// Fetches four standard icons from the style once, and then picks one by whether a file is a
// folder and whether it is a link. The application must exist before this is constructed.
FastFileIconProvider::FastFileIconProvider()
    : m_file(QApplication::style()->standardIcon(QStyle::SP_FileIcon))
    , m_fileLink(QApplication::style()->standardIcon(QStyle::SP_FileLinkIcon))
    , m_folder(QApplication::style()->standardIcon(QStyle::SP_DirIcon))
    , m_folderLink(QApplication::style()->standardIcon(QStyle::SP_DirLinkIcon))
{
}

QIcon FastFileIconProvider::icon(const QFileInfo& info) const
{
    const bool isLink = info.isSymbolicLink() || info.isAlias() || info.isShortcut();
    // This follows symbolic links, so a link to a folder gets the icon of a folder link.
    if (info.isDir())
        return isLink ? m_folderLink : m_folder;
    return isLink ? m_fileLink : m_file;
}
