// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QObject>
#include <QPixmap>
#include <QTimer>

class QMovie;
class QPainter;

/// Paints the background picture into the lower right corner of a view, which repaints on each `updateFrame`.
/// The settings CatFit and CatOpacity take effect with the next painting. A picture that moves stands still when nobody
/// paints it, and goes on with the next painting.
class CatPainter : public QObject
{
    Q_OBJECT

public:
    explicit CatPainter(const QString& path, QObject* parent = nullptr);

    void paint(QPainter* painter, const QRect& rect);

signals:
    void updateFrame();

private:
    void readPicture(const QString& path);
    void pauseMovie();
    void continueMovie();

    QPixmap m_image;
    QMovie* m_movie = nullptr; ///< null when the picture stands still
    QTimer m_pause;            ///< runs after a frame that comes too early for the next
    bool m_isPainted = false;  ///< since the last frame

    // What was painted last, because scaling a large picture takes long.
    QPixmap m_scaled;
    qint64 m_scaledFrame = 0;
};
