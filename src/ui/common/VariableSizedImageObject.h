// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QObject>
#include <QSet>
#include <QTextObjectInterface>
#include <QUrl>

/// Shows the images of a document from the network, no wider than its text. They are loaded when they first come into
/// view, and kept in a cache on the disk.
class VariableSizedImageObject : public QObject, public QTextObjectInterface
{
    Q_OBJECT
    Q_INTERFACES(QTextObjectInterface)

public:
    using QObject::QObject;

    /// The base folder of the cache that the images go to. Without one there are none.
    void setMetaEntry(const QString& base) { m_metaEntry = base; }

    /// The document has a new text: what is still on its way belongs to the old one.
    void flush();

    QSizeF intrinsicSize(QTextDocument* document, int position, const QTextFormat& format) override;
    void drawObject(QPainter* painter, const QRectF& rect, QTextDocument* document, int position,
                    const QTextFormat& format) override;

private:
    /// The place of an image, and the size that the text asks for; 0 where it asks for none.
    struct ImageMetadata
    {
        int position;
        QUrl url;
        int width;
        int height;
    };

    void loadImage(QTextDocument* document, const ImageMetadata& image);
    static void showImage(QTextDocument* document, const ImageMetadata& image, const QImage& pixels);

    QString m_metaEntry;
    QSet<QUrl> m_fetching;
    int m_textNumber = 0; ///< counts the texts: the next may have the same images at other places
};
