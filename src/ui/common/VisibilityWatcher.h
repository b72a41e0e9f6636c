// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QObject>

class QWidget;

/// Tells whether the player can see a widget, so that animations, for example, can pause while it is behind another
/// page, or in a closed or minimised window.
class VisibilityWatcher : public QObject
{
    Q_OBJECT

public:
    /// `widget` becomes the parent.
    explicit VisibilityWatcher(QWidget* widget);

    bool isVisible() const { return m_isVisible; }

signals:
    void changed(bool isVisible);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void checkVisibility();

    QWidget* const m_widget;
    bool m_isVisible = false;
};
