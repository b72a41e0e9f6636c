// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/AppearancePage.h"

#include "ui/common/PageScrollArea.h"

#include <QLayout>

AppearancePage::AppearancePage() : AppearanceWidget(false, nullptr)
{
    layout()->setContentsMargins(0, 0, 6, 0);
    m_contents = PageScrollArea::wrapContents(*this);
}

/// Makes a new settings window large enough for the whole page.
QSize AppearancePage::sizeHint() const
{
    return m_contents->sizeHint().grownBy(layout()->contentsMargins());
}

bool AppearancePage::apply()
{
    applySettings();
    return true;
}
