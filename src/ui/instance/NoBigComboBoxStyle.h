// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QHash>
#include <QMutex>
#include <QProxyStyle>

/// Makes combo boxes open a scrolling list. Some styles would open a menu as high as the screen for thousands of rows.
class NoBigComboBoxStyle : public QProxyStyle
{
    Q_OBJECT

public:
    /// Returns the proxy that all combo boxes with this `style` share.
    static NoBigComboBoxStyle* getInstance(QStyle* style);

    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* returnData) const override;

private:
    using QProxyStyle::QProxyStyle;

    static inline QHash<QStyle*, NoBigComboBoxStyle*> s_singleton_instances_;
    static inline QMutex s_singleton_instances_mutex_;
};
