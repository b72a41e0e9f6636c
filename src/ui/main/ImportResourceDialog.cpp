// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/ImportResourceDialog.h"
#include "ui_ImportResourceDialog.h"

#include "core/AppServices.h"
#include "instances/InstanceList.h"
#include "ui/common/ListViewDelegate.h"
#include "ui/common/PlainToolTips.h"
#include "ui/main/InstanceProxyModel.h"

#include <QPushButton>

// Offers a sorted list of instances and leaves the id of the picked one in `chosenInstanceId`.
// Both ways to pick end in `choose`, which keeps the id and the OK button in step: a new selection
// gets there through `selectionChanged`, a double click through `activated`, which also accepts
// the dialog. The list can change while the dialog is open, so `deselectRemoved` takes the choice
// back when its row goes away.
ImportResourceDialog::ImportResourceDialog(const QString& filePath, ModPlatform::ResourceType type, QWidget* parent)
    : Dialog(parent), m_ui(std::make_unique<Ui::ImportResourceDialog>())
{
    m_ui->setupUi(this);
    setUpView();
    m_ui->label->setText(tr("Choose the instance you would like to import this %1 to.")
                             .arg(ModPlatform::ResourceTypeUtils::getName(type)));
    m_ui->label_file_path->setText(tr("File: %1").arg(filePath));
    m_ui->buttonBox->button(QDialogButtonBox::Cancel)->setText(tr("Cancel"));
    m_ui->buttonBox->button(QDialogButtonBox::Ok)->setText(tr("OK"));
    choose({});
}

ImportResourceDialog::~ImportResourceDialog() = default;

void ImportResourceDialog::setUpView()
{
    auto* instances = new InstanceProxyModel(this);
    instances->setSourceModel(AppServices::instance()->instances());
    instances->sort(0);
    // Connected before the view, which selects the next row when the selected one is removed.
    connect(instances, &QAbstractItemModel::rowsAboutToBeRemoved, this,
            [this](const QModelIndex&, int first, int last) { deselectRemoved(first, last); });

    QListView* view = m_ui->instanceView;
    view->setItemDelegate(new ListViewDelegate(view));
    view->setModel(instances);
    PlainToolTips::installOn(view);
    connect(view, &QAbstractItemView::doubleClicked, this, &ImportResourceDialog::activated);
    connect(view->selectionModel(), &QItemSelectionModel::selectionChanged, this,
            &ImportResourceDialog::selectionChanged);
}

void ImportResourceDialog::choose(const QString& id)
{
    chosenInstanceId = id;
    m_ui->buttonBox->button(QDialogButtonBox::Ok)->setEnabled(!id.isEmpty());
}

void ImportResourceDialog::selectionChanged(const QItemSelection& selected)
{
    // Without a newly selected row, `value(0)` gives an invalid index, whose data converts to an
    // empty id. Such a signal leaves the last choice as it is.
    const QString id = selected.indexes().value(0).data(InstanceList::InstanceIdRole).toString();
    if (!id.isEmpty())
        choose(id);
}

void ImportResourceDialog::activated(const QModelIndex& index)
{
    choose(index.data(InstanceList::InstanceIdRole).toString());
    accept();
}

void ImportResourceDialog::deselectRemoved(int first, int last)
{
    const QAbstractItemModel* instances = m_ui->instanceView->model();
    for (int row = first; row <= last; ++row) {
        // The signal comes before the removal, so the ids of these rows can still be read.
        if (instances->index(row, 0).data(InstanceList::InstanceIdRole) != chosenInstanceId)
            continue;
        // Also clears the current index, from which the view would go on to the next row. The
        // empty selection that this signals is ignored by `selectionChanged`, so the choice is
        // reset separately.
        m_ui->instanceView->selectionModel()->clear();
        choose({});
        return;
    }
}
