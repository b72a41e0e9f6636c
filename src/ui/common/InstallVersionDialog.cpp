// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/InstallVersionDialog.h"

#include "core/InheritedText.h"
#include "ui/common/BasePage.h"
#include "ui/common/PageContainer.h"
#include "ui/common/VersionSelectWidget.h"

#include <QDialogButtonBox>
#include <QPushButton>
#include <QVBoxLayout>

// Builds a dialog from a page container and one row of buttons, and enables OK only while the
// selected page has a selected version. Changes of page or version lead to validate, which asks
// the page's selector through the virtual versionSelector. That is why createWidgets must be
// called from the derived constructor, where this function can already be dispatched. The other
// methods rely on m_container and m_buttons, which are null until then.
void InstallVersionDialog::createWidgets(const QString& pageId, const QString& okText, QWidget* option)
{
    setWindowTitle(dialogTitle());
    setWindowModality(Qt::WindowModal);
    m_container = new PageContainer(this, pageId, this);
    m_container->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Expanding);
    // Goes between the two steps around it: it needs m_container, and validate below needs
    // m_buttons.
    createButtons(okText, option);
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(m_container);

    for (BasePage* page : m_container->getPages()) {
        const VersionSelectWidget* selector = versionSelector(page);
        // Checks the selected page, not the page that sent the signal, so a list loading on a
        // hidden page cannot enable OK.
        connect(selector, &VersionSelectWidget::selectedVersionChanged, this, [this] { validate(selectedPage()); });
        connect(selector->view(), &QAbstractItemView::doubleClicked, this, &QDialog::accept);
    }
    connect(m_container, &PageContainer::selectedPageChanged, this,
            [this](BasePage*, BasePage* selected) { validate(selected); });
    versionSelector(selectedPage())->selectSearch();
    // The signals report only changes, so the first state is set here.
    validate(selectedPage());
}

void InstallVersionDialog::createButtons(const QString& okText, QWidget* option)
{
    auto* refreshButton = new QPushButton(inheritedText("&Refresh", metaObject()));
    refreshButton->setAutoDefault(false); // otherwise Enter in a search field would press this button
    connect(refreshButton, &QPushButton::clicked, this, [this] { refresh(); });

    m_buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    m_buttons->button(QDialogButtonBox::Ok)->setText(okText);
    m_buttons->button(QDialogButtonBox::Cancel)->setText(inheritedText("Cancel", metaObject()));
    connect(m_buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(m_buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

    auto* row = new QHBoxLayout;
    row->setContentsMargins(0, 0, 6, 0); // aligned with the lists
    m_container->addButtons(row);
    row->addWidget(refreshButton);
    if (option)
        row->addWidget(option);
    row->addWidget(m_buttons);
}

void InstallVersionDialog::refresh()
{
    versionSelector(selectedPage())->loadList(true);
}

BasePage* InstallVersionDialog::selectedPage() const
{
    return m_container->selectedPage();
}

BaseVersion::Ptr InstallVersionDialog::selectedVersion() const
{
    return versionSelector(selectedPage())->selectedVersion();
}

void InstallVersionDialog::validate(BasePage* page)
{
    // A null page disables OK without reaching versionSelector.
    m_buttons->button(QDialogButtonBox::Ok)->setEnabled(page && versionSelector(page)->selectedVersion());
}
