// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/AppearancePage.h"

#include "ui/common/PageScrollArea.h"

#include <QLayout>

AppearancePage::AppearancePage() : AppearanceWidget(false, nullptr)
{
    layout()->setContentsMargins(0, 0, 6, 0);
    m_contents = PageScrollArea::putAround(*this);
}

/// A window for the settings begins with room for all of it.
QSize AppearancePage::sizeHint() const
{
    return m_contents->sizeHint().grownBy(layout()->contentsMargins());
}

bool AppearancePage::apply()
{
    applySettings();
    return true;
}
