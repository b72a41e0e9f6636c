// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/ChoiceView.h"

/// Shows packs, or why there are none.
class PackView : public ChoiceView
{
    Q_OBJECT

public:
    using ChoiceView::ChoiceView;

    void setTextForNone(const QString& text);
    /// Empty while there are packs.
    QString shownText() const;

protected:
    void paintEvent(QPaintEvent* event) override;
    void rowsInserted(const QModelIndex& parent, int start, int end) override;

private:
    QString m_textForNone;
};
