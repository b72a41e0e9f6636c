// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QDialog>

#include <memory>

class QItemSelection;
class QLineEdit;
class QModelIndex;
class QPushButton;
class QSortFilterProxyModel;

namespace Ui {
class IconPickerDialog;
}

/// Lets the player choose an instance icon, and add and remove icons.
class IconPickerDialog : public QDialog
{
    Q_OBJECT

public:
    explicit IconPickerDialog(QWidget* parent = nullptr);
    ~IconPickerDialog() override;

    /// Opens on `selection`. When the result is `Accepted`, the choice is in `selectedIconKey`.
    int execWithSelection(const QString& selection);

    QString selectedIconKey;

private:
    std::unique_ptr<Ui::IconPickerDialog> m_ui;
};
