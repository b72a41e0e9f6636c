// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/download/ModFilterWidget.h"
#include "ui/download/ResourcePage.h"

namespace ResourceDownload {

class ModModel;

/// The page for mods, with a filter panel.
class ModPage : public ResourcePage
{
    Q_OBJECT

public:
    ~ModPage() override;

    QString helpPage() const override { return "Mod-platform"; }

protected:
    ModPage(ResourceDownloadDialog* dialog, std::unique_ptr<ModModel> model);

    /// Adds the filter panel, which a button shows, and loads the platform's categories for it.
    void setFilterWidget(std::unique_ptr<ModFilterWidget> panel, const Net::JsonRequest::Ptr& categories,
                         ModFilterWidget::CategoryReader* reader);

    QString kindPluralName() const override { return tr("mods"); }
    QString kindSingularName() const override { return tr("mod"); }
    ProjectUrlFolders projectUrlFolders() const override { return {.modrinth = "mod", .flame = "mc-mods"}; }
    bool takeFilterChange() override;

private:
    ModFilterWidget* m_filterPanel = nullptr;
};

} // namespace ResourceDownload
