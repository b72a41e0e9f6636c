// SPDX-License-Identifier: GPL-3.0-or-later
#include "appearance/PictureTask.h"

#include "core/ForeignPicture.h"

#include <QCoreApplication>

#include <cstdlib>
#include <future>

namespace {

QThreadPool* pictureThreads()
{
    static QThreadPool threads;
    [[maybe_unused]] static const bool isWaitedFor = [] {
        threads.setMaxThreadCount(1);
        qAddPostRoutine([] {
            threads.clear();
            // Wait, as the objects that the tasks use are destroyed next. A malicious SVG could take hours.
            if (!threads.waitForDone(10'000))
                std::_Exit(EXIT_SUCCESS);
        });
        return true;
    }();
    return &threads;
}

auto reader(const QString& file, const QSize& bounds)
{
    return [file, bounds] { return ForeignPicture::readFile(file, ForeignPicture::Formats::WithSvg, bounds); };
}

} // namespace

PictureTask::PictureTask(const QString& file, const QSize& bounds) : WorkerTask(reader(file, bounds), pictureThreads())
{
}

bool PictureTask::canRead(const QString& file)
{
    return !ForeignPicture::sizeOfFile(file, ForeignPicture::Formats::WithSvg).isEmpty();
}

QImage PictureTask::readWithTimeout(const QString& file, const QSize& bounds)
{
    const auto reading = std::make_shared<std::packaged_task<QImage()>>(reader(file, bounds));
    std::future<QImage> picture = reading->get_future();
    QThreadPool* const threads = pictureThreads();
    threads->start([reading] { (*reading)(); }, 1); // before the tasks that wait
    threads->setMaxThreadCount(threads->maxThreadCount() + 1);
    if (picture.wait_for(std::chrono::seconds(2)) != std::future_status::ready)
        return {}; // the busy thread cannot be stopped, so keep the additional one
    threads->setMaxThreadCount(threads->maxThreadCount() - 1);
    return picture.get();
}
