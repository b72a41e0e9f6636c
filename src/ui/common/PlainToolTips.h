// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QObject>

class QAbstractItemView;

/// Shows the tool tips of a view as they are, also when a name from outside looks like markup. Long ones wrap.
class PlainToolTips : public QObject
{
public:
    static void installOn(QAbstractItemView* view);
    /// The tool tip of a single widget that says this.
    static QString toolTip(const QString& text);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    explicit PlainToolTips(QAbstractItemView* view);

    QAbstractItemView* const m_view;
};
