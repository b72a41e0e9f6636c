// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QObject>

class QWidget;

/// Follows whether a widget can be seen: not behind another page, nor in a window that is closed or minimised. What
/// only serves to be looked at rests meanwhile.
class SeenByPlayer : public QObject
{
    Q_OBJECT

public:
    /// Belongs to the widget.
    explicit SeenByPlayer(QWidget* widget);

    bool isSeen() const { return m_isSeen; }

signals:
    void changed(bool isSeen);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void look();

    QWidget* const m_widget;
    bool m_isSeen = false;
};
