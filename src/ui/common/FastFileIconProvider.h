// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QFileIconProvider>

/// An icon provider for large file trees: all files share one icon and type, and so do all folders. Qt's own creates an
/// icon for each file, and reads the file to find its type.
class FastFileIconProvider : public QFileIconProvider
{
public:
    FastFileIconProvider();

    using QFileIconProvider::icon;
    QIcon icon(const QFileInfo& info) const override;
    /// Never empty: otherwise `QFileSystemModel` would treat new files as already listed, and not show them.
    QString type(const QFileInfo& info) const override { return info.isDir() ? "folder" : "file"; }

private:
    const QIcon m_file;
    const QIcon m_fileLink;
    const QIcon m_folder;
    const QIcon m_folderLink;
};
