// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QFileInfo>

/// A screenshot of an instance. The strings are empty until it is uploaded.
struct ScreenShot
{
    QFileInfo file;
    QString link;
    QString id;
    QString deleteHash; ///< gives access to managing the uploaded image
};
