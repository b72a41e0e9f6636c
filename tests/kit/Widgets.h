// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QAbstractButton>
#include <QAbstractItemModel>

/// The texts of the first column.
inline QStringList rowsOf(const QAbstractItemModel& model, int role = Qt::DisplayRole, const QModelIndex& parent = {})
{
    QStringList rows;
    for (int row = 0; row < model.rowCount(parent); ++row)
        rows.append(model.index(row, 0, parent).data(role).toString());
    return rows;
}

/// Finds a button by its text without "&". Null if there is none.
inline QAbstractButton* findButton(const QWidget& window, const QString& text)
{
    for (auto* button : window.findChildren<QAbstractButton*>()) {
        if (button->text().remove('&') == text)
            return button;
    }
    return nullptr;
}

/// Finds the first child of this type and name. Aborts the test if there is none.
template <typename T>
T* findOne(const QObject& parent, const QString& name = {})
{
    auto* found = parent.findChild<T*>(name);
    if (!found)
        qFatal("There is no %s %s", T::staticMetaObject.className(), qUtf8Printable(name));
    return found;
}
