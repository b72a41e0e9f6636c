// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/download/ModFilterWidget.h"
#include "ui/newinstance/PackPage.h"

class ProjectListModel;

/// The packs of a mod platform, which is asked for everything: for a page of the list at a time, and for the chosen
/// pack's description and versions. A panel filters both.
class ProjectPackPage : public PackPage
{
    Q_OBJECT

public:
    void openedImpl() override;

protected:
    /// `orders` are names, each with the index of the platform's sorting method that it stands for.
    ProjectPackPage(NewInstanceDialog* dialog, QWidget* parent, ModPlatform::ResourceProvider provider,
                    const QString& cacheBase, const QList<std::pair<int, QString>>& orders);

    /// Also asks the platform for the categories, which the panel offers.
    virtual std::unique_ptr<ModFilterWidget> createFilterPanel() const = 0;
    /// Gets the code of `ProjectSearch::failed`. The list shows the failure, too.
    virtual void reportSearchFailure(int) {}

    void search(const QString& text) override;
    void showPack(const QModelIndex& row) override;
    Suggestion suggest(const QVariant& versionId) override;
    QString iconName(const QModelIndex& row) const override;

private:
    void tellSearchFailure(int code);
    void showDescription(const ModPlatform::IndexedPack& pack);
    void listVersions(const ModPlatform::IndexedPack& pack);
    void loadDescription(const ModPlatform::IndexedPack::Ptr& pack);
    void loadVersions(const ModPlatform::IndexedPack::Ptr& pack);

    ProjectListModel* const m_packs;
    ModFilterWidget* m_filterPanel = nullptr;   ///< there once the page has been opened
    bool m_isFailureKnown = false;              ///< to the player, who was told of the last search
    Net::JsonRequest::Ptr m_descriptionRequest; ///< for the pack chosen last
    Net::JsonRequest::Ptr m_versionsRequest;
};
