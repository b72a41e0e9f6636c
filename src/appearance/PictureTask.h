// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "tasks/WorkerTask.h"

#include <QImage>

/// Reads a picture from outside in a background thread. Only one is read at a time, as even one that is shown small may
/// take much memory meanwhile.
class PictureTask : public WorkerTask<QImage>
{
public:
    /// `bounds` is that of `ForeignPicture::readFile`. SVG files are read, too.
    PictureTask(const QString& file, const QSize& bounds);

    /// Returns null if the picture takes longer than two seconds: a malicious SVG can take hours. Only for the main
    /// thread.
    static QImage readNow(const QString& file, const QSize& bounds);
};
