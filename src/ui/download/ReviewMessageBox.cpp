// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/ReviewMessageBox.h"
#include "ui_ReviewMessageBox.h"

#include "resources/Resource.h"
#include "ui/common/NameDelegate.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QPushButton>
#include <QShortcut>

// Shows planned downloads as a tree in which the player can uncheck rows. Each top-level item is
// one download made by `appendRow`, and its children are details that carry a separate value for
// copying. `ResourceUpdateDialog` fills the same tree through these helpers instead of
// `appendResource`. Every change of an item leads to `updateOkButton`, so OK is available only
// while some row is checked. Rows that are there just because others require them are also kept in
// `m_dependencies`, for the button that switches them together.
ReviewMessageBox::ReviewMessageBox(QWidget* parent, const QString& title)
    : Dialog(parent), m_ui(std::make_unique<Ui::ReviewMessageBox>())
{
    m_ui->setupUi(this);
    setWindowTitle(title);
    // The view does not take ownership of its delegate, so the tree is passed as parent to delete
    // it.
    m_ui->modTreeWidget->setItemDelegate(new NameDelegate(m_ui->modTreeWidget));
    // Stays hidden until `appendRequirers` meets a dependency.
    m_ui->toggleDepsButton->hide();
    m_ui->buttonBox->button(QDialogButtonBox::Cancel)->setText(tr("Cancel"));
    m_ui->buttonBox->button(QDialogButtonBox::Ok)->setText(tr("OK"));
    connect(m_ui->toggleDepsButton, &QPushButton::clicked, this, &ReviewMessageBox::toggleAllDependencies);
    // Also fires while rows are added, so the button is right before the player touches anything.
    connect(m_ui->modTreeWidget, &QTreeWidget::itemChanged, this, &ReviewMessageBox::updateOkButton);

    auto* copy = new QShortcut(QKeySequence::Copy, m_ui->modTreeWidget);
    copy->setContext(Qt::WidgetShortcut); // a changelog within the tree copies its own selection
    connect(copy, &QShortcut::activated, this, &ReviewMessageBox::copyCurrent);
}

// Defined here because deleting `m_ui` needs the complete type, which only the generated header
// provides.
ReviewMessageBox::~ReviewMessageBox() = default;

void ReviewMessageBox::retranslateUi(const QString& kind)
{
    setWindowTitle(tr("Confirm %1 selection").arg(kind));
    m_ui->explainLabel->setText(tr("You're about to download the following %1:").arg(kind));
    m_ui->onlyCheckedLabel->setText(tr("Only %1 with a check will be downloaded!").arg(kind));
}

void ReviewMessageBox::appendResource(const res_info& info)
{
    QTreeWidgetItem* row = appendRow(info.name, info.enabled);
    appendDetail(row, tr("Filename: %1").arg(info.fileName), info.fileName);
    // The visible text may say that the file is disabled, while the value for copying is the bare
    // file name.
    if (info.replaced)
        appendDetail(row, tr("Replaces: %1").arg(describe(*info.replaced)), info.replaced->enabledFileName());
    if (info.similar)
        appendDetail(row, tr("May replace: %1").arg(describe(*info.similar)), info.similar->enabledFileName());
    appendDetail(row, tr("Provider: %1").arg(info.provider), info.provider);
    appendRequirers(row, info.requirers, info.isChosen);
    appendDetail(row, tr("Version Type: %1").arg(info.releaseTypeText), info.releaseTypeText);
    row->setExpanded(info.replaced || info.similar); // shows which file is replaced
}

QTreeWidgetItem* ReviewMessageBox::appendRow(const QString& name, bool isChecked)
{
    auto* row = new QTreeWidgetItem(m_ui->modTreeWidget, {name});
    row->setCheckState(0, isChecked ? Qt::Checked : Qt::Unchecked);
    // The tooltip belongs to rows that start unchecked. It is not updated when the player changes
    // the check.
    if (!isChecked)
        row->setToolTip(0, tr("Mod was disabled as it may be already installed."));
    return row;
}

QTreeWidgetItem* ReviewMessageBox::appendDetail(QTreeWidgetItem* row, const QString& text, const QString& value)
{
    auto* detail = new QTreeWidgetItem(row, {text});
    detail->setData(0, Qt::UserRole, value);
    return detail;
}

void ReviewMessageBox::appendRequirers(QTreeWidgetItem* row, const QStringList& requirers, bool isChosen)
{
    // Nothing requires this row, so it is no dependency and the toggle button leaves it alone.
    if (requirers.isEmpty())
        return;
    if (requirers.size() == 1) {
        appendDetail(row, tr("Required by: %1").arg(requirers.first()), requirers.first());
    } else {
        // These items have no separate value, so `copyCurrent` falls back to their text.
        auto* list = new QTreeWidgetItem(row, {tr("Required by:")});
        for (const QString& requirer : requirers)
            new QTreeWidgetItem(list, {requirer});
    }
    // What the player chose keeps its check when the dependencies are switched off, even if
    // another resource requires it.
    if (isChosen)
        return;
    m_dependencies.append(row);
    m_ui->toggleDepsButton->show();
}

QString ReviewMessageBox::describe(const Resource& installed)
{
    const QString name = installed.enabledFileName();
    return installed.enabled() ? name : tr("%1 (disabled)").arg(name);
}

QStringList ReviewMessageBox::deselectedResources() const
{
    QStringList names;
    for (int i = 0; i < m_ui->modTreeWidget->topLevelItemCount(); ++i) {
        const QTreeWidgetItem* row = m_ui->modTreeWidget->topLevelItem(i);
        if (row->checkState(0) == Qt::Unchecked)
            names.append(row->text(0));
    }
    return names;
}

void ReviewMessageBox::updateOkButton()
{
    bool isAnyChecked = false;
    // Stops at the first checked row. An empty tree disables the button.
    for (int i = 0; i < m_ui->modTreeWidget->topLevelItemCount() && !isAnyChecked; ++i)
        isAnyChecked = m_ui->modTreeWidget->topLevelItem(i)->checkState(0) == Qt::Checked;
    m_ui->buttonBox->button(QDialogButtonBox::Ok)->setEnabled(isAnyChecked);
}

void ReviewMessageBox::toggleAllDependencies()
{
    // Follows its own flag, not the rows: after a click, all dependencies have the same state,
    // including those the player had set one by one.
    m_areDependenciesChecked = !m_areDependenciesChecked;
    for (QTreeWidgetItem* row : std::as_const(m_dependencies))
        row->setCheckState(0, m_areDependenciesChecked ? Qt::Checked : Qt::Unchecked);
}

void ReviewMessageBox::copyCurrent()
{
    const QTreeWidgetItem* current = m_ui->modTreeWidget->currentItem();
    if (!current)
        return;
    // For a detail this is the value without its label, such as the file name alone. Rows have no
    // such value, so their name is copied.
    const QVariant value = current->data(0, Qt::UserRole);
    QGuiApplication::clipboard()->setText(value.isValid() ? value.toString() : current->text(0));
}
