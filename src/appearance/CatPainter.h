// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QObject>
#include <QPixmap>
#include <QTimer>

class QMovie;
class QPainter;

/// Paints the background picture into the lower right corner of a view, which repaints on each `updateFrame`. The
/// settings CatFit and CatOpacity take effect with the next `paint`. An animation pauses while nobody paints it.
class CatPainter : public QObject
{
    Q_OBJECT

public:
    explicit CatPainter(const QString& path, QObject* parent = nullptr);

    void paint(QPainter* painter, const QRect& rect);

signals:
    void updateFrame();

private:
    void startReadingPicture(const QString& path);
    void pauseMovieIfUnseen();
    void continueMovie();

    QPixmap m_image;
    QMovie* m_movie = nullptr; ///< null unless the picture is animated
    QTimer m_frameDelayTimer;  ///< delays the next frame when it would come too early
    bool m_isPainted = false;  ///< whether the current frame was painted

    // The last painted picture, as scaling a large one is slow.
    QPixmap m_scaled;
    qint64 m_scaledFrame = 0;
};
