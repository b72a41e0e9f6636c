// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/PictureTask.h"

#include "core/ForeignPicture.h"

#include <QCoreApplication>

namespace {

QThreadPool* pictureThread()
{
    static QThreadPool thread;
    [[maybe_unused]] static const bool isWaitedFor = [] {
        thread.setMaxThreadCount(1);
        qAddPostRoutine([] {
            thread.clear();
            thread.waitForDone(); // before the objects that the tasks use are destroyed
        });
        return true;
    }();
    return &thread;
}

} // namespace

PictureTask::PictureTask(const QString& file, const QSize& bounds)
    : WorkerTask(
          [file, bounds] { return ForeignPicture::readFile(file, ForeignPicture::Formats::AlsoDrawings, bounds); },
          pictureThread())
{
}
