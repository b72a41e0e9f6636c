// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "tasks/WorkerTask.h"

#include <QImage>

/// Reads a picture that others made while the window goes on. One follows the other: even one that is shown small may
/// take much memory until it has been read.
class PictureTask : public WorkerTask<QImage>
{
public:
    /// `bounds` as for `ForeignPicture`, which reads drawings, too.
    PictureTask(const QString& file, const QSize& bounds);
};
