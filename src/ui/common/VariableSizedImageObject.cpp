// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/VariableSizedImageObject.h"

#include "appearance/PictureTask.h"
#include "core/AppServices.h"
#include "core/ForeignPicture.h"
#include "net/Download.h"
#include "net/HttpMetaCache.h"
#include "net/NetJob.h"
#include "net/Sinks.h"

#include <QAbstractTextDocumentLayout>
#include <QCryptographicHash>
#include <QPainter>
#include <QTextBlock>
#include <QTextDocument>
#include <QTextList>
#include <QTextTable>

#include <algorithm>
#include <cmath>
#include <numeric>

namespace {

constexpr qint64 maxFileSize = 64 * 1024 * 1024;
constexpr int bytesPerPixel = 4;

/// The width of the text at this position. In a table, each column has the same share of it for images.
double availableWidth(const QTextDocument* document, int position)
{
    const QTextBlock block = document->findBlock(position);
    const QTextBlockFormat format = block.blockFormat();
    const int indent = format.indent() + (block.textList() ? block.textList()->format().indent() : 0);
    double width = document->textWidth() - 2 * document->documentMargin();
    if (const QTextTable* const table = QTextCursor(block).currentTable()) {
        const QTextTableCell cell = table->cellAt(position);
        const QTextTableFormat tableFormat = table->format();
        const double padding = tableFormat.cellPadding() + cell.format().toTableCellFormat().leftPadding();
        const double frame =
            padding + tableFormat.cellSpacing() * (cell.columnSpan() + 1) / 2 + 2 * tableFormat.border();
        width -= tableFormat.leftMargin() + tableFormat.rightMargin();
        width = width * cell.columnSpan() / table->columns() - 2 * frame;
    }
    return std::max(0.0, width - indent * document->indentWidth() - format.leftMargin() - format.rightMargin());
}

/// The width or height that the text sets, in whole pixels and within limits. A negative number is a share of the
/// available width, as `TextBrowser` writes percentages: -10,000 is all of it.
int wantedLength(const QTextFormat& format, QTextFormat::Property side, double available)
{
    const double length = format.doubleProperty(side);
    return int(qBound(0.0, length < 0 ? available * length / -10'000 : length, 10'000.0));
}

/// A text from outside must not show files of the player.
bool isAllowedImage(const QUrl& image)
{
    return image.scheme() == "https" || image.scheme() == "http" || image.scheme() == "data";
}

} // namespace

QSizeF VariableSizedImageObject::intrinsicSize(QTextDocument* document, int position, const QTextFormat& format)
{
    const auto image = m_images.constFind(format.stringProperty(QTextFormat::ImageName));
    if (image == m_images.cend() || image->size.isEmpty())
        return {0, 1}; // a row of a table that is 0 high would never be drawn, so its images would not be loaded

    const double available = availableWidth(document, position);
    const QSize own = image->size;
    double width = wantedLength(format, QTextFormat::ImageWidth, available);
    double height = wantedLength(format, QTextFormat::ImageHeight, available);
    if (width == 0 && height == 0) {
        width = own.width();
        height = own.height();
    } else if (height == 0) {
        height = std::floor(own.height() * width / own.width());
    } else if (width == 0) {
        width = std::floor(own.width() * height / own.height());
    }

    if (available < width) {
        height = std::round(height * available / width);
        width = std::round(available);
    }
    return {width, height};
}

void VariableSizedImageObject::drawObject(QPainter* painter, const QRectF& rect, QTextDocument* document, int position,
                                          const QTextFormat& format)
{
    const QString name = format.stringProperty(QTextFormat::ImageName);
    const auto image = m_images.constFind(name);
    if (image == m_images.cend()) {
        load(document, name);
        return;
    }
    // The rectangle has the new size at once, while the text around it still has the old layout.
    if (QSize& laidOut = m_laidOutSizes[position]; laidOut != image->size) {
        laidOut = image->size;
        layOutLater(document, position);
        return;
    }
    if (rect.isEmpty())
        return;
    if (!image->pixels.isNull()) {
        painter->setRenderHint(QPainter::SmoothPixmapTransform);
        painter->drawImage(rect, image->pixels);
    }
    const double scale = std::max(rect.width() / image->size.width(), rect.height() / image->size.height()) *
                         painter->device()->devicePixelRatioF();
    if (scale > image->scale && !image->isBeingRead)
        readPixels(document, name, scale);
}

void VariableSizedImageObject::flush()
{
    m_images.clear();
    m_laidOutSizes.clear();
    m_firstChanged = -1;
    for (Task* task : findChildren<Task*>(Qt::FindDirectChildrenOnly)) {
        task->disconnect(this); // some tasks cannot be aborted any more
        task->abort();
    }
}

qint64 VariableSizedImageObject::memory() const
{
    return std::accumulate(m_images.cbegin(), m_images.cend(), qint64(0),
                           [](qint64 sum, const Image& image) { return sum + image.memory; });
}

void VariableSizedImageObject::load(QTextDocument* document, const QString& name)
{
    Image& image = m_images[name];
    const QUrl url(name);
    if (!isAllowedImage(url) || m_metaEntry.isEmpty())
        return;

    const auto app = AppServices::instance();
    const QString digest = QCryptographicHash::hash(url.toEncoded(), QCryptographicHash::Sha1).toHex();
    const auto entry = app->metacache()->resolveEntry(m_metaEntry, "images/" + digest);
    image.file = entry->getFullPath();
    const auto download = Net::ApiDownload::makeCached(url, entry);
    download->addValidator(new Net::SizeLimit(maxFileSize));
    download->setFileCheck(&PictureTask::canRead);
    auto* const job = new NetJob("Load Image: " + url.fileName(QUrl::FullyDecoded), app->network());
    job->setAskRetry(false);
    job->addNetAction(download);
    connect(job, &Task::succeeded, this, [this, document, name, path = image.file] {
        qDebug() << "Loaded resource at:" << path;
        loadImageSize(document, name);
    });
    connect(job, &Task::failed, this, [path = image.file](const QString& reason) {
        qWarning() << "Failed resource at:" << path << "because:" << reason;
    });
    start(job);
}

void VariableSizedImageObject::loadImageSize(QTextDocument* document, const QString& name)
{
    auto* const task = new WorkerTask<QSize>(
        [file = m_images[name].file] { return ForeignPicture::sizeOfFile(file, ForeignPicture::Formats::WithSvg); });
    connect(task, &Task::succeeded, this, [this, task, document, name] {
        m_images[name].size = task->result();
        emit document->documentLayout()->update();
    });
    start(task);
}

void VariableSizedImageObject::readPixels(QTextDocument* document, const QString& name, double scale)
{
    Image& image = m_images[name];
    image.isBeingRead = true;
    image.scale = scale;
    image.memory = 0;
    const double room = double(s_maxMemory - memory()) / 4; // leaves some for the next images
    const double pixels = double(image.size.width()) * image.size.height();
    const QSizeF bounds = QSizeF(image.size) * std::min(scale, std::sqrt(room / bytesPerPixel / pixels));
    auto* const task = new PictureTask(image.file, bounds.toSize().expandedTo({1, 1}));
    image.memory = qint64(bounds.width() * bounds.height()) * bytesPerPixel;
    connect(task, &Task::succeeded, this, [this, task, document, name] {
        Image& read = m_images[name];
        read.isBeingRead = false;
        if (!task->result().isNull())
            read.pixels = task->result();
        read.memory = read.pixels.sizeInBytes();
        if (read.pixels.isNull())
            read.size = {};
        emit document->documentLayout()->update();
    });
    start(task);
}

void VariableSizedImageObject::start(Task* task)
{
    task->setParent(this);
    connect(task, &Task::finished, task, &QObject::deleteLater);
    task->start();
}

/// Combines several changes into one layout, as a text may have the same image a thousand times.
void VariableSizedImageObject::layOutLater(QTextDocument* document, int position)
{
    if (m_firstChanged >= 0) {
        m_firstChanged = std::min(m_firstChanged, position);
        m_lastChanged = std::max(m_lastChanged, position);
        return;
    }
    m_firstChanged = m_lastChanged = position;
    const auto layOut = [this, document] {
        const int first = std::exchange(m_firstChanged, -1);
        if (first < 0 || m_lastChanged >= document->characterCount()) // the text was replaced
            return;
        // `size` completes the layout of a long text. If a part were marked as changed before that, Qt would not lay
        // out the end of the text.
        document->size();
        document->markContentsDirty(first, m_lastChanged - first + 1);
    };
    QMetaObject::invokeMethod(this, layOut, Qt::QueuedConnection);
}
