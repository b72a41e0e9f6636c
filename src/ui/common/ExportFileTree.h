// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "instances/BaseInstance.h"
#include "ui/common/FastFileIconProvider.h"
#include "ui/common/FileIgnoreProxy.h"

#include <QFileSystemModel>
#include <QPointer>

class QTreeView;

/// The file tree in which players choose what to export of an instance. The list of excluded files is stored in the
/// instance's folder, and used by all kinds of export.
class ExportFileTree
{
public:
    explicit ExportFileTree(BaseInstance* instance);

    /// The model of the tree, which already ignores the game's logs and caches. Callers add other ignored paths before
    /// `showIn`.
    FileIgnoreProxy& files() { return m_proxy; }

    /// Shows the contents of `folder` in `view`.
    void showIn(QTreeView* view, const QString& folder);
    void saveIgnoreFile() const;

private:
    QString ignoreFileName() const;

    const QPointer<BaseInstance> m_instance;
    FastFileIconProvider m_icons;
    QFileSystemModel m_model;
    FileIgnoreProxy m_proxy;
};
