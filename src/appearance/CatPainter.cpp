// SPDX-License-Identifier: GPL-3.0-or-later
#include "appearance/CatPainter.h"

#include "core/AppServices.h"
#include "core/ForeignPicture.h"
#include "core/SettingsObject.h"
#include "tasks/WorkerTask.h"

#include <QMovie>
#include <QPainter>

#include <utility>

// Paints a still or animated background and keeps the animation in step with the view. If the file
// gives no movie, a worker reads it as a still picture, and `paint` draws nothing until that is
// done. With a movie, each new frame asks the view to repaint, and the movie goes on only once
// `paint` was called and the delay timer has run out. Both of these end in `continueMovie`, so
// their order does not matter.
CatPainter::CatPainter(const QString& path, QObject* parent) : QObject(parent)
{
    m_movie = ForeignPicture::movieOfFile(path).release();
    if (!m_movie) {
        startReadingPicture(path);
        return;
    }
    m_movie->setParent(this);
    // Connected before `updateFrame`, as slots run in the order of their connection. A view that
    // repaints at once would otherwise have its mark in `m_isPainted` cleared again.
    connect(m_movie, &QMovie::frameChanged, this, &CatPainter::pauseMovieIfUnseen);
    connect(m_movie, &QMovie::frameChanged, this, &CatPainter::updateFrame);
    m_frameDelayTimer.setSingleShot(true);
    m_frameDelayTimer.setInterval(20);
    connect(&m_frameDelayTimer, &QTimer::timeout, this, &CatPainter::continueMovie);
    m_movie->start();
}

void CatPainter::pauseMovieIfUnseen()
{
    // Frames without a duration, or slow to decode, would keep the main thread busy all the time.
    if (m_movie->nextFrameDelay() < m_frameDelayTimer.interval())
        m_frameDelayTimer.start();
    // The flag still belongs to the previous frame here. If nobody painted that one, the movie
    // stops at the new frame until the next `paint`.
    const bool isSeen = std::exchange(m_isPainted, false);
    m_movie->setPaused(!isSeen || m_frameDelayTimer.isActive());
}

void CatPainter::continueMovie()
{
    // The check of the state keeps a finished movie from being touched.
    if (m_isPainted && !m_frameDelayTimer.isActive() && m_movie->state() == QMovie::Paused)
        m_movie->setPaused(false);
}

/// Reads the picture on a worker thread, as a large one would delay the start of the launcher.
void CatPainter::startReadingPicture(const QString& path)
{
    // The path is copied into the task, which runs on another thread. It yields a QImage, as a
    // QPixmap belongs to the main thread.
    auto* const reading = new WorkerTask<QImage>([path] {
        const auto formats = ForeignPicture::Formats::WithSvg;
        return ForeignPicture::readFile(path, formats, ForeignPicture::sizeOfFile(path, formats));
    });
    reading->setParent(this);
    connect(reading, &Task::succeeded, this, [this, reading] {
        m_image = QPixmap::fromImage(reading->result());
        reading->deleteLater();
        emit updateFrame();
    });
    reading->start();
}

void CatPainter::paint(QPainter* painter, const QRect& rect)
{
    // Set before the early return below, so that an empty frame or area does not stop the movie
    // for good.
    m_isPainted = true;
    if (m_movie)
        continueMovie();
    const QPixmap frame = m_movie ? m_movie->currentPixmap() : m_image;
    if (frame.isNull() || rect.isEmpty())
        return;

    SettingsObject* settings = AppServices::instance()->settings();
    // With any other value the picture is stretched to the whole area. In an area of 1000 x 1000,
    // a picture of 400 x 200 becomes 1000 x 500 with "fill" but keeps its size with "fit", which
    // never enlarges.
    const QString fit = settings->get("CatFit").toString();
    QSize size = rect.size();
    if (fit == "fill")
        size = frame.size().scaled(size, Qt::KeepAspectRatio);
    else if (fit == "fit")
        size = frame.size().scaled(size.boundedTo(frame.size()), Qt::KeepAspectRatio);

    // Scale to physical pixels, as the picture would look blurred on a high-DPI screen.
    const QSize pixels = (QSizeF(size) * painter->device()->devicePixelRatioF()).toSize().expandedTo({1, 1});
    // The cache key differs between frames, so a movie is scaled anew for each frame, a still
    // picture only when its size changes.
    if (m_scaledFrame != frame.cacheKey() || m_scaled.size() != pixels) {
        m_scaled = frame.scaled(pixels, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        m_scaledFrame = frame.cacheKey();
    }

    QRect target({}, size);
    target.moveBottomRight(rect.bottomRight());
    painter->setOpacity(settings->get("CatOpacity").toFloat() / 100);
    painter->drawPixmap(target, m_scaled);
    painter->setOpacity(1);
}
