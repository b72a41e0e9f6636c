// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/newinstance/PackPage.h"

namespace LegacyFTB {

// Declares a modpack page that keeps a list model for each tab beside a filter model and leaves
// searching, choosing and suggesting to `PackPage`. That base class calls `showPack` for a chosen
// pack, then `suggest` and `iconName` once a version is selected.
class FilterModel;
class ListModel;
class PrivateListModel;

class Page : public PackPage
{
    Q_OBJECT

public:
    explicit Page(NewInstanceDialog* dialog, QWidget* parent = nullptr);

    QString id() const override { return "legacy_ftb"; }
    QString displayName() const override { return "FTB Legacy"; }
    QIcon icon() const override { return QIcon::fromTheme("ftb_logo"); }
    QString helpPage() const override { return "FTB-legacy"; }

    void openedImpl() override;
    void retranslate() override;

protected:
    void showPack(const QModelIndex& row) override;
    Suggestion suggest(const QVariant& versionId) override;
    QString iconName(const QModelIndex& row) const override;

private:
    void showTab(int tab);
    void addPack();
    void removePack();
    void offerToRemoveCodes();

    // Both pointers are const, so they are set while the page is constructed and cannot be
    // exchanged later.
    FilterModel* const m_shownPacks;
    PrivateListModel* const m_privateList;
    QList<ListModel*> m_lists; ///< by tab
};

} // namespace LegacyFTB
