// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QTreeView>

/// A flat list that shows a text in place of the rows while there are none.
class VersionListView : public QTreeView
{
    Q_OBJECT

public:
    enum EmptyMode { Initial, EmptyText, ErrorText };

    explicit VersionListView(QWidget* parent = nullptr);

    void setEmptyString(const QString& text);
    void setEmptyErrorString(const QString& text);
    void setEmptyMode(EmptyMode mode);
    /// Why there are no rows for the moment: this wins over the other texts until it is empty again.
    void setPassingText(const QString& text);
    QString currentEmptyString() const;

    void reset() override;

protected:
    void rowsInserted(const QModelIndex& parent, int start, int end) override;
    void rowsAboutToBeRemoved(const QModelIndex& parent, int start, int end) override;
    void paintEvent(QPaintEvent* event) override;
    void changeEvent(QEvent* event) override;

private:
    void updateEmptyState();

    int m_itemCount = 0;   ///< The model still has the rows that are about to go.
    QString m_emptyString; ///< Null for the usual text.
    QString m_emptyErrorString;
    QString m_passingText;
    EmptyMode m_emptyMode = Initial;
};
