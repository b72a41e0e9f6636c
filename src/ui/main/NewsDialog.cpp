// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/NewsDialog.h"
#include "ui_NewsDialog.h"

#include "ui/common/LabelLinks.h"

// Shows the titles of the news in a list, with the chosen article next to it. The list is filled
// in the order of m_entries, so a row is also the index of its entry. The first row is chosen
// after the connections are made, so that selectedArticleChanged displays it.
NewsDialog::NewsDialog(const QList<std::shared_ptr<NewsEntry>>& entries, QWidget* parent)
    : Dialog(parent, "NewsGeometry"), m_ui(std::make_unique<Ui::NewsDialog>()), m_entries(entries)
{
    m_ui->setupUi(this);
    enableLinks(m_ui->articleTitleLabel);
    m_ui->currentArticleContentBrowser->setMetaEntry("feed");
    for (const auto& entry : entries)
        m_ui->articleListWidget->addItem(entry->title);
    connect(m_ui->articleListWidget, &QListWidget::currentRowChanged, this, &NewsDialog::selectedArticleChanged);
    connect(m_ui->toggleListButton, &QPushButton::clicked, this, &NewsDialog::toggleArticleList);
    connect(m_ui->closeButton, &QPushButton::clicked, this, &QDialog::accept);
    m_ui->articleListWidget->setCurrentRow(0);
}

NewsDialog::~NewsDialog() = default;

void NewsDialog::selectedArticleChanged(int row)
{
    // Gives a null pointer for rows out of range, such as the -1 that Qt reports without a current
    // row.
    const auto entry = m_entries.value(row);
    if (!entry)
        return;
    // toHtmlEscaped leaves single quotes alone, but one of them would end the href attribute
    // below.
    const QString link = entry->link.toHtmlEscaped().replace('\'', "&#39;");
    m_ui->articleTitleLabel->setText(QString("<a href='%1'>%2</a>").arg(link, entry->title.toHtmlEscaped()));
    m_ui->currentArticleContentBrowser->setText(entry->content);
}

void NewsDialog::toggleArticleList()
{
    // Uses isHidden because isVisible is false for everything in a dialog that is not shown yet,
    // and this may be called before exec.
    const bool hide = !m_ui->articleListWidget->isHidden();
    m_ui->articleListWidget->setHidden(hide);
    m_ui->toggleListButton->setText(hide ? tr("Show article list") : tr("Hide article list"));
}
