// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/ProjectSearch.h"
#include "ui/newinstance/PackListModel.h"

/// The packs that a search on a mod platform has found so far. Views ask for more. What is loaded into a record stays
/// there, also when another search finds the pack again.
class ProjectListModel : public PackList<ModPlatform::IndexedPack::Ptr>
{
    Q_OBJECT

public:
    /// `makeArguments` is that of a `ProjectSearch`.
    ProjectListModel(QObject* parent, const QString& cacheBase, ModPlatform::ResourceProvider provider,
                     std::function<ResourceAPI::SearchArgs()> makeArguments);

    /// Like `ProjectSearch::search`.
    void search(const QString& text, bool haveArgumentsChanged) { m_search.search(text, haveArgumentsChanged); }

    bool canFetchMore(const QModelIndex& parent) const override;
    void fetchMore(const QModelIndex& parent) override;

signals:
    /// With the code of `ProjectSearch`. The reason is the list's problem.
    void searchFailed(int code);

protected:
    PackLook lookOf(int row) const override;

private:
    void addFound(ProjectSearch::Projects projects);

    ProjectSearch m_search;
    QHash<QString, ModPlatform::IndexedPack::Ptr> m_known; ///< by their ids
};
