// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QFileInfo>

class QWidget;

namespace ScreenshotUpload {

/// Uploads one screenshot, or several as an album, to the image host, and copies the link to the clipboard. Shows the
/// result, even if `parent` is deleted meanwhile.
void run(QWidget* parent, const QList<QFileInfo>& files);

} // namespace ScreenshotUpload
