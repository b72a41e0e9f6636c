// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QHash>
#include <QImage>
#include <QObject>
#include <QTextObjectInterface>

class Task;

/// Shows images from the network in a document, no wider than its text. Each is downloaded into the cache when it first
/// comes into view, and read from there when it is drawn, with no more pixels than the screen shows.
class VariableSizedImageObject : public QObject, public QTextObjectInterface
{
    Q_OBJECT
    Q_INTERFACES(QTextObjectInterface)

public:
    using QObject::QObject;

    /// Sets the folder of `HttpMetaCache` for the images. Without one, no images are loaded.
    void setMetaEntry(const QString& base) { m_metaEntry = base; }

    /// Forgets all images and aborts their downloads. Called when the document gets a new text.
    void flush();

    QSizeF intrinsicSize(QTextDocument* document, int position, const QTextFormat& format) override;
    void drawObject(QPainter* painter, const QRectF& rect, QTextDocument* document, int position,
                    const QTextFormat& format) override;

    /// The memory that the pixels of all images take, in bytes.
    qint64 memory() const;
    /// The limit of `memory`. When many large images reach it, the last ones are less sharp. Tests set a lower one.
    static inline qint64 s_maxMemory = 256 * 1024 * 1024;

private:
    struct Image
    {
        QString file;
        QSize size; ///< of the image file, not of `pixels`; empty while unknown, and for a broken image
        QImage pixels;
        qint64 memory = 0;
        double scale = 0; ///< the requested scale of `pixels`, which may be smaller
        bool isBeingRead = false;
    };

    void load(QTextDocument* document, const QString& name);
    void loadImageSize(QTextDocument* document, const QString& name);
    void readPixels(QTextDocument* document, const QString& name, double scale);
    void start(Task* task);
    void layOutLater(QTextDocument* document, int position);

    QString m_metaEntry;
    QHash<QString, Image> m_images;   ///< all images that were in view, by their URLs in the text
    QHash<int, QSize> m_laidOutSizes; ///< by position: the `Image::size` for which the text was last laid out
    int m_firstChanged = -1;          ///< the range of positions to lay out again; -1 for none
    int m_lastChanged = -1;
};
