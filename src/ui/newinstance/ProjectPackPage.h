// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/download/ModFilterWidget.h"
#include "ui/newinstance/PackPage.h"

class ProjectListModel;

/// The page for the modpacks of a mod platform, which searches and sorts them, and sends the list in pages. A panel
/// filters the packs and their versions.
class ProjectPackPage : public PackPage
{
    Q_OBJECT

public:
    void openedImpl() override;

protected:
    /// `orders` are the platform's sorting methods: their indexes and translated names.
    ProjectPackPage(NewInstanceDialog* dialog, QWidget* parent, ModPlatform::ResourceProvider provider,
                    const QString& cacheBase, const QList<std::pair<int, QString>>& orders);

    /// Creates the filter panel, and loads the platform's categories into it.
    virtual std::unique_ptr<ModFilterWidget> createFilterPanel() const = 0;
    /// Called with the HTTP status, or -1. The list shows the error, too.
    virtual void reportSearchFailure(int) {}

    void search(const QString& text) override;
    void showPack(const QModelIndex& row) override;
    Suggestion suggest(const QVariant& versionId) override;
    QString iconName(const QModelIndex& row) const override;

private:
    void reportFailureOnce(int code);
    void showDescription(const ModPlatform::IndexedPack& pack);
    void listVersions(const ModPlatform::IndexedPack& pack);
    void loadDescription(const ModPlatform::IndexedPack::Ptr& pack);
    void loadVersions(const ModPlatform::IndexedPack::Ptr& pack);

    ProjectListModel* const m_packs;
    ModFilterWidget* m_filterPanel = nullptr;   ///< null until the page is first opened
    bool m_isFailureKnown = false;              ///< the player was told that the search has failed
    Net::JsonRequest::Ptr m_descriptionRequest; ///< for the chosen pack
    Net::JsonRequest::Ptr m_versionsRequest;
};
