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

    /// Opens with the icon `selection` selected. When the result is `Accepted`, `selectedIconKey` is the choice.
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
    /// Disables "OK" while the search hides the selected icon, and "Remove Icon" for built-in icons.
    void updateButtons();
    QModelIndex rowOf(const QString& key) const;

    std::unique_ptr<Ui::IconPickerDialog> m_ui;
    QSortFilterProxyModel* m_shownIcons;
    QPushButton* m_removeButton = nullptr;
    QString m_addedIcon;  ///< the newest icon, to be selected
    QTimer m_updateTimer; ///< combines the signals of several icons into one update
};
