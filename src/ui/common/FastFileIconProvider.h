// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QFileIconProvider>

/// For large trees of files: the usual provider makes a new icon for each file, and looks into it to tell its type.
/// Here all files share an icon and a type, and all folders theirs.
class FastFileIconProvider : public QFileIconProvider
{
public:
    FastFileIconProvider();

    using QFileIconProvider::icon;
    QIcon icon(const QFileInfo& info) const override;
    /// Never empty, else a `QFileSystemModel` takes new files for old ones and does not show them.
    QString type(const QFileInfo& info) const override { return info.isDir() ? "folder" : "file"; }

private:
    const QIcon m_file;
    const QIcon m_fileLink;
    const QIcon m_folder;
    const QIcon m_folderLink;
};
