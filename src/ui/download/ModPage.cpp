// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/ModPage.h"
#include "ui_ResourcePage.h"

#include "ui/download/ModFilterWidget.h"
#include "ui/download/ModModel.h"

namespace ResourceDownload {

ModPage::ModPage(ResourceDownloadDialog* dialog, std::unique_ptr<ModModel> model)
    : ResourcePage(dialog, std::move(model))
{
}

ModPage::~ModPage() = default;

void ModPage::setFilterWidget(std::unique_ptr<ModFilterWidget> panel, const Net::JsonRequest::Ptr& categories,
                              CategoryReader* reader)
{
    m_filterPanel = panel.release();
    m_ui->splitter->insertWidget(0, m_filterPanel);
    orderTabs();
    static_cast<ModModel*>(model())->attachFilter(m_filterPanel->getFilter());
    connect(m_filterPanel, &ModFilterWidget::filterChanged, this, &ModPage::triggerSearch);
    m_ui->resourceFilterButton->show();
    connect(m_ui->resourceFilterButton, &QPushButton::clicked, m_filterPanel,
            [this] { m_filterPanel->setVisible(m_filterPanel->isHidden()); });

    m_categories = categories;
    m_categories->setAskRetry(false);
    connect(m_categories.get(), &Task::succeeded, m_filterPanel, [this, reader] {
        m_filterPanel->setCategories(reader(m_categories->answer()));
        orderTabs();
    });
    m_categories->start();
}

/// What the panel has was made after all that comes behind it.
void ModPage::orderTabs()
{
    QWidget* previous = m_ui->searchEdit;
    for (QWidget* widget : m_filterPanel->findChildren<QWidget*>()) {
        if (widget->focusPolicy() & Qt::TabFocus && widget->window() == window()) {
            setTabOrder(previous, widget);
            previous = widget;
        }
    }
}

/// Asking for the filter forgets the change.
bool ModPage::takeFilterChange()
{
    const bool hasChanged = m_filterPanel->changeMark();
    m_filterPanel->getFilter();
    return hasChanged;
}

} // namespace ResourceDownload
