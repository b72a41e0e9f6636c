// SPDX-License-Identifier: GPL-3.0-or-later
#include "app/ToolTipFilter.h"

#include <QEvent>
#include <QTest>

// Checks that the event filter stops a tool tip event, by returning true, and lets a What's This
// event pass on to the object it watches.
class tst_ToolTipFilter : public QObject
{
    Q_OBJECT

private slots:
    void keepsToolTipsAway()
    {
        QObject button;
        ToolTipFilter filter;
        QEvent toolTip(QEvent::ToolTip);
        QEvent whatsThis(QEvent::WhatsThis);
        QVERIFY(filter.eventFilter(&button, &toolTip));
        QVERIFY(!filter.eventFilter(&button, &whatsThis));
    }
};

QTEST_MAIN(tst_ToolTipFilter)
#include "tst_ToolTipFilter.moc"
