// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/Dialog.h"

#include <QTimer>

#include <memory>

class QItemSelection;
class QModelIndex;
class QPushButton;
class QSortFilterProxyModel;

namespace Ui {
class IconPickerDialog;
}

/// Lets the player choose an instance icon, and add and remove icons.
class IconPickerDialog : public Dialog
{
    Q_OBJECT

public:
    explicit IconPickerDialog(QWidget* parent = nullptr);
    ~IconPickerDialog() override;

    /// Opens on `selection`. When the result is `Accepted`, the choice is in `selectedIconKey`.
    int execWithSelection(const QString& selection);

    QString selectedIconKey;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private slots:
    void selectionChanged(const QItemSelection& selected, const QItemSelection& deselected);
    void activated(const QModelIndex& index);
    void delayed_scroll(const QModelIndex& index);
    void addNewIcon();
    void removeSelectedIcon();
    void openFolder();
    void filterIcons(const QString& text);

private:
    void setUpView();
    void addButtons();
    void iconsChanged();
    /// An icon that the search hides cannot be chosen.
    void updateButtons();
    QModelIndex rowOf(const QString& key) const;

    std::unique_ptr<Ui::IconPickerDialog> m_ui;
    QSortFilterProxyModel* m_shownIcons;
    QPushButton* m_removeButton = nullptr;
    QString m_addedIcon;   ///< which the player is likely to want
    QTimer m_iconsChanged; ///< a change of the icons folder is reported once for each icon
};
