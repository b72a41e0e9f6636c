// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QHash>
#include <QImage>
#include <QObject>
#include <QTextObjectInterface>

class Task;

/// Shows the images of a document from the network, no wider than its text. They are loaded when they first come into
/// view, and kept in a cache on the disk. Their pixels are read from there when they are drawn, no more of them than
/// the screen shows.
class VariableSizedImageObject : public QObject, public QTextObjectInterface
{
    Q_OBJECT
    Q_INTERFACES(QTextObjectInterface)

public:
    using QObject::QObject;

    /// The base folder of the cache that the images go to. Without one there are none.
    void setMetaEntry(const QString& base) { m_metaEntry = base; }

    /// The document has a new text: its images are other ones.
    void flush();

    QSizeF intrinsicSize(QTextDocument* document, int position, const QTextFormat& format) override;
    void drawObject(QPainter* painter, const QRectF& rect, QTextDocument* document, int position,
                    const QTextFormat& format) override;

    /// What the pixels of all images take, in bytes.
    qint64 memory() const;
    /// What `memory` stays below: the last of many large images are less sharp. Less in tests.
    static inline qint64 s_maxMemory = 256 * 1024 * 1024;

private:
    struct Image
    {
        QString file;
        QSize size; ///< its own, not that of the pixels. Empty until it is known, and when there is no image.
        QImage pixels;
        qint64 memory = 0;
        double scale = 0; ///< at which the pixels were asked for; there may be fewer
        bool isBeingRead = false;
    };

    void load(QTextDocument* document, int position, const QString& name);
    void findSize(QTextDocument* document, int position, const QString& name);
    void readPixels(QTextDocument* document, int position, const QString& name, double scale);
    void start(Task* task);
    void layOutLater(QTextDocument* document, int position);

    QString m_metaEntry;
    QHash<QString, Image> m_images; ///< all that were in view, by the addresses in the text
    int m_firstChanged = -1;        ///< the first and last place where an image has got its size
    int m_lastChanged = -1;
};
