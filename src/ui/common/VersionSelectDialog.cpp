// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/VersionSelectDialog.h"

#include "ui/common/VersionSelectWidget.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

// Puts a VersionSelectWidget into a window with buttons to refresh, accept and cancel. Most
// setters pass their value straight to the widget, but the column of setResizeOn is only stored
// until exec applies it, so it must be set before. exec shows the window, starts loading the list
// and then waits for the player's choice, which selectedVersion returns afterwards. A double click
// on a row accepts the dialog like the OK button.
VersionSelectDialog::VersionSelectDialog(BaseVersionList* list, const QString& title, QWidget* parent, bool cancelable)
    : Dialog(parent), m_versions(new VersionSelectWidget(this)), m_list(list)
{
    setObjectName("VersionSelectDialog");
    setWindowTitle(title);
    setWindowModality(Qt::WindowModal);
    resize(400, 347);

    auto* refresh = new QPushButton(tr("&Refresh"), this);
    refresh->setObjectName("refreshButton");
    refresh->setToolTip(tr("Reloads the version list."));
    refresh->setAutoDefault(false); // otherwise Enter in the search field would press this button
    connect(refresh, &QPushButton::clicked, this, &VersionSelectDialog::on_refreshButton_clicked);

    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    buttons->setObjectName("buttonBox");
    buttons->button(QDialogButtonBox::Ok)->setText(tr("OK"));
    buttons->button(QDialogButtonBox::Cancel)->setText(tr("Cancel"));
    buttons->button(QDialogButtonBox::Cancel)->setEnabled(cancelable);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    connect(m_versions->view(), &QAbstractItemView::doubleClicked, this, &QDialog::accept);

    auto* layout = new QVBoxLayout(this);
    layout->addWidget(m_versions);
    auto* buttonRow = new QHBoxLayout;
    buttonRow->addWidget(refresh);
    buttonRow->addWidget(buttons);
    layout->addLayout(buttonRow);
}

void VersionSelectDialog::setQuestion(const QString& text)
{
    auto* label = new QLabel(text, this);
    // Markup in the text is shown literally instead of being interpreted.
    label->setTextFormat(Qt::PlainText);
    label->setWordWrap(true);
    // The cast relies on the constructor, which sets a QVBoxLayout. Index 0 is above the list; a
    // second call would add another label on top of the first.
    static_cast<QVBoxLayout*>(layout())->insertWidget(0, label);
}

void VersionSelectDialog::setCurrentVersion(const QString& version)
{
    m_versions->setCurrentVersion(version);
}

void VersionSelectDialog::setPreferredVersion(const QString& version)
{
    m_versions->setPreferredVersion(version);
}

void VersionSelectDialog::setEmptyString(const QString& text)
{
    m_versions->setEmptyString(text);
}

void VersionSelectDialog::setEmptyErrorString(const QString& text)
{
    m_versions->setEmptyErrorString(text);
}

void VersionSelectDialog::setExactFilter(BaseVersionList::ModelRoles role, const QString& filter)
{
    m_versions->setExactFilter(role, filter);
}

void VersionSelectDialog::setExactIfPresentFilter(BaseVersionList::ModelRoles role, const QString& filter)
{
    m_versions->setExactIfPresentFilter(role, filter);
}

int VersionSelectDialog::exec()
{
    show(); // first, as loading may show a message box above the dialog
    // The flag asks for a load even if the list is already loaded. If the list was destroyed in
    // the meantime, m_list is null and the widget stays without versions.
    m_versions->initialize(m_list, true);
    m_versions->selectSearch();
    // -1 means that no column was set, and the widget then keeps its own choice.
    if (m_resizeOn != -1)
        m_versions->setResizeOn(m_resizeOn);
    return Dialog::exec();
}

BaseVersion::Ptr VersionSelectDialog::selectedVersion() const
{
    return m_versions->selectedVersion();
}

void VersionSelectDialog::on_refreshButton_clicked()
{
    // Unlike exec, which passes false down to the list's getLoadTask, this requests a forced
    // reload.
    m_versions->loadList(true);
}
