// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QObject>

class QWidget;

/// Tells whether the player can see a widget, so that animations, for example, can pause while it is behind another
/// page, or in a closed or minimised window.
class SeenByPlayer : public QObject
{
    Q_OBJECT

public:
    /// `widget` becomes the parent.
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
