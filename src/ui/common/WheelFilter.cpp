// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/WheelFilter.h"

#include <QAbstractSpinBox>
#include <QComboBox>
#include <QEvent>
#include <QScrollBar>

namespace {

// Picks the controls whose value the wheel would change, and takes the wheel from them unless they
// have the focus. Scroll bars are sliders by class, but must keep scrolling.
bool isChangedByWheel(const QObject* control)
{
    return qobject_cast<const QAbstractSpinBox*>(control) || qobject_cast<const QComboBox*>(control) ||
           (qobject_cast<const QAbstractSlider*>(control) && !qobject_cast<const QScrollBar*>(control));
}

} // namespace

bool WheelFilter::eventFilter(QObject* watched, QEvent* event)
{
    const bool appears = event->type() == QEvent::Polish;
    if ((!appears && event->type() != QEvent::Wheel) || !isChangedByWheel(watched))
        return false;
    auto* const control = static_cast<QWidget*>(watched);
    // `StrongFocus` still allows Tab and clicks. Stricter policies, such as `NoFocus`, stay as
    // they are.
    if (appears && control->focusPolicy() == Qt::WheelFocus)
        control->setFocusPolicy(Qt::StrongFocus);
    if (appears || control->hasFocus())
        return false;
    event->ignore(); // lets the parent scroll
    return true;
}
