// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QStyledItemDelegate>

/// Paints a row with the logo, the title and the beginning of the description of a project. The model returns the
/// height, and a check state where projects can be chosen. A click on the check box only emits `checkboxClicked`.
class ProjectItemDelegate : public QStyledItemDelegate
{
    Q_OBJECT

public:
    using QStyledItemDelegate::QStyledItemDelegate;

    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override;

signals:
    void checkboxClicked(const QModelIndex& index);

protected:
    bool editorEvent(QEvent* event, QAbstractItemModel* model, const QStyleOptionViewItem& option,
                     const QModelIndex& index) override;

private:
    int drawTitle(QPainter* painter, const QStyleOptionViewItem& row, const QRect& room, const QString& title,
                  bool isInstalled) const;
};
