// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/NoBigComboBoxStyle.h"

#include <QCoreApplication>
#include <QStyleFactory>

NoBigComboBoxStyle* NoBigComboBoxStyle::getInstance(QStyle* style)
{
    const QMutexLocker lock(&s_singleton_instances_mutex_);
    NoBigComboBoxStyle*& proxy = s_singleton_instances_[style];
    if (!proxy) {
        // The proxy gets a copy, as it owns its base style, and `style` belongs to the application.
        proxy = new NoBigComboBoxStyle(QStyleFactory::create(style->objectName()));
        proxy->setParent(QCoreApplication::instance());
        connect(style, &QObject::destroyed, proxy, [style] { // another style may get the same address
            const QMutexLocker lock(&s_singleton_instances_mutex_);
            s_singleton_instances_.remove(style);
        });
        qDebug() << "QProxyStyle NoBigComboBox created for" << style->objectName() << style;
    }
    return proxy;
}

int NoBigComboBoxStyle::styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                                  QStyleHintReturn* returnData) const
{
    return hint == SH_ComboBox_Popup ? 0 : QProxyStyle::styleHint(hint, option, widget, returnData);
}
