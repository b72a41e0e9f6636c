// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "instances/BaseInstance.h"
#include "ui/common/FastFileIconProvider.h"
#include "ui/common/FileIgnoreProxy.h"

#include <QFileSystemModel>
#include <QPointer>

class QTreeView;

/// The files of an instance, from which players choose what an export takes. What they leave out is remembered in the
/// instance's folder, for every kind of export.
class ExportFileTree
{
public:
    explicit ExportFileTree(BaseInstance* instance);

    /// Has the game's logs and caches among its ignored paths, and the file with the choice itself. More are added
    /// before the files are shown.
    FileIgnoreProxy& files() { return m_proxy; }

    /// Shows what lies below the folder.
    void showIn(QTreeView* view, const QString& folder);
    void saveChoice() const;

private:
    QString ignoreFileName() const;

    const QPointer<BaseInstance> m_instance;
    FastFileIconProvider m_icons;
    QFileSystemModel m_model;
    FileIgnoreProxy m_proxy;
};
