// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QFileInfo>

class QWidget;

namespace ScreenshotUpload {

/// Uploads one screenshot, or several as an album, to the image host and puts the link on the clipboard. Tells the
/// player about each end, also when `parent` vanishes meanwhile.
void run(QWidget* parent, const QList<QFileInfo>& files);

} // namespace ScreenshotUpload
