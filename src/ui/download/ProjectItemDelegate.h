// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QStyledItemDelegate>

/// Paints a project as a row with its logo, its title and the beginning of its description. The model gives the height,
/// and a check state where projects can be chosen: a click on the box only tells of it.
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
