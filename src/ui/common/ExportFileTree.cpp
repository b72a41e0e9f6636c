// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/ExportFileTree.h"

#include "core/FileSystem.h"

#include <QHeaderView>
#include <QTreeView>

// Puts a proxy with check boxes in front of a file system model, and connects both to a tree view.
// The constructor fills the ignore lists and loads the stored choice, showIn attaches the models
// and starts the listing, and saveIgnoreFile writes the choice back. Paths in the proxy are
// relative to the instance's root, even if the view starts at a deeper folder.
ExportFileTree::ExportFileTree(BaseInstance* instance)
    : m_instance(instance), m_proxy(instance->instanceRoot(), nullptr)
{
    m_model.setIconProvider(&m_icons);
    m_model.setFilter(QDir::AllEntries | QDir::Hidden | QDir::AllDirs | QDir::NoDotAndDotDot);

    const QString gameFolder = m_proxy.relPath(instance->gameRoot());
    for (const char* name : {"logs", "crash-reports", ".cache", ".fabric", ".quilt"})
        m_proxy.ignoredPaths().insert(FS::PathCombine(gameFolder, name));
    m_proxy.ignoredPaths().insert(m_proxy.relPath(ignoreFileName())); // not a part of the instance
    m_proxy.ignoredNames() << ".DS_Store"
                           << "thumbs.db"
                           << "Thumbs.db";
    m_proxy.loadBlockedPathsFromFile(ignoreFileName());
}

void ExportFileTree::showIn(QTreeView* view, const QString& folder)
{
    FS::ensureFolderPathExists(folder); // otherwise the view would show the whole disk
    // Has to come before mapFromSource, which needs the source model.
    m_proxy.setSourceModel(&m_model);
    view->setModel(&m_proxy);
    view->setRootIndex(m_proxy.mapFromSource(m_model.index(folder)));
    view->sortByColumn(0, Qt::AscendingOrder);
    view->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    view->header()->setSectionResizeMode(0, QHeaderView::Stretch);

    // Folders are listed bit by bit, so this runs for each batch of new rows. Expanding a folder
    // makes the model list it, which leads here again one level deeper.
    const auto openWhereFilesAreLeftOut = [this, view](const QModelIndex& parent, int first, int last) {
        for (int row = first; parent.isValid() && row <= last; ++row) {
            const QModelIndex index = m_proxy.index(row, 0, parent);
            if (m_proxy.shouldExpand(index))
                view->expand(index);
        }
    };
    // Connected before the listing starts, so that no rows are missed. The connection ends with
    // the view.
    QObject::connect(&m_proxy, &QAbstractItemModel::rowsInserted, view, openWhereFilesAreLeftOut);
    m_model.setRootPath(folder); // starts to list the files
}

void ExportFileTree::saveIgnoreFile() const
{
    if (m_instance && m_instance->isFolderStillPresent()) // otherwise saving would create the folder again
        m_proxy.saveBlockedPathsToFile(ignoreFileName());
}

QString ExportFileTree::ignoreFileName() const
{
    return FS::PathCombine(m_instance->instanceRoot(), ".packignore");
}
