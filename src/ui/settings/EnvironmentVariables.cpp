// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/EnvironmentVariables.h"
#include "ui_EnvironmentVariables.h"

#include <QKeyEvent>

namespace {

// Passing the list to the constructor inserts the item and makes the list its owner. Tree items
// aren't editable by default, hence the extra flag.
QTreeWidgetItem* addVariable(QTreeWidget* list, const QString& name, const QString& value)
{
    auto* item = new QTreeWidgetItem(list, {name, value});
    item->setFlags(item->flags() | Qt::ItemIsEditable);
    return item;
}

} // namespace

EnvironmentVariables::EnvironmentVariables(QWidget* parent)
    : QWidget(parent), m_ui(std::make_unique<Ui::EnvironmentVariables>())
{
    m_ui->setupUi(this);
    m_ui->list->installEventFilter(this);
    m_ui->list->sortByColumn(0, Qt::AscendingOrder);
    m_ui->list->setSortingEnabled(true);
    m_ui->list->setColumnWidth(0, 200);

    connect(m_ui->add, &QPushButton::clicked, this, &EnvironmentVariables::add);
    connect(m_ui->remove, &QPushButton::clicked, this, &EnvironmentVariables::remove);
    connect(m_ui->clear, &QPushButton::clicked, m_ui->list, &QTreeWidget::clear);
    connect(m_ui->overrideCheckBox, &QCheckBox::toggled, m_ui->settingsWidget, &QWidget::setEnabled);
}

EnvironmentVariables::~EnvironmentVariables() = default;

void EnvironmentVariables::initialize(bool checkable, bool checked, const QMap<QString, QVariant>& variables)
{
    m_ui->overrideCheckBox->setVisible(checkable);
    // Set even when the box is hidden, because `override()` reads it and its signal enables or
    // disables the table.
    m_ui->overrideCheckBox->setChecked(checked);
    m_ui->list->clear();
    for (const auto& [name, value] : variables.asKeyValueRange())
        addVariable(m_ui->list, name, value.toString());
}

bool EnvironmentVariables::override() const
{
    return m_ui->overrideCheckBox->isChecked();
}

QMap<QString, QVariant> EnvironmentVariables::value() const
{
    // Must come before the loop, or the text in an open editor would be missing.
    endEditing();
    QMap<QString, QVariant> variables;
    for (int row = 0; row < m_ui->list->topLevelItemCount(); ++row) {
        const QTreeWidgetItem* item = m_ui->list->topLevelItem(row);
        // Two rows may have the same name; the lower one wins. Rows A=1 and A=2, in this order,
        // give A=2.
        variables[item->text(0)] = item->text(1);
    }
    return variables;
}

void EnvironmentVariables::retranslate()
{
    m_ui->retranslateUi(this);
}

bool EnvironmentVariables::eventFilter(QObject* watched, QEvent* event)
{
    if (watched == m_ui->list && event->type() == QEvent::KeyPress &&
        static_cast<QKeyEvent*>(event)->key() == Qt::Key_Delete) {
        // Goes through the button, so the key does nothing while the button is disabled.
        m_ui->remove->click();
        return true;
    }
    return QWidget::eventFilter(watched, event);
}

void EnvironmentVariables::add()
{
    // Starts with placeholder texts and opens the editor on the name, so the player can type over
    // it at once.
    QTreeWidgetItem* item = addVariable(m_ui->list, "ENV_VAR", "value");
    m_ui->list->setCurrentItem(item, 0, QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
    m_ui->list->editItem(item, 0);
}

void EnvironmentVariables::remove()
{
    // Deleting an item also takes it out of the tree. `selectedItems` returns a list of its own,
    // so it doesn't change during the deletion.
    qDeleteAll(m_ui->list->selectedItems());
}

/// Changes the current cell, so that an open editor commits its text. Clearing the focus is not enough, as a closing or
/// inactive window has none.
void EnvironmentVariables::endEditing() const
{
    QItemSelectionModel* selection = m_ui->list->selectionModel();
    // Persistent, because committing a name can sort its row to another place; a plain index could
    // then point to a different row.
    const QPersistentModelIndex current = selection->currentIndex();
    // `NoUpdate` moves just the current cell, so the player's selection stays.
    selection->setCurrentIndex({}, QItemSelectionModel::NoUpdate);
    selection->setCurrentIndex(current, QItemSelectionModel::NoUpdate);
}
