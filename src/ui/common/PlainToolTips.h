// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QObject>

class QAbstractItemView;

/// Shows the tool tips of a view as plain text, even if a name from outside looks like HTML. Long ones wrap.
class PlainToolTips : public QObject
{
public:
    static void installOn(QAbstractItemView* view);
    /// Escapes `text` for the tool tip of a single widget.
    static QString toolTip(const QString& text);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    explicit PlainToolTips(QAbstractItemView* view);

    QAbstractItemView* const m_view;
};
