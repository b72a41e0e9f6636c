// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/ModPage.h"
#include "ui_ResourcePage.h"

#include "ui/download/ModModel.h"

namespace ResourceDownload {

ModPage::ModPage(ResourceDownloadDialog* dialog, std::unique_ptr<ModModel> model)
    : ResourcePage(dialog, std::move(model))
{
}

ModPage::~ModPage() = default;

void ModPage::setFilterWidget(std::unique_ptr<ModFilterWidget> panel, const Net::JsonRequest::Ptr& categories,
                              ModFilterWidget::CategoryReader* reader)
{
    // The raw pointer is only for access: `placeIn()` inserts the panel into the splitter, which
    // becomes its parent and deletes it.
    m_filterPanel = panel.release();
    m_filterPanel->placeIn(m_ui->splitter, m_ui->resourceFilterButton, m_ui->searchEdit);
    // The model shares the panel's filter object, so later changes reach it without another call.
    // Attaching comes before the connection, so a triggered search already finds the filter.
    model()->attachFilter(m_filterPanel->getFilter());
    connect(m_filterPanel, &ModFilterWidget::filterChanged, this, &ModPage::triggerSearch);
    m_filterPanel->loadCategories(categories, reader);
}

/// `getFilter` resets the change mark.
bool ModPage::takeFilterChange()
{
    const bool hasChanged = m_filterPanel->changeMark();
    m_filterPanel->getFilter();
    return hasChanged;
}

} // namespace ResourceDownload
