// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QListView>

/// Shows packs, or why there are none.
class PackView : public QListView
{
    Q_OBJECT

public:
    using QListView::QListView;

    void setTextForNone(const QString& text);
    /// Empty while there are packs.
    QString shownText() const;

protected:
    void paintEvent(QPaintEvent* event) override;
    void rowsInserted(const QModelIndex& parent, int start, int end) override;
    QItemSelectionModel::SelectionFlags selectionCommand(const QModelIndex& index, const QEvent* event) const override;

private:
    QString m_textForNone;
};
