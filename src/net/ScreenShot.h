// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QFileInfo>

/// One screenshot of an instance. The texts are empty until it was uploaded.
struct ScreenShot
{
    QFileInfo file;
    QString link;
    QString id;
    QString deleteHash; ///< lets whoever knows it manage the image
};
