// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/LabelLinks.h"

#include "core/DesktopServices.h"

#include <QLabel>

// Switches off the label's own link opening, since QLabel emits linkActivated only then, and
// forwards the link.
void enableLinks(QLabel* label)
{
    label->setOpenExternalLinks(false);
    QObject::connect(label, &QLabel::linkActivated, [](const QString& link) { DesktopServices::openLink(QUrl(link)); });
}
