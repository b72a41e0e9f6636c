// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/PictureTask.h"

#include "core/ForeignPicture.h"

#include <QCoreApplication>

#include <cstdlib>

namespace {

QThreadPool* pictureThread()
{
    static QThreadPool thread;
    [[maybe_unused]] static const bool isWaitedFor = [] {
        thread.setMaxThreadCount(1);
        qAddPostRoutine([] {
            thread.clear();
            // Before the objects that the tasks use are destroyed. A malicious SVG can take hours.
            if (!thread.waitForDone(10'000))
                std::_Exit(EXIT_SUCCESS);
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
