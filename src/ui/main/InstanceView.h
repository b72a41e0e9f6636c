// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QAbstractItemView>
#include <QCache>

#include <functional>
#include <memory>
#include <vector>

class CatPainter;
class VisualGroup;

/// The instances as tiles, in groups that can be collapsed. It lays them out itself.
class InstanceView : public QAbstractItemView
{
    Q_OBJECT

public:
    explicit InstanceView(QWidget* parent = nullptr);
    ~InstanceView() override;

    /// Whether a group that was not shown before starts collapsed.
    std::function<bool(const QString& group)> groupCollapseQuery;

    void setModel(QAbstractItemModel* model) override;
    /// The background picture. Call it again when the player has chosen another.
    void setPaintCat(bool paint);
    /// The group at a point of the viewport; empty for none, and for the instances without a group.
    QString groupNameAt(const QPoint& point);

    QRect visualRect(const QModelIndex& index) const override;
    void scrollTo(const QModelIndex& index, ScrollHint hint = EnsureVisible) override;
    QModelIndex indexAt(const QPoint& point) const override;

signals:
    void droppedURLs(QList<QUrl> urls);
    void groupStateChanged(QString group, bool isCollapsed);
};
