// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "tasks/WorkerTask.h"

#include <QImage>

/// Reads an untrusted picture on a worker thread. Only one is read at a time, as reading may take much memory even if
/// the picture is shown small.
class PictureTask : public WorkerTask<QImage>
{
public:
    /// `bounds` is that of `ForeignPicture::readFile`. SVG files are read, too.
    PictureTask(const QString& file, const QSize& bounds);

    /// Whether the file is a picture of a known format. May be called on any thread.
    static bool canRead(const QString& file);

    /// Returns null if the picture takes longer than two seconds: a malicious SVG can take hours. Only for the main
    /// thread.
    static QImage readWithTimeout(const QString& file, const QSize& bounds);
};
