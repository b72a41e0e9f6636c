// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "tasks/WorkerTask.h"

#include <QImage>

/// Reads a picture from outside in a thread. There is one thread for all pictures, as even one that is shown small may
/// take much memory while it is read.
class PictureTask : public WorkerTask<QImage>
{
public:
    /// `bounds` is that of `ForeignPicture::readFile`. SVG files are read, too.
    PictureTask(const QString& file, const QSize& bounds);
};
