// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/VariableSizedImageObject.h"

#include "core/AppServices.h"
#include "net/Download.h"
#include "net/HttpMetaCache.h"
#include "net/NetJob.h"

#include <QCryptographicHash>
#include <QImage>
#include <QPainter>
#include <QPointer>
#include <QTextCursor>
#include <QTextDocument>

namespace {

/// Holds the loaded image in the format of its object.
constexpr int imageProperty = QTextFormat::UserProperty + 1;

int wantedWidth(const QTextFormat& format)
{
    return int(format.doubleProperty(QTextFormat::ImageWidth));
}

int wantedHeight(const QTextFormat& format)
{
    return int(format.doubleProperty(QTextFormat::ImageHeight));
}

} // namespace

QSizeF VariableSizedImageObject::intrinsicSize(QTextDocument* document, int /*position*/, const QTextFormat& format)
{
    const QSize own = format.property(imageProperty).value<QImage>().size();
    if (own.isEmpty())
        return {0, 0};

    int width = wantedWidth(format);
    int height = wantedHeight(format);
    if (width <= 0 && height <= 0) {
        width = own.width();
        height = own.height();
    } else if (height <= 0) {
        height = own.height() * width / own.width();
    } else if (width <= 0) {
        width = own.width() * height / own.height();
    }

    const double available = document->textWidth() - 2 * document->documentMargin();
    if (available < width) {
        const double factor = available / width;
        return {double(qRound(width * factor)), double(qRound(height * factor))};
    }
    return {double(width), double(height)};
}

void VariableSizedImageObject::drawObject(QPainter* painter, const QRectF& rect, QTextDocument* document, int position,
                                          const QTextFormat& format)
{
    if (format.hasProperty(imageProperty)) {
        painter->setRenderHint(QPainter::SmoothPixmapTransform);
        painter->drawImage(rect, format.property(imageProperty).value<QImage>());
        return;
    }
    const QUrl url(format.stringProperty(QTextFormat::ImageName));
    if (!url.isEmpty() && !m_fetching.contains(url)) {
        loadImage(document, {position, url, wantedWidth(format), wantedHeight(format)});
    }
}

void VariableSizedImageObject::flush()
{
    m_fetching.clear();
    ++m_textNumber;
}

void VariableSizedImageObject::loadImage(QTextDocument* document, const ImageMetadata& image)
{
    m_fetching.insert(image.url);

    const auto app = AppServices::instance();
    const QString name = QCryptographicHash::hash(image.url.toEncoded(), QCryptographicHash::Sha1).toHex();
    const auto entry = app->metacache()->resolveEntry(m_metaEntry, "images/" + name);
    auto* const job = new NetJob("Load Image: " + image.url.fileName(QUrl::FullyDecoded), app->network());
    job->setParent(this);
    job->setAskRetry(false);
    job->addNetAction(Net::ApiDownload::makeCached(image.url, entry));

    const auto show = [this, image, document = QPointer(document), text = m_textNumber](const QImage& pixels) {
        if (text != m_textNumber || !document)
            return;
        showImage(document, image, pixels);
        m_fetching.remove(image.url);
    };
    connect(job, &Task::succeeded, this, [show, path = entry->getFullPath()] {
        qDebug() << "Loaded resource at:" << path;
        show(QImage(path));
    });
    connect(job, &Task::failed, this, [show, path = entry->getFullPath()](const QString& reason) {
        qWarning() << "Failed resource at:" << path << "because:" << reason;
        show({});
    });
    connect(job, &Task::finished, job, &QObject::deleteLater);
    job->start();
}

void VariableSizedImageObject::showImage(QTextDocument* document, const ImageMetadata& image, const QImage& pixels)
{
    if (document->characterAt(image.position) != QChar::ObjectReplacementCharacter)
        return;
    document->addResource(QTextDocument::ImageResource, image.url, pixels);

    QTextCursor cursor(document);
    cursor.setPosition(image.position);
    cursor.movePosition(QTextCursor::NextCharacter, QTextCursor::KeepAnchor);
    QTextCharFormat format = cursor.charFormat(); // keeps a link around the image
    format.setObjectType(QTextFormat::ImageObject);
    format.setProperty(imageProperty, pixels);
    format.setProperty(QTextFormat::ImageName, image.url.toDisplayString());
    format.setProperty(QTextFormat::ImageWidth, double(image.width));
    format.setProperty(QTextFormat::ImageHeight, double(image.height));
    cursor.insertText(QString(QChar::ObjectReplacementCharacter), format);

    // Else the lines keep the height that they had without the image.
    const QSizeF pageSize = document->pageSize();
    document->adjustSize();
    document->setPageSize(pageSize);
}
