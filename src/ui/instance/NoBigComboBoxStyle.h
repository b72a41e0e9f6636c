// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QHash>
#include <QMutex>
#include <QProxyStyle>

/// Combo boxes drop down a list that scrolls. In other styles thousands of rows would open as a menu, as high as the
/// screen.
class NoBigComboBoxStyle : public QProxyStyle
{
    Q_OBJECT

public:
    /// The one for all combo boxes that have this style so far.
    static NoBigComboBoxStyle* getInstance(QStyle* style);

    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* returnData) const override;

private:
    using QProxyStyle::QProxyStyle;

    static inline QHash<QStyle*, NoBigComboBoxStyle*> s_singleton_instances_;
    static inline QMutex s_singleton_instances_mutex_;
};
