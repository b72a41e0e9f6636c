// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/ChoiceView.h"

/// A list of packs. When it is empty, a text says why.
class PackView : public ChoiceView
{
    Q_OBJECT

public:
    using ChoiceView::ChoiceView;

    void setEmptyText(const QString& text);
    /// Returns the text of an empty list, or an empty string while there are packs.
    QString shownEmptyText() const;

protected:
    void paintEvent(QPaintEvent* event) override;
    void rowsInserted(const QModelIndex& parent, int start, int end) override;

private:
    QString m_emptyText;
};
