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

#include <algorithm>
#include <cmath>

namespace {

/// Holds the loaded image in the format of its object.
constexpr int imageProperty = QTextFormat::UserProperty + 1;

/// The width or height that the text asks for, in whole pixels. It may ask for anything.
int wantedLength(const QTextFormat& format, QTextFormat::Property side)
{
    return int(qBound(0.0, format.doubleProperty(side), 10'000.0));
}

/// A text from outside must not show files of the player.
bool isFromNetwork(const QUrl& image)
{
    return image.scheme() == "https" || image.scheme() == "http" || image.scheme() == "data";
}

} // namespace

QSizeF VariableSizedImageObject::intrinsicSize(QTextDocument* document, int /*position*/, const QTextFormat& format)
{
    const QSize own = format.property(imageProperty).value<QImage>().size();
    if (own.isEmpty())
        return {0, 0};

    double width = wantedLength(format, QTextFormat::ImageWidth);
    double height = wantedLength(format, QTextFormat::ImageHeight);
    if (width == 0 && height == 0) {
        width = own.width();
        height = own.height();
    } else if (height == 0) {
        height = std::floor(own.height() * width / own.width());
    } else if (width == 0) {
        width = std::floor(own.width() * height / own.height());
    }

    const double available = std::max(0.0, document->textWidth() - 2 * document->documentMargin());
    if (available < width) {
        height = std::round(height * available / width);
        width = std::round(available);
    }
    return {width, height};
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
    if (isFromNetwork(url) && !m_metaEntry.isEmpty() && !m_fetching.contains(url)) {
        loadImage(document, {position, url, wantedLength(format, QTextFormat::ImageWidth),
                             wantedLength(format, QTextFormat::ImageHeight)});
    }
}

void VariableSizedImageObject::flush()
{
    m_fetching.clear();
    ++m_textNumber;
    // A job that ended late could put an image of the old text in the place of one that the new text loads.
    for (NetJob* job : findChildren<NetJob*>(Qt::FindDirectChildrenOnly))
        job->abort();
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
    // Asking for the size completes the layout of a long text. A change in the middle of it would leave the end out.
    document->size();
    cursor.insertText(QString(QChar::ObjectReplacementCharacter), format);
}
