// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QTreeView>

/// A flat list that shows a text while it has no rows.
class VersionListView : public QTreeView
{
    Q_OBJECT

public:
    enum EmptyMode { Initial, EmptyText, ErrorText };

    explicit VersionListView(QWidget* parent = nullptr);

    void setEmptyString(const QString& text);
    void setEmptyErrorString(const QString& text);
    void setEmptyMode(EmptyMode mode);
    /// Why there are no rows at the moment. Replaces the other texts while it is not empty.
    void setStatusText(const QString& text);
    QString currentEmptyString() const;

    void reset() override;

protected:
    void rowsInserted(const QModelIndex& parent, int start, int end) override;
    void rowsAboutToBeRemoved(const QModelIndex& parent, int start, int end) override;
    void paintEvent(QPaintEvent* event) override;
    void changeEvent(QEvent* event) override;

private:
    void updateEmptyState();

    int m_itemCount = 0;   ///< without rows that are about to be removed
    QString m_emptyString; ///< null for the default text
    QString m_emptyErrorString;
    QString m_statusText;
    EmptyMode m_emptyMode = Initial;
};
